/*
 * Runs actions and passes whatever they throw to one handler shared by the whole program, or logs
 * it while none is set.
 */
#include "appkit/Guard.h"

#include "base/Exception.h"

namespace Velmora {

namespace {

std::function<void(std::exception_ptr)> failureHandler;

} // namespace

void RunCatchingExceptions(const std::function<void()>& action) {
    std::exception_ptr failure;
    try {
        action();
    } catch (...) {
        // Keeps the exception alive beyond the catch block, so that the handler runs after it has
        // ended.
        failure = std::current_exception();
    }
    if (!failure)
        return;
    if (failureHandler)
        failureHandler(failure);
    else
        qWarning("An action failed: %s", qPrintable(GetMessage(failure)));
}

void SetCaughtExceptionHandler(std::function<void(std::exception_ptr)> handler) {
    failureHandler = std::move(handler);
}

} // namespace Velmora
