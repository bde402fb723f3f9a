#pragma once

#include "portal/KeywordMessages.h"

namespace Velmora {

class Asset;

/// The metadata of an asset, as a JSON object with the portal's names of the fields. Contains only fields that the
/// account's site has and that the portal's field rules allow.
struct KRT_Contribution_PUT : OrderedMap<JsonValue> {
    /// Adds the fields with edits that the portal doesn't have yet. If the portal hasn't read the asset's file yet,
    /// adds all fields that have a value (see Asset::GetUnsentFields).
    ///
    /// The portal keeps the old value of a field that is left out. So a field that the user has cleared is sent with an
    /// empty value.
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
