#pragma once

#include "portal/KeywordMessages.h"

namespace Velmora {

class Asset;

/// An asset's metadata as the portal takes them, by the portal's names. The account's site and the portal's field
/// rules decide which there are.
struct KRT_Contribution_PUT : OrderedMap<JsonValue> {
    /// The portal keeps what a message doesn't name. Names all that the asset has, or only what differs from what the
    /// portal is known to have (Asset::GetUnsentFields). What the user has emptied is named as empty.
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
