/*
 * Turns a task's exception into a value that can be handled outside a catch block, and composes
 * the reason of a failure for the user.
 */
#include "base/Failure.h"

namespace Velmora {

namespace {

QString GetUserMessage(const std::exception_ptr& failure) {
    const auto* exception = CastFailure<Exception>(failure);
    return exception ? exception->UserMessage() : GetMessage(failure);
}

} // namespace

Task<Failure> CatchFailure(Task<> task) {
    try {
        co_await std::move(task);
    } catch (...) {
        co_return Failure{std::current_exception()};
    }
    co_return Failure{};
}

QString GetUserReason(const std::exception_ptr& failure) {
    const auto inner = GetInnerException(failure);
    if (!inner)
        return GetUserMessage(failure);
    const auto innermost = GetInnerException(inner);
    // Uses at most two levels: if A was caused by B, and B by C, the text has the messages of B
    // and C on two lines.
    return innermost ? GetUserMessage(inner) + '\n' + GetUserMessage(innermost) : GetUserMessage(inner);
}

} // namespace Velmora
