#pragma once

#include "base/HttpTransfer.h"

namespace Velmora {

/// The one thread that carries out all HTTP exchanges. It starts with the first one and ends with the application.
/// Called from the main thread; what is posted runs there in its order.
class HttpThread {
public:
    static void PostAction(std::function<void()> action);

    static void Start(std::shared_ptr<HttpTransfer> transfer);

    /// Breaks a transfer off. Its onEnded is not called any more, unless that has happened already.
    static void Cancel(std::shared_ptr<HttpTransfer> transfer);

    /// Transfers that have been started and neither ended nor dropped. For tests that wait until all have got
    /// somewhere.
    static size_t GetRunningCount();
};

} // namespace Velmora
