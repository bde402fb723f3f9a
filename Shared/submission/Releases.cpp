/*
 * Looks up releases by digest, name or batch, stores edits, and carries changes over to the assets
 * that refer to a release. Name searches share one comparison that tolerates a missing extension,
 * and GetForName takes the top of the ranking that GetAllForName builds. AddOrUpdate and Remove
 * reach the assets through ForEachAsset, which gets their IDs from uses_. The coroutines can pause
 * halfway, so they check afterwards that a record still exists.
 */
#include "submission/Releases.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "media/FileKind.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

#include <QFileInfo>

namespace Velmora {

Releases::Item Releases::GetForHash(const QByteArray& hash) const {
    // An empty digest would match a release that still lacks one of its two digests.
    if (hash.isEmpty())
        return {};
    const auto found = std::find_if(begin(), end(), [&](const Item& release) {
        return release->Data().FileHash == hash || release->Data().ScaledFileHash == hash;
    });
    return found == end() ? Item() : *found;
}

// Only `fullName` may lose its extension: "Ana.jpg" is cut to "Ana" and matches "ana", but the
// name "Ana" doesn't match the text "Ana.jpg". Without a dot, lastIndexOf returns -1, and left(-1)
// keeps the whole name.
static bool EqualsIgnoringExtension(const QString& fullName, const QString& searchText) {
    return Util::StringEquals(fullName, searchText)
           || (Util::StringEquals(fullName.left(fullName.lastIndexOf('.')), searchText)
               && GetFileKind(fullName) != FileKind::Other);
}

bool Releases::MatchesNameDistinguishingTurkishI(const QString& name, const QString& text) {
    // Form C makes a letter with a combining accent equal to the same letter stored as one
    // character.
    return EqualsIgnoringExtension(name.normalized(QString::NormalizationForm_C),
                                   text.normalized(QString::NormalizationForm_C));
}

bool Releases::MatchesNameDistinguishingTurkishI(const Release& release, const QString& text) {
    return MatchesNameDistinguishingTurkishI(release.Name(), text)
           || MatchesNameDistinguishingTurkishI(release.FileName(), text);
}

bool Releases::MatchesName(const QString& name, const QString& text) {
    return EqualsIgnoringExtension(Util::NormalizeForComparison(name), Util::NormalizeForComparison(text));
}

std::vector<Releases::Item> Releases::GetAllForName(const QString& name) const {
    std::vector<Item> found;
    // Also compare the name of the document. The user may have renamed the release after the photographed person, but
    // still search for the file name.
    std::ranges::copy_if(*this, std::back_inserter(found), [&](const Item& release) {
        return MatchesName(release->Name(), name) || MatchesName(release->FileName(), name);
    });
    // std::greater puts true before false and later dates before earlier ones, so (true, false,
    // May) comes before (false, true, June).
    std::ranges::stable_sort(found, std::greater(), [&](const Item& release) {
        const bool isOwnName =
            Util::StringEquals(Util::NormalizeForComparison(release->Name()), Util::NormalizeForComparison(name));
        return std::tuple(MatchesNameDistinguishingTurkishI(*release, name), isOwnName, release->Data().AddedAt);
    });
    return found;
}

Releases::Item Releases::GetForName(const QString& name) const {
    const auto found = GetAllForName(name);
    return found.empty() ? Item() : found.front();
}

Releases::Item Releases::AddOrUpdate(const Item& release) {
    Item stored = release;
    const auto merged = AddOrUpdateWithoutEvent(stored);
    if (merged == AddOrUpdateResult::Added)
        NotifyItemAdded(stored, true);
    if (merged == AddOrUpdateResult::Changed) {
        NotifyItemChanged(stored, true);
        // This method is no coroutine and can't await the task, so it may return before all assets
        // are updated.
        Forget(ForEachAsset(stored->ID(), [](Asset& asset) { asset.UpdateStatusAfterEdit(true); }));
    }
    return stored;
}

Task<> Releases::Remove(QUuid releaseID) {
    co_await ForEachAsset(releaseID, [releaseID](const Asset& asset) {
        const auto copy = std::make_shared<Asset>(asset);
        copy->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Remove(releaseID); });
        copy->UpdateStatusAfterEdit(true);
        Dbs::Assets().AddOrUpdate(copy, false);
    });
    // Remove the release last. If the catalogue is saved meanwhile, no asset may have a release that doesn't exist.
    if (const Item removed = Take(releaseID))
        NotifyItemRemoved(removed, true);
}

// Takes its parameters by value: AddOrUpdate doesn't wait for the task, so references to its
// temporaries could dangle after a pause.
Task<> Releases::ForEachAsset(QUuid releaseID, std::function<void(Asset&)> action) {
    TimeSlice timeSlice;
    // Iterates over a copy of the set. `action` may detach the release from the asset, as in
    // Remove, and other code can run during a pause; both could change the set in uses_.
    for (const QUuid& assetID : QSet(uses_.GetAssetIDs(releaseID))) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (const auto asset = Dbs::Assets()[assetID])
            action(*asset);
    }
}

bool Releases::IsUsedAtAgency(const QUuid& releaseID) const {
    using enum AssetStatus;
    return std::ranges::any_of(uses_.GetAssetIDs(releaseID), [](const QUuid& assetID) {
        const auto asset = Dbs::Assets()[assetID];
        return asset && IsOneOf(asset->Status(), {Submitted, Resubmitted, Active});
    });
}

std::vector<Releases::Item> Releases::GetForBatch(const QUuid& batchID) const {
    std::vector<Item> found;
    for (const QUuid& id : uses_.GetReleaseIDsInBatch(batchID))
        if (auto release = (*this)[id])
            found.push_back(std::move(release));
    return found;
}

Task<> Releases::CalcMissingHashes() {
    for (const Item& release : AsList()) {
        // This snapshot and the path below give the pool all it needs, so it doesn't touch the
        // release itself.
        const auto before = release->SharedData();
        const bool lacksScaled = before->ScaledFileHash.isEmpty();
        const bool lacksFile = before->FileHash.isEmpty();
        if (!lacksScaled && !lacksFile)
            continue;
        const QString scaledPath = release->GetImagePath(ImgSize::Release);
        // Returns an empty digest both for one that isn't missing and for a file that doesn't
        // exist. Below, empty means that the field keeps its value.
        const auto calcHash = [](const QString& path, bool isMissing) {
            return isMissing && QFileInfo::exists(path) ? Util::CalcMD5FileHash(path) : QByteArray();
        };
        const auto [scaled, file] = co_await OnPool(
            [=] { return std::pair(calcHash(scaledPath, lacksScaled), calcHash(before->FilePath, lacksFile)); });
        // The release may have been removed while the pool was hashing.
        if (!release->IsStored() || (scaled.isEmpty() && file.isEmpty()))
            continue;
        // Don't call AddOrUpdate here. It would mark the release as changed in all its assets, although its upload is
        // still valid.
        release->Change([&](ReleaseFields& f) {
            if (!scaled.isEmpty())
                f.ScaledFileHash = scaled;
            if (!file.isEmpty())
                f.FileHash = file;
        });
        NotifyItemChanged(release, true);
    }
}

} // namespace Velmora
