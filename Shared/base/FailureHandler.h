#pragma once

#include <exception>
#include <functional>

namespace Velmora {

/// Runs an action whose failure must not reach its caller: a listener, a timer, something posted to the main thread.
/// What it throws goes to SetFailureHandler, a cancellation nowhere.
void RunAndReportFailure(const std::function<void()>& action);

/// Where those failures go. Set once at start-up.
void SetFailureHandler(std::function<void(std::exception_ptr)> handler);

} // namespace Velmora
