#pragma once

#include "base/Exception.h"

namespace Velmora {

/// How a failure reads to people: what lies behind it says more than the step that failed.
inline QString ToUser(const std::exception_ptr& failure) {
    const auto inner = InnerOf(failure);
    if (!inner)
        return MessageOf(failure);
    const auto innermost = InnerOf(inner);
    return innermost ? MessageOf(inner) + '\n' + MessageOf(innermost) : MessageOf(inner);
}

} // namespace Velmora
