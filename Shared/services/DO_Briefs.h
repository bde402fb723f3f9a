#pragma once

#include "base/Json.h"
#include "services/FIR_Brief.h"

namespace Velmora {

/// The answer of the second brief feed, and the portal's list of briefs.
struct DO_Briefs {
    /// The briefs of the answer's `briefsById`, in its order. None when it has no such member: that says nothing about
    /// which briefs there are.
    std::optional<std::vector<FIR_Brief>> asList;
};

/// The reader of records would sort them by their keys.
template <>
DO_Briefs Json::Read<DO_Briefs>(QByteArrayView text);

} // namespace Velmora
