#pragma once

#include "services/QRNKey.h"
#include "services/QRN_Assets.h"

#include <QHash>

namespace Velmora {

/// What an import of the user's portfolio knows about one published asset.
struct QRN_AssetForKey {
    QString MasterID;
    /// True if the import has added this entry because a search for the artist found the asset. The other entries come
    /// from the catalogue or from sales.
    bool DiscoveredByArtistSearch = false;
    /// The flags PublishedValid, PublishedLUMBRE and PublishedQUARRIN of the asset in the catalogue, as they were
    /// before the import.
    bool WasValid = false, WasOnLUMBRE = false, WasOnQUARRIN = false;
    /// True if the asset certainly belongs to the user, because it has a contribution on the portal or has been sold.
    bool OnKRT = false;

    /// True if the search for the artist has found this asset, but the import already knew it, for example from the
    /// catalogue.
    bool ConfirmedByArtistSearch = false;
    /// True if the image API has answered a request for this asset, even if it didn't find the asset.
    bool IsValid = false;
    /// The asset as the image API described it for each brand. Null if the API didn't find it there.
    std::shared_ptr<const QRN_Asset> LUMBRE = {}, QUARRIN = {};

    bool IsOnLUMBRE() const { return LUMBRE != nullptr; }

    bool IsOnQUARRIN() const { return QUARRIN != nullptr; }

    /// True if the asset is on the web site of the account's brand. Call this and the next two functions only on the
    /// main thread, since they read the account.
    bool IsOnWebsite() const { return GetQRNAsset(QRNKey::AccountSite) != nullptr; }

    const QRN_Asset* GetQRNAsset(QRNKey key) const;
    void SetQRNAsset(QRNKey key, std::shared_ptr<const QRN_Asset> asset);
};

/// The published assets that an import of the user's portfolio deals with. The program knows some of them beforehand,
/// and finds others by a search for the artist's name. Photos and videos are stored separately, each in the order in
/// which they were added.
class QRN_AssetMasterIDToQRNMap {
public:
    const std::vector<QRN_AssetForKey>& Entries(bool videos) const { return kinds_[videos].entries; }

    const std::vector<QRN_AssetForKey>& Images() const { return Entries(false); }

    const std::vector<QRN_AssetForKey>& Videos() const { return Entries(true); }

    qsizetype Count() const { return qsizetype(Images().size() + Videos().size()); }

    /// Adds an entry, unless the asset already has one. If it has one, and the new entry comes from the search for the
    /// artist, sets ConfirmedByArtistSearch of the old entry, because the search has found a known asset.
    void TryAddID(bool video, QRN_AssetForKey entry);

    /// Stores the image API's answer in the entry with this master ID, if there is one. An answer of the wrong kind,
    /// such as a video for a photo, counts as not found.
    void SetForID(QRNKey key, bool video, const QString& masterID, std::shared_ptr<const QRN_Asset> asset);

    /// Moves the images that weren't found on Quarrin to the videos. They may be videos, since some royalty statements
    /// don't say what kind of asset was sold.
    void ReclassifyUnfoundImagesAsVideos();

    /// Replaces the account's artist names with those of the assets that certainly belong to the user. Changes nothing
    /// if there are no such names.
    void UpdateQRNArtistNamesToAdmin() const;

    /// Deletes the image API's answers, which use most of the memory. Keeps the master IDs and their flags.
    void DiscardAssetDetailsToSaveMemory();

    QStringList GetMasterIDs(bool videos, bool onlyDiscovered) const;

    /// Returns the master IDs in groups. Each group is small enough for one request to the image API.
    std::vector<QStringList> CreateMasterIDPages(bool videos, bool onlyDiscovered) const;

private:
    struct Kind {
        std::vector<QRN_AssetForKey> entries;
        QHash<QString, size_t> indexes;
    };

    std::array<Kind, 2> kinds_;
};

} // namespace Velmora
