#include "base/Failure.h"

namespace Velmora {

namespace {

QString WordsOf(const std::exception_ptr& failure) {
    const auto* told = FailureAs<Exception>(failure);
    return told ? told->ForUser() : MessageOf(failure);
}

} // namespace

Task<Failure> FailureOf(Task<> task) {
    try {
        co_await std::move(task);
    } catch (...) {
        co_return Failure{std::current_exception()};
    }
    co_return Failure{};
}

QString ReasonOf(const std::exception_ptr& failure) {
    const auto inner = InnerOf(failure);
    if (!inner)
        return WordsOf(failure);
    const auto innermost = InnerOf(inner);
    return innermost ? WordsOf(inner) + '\n' + WordsOf(innermost) : WordsOf(inner);
}

} // namespace Velmora
