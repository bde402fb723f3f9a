#pragma once

#include "services/QRNKey.h"
#include "services/QRN_Assets.h"

#include <QHash>

namespace Velmora {

/// All that a portfolio import knows about one master ID.
struct QRN_AssetForKey {
    QString MasterID;
    /// The catalogue and the sales didn't know the ID.
    bool DiscoveredByArtistSearch = false;
    /// The published flags of the catalogue's asset before the import.
    bool WasValid = false, WasOnLUMBRE = false, WasOnQUARRIN = false;
    /// The asset is the user's for certain: a contribution on the portal, or something that sold.
    bool OnKRT = false;

    /// The search by the artist's name found an ID that was here already.
    bool ConfirmedByArtistSearch = false;
    /// The image API answered about it, if only that it has none.
    bool IsValid = false;
    /// What it answered under each brand's key.
    std::shared_ptr<const QRN_Asset> LUMBRE = {}, QUARRIN = {};

    bool IsOnLUMBRE() const { return LUMBRE != nullptr; }

    bool IsOnQUARRIN() const { return QUARRIN != nullptr; }

    /// On the account's own site. Main thread, as are the next two.
    bool IsOnWebsite() const { return GetQRNAsset(QRNKey::AccountSite) != nullptr; }

    const QRN_Asset* GetQRNAsset(QRNKey key) const;
    void SetQRNAsset(QRNKey key, std::shared_ptr<const QRN_Asset> asset);
};

/// The master IDs of one portfolio import, images and videos apart, each in the order of their coming.
class QRN_AssetMasterIDToQRNMap {
public:
    const std::vector<QRN_AssetForKey>& Entries(bool videos) const { return kinds_[videos].entries; }

    const std::vector<QRN_AssetForKey>& Images() const { return Entries(false); }

    const std::vector<QRN_AssetForKey>& Videos() const { return Entries(true); }

    qsizetype Count() const { return qsizetype(Images().size() + Videos().size()); }

    /// An ID that is there keeps its entry. If the artist search brings it again, that is noted.
    void TryAddID(bool video, QRN_AssetForKey entry);

    /// Notes the answer about an ID that is there. An asset of the other kind counts as none.
    void SetForID(QRNKey key, bool video, const QString& masterID, std::shared_ptr<const QRN_Asset> asset);

    /// Takes the images that the agency's site lacks for videos.
    void MoveMissingImagesToVideos();

    /// Replaces the account's artist names by those that the agency gives for what is the user's for certain, if any.
    void UpdateQRNArtistNamesToAdmin() const;

    /// Lets go of the answers, which are nearly all of its size. The IDs and their flags stay.
    void ClearAnswers();

    QStringList GetMasterIDs(bool videos, bool onlyDiscovered) const;

    /// As many in each as the image API takes at once.
    std::vector<QStringList> CreateMasterIDPages(bool videos, bool onlyDiscovered) const;

private:
    struct Kind {
        std::vector<QRN_AssetForKey> entries;
        QHash<QString, size_t> indexes;
    };

    std::array<Kind, 2> kinds_;
};

} // namespace Velmora
