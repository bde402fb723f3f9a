#pragma once

#include "base/Clock.h"
#include "base/Event.h"

namespace Velmora {

/// Shows a busy mouse pointer while the program prepares something that the user is waiting for:
///
///     const BusyCursor busy;
///     const QString text = co_await CreateTextAsync();
///
/// The pointer changes after half a second and changes back when the object is destroyed.
class BusyCursor {
public:
    BusyCursor() { delayTimer_.Start(500); }

    ~BusyCursor() {
        if (isShown_)
            Show(false);
    }

    BusyCursor(const BusyCursor&) = delete;
    BusyCursor& operator=(const BusyCursor&) = delete;

    /// Raised with true when the main window must show the busy pointer, and with false when it must show the normal
    /// one again.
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
