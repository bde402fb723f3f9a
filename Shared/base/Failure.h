#pragma once

#include "base/Task.h"

namespace Velmora {

/// The exception that a task has thrown, or null. This type exists because a task can't return a std::exception_ptr:
/// QCoro::Task already stores its own exception as one.
struct Failure : std::exception_ptr {};

/// Waits for a task, and returns its exception or null. C++ allows no `co_await` in a catch block. So use this function
/// if handling the failure also takes a `co_await`.
Task<Failure> CatchFailure(Task<> task);

/// Returns the exception if it has this type, and else null. The result is valid as long as `failure` exists.
template <typename Kind>
const Kind* CastFailure(const std::exception_ptr& failure) {
    try {
        if (failure)
            std::rethrow_exception(failure);
    } catch (const Kind& kind) {
        return &kind;
    } catch (...) {
        return nullptr;
    }
    return nullptr;
}

/// Returns the reason of a failure for the user. If the exception has inner ones, their messages replace its own,
/// because they describe the cause more exactly.
QString GetUserReason(const std::exception_ptr& failure);

} // namespace Velmora
