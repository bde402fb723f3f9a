#pragma once

#include "catalogue/AssetFields.h"
#include "submission/Release.h"

namespace Velmora {

/// All releases of the account.
class Releases final : public PersistableRootCollection<Release> {
public:
    PersistID FileFormat() const override { return PersistID::Of(7); }

    QString NameForFile() const override { return QStringLiteral("Releases"); }

    /// By the digest of its document, or of the picture made of it. None for an empty one.
    Item GetForHash(const QByteArray& hash) const;

    /// By its name, with or without the extension, in any case. The newest, if there are several.
    Item GetForName(const QString& name) const;

    /// Stores a new release, or gives the stored one the values of an edited copy. Returns the stored one. The assets
    /// that it covers are checked anew when it changed.
    Item AddOrUpdate(const Item& release, std::optional<QUuid> origin = {});

    /// Takes the release out of the catalogue and off all its assets.
    void Remove(const Item& release);

    /// The number of assets that have it.
    int UseCount(const QUuid& releaseID) const;

    /// Looks for the digests that releases lack, as far as their files are still there.
    Task<> CalcMissingHashes();

private:
    /// The assets as they were when the uses were last counted: the count holds until they change.
    mutable std::vector<std::shared_ptr<RecordTable<AssetFields>::Chunk>> countedAssets_;
    mutable QHash<QUuid, int> useCounts_;
};

} // namespace Velmora
