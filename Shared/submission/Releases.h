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

    /// By the digest of its document, or of the picture made of it. None for an empty one.
    Item GetForHash(const QByteArray& hash) const;

    /// Whether the text means the name of a release or document: in any case, and with or without the extension of a
    /// file. "Ana M" is not "Ana M. Sousa".
    static bool MatchesName(const QString& name, const QString& text);

    /// The same where the dots of an i count: "Sila" is not "Sıla".
    static bool MatchesSpelling(const QString& name, const QString& text);
    static bool MatchesSpelling(const Release& release, const QString& text);

    /// Those that are written so come before those with other dots. Of each, by their own name first, then by that of
    /// their document, and the newest first.
    std::vector<Item> GetAllForName(const QString& name) const;

    /// The first of those.
    Item GetForName(const QString& name) const;

    /// Stores a new release, or gives the stored one the values of an edited copy. Returns the stored one. The assets
    /// that it covers are checked anew when it changed.
    Item AddOrUpdate(const Item& release);

    /// Takes the release off all its assets and out of the catalogue: in short turns, as there may be thousands of
    /// them.
    Task<> Remove(QUuid releaseID);

    /// The number of assets that have it.
    int UseCount(const QUuid& releaseID) const { return int(uses_.GetAssetIDs(releaseID).size()); }

    /// The releases that the batch's assets have, each once.
    std::vector<Item> GetForBatch(const QUuid& batchID) const;

    /// Looks for the digests that releases lack, as far as their files are still there.
    Task<> CalcMissingHashes();

private:
    /// Calls `action` with each asset that has the release: in short turns, as there may be thousands of them.
    Task<> ForEachAsset(QUuid releaseID, std::function<void(Asset&)> action);

    mutable ReleaseUses uses_;
};

} // namespace Velmora
