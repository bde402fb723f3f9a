#pragma once

#include "submission/Release.h"
#include "submission/ReleaseUses.h"

namespace Velmora {

class Asset;

/// All releases of the account.
class Releases final : public PersistableRootCollection<Release> {
public:
    PersistID FileFormat() const override { return PersistID::Make(7); }

    QString NameForFile() const override { return QStringLiteral("Releases"); }

    /// Returns the release whose document or scaled picture has this MD5 digest. Null if there is none, or if `hash` is
    /// empty.
    Item GetForHash(const QByteArray& hash) const;

    /// True if `text` matches `name`, which is the name of a release or document. Upper and lower case don't matter,
    /// and `text` may lack the file extension: "ana" matches "Ana.jpg". But "Ana M" doesn't match "Ana M. Sousa",
    /// because ". Sousa" is no file extension.
    static bool MatchesName(const QString& name, const QString& text);

    /// Like MatchesName, but distinguishes "i" from the Turkish "ı": "Sila" doesn't match "Sıla".
    static bool MatchesNameDistinguishingTurkishI(const QString& name, const QString& text);
    static bool MatchesNameDistinguishingTurkishI(const Release& release, const QString& text);

    /// Returns all releases whose own name or document's name matches `name` (see MatchesName). The best match comes
    /// first: the exact spelling (see MatchesNameDistinguishingTurkishI) counts most, then a match of the release's own
    /// name. Among equal matches, the release that was added last comes first.
    std::vector<Item> GetAllForName(const QString& name) const;

    /// Returns the first release of GetAllForName, or null.
    Item GetForName(const QString& name) const;

    /// Stores a new release, or copies the values of an edited copy to the stored release. Returns the stored release.
    /// If it has changed, the status of its assets is updated, too.
    Item AddOrUpdate(const Item& release);

    /// Removes the release from all its assets and then from the catalogue. Works in time slices, since there may be
    /// thousands of assets.
    Task<> Remove(QUuid releaseID);

    /// Returns how many assets have this release.
    int UseCount(const QUuid& releaseID) const { return int(uses_.GetAssetIDs(releaseID).size()); }

    /// True if a submitted or published asset has this release. The agency keeps the release as it is until the user
    /// submits the asset again.
    bool IsUsedAtAgency(const QUuid& releaseID) const;

    /// Returns the releases of all assets in this batch, without duplicates.
    std::vector<Item> GetForBatch(const QUuid& batchID) const;

    /// Calculates missing digests of releases whose files still exist.
    Task<> CalcMissingHashes();

private:
    /// Calls `action` with each asset that has the release. Works in time slices, since there may be thousands of
    /// assets.
    Task<> ForEachAsset(QUuid releaseID, std::function<void(Asset&)> action);

    mutable ReleaseUses uses_;
};

} // namespace Velmora
