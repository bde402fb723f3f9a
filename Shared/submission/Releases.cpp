#include "submission/Releases.h"

#include "base/Turns.h"
#include "catalogue/Assets.h"
#include "media/FileKind.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

#include <QFileInfo>

namespace Velmora {

Releases::Item Releases::GetForHash(const QByteArray& hash) const {
    if (hash.isEmpty())
        return {};
    const auto found = std::find_if(begin(), end(), [&](const Item& release) {
        return release->Data().FileHash == hash || release->Data().ScaledFileHash == hash;
    });
    return found == end() ? Item() : *found;
}

static bool HasName(const QString& own, const QString& wanted) {
    return Util::StringEquals(own, wanted)
           || (Util::StringEquals(own.left(own.lastIndexOf('.')), wanted) && FileKindOf(own) != FileKind::Other);
}

bool Releases::IsWritten(const QString& name, const QString& text) {
    return HasName(name.normalized(QString::NormalizationForm_C), text.normalized(QString::NormalizationForm_C));
}

bool Releases::IsWritten(const Release& release, const QString& text) {
    return IsWritten(release.Name(), text) || IsWritten(release.FileName(), text);
}

bool Releases::IsMeant(const QString& name, const QString& text) {
    return HasName(Util::Comparable(name), Util::Comparable(text));
}

std::vector<Releases::Item> Releases::Named(const QString& name) const {
    std::vector<Item> found;
    // Who has given it the model's name may still know it by that of its file.
    std::ranges::copy_if(*this, std::back_inserter(found), [&](const Item& release) {
        return IsMeant(release->Name(), name) || IsMeant(release->FileName(), name);
    });
    std::ranges::stable_sort(found, std::greater(), [&](const Item& release) {
        const bool isCalledSo = Util::StringEquals(Util::Comparable(release->Name()), Util::Comparable(name));
        return std::tuple(IsWritten(*release, name), isCalledSo, release->Data().AddedAt);
    });
    return found;
}

Releases::Item Releases::GetForName(const QString& name) const {
    const auto found = Named(name);
    return found.empty() ? Item() : found.front();
}

Releases::Item Releases::AddOrUpdate(const Item& release) {
    Item stored = release;
    const auto merged = Merge(stored);
    if (merged == Merged::Added)
        NotifyItemAdded(stored, true);
    if (merged == Merged::Changed) {
        NotifyItemChanged(stored, true);
        Forget(ForEachUser(stored->ID(), [](Asset& asset) { asset.UpdateStatusAfterEdit(true); }));
    }
    return stored;
}

Task<> Releases::Remove(QUuid releaseID) {
    co_await ForEachUser(releaseID, [releaseID](const Asset& asset) {
        const auto copy = std::make_shared<Asset>(asset);
        copy->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Remove(releaseID); });
        copy->UpdateStatusAfterEdit(true);
        Dbs::Assets().AddOrUpdate(copy, false);
    });
    // It goes last: whenever the catalogue is saved meanwhile, no asset has a release that doesn't exist.
    if (const Item removed = Take(releaseID))
        NotifyItemRemoved(removed, true);
}

Task<> Releases::ForEachUser(QUuid releaseID, std::function<void(Asset&)> action) {
    Turns turns;
    for (const QUuid& assetID : QSet(uses_.Of(releaseID))) {
        if (turns.IsOver())
            co_await turns.Next();
        if (const auto asset = Dbs::Assets()[assetID])
            action(*asset);
    }
}

std::vector<Releases::Item> Releases::InBatch(const QUuid& batchID) const {
    std::vector<Item> found;
    for (const QUuid& id : uses_.InBatch(batchID))
        if (auto release = (*this)[id])
            found.push_back(std::move(release));
    return found;
}

Task<> Releases::CalcMissingHashes() {
    for (const Item& release : AsList()) {
        const auto before = release->Shared();
        const bool lacksScaled = before->ScaledFileHash.isEmpty();
        const bool lacksFile = before->FileHash.isEmpty();
        if (!lacksScaled && !lacksFile)
            continue;
        const QString scaledPath = release->GetImagePath(ImgSize::Release);
        const auto hashOf = [](const QString& path, bool wanted) {
            return wanted && QFileInfo::exists(path) ? Util::CalcMD5FileHash(path) : QByteArray();
        };
        const auto [scaled, file] = co_await OnPool(
            [=] { return std::pair(hashOf(scaledPath, lacksScaled), hashOf(before->FilePath, lacksFile)); });
        if (!release->IsStored() || (scaled.isEmpty() && file.isEmpty()))
            continue;
        // For its assets it stays the same release, whose upload still counts.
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
