#pragma once

#include "catalogue/AssetEnums.h"
#include "store/PersistableRootCollection.h"
#include "store/RecordSnapshot.h"

#include <QMap>
#include <QSet>

namespace Velmora {

class Asset;
class Brief;
class FilterData;
class Release;

/// Each value is the same as that of the matching AssetType, since the types are converted by their numbers.
enum class BatchType { Photo = 10, EditorialPhoto = 20, Illustration = 30, Video = 40, EditorialVideo = 50 };

template <>
inline constexpr auto EnumMembers<BatchType> = EnumTable<BatchType>({
    {BatchType::Photo, u"Photo"},
    {BatchType::EditorialPhoto, u"EditorialPhoto"},
    {BatchType::Illustration, u"Illustration"},
    {BatchType::Video, u"Video"},
    {BatchType::EditorialVideo, u"EditorialVideo"},
});

enum class BatchStatus {
    /// The user hasn't saved the batch yet, or the portal reports a status that this program doesn't know.
    New = 10,
    /// The user has saved the batch. Its first upload creates it on the portal.
    Ready = 20,
    /// The batch is open on the portal.
    Active = 30,
    /// Either the portal has closed the batch, or the batch exists only in the catalogue and groups published assets
    /// (see IsPortfolio).
    Closed = 40,
    /// The batch is open on the portal, and the reviewers have sent some of its assets back.
    ToRevise = 50,
};

template <>
inline constexpr auto EnumMembers<BatchStatus> = EnumTable<BatchStatus>({
    {BatchStatus::New, u"New"},
    {BatchStatus::Ready, u"Ready"},
    {BatchStatus::Active, u"Active"},
    {BatchStatus::Closed, u"Closed"},
    {BatchStatus::ToRevise, u"ToRevise"},
});

enum class BatchEventType { None = -1, News = 0, Entertainment = 1, Sports = 2 };

template <>
inline constexpr auto EnumMembers<BatchEventType> = EnumTable<BatchEventType>({
    {BatchEventType::None, u"None"},
    {BatchEventType::News, u"News"},
    {BatchEventType::Entertainment, u"Entertainment"},
    {BatchEventType::Sports, u"Sports"},
});

struct BatchFields : PersistableObject {
    static constexpr qint32 StockDirtyFlag = 0x1;
    static constexpr qint32 LockedToBriefFlag = 0x2;
    static constexpr qint32 NeedsPullFlag = 0x4;
    static constexpr qint32 GoneFromKRTFlag = 0x8;

    QUuid ID;
    /// The portal's ID of the batch. Empty until the batch exists on the portal.
    QString KRTID;
    BatchType Type = BatchType::Photo;
    BatchStatus Status = BatchStatus::New;
    BatchEventType EventType = BatchEventType::None;
    QString Name;
    QString Note;
    QString BriefID;
    QString EventID;
    qint32 Flags = 0;
    /// How many contributions the batch has, as the portal last reported: all, those that await a review, those that
    /// were reviewed, and those that the user should revise.
    qint32 AssetCount = 0;
    qint32 PendingCount = 0;
    qint32 ReviewedCount = 0;
    qint32 RevisableCount = 0;
    /// Nothing uses this number. It only keeps its place in the stored record.
    qint32 SubmittedCount = 0;
    /// How many contributions the latest sync has skipped, because the catalogue has no asset for them in this batch.
    /// Somebody may have begun such a contribution on the portal's web site and abandoned it.
    qint32 LeftAloneCount = 0;
    /// How often the portal has refused the current edits. After several refusals, Macro_UpdateBatches undoes them.
    qint32 UpdateFailCount = 0;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    std::optional<DateTime> KRTCreatedAt;
    std::optional<DateTime> KRTUpdatedAt;
    std::optional<DateTime> KRTLastSubmittedAt;
    std::optional<DateTime> KRTLastContributionSubmittedAt;
    /// The batch as the portal had it before the user's edits. Stored until the portal has these edits, too.
    RecordSnapshot<BatchFields> PortalVersion;
    /// The batch as it was last sent to the portal. Stored until the portal has confirmed it.
    RecordSnapshot<BatchFields> UnconfirmedVersion;
    /// The releases whose upload this program has begun in this batch. The key is built by ReleaseUpload. The value is
    /// the portal's ID of the release, or empty if the upload may be incomplete. An entry is removed when the portal
    /// lists the release with its document.
    QMap<QString, QString> BegunReleases;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const BatchFields&) const = default;
};

/// A group of assets of one type that go to the agency together.
class Batch : public Record<BatchFields> {
public:
    /// The fields that can be edited both here and on the portal's web site. The type isn't one of them: it is only
    /// sent when the batch is created on the portal.
    static constexpr std::tuple SyncedFields{&BatchFields::Name, &BatchFields::Note, &BatchFields::BriefID,
                                             &BatchFields::EventID, &BatchFields::EventType};

    /// Creates a batch with a new ID. AddedAt is the current time.
    Batch();
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    QString KRTID() const { return Data().KRTID; }

    BatchType Type() const { return Data().Type; }

    BatchStatus Status() const { return Data().Status; }

    BatchEventType EventType() const { return Data().EventType; }

    QString Name() const { return Data().Name; }

    QString Note() const { return Data().Note; }

    /// True if the user has edited the batch, and the portal doesn't have these edits yet.
    bool StockDirty() const { return Data().Flags & BatchFields::StockDirtyFlag; }

    /// Stores whether the batch has edits that the portal lacks, and sets UpdateFailCount to 0. If `dirty` is false,
    /// also clears PortalVersion and UnconfirmedVersion, the earlier versions of the batch. They are only needed to
    /// find unsent edits.
    void SetStockDirtyAndFailCount(bool dirty);

    /// True if all SyncedFields of the two batches are equal.
    bool HasSameSyncedFields(const Batch& other) const;

    // Synchronizing the SyncedFields with the portal

    /// Updates StockDirty, the mark for edits that the portal lacks. Call this after each edit. `before` is the batch
    /// as it was before the edit. If the portal had all earlier edits, `before` is stored as PortalVersion.
    void TrackEditForPortal(const Batch& before);

    /// True if the portal needs this field, one of the SyncedFields, because its value differs from PortalVersion or
    /// UnconfirmedVersion. If the batch has neither of these versions, returns true for every field.
    bool IsUnsent(auto field) const {
        const BatchFields& f = Data();
        const auto differs = [&](const auto& earlier) { return earlier && !((*earlier).*field == f.*field); };
        return (!f.PortalVersion && !f.UnconfirmedVersion) || differs(f.PortalVersion) || differs(f.UnconfirmedVersion);
    }

    /// Stores the current values as UnconfirmedVersion. Call this before they are sent to the portal.
    void StoreSnapshotBeforePortalWrite();
    /// Stores `portalVersion` as the values that the portal has now. Edits that the user has made after sending the
    /// batch stay unsent.
    void StorePortalSnapshotForComparison(const Batch& portalVersion);
    /// Copies the values that have changed on the portal. Fields with unsent edits keep the user's values.
    void MergePortalChanges(const Batch& portalVersion);

    /// True if the batch was created for a brief.
    bool LockedToBrief() const { return Data().Flags & BatchFields::LockedToBriefFlag; }

    /// True if the next sync has to get the contributions and reviews of this batch.
    bool NeedsPull() const { return Data().Flags & BatchFields::NeedsPullFlag; }

    /// True if the portal no longer had the batch when the program last asked for it.
    bool IsGoneFromKRT() const { return Data().Flags & BatchFields::GoneFromKRTFlag; }

    /// True if the portal has more assets in this batch than the catalogue. Doesn't count those that a sync has
    /// skipped, such as abandoned uploads (see LeftAloneCount).
    bool HasContributionsWithoutAsset() const { return Data().AssetCount > LocalAssetCount() + Data().LeftAloneCount; }

    bool IsLocal() const { return Data().KRTID.isEmpty(); }

    bool IsOnKRT() const { return !IsLocal(); }

    /// True if the batch exists only here and groups published assets whose batch on the portal isn't known.
    bool IsPortfolio() const { return IsLocal() && Status() == BatchStatus::Closed; }

    bool IsEditorial() const { return IsEditorialFromType(Type()); }

    MediaType BatchMediaType() const { return MediaTypeFromType(Type()); }

    DateTime CreatedAt() const { return Data().KRTCreatedAt.value_or(Data().AddedAt); }

    /// Returns when the portal closes the batch or has closed it. Empty if the batch was never on the portal.
    std::optional<DateTime> ClosesAt() const;

    /// Returns the ID of the event that an editorial batch covers. For any other batch, returns the ID of its brief.
    QString BriefOrEventID() const { return IsEditorial() ? Data().EventID : Data().BriefID; }

    /// Sets the ID of the event or of the brief, depending on the type. So set the type first.
    void SetBriefOrEventID(const QString& id);
    /// True if the user may enter this text as the ID of a brief or an event, for a batch or an asset. It must be empty
    /// or a number of 6 to 10 digits.
    static bool BriefOrEventIDIsValid(const QString& id);

    /// Returns the brief whose ID is BriefOrEventID(). Null if the catalogue has no such brief.
    std::shared_ptr<Velmora::Brief> Brief() const;

    // Texts for the user

    QString TypeStr() const { return TypeAsStr(Type()); }

    QString StatusStr() const { return StatusAsStr(Status()); }

    QString EventTypeStr() const { return EventTypeAsStr(EventType()); }

    /// Returns a name for a batch that the user hasn't named: its type and today's date.
    QString DefaultName() const;
    QString NameWithCount() const;

    // The batch's assets

    /// Returns the IDs of the batch's assets. They aren't stored with the batch: the asset collection adds and removes
    /// them.
    const QSet<QUuid>& AssetIDs() const { return assetIDs_; }

    int LocalAssetCount() const { return int(assetIDs_.size()); }

    std::vector<std::shared_ptr<Asset>> Assets() const;

    /// Returns the asset whose picture represents the batch, or null if the batch is empty.
    std::shared_ptr<Asset> FirstAsset() const;

    /// Returns the releases of all assets of the batch, without duplicates.
    std::vector<std::shared_ptr<Release>> Releases() const;

    /// The asset collection calls these two functions when an asset joins or leaves the batch. They notify all lists
    /// that show the batch, unless `quiet` is true.
    void AddAsset(const QUuid& assetID, bool quiet = false);
    void RemoveAsset(const QUuid& assetID);

    /// Sets the batch's assets after the catalogue was loaded. `coverAssetID` is the asset whose picture represents the
    /// batch.
    void SetAssets(QSet<QUuid> assetIDs, const QUuid& coverAssetID);

    /// Returns how many assets the portal accepts in a batch of this type.
    int MaxAssetCount() const;

    /// Returns how many assets the batch will have on the portal once the queued assets are uploaded.
    int VirtualAssetCount() const;
    QString WarningInsufficientSlots() const;

    /// Returns the path of the first asset's thumbnail, or an empty text if the batch is empty.
    QString LargeThumbFilePath() const;

    // What the user may do

    bool AllowEdit() const;

    bool AllowBriefOrEventEdit() const { return AllowEdit() && IsLocal(); }

    /// Returns why this batch can't be changed to `type`, as a text for the user. Empty if it can.
    QString CanMoveToBatchTypeStr(BatchType type) const;

    bool AllowEventType() const { return Type() == BatchType::EditorialVideo; }

    bool AllowViewBrief() const { return Brief() != nullptr; }

    bool AllowViewOnKRTSite() const { return IsOnKRT(); }

    /// False while an asset of the batch is being uploaded or moved to another batch.
    bool AllowDelete() const;

    /// Starts to delete the batch with its assets, and returns immediately.
    void Delete();

    /// True if `other` is this batch. Null stands for all batches. So far, nothing uses this.
    bool Matches(const Batch* other) const { return !other || other == this; }

    /// True if the batch list shows batches of this status and type. The user chooses them above the list.
    bool AllowShowInList() const;

    /// True if the batch list shows this batch while `filter` is set.
    bool PassesFilter(const FilterData& filter) const;

    /// Returns a copy of `batch` for the user to edit. If `batch` is null, returns a new batch for `brief` and `type`.
    /// If `brief` is null too, ignores `type`, and the new batch has the type of the batch that was added last. The
    /// caller adds the result to the catalogue when the user has confirmed it.
    static std::shared_ptr<Batch> PrepareBatch(const std::shared_ptr<Batch>& batch,
                                               const std::shared_ptr<Velmora::Brief>& brief = {},
                                               MediaType type = MediaType::None);

    // Texts and conversions of the enumerations

    static QString TypeAsStr(BatchType type);
    static QString StatusAsStr(BatchStatus status);
    static QString EventTypeAsStr(BatchEventType type);
    static MediaType MediaTypeFromType(BatchType type);
    static bool IsEditorialFromType(BatchType type);
    static BatchType TypeForAssetType(AssetType type);
    static BatchType TypeForMediaType(MediaType type);

private:
    static RecordSnapshot<BatchFields> CopyWithoutSnapshots(const Batch& batch);
    void NotifyAssetsChanged();

    QSet<QUuid> assetIDs_;
    /// The asset whose picture represents the batch. It only changes when this asset leaves the batch.
    QUuid firstAssetID_;
};

} // namespace Velmora
