#pragma once

#include "base/Clock.h"
#include "base/Event.h"

namespace Velmora {

/// Keep one while something is made that the user has asked for and sees nothing of yet. After half a second the mouse
/// pointer says so.
class BusySign {
public:
    BusySign() { soon_.Start(500); }

    ~BusySign() {
        if (isShown_)
            Show(false);
    }

    BusySign(const BusySign&) = delete;
    BusySign& operator=(const BusySign&) = delete;

    /// Whether there is one more, or one less.
    static inline Event<bool> Shown;

private:
    void Show(bool isShown) {
        isShown_ = isShown;
        Shown(isShown);
    }

    bool isShown_ = false;
    Timer soon_{[this] { Show(true); }};
};

} // namespace Velmora
