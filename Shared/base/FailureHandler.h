#pragma once

#include <exception>
#include <functional>

namespace Velmora {

/// Runs an action whose caller can't handle exceptions, such as a listener of an event or the action of a timer. If it
/// throws an exception other than TaskCancelled, the function that was passed to SetFailureHandler gets the exception.
void RunAndReportFailure(const std::function<void()>& action);

/// Sets the function that gets the exceptions of RunAndReportFailure. Called once, when the program starts.
void SetFailureHandler(std::function<void(std::exception_ptr)> handler);

} // namespace Velmora
