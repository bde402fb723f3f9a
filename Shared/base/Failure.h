#pragma once

#include "base/Task.h"

namespace Velmora {

/// What was thrown, or nothing. A task can't return the plain pointer, since it keeps its own failure as one.
struct Failure : std::exception_ptr {};

/// Waits for a task, and returns what it threw, if anything. For failures whose handling has to wait in turn.
Task<Failure> CatchFailure(Task<> task);

/// The failure as that kind of exception, or null. It lives as long as the pointer that holds it.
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

/// How a failure reads to people: what lies behind it says more than the step that failed.
QString GetUserReason(const std::exception_ptr& failure);

} // namespace Velmora
