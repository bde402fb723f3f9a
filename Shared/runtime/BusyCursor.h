#pragma once

#include "base/Clock.h"
#include "base/Event.h"

namespace Velmora {

/// Keep one while something is made that the user has asked for and sees nothing of yet. After half a second the mouse
/// pointer says so.
class BusyCursor {
public:
    BusyCursor() { delayTimer_.Start(500); }

    ~BusyCursor() {
        if (isShown_)
            Show(false);
    }

    BusyCursor(const BusyCursor&) = delete;
    BusyCursor& operator=(const BusyCursor&) = delete;

    /// Whether there is one more, or one less.
    static inline Event<bool> ShownChanged;

private:
    void Show(bool isShown) {
        isShown_ = isShown;
        ShownChanged(isShown);
    }

    bool isShown_ = false;
    Timer delayTimer_{[this] { Show(true); }};
};

} // namespace Velmora
