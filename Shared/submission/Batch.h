#pragma once

#include "catalogue/AssetEnums.h"
#include "store/EarlierVersion.h"
#include "store/PersistableRootCollection.h"

#include <QMap>
#include <QSet>

namespace Velmora {

class Asset;
class Brief;
class FilterData;
class Release;

/// The kinds of batches. They have the values of the asset types.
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
    /// Not saved by the user yet, or in a state on the portal that this program doesn't know.
    New = 10,
    /// Saved here; the first upload creates it on the portal.
    Ready = 20,
    /// On the portal and open.
    Active = 30,
    /// Closed on the portal. A local batch with this status holds the published portfolio.
    Closed = 40,
    /// On the portal and open, with assets to revise.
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
    /// The portal's ID of the batch, empty as long as it exists only here.
    QString KRTID;
    BatchType Type = BatchType::Photo;
    BatchStatus Status = BatchStatus::New;
    BatchEventType EventType = BatchEventType::None;
    QString Name;
    QString Note;
    QString BriefID;
    QString EventID;
    qint32 Flags = 0;
    /// The portal's counts of contributions.
    qint32 AssetCount = 0;
    qint32 PendingCount = 0;
    qint32 ReviewedCount = 0;
    qint32 RevisableCount = 0;
    qint32 SubmittedCount = 0;
    /// Contributions that the latest sync left alone, such as one that was begun and abandoned on the web site.
    qint32 LeftAloneCount = 0;
    /// Attempts to send the batch's changes to the portal that failed in a row.
    qint32 UpdateFailCount = 0;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    std::optional<DateTime> KRTCreatedAt;
    std::optional<DateTime> KRTUpdatedAt;
    std::optional<DateTime> KRTLastSubmittedAt;
    std::optional<DateTime> KRTLastContributionSubmittedAt;
    /// The batch as the portal had it before the first edit that it lacks, and as it was sent last while nobody knows
    /// what of that has arrived. None while there are no such edits.
    EarlierVersion<BatchFields> PortalVersion;
    EarlierVersion<BatchFields> UnconfirmedVersion;
    /// The releases that were begun on the portal from here, and that it hasn't shown with their documents since, by
    /// what ReleaseUpload calls them. One whose document it has taken has its ID; any other may have broken off.
    QMap<QString, QString> BegunReleases;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const BatchFields&) const = default;
};

/// A group of assets of one kind that goes to the agency's portal together.
class Batch : public Record<BatchFields> {
public:
    /// What both the user and the portal's web site may still change of a batch that the portal has. The type is sent
    /// too, but only with a new batch.
    static constexpr std::tuple SyncedFields{&BatchFields::Name, &BatchFields::Note, &BatchFields::BriefID,
                                             &BatchFields::EventID, &BatchFields::EventType};

    /// A new batch, made now.
    Batch();
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    QString KRTID() const { return Data().KRTID; }

    BatchType Type() const { return Data().Type; }

    BatchStatus Status() const { return Data().Status; }

    BatchEventType EventType() const { return Data().EventType; }

    QString Name() const { return Data().Name; }

    QString Note() const { return Data().Note; }

    /// Whether the portal lacks changes that were made here.
    bool StockDirty() const { return Data().Flags & BatchFields::StockDirtyFlag; }

    /// Forgets earlier attempts to send the changes, too. Without changes, the portal has all.
    void SetStockDirtyAndFailCount(bool dirty);

    /// Whether the portal would be sent the same of both.
    bool HasSameSyncedFields(const Batch& other) const;

    // What the portal lacks of it, and what it has that is new here.

    /// The user has edited this copy, which was like `before`.
    void TrackEdit(const Batch& before);

    /// Whether the portal has to be sent this one of the SyncedFields.
    bool IsUnsent(auto field) const {
        const BatchFields& f = Data();
        const auto differs = [&](const auto& earlier) { return earlier && !((*earlier).*field == f.*field); };
        return (!f.PortalVersion && !f.UnconfirmedVersion) || differs(f.PortalVersion) || differs(f.UnconfirmedVersion);
    }

    /// The portal is being sent the batch as it is now.
    void TrackWrite();
    /// The portal has it as it was then.
    void ConfirmWrite(const Batch& portalVersion);
    /// Takes over what has changed in the batch as the portal has it now. The user's edits since then hold.
    void MergePortalChanges(const Batch& portalVersion);

    /// Whether it was made for a brief.
    bool LockedToBrief() const { return Data().Flags & BatchFields::LockedToBriefFlag; }

    /// Whether the portal has told of a change, and no sync got through its contributions and reviews since.
    bool NeedsPull() const { return Data().Flags & BatchFields::NeedsPullFlag; }

    /// Whether the portal no longer had it when it was last asked.
    bool IsGoneFromKRT() const { return Data().Flags & BatchFields::GoneFromKRTFlag; }

    /// Whether the portal has contributions of which the catalogue should have an asset, and has none.
    bool HasContributionsWithoutAsset() const { return Data().AssetCount > LocalAssetCount() + Data().LeftAloneCount; }

    bool IsLocal() const { return Data().KRTID.isEmpty(); }

    bool IsOnKRT() const { return !IsLocal(); }

    /// Whether it stands for the published assets of its type that belong to no known batch.
    bool IsPortfolio() const { return IsLocal() && Status() == BatchStatus::Closed; }

    bool IsEditorial() const { return IsEditorialFromType(Type()); }

    MediaType BatchMediaType() const { return MediaTypeFromType(Type()); }

    DateTime CreatedAt() const { return Data().KRTCreatedAt.value_or(Data().AddedAt); }

    /// When the portal closes it, or has closed it. None as long as it was never there.
    std::optional<DateTime> ClosesAt() const;

    /// The event that an editorial batch covers, or the brief that another one answers. Set the type first.
    QString BriefOrEventID() const { return IsEditorial() ? Data().EventID : Data().BriefID; }

    void SetBriefOrEventID(const QString& id);
    /// One rule for both, and for the assets that take the ID over.
    static bool BriefOrEventIDIsValid(const QString& id);

    /// The agency's call that it answers, or none.
    std::shared_ptr<Velmora::Brief> Brief() const;

    // Texts for the user

    QString TypeStr() const { return TypeAsStr(Type()); }

    QString StatusStr() const { return StatusAsStr(Status()); }

    QString EventTypeStr() const { return EventTypeAsStr(EventType()); }

    /// What a batch is called that the user gives no name.
    QString DefaultName() const;
    QString NameWithCount() const;

    // Its assets

    /// The assets that belong to the batch. The asset collection keeps them up to date; they are not stored.
    const QSet<QUuid>& AssetIDs() const { return assetIDs_; }

    int LocalAssetCount() const { return int(assetIDs_.size()); }

    std::vector<std::shared_ptr<Asset>> Assets() const;

    /// The one whose picture stands for the batch, or none.
    std::shared_ptr<Asset> FirstAsset() const;

    /// The releases that its assets have, each once.
    std::vector<std::shared_ptr<Release>> Releases() const;

    /// Tells the batch that an asset has joined or left it. The batch is announced as changed, unless `quiet`.
    void AddAsset(const QUuid& assetID, bool quiet = false);
    void RemoveAsset(const QUuid& assetID);

    /// Tells it all its assets at once, after loading. The first one is its cover.
    void SetAssets(QSet<QUuid> assetIDs, const QUuid& first);

    /// The assets that the portal takes in a batch of this type.
    int MaxAssetCount() const;

    /// The places taken on the portal, with those that queued assets will take.
    int VirtualAssetCount() const;
    QString WarningInsufficientSlots() const;

    /// Empty, or the picture of its first asset.
    QString LargeThumbFilePath() const;

    // What the user may do

    bool AllowEdit() const;

    bool AllowBriefOrEventEdit() const { return AllowEdit() && IsLocal(); }

    /// Why it may not become a batch of that type. Empty when it may.
    QString CanMoveToBatchTypeStr(BatchType type) const;

    bool AllowEventType() const { return Type() == BatchType::EditorialVideo; }

    bool AllowViewBrief() const { return Brief() != nullptr; }

    bool AllowViewOnKRTSite() const { return IsOnKRT(); }

    /// Not while one of its assets is being uploaded, or moved.
    bool AllowDelete() const;

    /// Deletes it with its assets.
    void Delete();

    /// Whether a list that is narrowed to that batch, or to none, shows what this one holds.
    bool Matches(const Batch* other) const { return !other || other == this; }

    /// Whether the batch list's choice of states and kinds includes it.
    bool AllowShowInList() const;

    /// Whether it is in the list that this filter leaves.
    bool PassesFilter(const FilterData& filter) const;

    // Batches as a whole

    /// What the user edits to change this batch, or to make a new one (none). A new one is for a brief, if there is
    /// one, and for its kind of media. It is not in the catalogue.
    static std::shared_ptr<Batch> PrepareBatch(const std::shared_ptr<Batch>& batch,
                                               const std::shared_ptr<Velmora::Brief>& brief = {},
                                               MediaType type = MediaType::None);

    // The texts and relations of the enumerations

    static QString TypeAsStr(BatchType type);
    static QString StatusAsStr(BatchStatus status);
    static QString EventTypeAsStr(BatchEventType type);
    static MediaType MediaTypeFromType(BatchType type);
    static bool IsEditorialFromType(BatchType type);
    static BatchType TypeForAssetType(AssetType type);
    static BatchType TypeForMediaType(MediaType type);

private:
    static EarlierVersion<BatchFields> CopyWithoutEarlierVersions(const Batch& batch);
    void NotifyAssetsChanged();

    QSet<QUuid> assetIDs_;
    /// The batch's cover: it stays the same while other assets come and go.
    QUuid firstAssetID_;
};

} // namespace Velmora
