#pragma once

#include "portal/KeywordMessages.h"

namespace Velmora {

class Asset;

/// The metadata of an asset, as a JSON object with the portal's names of the fields. Contains only fields that the
/// account's site has and that the portal's field rules allow.
struct KRT_Contribution_PUT : OrderedMap<JsonValue> {
    /// Adds the fields that the portal lacks (see Asset::GetUnsentFields), or all fields that have a value. The portal
    /// keeps the old value of a field that is left out. So a field that the user has cleared is sent with an empty
    /// value.
    KRT_Contribution_PUT(const Asset& asset, const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords);
};

struct KRT_ContributionUpdateMetadata {
    KRT_Contribution_PUT contribution;

    template <class V>
    void Fields(V& v) {
        v("contribution", contribution);
    }
};

} // namespace Velmora
