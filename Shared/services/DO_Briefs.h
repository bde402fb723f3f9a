#pragma once

#include "base/Json.h"
#include "services/FIR_Brief.h"

namespace Velmora {

/// The answer of the second brief feed, and the portal's list of briefs.
struct DO_Briefs {
    /// An answer without it says nothing about which briefs there are.
    std::optional<OrderedMap<FIR_Brief>> briefsById;

    /// This service refuses by its status, never within such an answer.
    static QString ErrorStr() { return {}; }

    /// In the order of the answer. A brief without an ID has that of its key.
    std::vector<FIR_Brief> asList() const {
        std::vector<FIR_Brief> briefs;
        if (briefsById)
            for (const auto& [key, brief] : *briefsById)
                if (briefs.push_back(brief); brief.id.isEmpty())
                    briefs.back().id = key;
        return briefs;
    }

    template <class V>
    void Fields(V& v) {
        v("briefsById", briefsById);
    }
};

} // namespace Velmora
