#include "submission/Releases.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

#include <QFileInfo>

namespace Velmora {

namespace {

std::vector<std::shared_ptr<Asset>> AssetsWith(const QUuid& releaseID) {
    std::vector<std::shared_ptr<Asset>> users;
    for (const auto& asset : Dbs::Assets())
        if (asset->ReleaseRefs().Contains(releaseID))
            users.push_back(asset);
    return users;
}

} // namespace

Releases::Item Releases::GetForHash(const QByteArray& hash) const {
    if (hash.isEmpty())
        return {};
    const auto found = std::find_if(begin(), end(), [&](const Item& release) {
        return release->Data().FileHash == hash || release->Data().ScaledFileHash == hash;
    });
    return found == end() ? Item() : *found;
}

Releases::Item Releases::GetForName(const QString& name) const {
    Item newest;
    for (const Item& release : *this) {
        const QString own = release->Name();
        const bool matches = Util::StringEquals(own, name) || Util::StringEquals(own.left(own.lastIndexOf('.')), name);
        if (matches && (!newest || release->Data().AddedAt > newest->Data().AddedAt))
            newest = release;
    }
    return newest;
}

Releases::Item Releases::AddOrUpdate(const Item& release, std::optional<QUuid> origin) {
    Item stored = release;
    const auto merged = Merge(stored);
    if (merged == Merged::Added)
        NotifyItemAdded(stored, true, origin);
    if (merged == Merged::Changed) {
        NotifyItemChanged(stored, true, origin);
        for (const auto& asset : AssetsWith(stored->ID()))
            asset->UpdateStatusAfterEdit(true);
    }
    return stored;
}

void Releases::Remove(const Item& release) {
    Take(release->ID());
    for (const auto& asset : AssetsWith(release->ID())) {
        const auto copy = std::make_shared<Asset>(*asset);
        copy->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Remove(release->ID()); });
        Dbs::Assets().AddOrUpdate(copy, false)->UpdateStatusAfterEdit(true);
    }
    NotifyItemRemoved(release, true);
}

int Releases::UseCount(const QUuid& releaseID) const {
    const auto& assets = Dbs::Assets().Values();
    if (countedAssets_ != assets.Chunks()) {
        countedAssets_ = assets.Chunks();
        useCounts_.clear();
        assets.ForEach([&](const auto& asset) {
            for (const ReleaseRef& ref : asset->ReleaseRefs->Refs)
                ++useCounts_[ref.ReleaseID];
        });
    }
    return useCounts_.value(releaseID);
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
        const auto copy = std::make_shared<Release>(*release);
        copy->Change([&](ReleaseFields& f) {
            if (!scaled.isEmpty())
                f.ScaledFileHash = scaled;
            if (!file.isEmpty())
                f.FileHash = file;
        });
        AddOrUpdate(copy);
    }
}

} // namespace Velmora
