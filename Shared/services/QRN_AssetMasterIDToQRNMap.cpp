#include "services/QRN_AssetMasterIDToQRNMap.h"

#include "runtime/Dbs.h"
#include "runtime/Util.h"
#include "services/QRN.h"
#include "services/ServiceProtocol.h"
#include "settings/Admin.h"

namespace Velmora {

const QRN_Asset* QRN_AssetForKey::GetQRNAsset(QRNKey key) const {
    return (QRN::KeyIsQuarrin(key) ? QUARRIN : LUMBRE).get();
}

void QRN_AssetForKey::SetQRNAsset(QRNKey key, std::shared_ptr<const QRN_Asset> asset) {
    (QRN::KeyIsQuarrin(key) ? QUARRIN : LUMBRE) = std::move(asset);
    IsValid = true;
}

void QRN_AssetMasterIDToQRNMap::TryAddID(bool video, QRN_AssetForKey entry) {
    auto& [entries, indexes] = kinds_[video];
    if (const auto found = indexes.constFind(entry.MasterID); found != indexes.cend()) {
        entries[*found].ConfirmedByArtistSearch |= entry.DiscoveredByArtistSearch;
        return;
    }
    indexes.insert(entry.MasterID, entries.size());
    entries.push_back(std::move(entry));
}

void QRN_AssetMasterIDToQRNMap::SetForID(QRNKey key, bool video, const QString& masterID,
                                         std::shared_ptr<const QRN_Asset> asset) {
    auto& [entries, indexes] = kinds_[video];
    const bool isVideo = dynamic_cast<const QRN_Video*>(asset.get()) != nullptr;
    if (const auto found = indexes.constFind(masterID); found != indexes.cend())
        entries[*found].SetQRNAsset(key, isVideo == video ? std::move(asset) : nullptr);
}

void QRN_AssetMasterIDToQRNMap::ReclassifyUnfoundImagesAsVideos() {
    for (QRN_AssetForKey& entry : std::exchange(kinds_[false], {}).entries) {
        const bool isVideo = !entry.IsOnQUARRIN();
        TryAddID(isVideo, std::move(entry));
    }
}

void QRN_AssetMasterIDToQRNMap::UpdateQRNArtistNamesToAdmin() const {
    QStringList names;
    QHash<QString, qint32> useCounts;
    for (const Kind& kind : kinds_)
        for (const auto& entry : kind.entries)
            if (entry.OnKRT && entry.QUARRIN && !entry.QUARRIN->artist.isEmpty()
                && ++useCounts[entry.QUARRIN->artist] == 1)
                names << entry.QUARRIN->artist;
    // If no names were found, keep the stored ones, because the import searches for new assets by these names.
    if (names.isEmpty())
        return;
    // AddQuarrinArtistName copies all data of the account, so call it only once for each name, not for each asset. Then
    // set the numbers of assets in one step.
    Admin& admin = Dbs::Admin();
    admin.ResetQuarrinArtistNames();
    for (const QString& name : names)
        admin.AddQuarrinArtistName(name);
    admin.Change([&](AdminFields& f) {
        for (auto& [name, count] : f.QuarrinArtistNames)
            count = useCounts.value(name);
    });
}

void QRN_AssetMasterIDToQRNMap::DiscardAssetDetailsToSaveMemory() {
    for (Kind& kind : kinds_)
        for (auto& entry : kind.entries)
            entry.LUMBRE = entry.QUARRIN = nullptr;
}

QStringList QRN_AssetMasterIDToQRNMap::GetMasterIDs(bool videos, bool onlyDiscovered) const {
    QStringList ids;
    for (const auto& entry : Entries(videos))
        if (!onlyDiscovered || entry.DiscoveredByArtistSearch)
            ids << entry.MasterID;
    return ids;
}

std::vector<QStringList> QRN_AssetMasterIDToQRNMap::CreateMasterIDPages(bool videos, bool onlyDiscovered) const {
    return Util::SplitInGroups(GetMasterIDs(videos, onlyDiscovered), ServiceProtocol::Images::PageSize);
}

} // namespace Velmora
