#include "appkit/Guard.h"

#include "base/Exception.h"

namespace Velmora {

namespace {

std::function<void(std::exception_ptr)> onFailure;

} // namespace

void Guarded(const std::function<void()>& action) {
    std::exception_ptr failure;
    try {
        action();
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure)
        return;
    if (onFailure)
        onFailure(failure);
    else
        qWarning("An action failed: %s", qPrintable(MessageOf(failure)));
}

void OnGuardedFailure(std::function<void(std::exception_ptr)> handler) {
    onFailure = std::move(handler);
}

} // namespace Velmora
