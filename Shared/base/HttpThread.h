#pragma once

#include "base/HttpTransfer.h"

namespace Velmora {

/// The thread that runs all HTTP transfers. It starts when it is first used and ends with the application. Call these
/// functions on the main thread. Posted actions run on the HTTP thread, in their order.
class HttpThread {
public:
    static void PostAction(std::function<void()> action);

    static void Start(std::shared_ptr<HttpTransfer> transfer);

    /// Stops a transfer without calling its onEnded. But if the transfer ends before the HTTP thread gets to stop it,
    /// onEnded is still called.
    static void Cancel(std::shared_ptr<HttpTransfer> transfer);

    /// Returns the number of transfers that have started and neither ended nor been cancelled. Tests compare it with
    /// the number of requests that have arrived at their server, to find out whether any is still on its way.
    static size_t GetRunningCount();
};

} // namespace Velmora
