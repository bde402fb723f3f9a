#pragma once

#include "catalogue/Asset.h"
#include "store/RecordIndex.h"

namespace Velmora {

/// The catalogue: all assets of the account.
class Assets final : public PersistableRootCollection<Asset> {
public:
    /// The origin that background work gives for its changes, so that editors can tell them from the user's.
    static const QUuid BackgroundChangeID;

    PersistID FileFormat() const override { return PersistID::Make(6); }

    QString NameForFile() const override { return QStringLiteral("Assets"); }

    // An empty key finds nothing, and neither does -1.

    Item GetForKRTID(const QString& id) const;
    Item GetForMasterID(const QString& id) const;
    Item GetForLumbreID(qint64 id) const;
    Item GetForFileHash(const QByteArray& hash) const;
    Item GetForRasterHash(const QByteArray& hash) const;

    /// Whether it has another asset of the same file, apart from those that moves have left behind.
    bool HasMovedCopyOf(const Asset& original) const;

    /// By the ID as links in pages carry it: in lower case, with hyphens, without braces.
    Item GetForID(const QString& id) const;

    /// The assets that wait for their upload, in no order.
    std::vector<Item> UploadQueue() const;

    /// The first in the queue that isn't being uploaded already, or none. It may have to meet a condition.
    Item GetNextUploadAsset(const std::function<bool(const Asset&)>& mayStart = {}) const;

    /// Whether an upload is working through the queue. Its assets stay in their batches meanwhile.
    bool IsProcessingQueue() const { return isProcessingQueue_; }

    void SetProcessingQueue(bool on) { isProcessingQueue_ = on; }

    /// How many left the queue as the catalogue was loaded, because it has lost a release of theirs.
    int UnqueuedForMissingReleaseCount() const { return unqueuedForMissingReleaseCount_; }

    /// Stores a new asset, or gives the stored one the values of an edited copy. Returns the stored one. Unless the
    /// undo history is to be kept, it is cleared, since it would bring back what was before. `changeID` is passed on to
    /// those who listen to changes.
    Item AddOrUpdate(const Item& asset, bool keepUndo, std::optional<QUuid> changeID = {});

    /// Takes the asset out, and nothing else; see Asset::Delete.
    void Remove(const Item& asset);

    void Clear() override;

protected:
    Task<> OnLoaded() override;

private:
    friend class Asset;
    friend class AssetProperties;

    /// Where to find an asset by what else it is known by. An asset's changes reach it through Asset::Change.
    struct Indexes {
        template <typename Key>
        using Index = RecordIndex<Asset, Key>;
        Index<QString> byKRTID{[](const AssetFields& f) { return f.KRTID; }};
        Index<QString> byMasterID{[](const AssetFields& f) { return f.MasterID; }};
        Index<qint64> byLumbreID{[](const AssetFields& f) { return f.LumbreID; }, -1};
        Index<QByteArray> byFileHash{[](const AssetFields& f) { return f.FileHash; }};
        Index<QByteArray> byRasterHash{[](const AssetFields& f) { return f.Raster->RasterHash; }};
        Index<QUuid> byOrigin{[](const AssetFields& f) { return f.Origin; }};
        QSet<QUuid> uploadQueue;

        /// Makes them side by side, on the pool.
        static Task<Indexes> BuildAsync(RecordTable<AssetFields> assets);
        /// The values are none where the asset wasn't there before, or isn't any more.
        void Update(const AssetFields* before, const AssetFields* after);
    };

    struct LoadSummary;
    static LoadSummary CollectLoadSummary(const RecordTable<AssetFields>& assets);
    void RemoveMissingRelease(Asset& asset, const QUuid& releaseID);
    void MoveToRecoveryBatches(const std::vector<QUuid>& assetIDs);

    mutable Indexes indexes_;
    /// The highest place that any asset ever had in the upload queue.
    qint32 lastUploadOrder_ = 0;
    bool isProcessingQueue_ = false;
    int unqueuedForMissingReleaseCount_ = 0;
};

} // namespace Velmora
