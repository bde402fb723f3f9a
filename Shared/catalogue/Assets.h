#pragma once

#include "catalogue/Asset.h"
#include "store/RecordIndex.h"

namespace Velmora {

/// The catalogue: all assets of the account.
class Assets final : public PersistableRootCollection<Asset> {
public:
    /// Background work passes this ID as `changeID` to AddOrUpdate. The asset form then knows that the user hasn't made
    /// the change.
    static const QUuid BackgroundChangeID;

    PersistID FileFormat() const override { return PersistID::Make(6); }

    QString NameForFile() const override { return QStringLiteral("Assets"); }

    // These functions return null if no asset has this ID or hash. They also return null for an empty ID or hash, and
    // for the Lumbre ID -1, which means "none".

    Item GetForKRTID(const QString& id) const;
    Item GetForMasterID(const QString& id) const;
    Item GetForLumbreID(qint64 id) const;
    Item GetForFileHash(const QByteArray& hash) const;
    Item GetForRasterHash(const QByteArray& hash) const;

    /// If the user moves an uploaded asset to another batch, a copy is made there, and the original is marked as
    /// deleted. Returns true if that copy still exists, in the catalogue or at least on the portal.
    bool HasCopyInOtherBatch(const Asset& original) const;

    /// Finds an asset by its ID as links in pages contain it: in lower case, with hyphens and without braces.
    Item GetForID(const QString& id) const;

    /// Returns the assets in the upload queue, unsorted.
    std::vector<Item> UploadQueue() const;

    /// Returns the first asset in the upload queue that isn't being uploaded and for which `mayStart` returns true.
    /// Null if there is none.
    Item GetNextUploadAsset(const std::function<bool(const Asset&)>& mayStart = {}) const;

    /// True while uploads are running. Queued assets can't be moved to another batch then.
    bool AreUploadsRunning() const { return areUploadsRunning_; }

    void MarkUploadsRunning(bool on) { areUploadsRunning_ = on; }

    /// Returns how many assets left the upload queue when the catalogue was loaded, because one of their releases was
    /// missing.
    int UnqueuedForMissingReleaseCount() const { return unqueuedForMissingReleaseCount_; }

    /// Adds a new asset, or copies the values of an edited copy to the asset in the catalogue. Returns the asset in the
    /// catalogue. Unless `keepUndo` is true, this clears the undo history, because an undo could restore outdated
    /// values. Listeners receive `changeID` with the change.
    Item AddOrUpdate(const Item& asset, bool keepUndo, std::optional<QUuid> changeID = {});

    /// Removes the asset from the catalogue and from its batch. Asset::Delete also removes it from reviews, and deletes
    /// its previews and the program's copies of its files.
    void Remove(const Item& asset);

    void Clear() override;

protected:
    Task<> OnLoaded() override;

private:
    friend class Asset;
    friend class AssetProperties;

    /// Indexes that find assets by other keys than their ID, and the IDs of the queued assets. AssetProperties::Change
    /// keeps them up to date.
    struct Indexes {
        template <typename Key>
        using Index = RecordIndex<Asset, Key>;
        Index<QString> byKRTID{[](const AssetFields& f) { return f.KRTID; }};
        Index<QString> byMasterID{[](const AssetFields& f) { return f.MasterID; }};
        Index<qint64> byLumbreID{[](const AssetFields& f) { return f.LumbreID; }, -1};
        Index<QByteArray> byFileHash{[](const AssetFields& f) { return f.File.Digest; }};
        Index<QByteArray> byRasterHash{[](const AssetFields& f) { return f.Raster->File.Digest; }};
        Index<QUuid> byOrigin{[](const AssetFields& f) { return f.Origin; }};
        QSet<QUuid> uploadQueue;

        /// Builds all indexes in parallel on the thread pool.
        static Task<Indexes> BuildAsync(RecordTable<AssetFields> assets);
        /// Updates the indexes after a change. `before` is null for a new asset, `after` for a removed one.
        void Update(const AssetFields* before, const AssetFields* after);
    };

    struct LoadSummary;
    static LoadSummary FindAssetsToUpdateAfterLoading(const RecordTable<AssetFields>& assets);
    void RemoveMissingRelease(Asset& asset, const QUuid& releaseID);
    void MoveToRecoveryBatches(const std::vector<QUuid>& assetsWithoutBatch);

    mutable Indexes indexes_;
    /// The highest position that any asset ever had in the upload queue.
    qint32 lastUploadOrder_ = 0;
    bool areUploadsRunning_ = false;
    int unqueuedForMissingReleaseCount_ = 0;
};

} // namespace Velmora
