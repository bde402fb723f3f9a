/*
 * Adds releases to assets or removes them, and brings the earlier ones back on undo. Apply and
 * Restore first build the complete new list and then compare it with the current one, so an edit
 * without effect leaves the copy alone.
 */
#include "undo/UndoAssetReleases.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "submission/Releases.h"

namespace Velmora {

namespace {

/// Returns false if the asset has exactly these releases already.
bool SetReleasesIfChanged(Asset& copy, const ReleaseRefs& newRefs) {
    const auto oldIDs = copy.ReleaseRefs().IDs();
    const auto newIDs = newRefs.IDs();
    // Compares sets, so a different order is no change: A, B equals B, A.
    if (QSet<QUuid>(oldIDs.begin(), oldIDs.end()) == QSet<QUuid>(newIDs.begin(), newIDs.end()))
        return false;
    copy.SetReleaseRefs(newRefs);
    return true;
}

/// Adds these releases, except those that were deleted from the catalogue.
void AddExistingReleases(ReleaseRefs& refs, const std::vector<QUuid>& releases) {
    for (const QUuid& id : releases)
        if (Dbs::Releases().ContainsKey(id))
            refs.Add(id);
}

} // namespace

bool UndoAssetReleases::Apply(Asset& copy) {
    ReleaseRefs refs = edit_.replaceAll ? ReleaseRefs() : copy.ReleaseRefs();
    if (edit_.add)
        AddExistingReleases(refs, edit_.releases);
    else
        for (const QUuid& id : edit_.releases)
            refs.Remove(id);
    return SetReleasesIfChanged(copy, refs);
}

bool UndoAssetReleases::Restore(Asset& copy, const Asset& before) {
    ReleaseRefs refs;
    // A release may have been deleted since the edit, and the asset must not refer to it again.
    AddExistingReleases(refs, before.ReleaseRefs().IDs());
    return SetReleasesIfChanged(copy, refs);
}

QString UndoAssetReleases::DescribeEdit(bool undone) const {
    return DescribeFieldEdit(undone, Env::rsc(Phrase::Releases));
}

} // namespace Velmora
