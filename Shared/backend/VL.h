#pragma once

#include "backend/AppEvent.h"
#include "base/Event.h"

#include <QString>

#include <exception>

namespace Velmora {

/// The client of the product's own backend.
class VL {
public:
    /// Reports an event, with the failure behind it and details that help to understand it. Any thread may call it; it
    /// returns at once and never fails.
    static void ReportAppEvent(AppEvent type, std::exception_ptr failure = nullptr, QString content = {});

    /// Raised on the main thread for every event reported, whether or not it is sent.
    static Event<AppEvent, std::exception_ptr, QString> Reported;
};

} // namespace Velmora
