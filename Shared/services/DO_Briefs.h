#pragma once

#include "base/Json.h"
#include "services/FIR_Brief.h"

namespace Velmora {

/// A list of briefs, as the portal and the service DO (see DOCmd) send it.
struct DO_Briefs {
    /// None if the answer has no list. This doesn't mean that there are no briefs, so the sync must not delete those in
    /// the catalogue.
    std::optional<OrderedMap<FIR_Brief>> briefsById;

    /// Always empty, because the service reports errors only by the HTTP status.
    static QString ErrorStr() { return {}; }

    /// Returns the briefs in the order of the answer. A brief without an ID gets its key as the ID.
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
