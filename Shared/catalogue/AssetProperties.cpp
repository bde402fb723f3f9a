/*
 * Swaps or edits an asset's values and then reports the change to the catalogue's indexes. Replace
 * holds on to the old values across the swap, because UpdateIndexes needs both states.
 */
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"

namespace Velmora {

void AssetProperties::Replace(std::shared_ptr<const AssetFields> next) {
    const auto before = SharedData();
    Record::Replace(std::move(next));
    if (IsStored())
        UpdateIndexes(*before);
}

bool AssetProperties::SwapIfDifferent(const AssetProperties& other) {
    if (SharedData() == other.SharedData() || Data() == other.Data())
        return false;
    Replace(other.SharedData());
    return true;
}

void AssetProperties::UpdateIndexes(const AssetFields& before) const {
    // An asset can also exist as a copy with the same ID outside the catalogue. Changes to such a
    // copy must leave the indexes alone, so only the object that the catalogue holds goes on.
    if (auto& assets = Dbs::Assets(); assets[ID()].get() == this)
        assets.indexes_.Update(&before, &Data());
}

void AssetProperties::SetTermRefs(Velmora::TermRefs refs) {
    Change([&](AssetFields& f) { f.TermRefs = std::move(refs); });
}

void AssetProperties::SetKeywords(Velmora::Keywords keywords) {
    Change([&](AssetFields& f) { f.Keywords.Edit() = std::move(keywords); });
}

void AssetProperties::SetReleaseRefs(Velmora::ReleaseRefs refs) {
    Change([&](AssetFields& f) { f.ReleaseRefs.Edit() = std::move(refs); });
}

void AssetProperties::SetVisualSuggestions(std::optional<std::vector<qint32>> terms) {
    Change([&](AssetFields& f) { f.VisualSuggestions.Edit() = std::move(terms); });
}

} // namespace Velmora
