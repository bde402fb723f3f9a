#pragma once

#include "catalogue/AssetEnums.h"
#include "portal/KeywordMessages.h"

namespace Velmora {

class Asset;
struct KRT_Contribution;

/// An asset's metadata as the portal takes them, by the portal's names. The account's site and the portal's field
/// rules decide which there are.
struct KRT_Contribution_PUT : OrderedMap<JsonValue> {
    /// The portal keeps what a message doesn't name. What was removed is named with an empty value.
    KRT_Contribution_PUT(const Asset& asset, const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords,
                         const std::vector<FieldDef>& removed = {});

    /// The fields that the asset has no longer, while the portal's answer to a write shows that it still has them.
    static std::vector<FieldDef> RemovedButKept(const Asset& asset, const KRT_Contribution& answer);
};

struct KRT_ContributionUpdateMetadata {
    KRT_Contribution_PUT contribution;

    template <class V>
    void Fields(V& v) {
        v("contribution", contribution);
    }
};

} // namespace Velmora
