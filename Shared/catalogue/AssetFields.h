#pragma once

#include "catalogue/AssetEnums.h"
#include "catalogue/Keywords.h"
#include "catalogue/TermRefs.h"
#include "store/EarlierVersion.h"
#include "store/Records.h"
#include "store/SparseField.h"
#include "submission/ReleaseRefs.h"

#include <optional>
#include <vector>

namespace Velmora {

struct AssetFields;
struct Country;

/// The booleans of an asset, as bits of one stored word.
enum class AssetFlag : quint32 {
    /// The portal lacks something that was changed here.
    StockDirty = 0x1,
    TPlusNominated = 0x2,
    HasRelease = 0x4,
    IsDeleted = 0x8,
    ReImported = 0x10,
    /// The two flags behind this one are known.
    PublishedValid = 0x20,
    PublishedLUMBRE = 0x40,
    PublishedQUARRIN = 0x80,
    TPlusAccepted = 0x100,
    EditorialUseOnly = 0x200,
    ExclusiveToQuarrin = 0x400,
    ReadyForSale = 0x800,
    ReviewerNominatedForTPlus = 0x1000,
    Audio = 0x2000,
    ExclusiveCoverage = 0x4000,
    HasThumbWithoutWatermark = 0x8000,
    SubmittedWithVL = 0x10000,
    /// The portal may have a contribution for it, but not all of its files and fields yet: an upload is under way, or
    /// was cut short. The next upload clears that up.
    PartlyUploaded = 0x20000,
    /// Nobody knows yet whether its latest submission has reached the portal. The next upload or sync finds out.
    SubmissionInDoubt = 0x40000,
    /// The portal has nothing of it yet, or a new file, and may put what it reads there in the place of what it was
    /// sent.
    /// So a write names all that the asset has, until one has gone well.
    NeedsFullWrite = 0x80000,
    /// An edit has taken it out of the upload queue, and nobody else has decided about that since. Taking the edit back
    /// queues it again.
    UnqueuedByEdit = 0x100000,
    /// The portal has yet to read the file that it got. What it finds there comes into the fields that are empty.
    FileNotReadByPortal = 0x200000,
    /// Something was changed too late for its submission, and the history has yet to tell what became of that.
    LateEditsUnreported = 0x400000,
    /// Its upload has queued it for its submission, and not the user.
    QueuedByUpload = 0x800000,
    /// It was moved to another batch, and this is what stays of it in the old one, deleted.
    MovedAway = 0x1000000,
};

/// What only videos have.
struct AssetVideo {
    QString PosterTimecode;
    /// In ticks of 100 ns.
    qint64 ClipLength = 0;
    QString Format;
    QString VideoCodec;
    double VideoFramerate = 0;
    QString VideoPixelFormat;
    QString AudioCodec;
    QString MasteredToCompression;
    QString FrameSize;
    QString OriginalFrameSize;
    qint32 FrameComposition = 0;
    qint32 FrameRate = 0;
    qint32 MediaFormat = 0;
    qint32 OriginalFrameComposition = 0;
    qint32 OriginalFrameRate = 0;
    qint32 OriginalMediaFormat = 0;

    bool operator==(const AssetVideo&) const = default;
};

/// What the file brought along about itself.
struct AssetEmbeddedMetadata {
    std::optional<DateTime> ExifDateTimeOriginal;
    QString IptcObjectName;
    QString IptcCaption;
    QString IptcKeywords;
    QString IptcCountry;

    bool operator==(const AssetEmbeddedMetadata&) const = default;
};

/// The picture beside the vector file of an illustration.
struct AssetRaster {
    QString RasterOrigPath;
    QByteArray RasterHash;
    qint64 RasterFileSize = 0;

    bool operator==(const AssetRaster&) const = default;
};

/// How the public took to the asset.
struct AssetStatistics {
    qint32 RecentViews = 0;
    qint32 ViewChanges = 0;
    std::optional<DateTime> LastViewDate;
    qint32 RecentInteractions = 0;
    qint32 InteractionChanges = 0;
    std::optional<DateTime> LastInteractionDate;
    AssetViewsIndication ViewsIndication = AssetViewsIndication::None;

    bool operator==(const AssetStatistics&) const = default;
};

/// Figures that a catalogue of the program's second version brought along.
struct AssetV2Statistics {
    std::optional<DateTime> V2LastDownloadAt;
    Decimal V2Royalty;
    qint32 V2Views = 0;
    qint32 V2Downloads = 0;

    bool operator==(const AssetV2Statistics&) const = default;
};

/// Further metadata that the agency's own contributors fill in. The numbers are positions in the fields' value lists.
struct AssetDetails {
    QString EventID;
    QString ArtistName;
    QString City;
    QString ProvinceState;
    QString CreditLine;
    QString Copyright;
    QString ContentProviderName;
    QString AlternateId;
    QString SpecialInstructions;
    QString IptcCaptionWriter;
    QString Note;
    QString BriefNotes;
    qint32 Rank = 0;
    qint32 ContentProviderTitle = 0;
    qint32 ParentSource = 0;
    qint32 PreferredLicenseModel = 0;
    qint32 Era = 0;
    qint32 ReleaseInformation = 0;
    qint32 PulledReason = 0;
    qint32 RawMediaType = 0;
    qint32 ClipType = 0;
    qint32 Priority = 0;
    qint32 Source = 0;
    qint32 ShotSpeed = 0;
    qint32 VisualColor = 0;
    qint32 RiskCategory = 0;
    qint32 IptcCategory = 0;
    qint32 SourceCode = 0;
    std::vector<qint32> SiteDestination;
    std::vector<qint32> IptcSubjects;

    bool operator==(const AssetDetails&) const = default;
};

/// What the program must know of the asset's contribution, and can't ask the portal for.
struct AssetContribution {
    /// The submission that the asset came back from, to be revised.
    std::optional<DateTime> RevisedSubmission;
    /// The releases that it is linked to, or may be, as ReleaseUpload calls them.
    QStringList LinkedReleases;
    /// It was asked for between these, by the portal's clock, and the request may still have been on its way. What was
    /// made before or later is somebody else's. They count only until an answer comes.
    std::optional<DateTime> AskedForAfter;
    std::optional<DateTime> AskedForUntil;

    bool operator==(const AssetContribution&) const = default;
};

/// What the portal was last known to have of the asset. What the user has changed is what differs from that.
struct AssetPortalState {
    /// The asset as the portal had it before the first edit that it lacks. For one that was never there: before the
    /// first edit. None while there are no such edits.
    EarlierVersion<AssetFields> PortalVersion;
    /// As it was sent last, while nobody knows what of that has arrived, or will stay. Its KRTUpdatedAt says when, by
    /// the portal's clock.
    EarlierVersion<AssetFields> UnconfirmedVersion;
    /// The fields that were emptied, here or on the web site, as long as they are. The portal may find their values in
    /// a file again.
    std::vector<FieldDef> EmptiedFields;
    /// The terms that the portal has taken, and leaves out of its answers.
    std::vector<qint32> UnlistedTerms;

    bool IsEmptied(FieldDef field) const { return std::ranges::find(EmptiedFields, field) != EmptiedFields.end(); }

    bool operator==(const AssetPortalState&) const = default;
};

/// How assets referred to their keywords until format 9: by a tag, and what was chosen of it. That is "." for the term
/// called like the tag, nothing for the tag's text as a free keyword, else the IDs of terms with commas between.
struct V36TagRef : PersistableObject {
    QUuid TagID;
    QString Selection;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const V36TagRef&) const = default;
};

/// What lives only as long as the program runs.
struct AssetRuntimeData {
    QString TempKeywords;
    QString ThumbnailUrl;
    /// From a record of an old format, until the whole catalogue is there to look them up in.
    std::vector<V36TagRef> V36TagRefs;

    bool operator==(const AssetRuntimeData&) const = default;
};

/// All that is stored of an asset. What few assets have stands in groups that take no room until they are used.
struct AssetFields : PersistableObject {
    QUuid ID;
    QUuid BatchID;
    /// The first asset of those that moves have made of one, each in the place of the one before.
    QUuid Origin;
    quint32 Flags = 0;
    AssetType Type = AssetType::None;
    /// As stored. Any number, and never Deleted, which is a flag.
    AssetStatus Status = AssetStatus::New;
    /// The place in the upload queue; lower ones go first.
    qint32 UploadOrder = 0;
    /// The portal's ID of the contribution. Empty as long as it is not there.
    QString KRTID;
    /// The agency's number of the asset.
    QString MasterID;
    /// The second brand's number of the asset, or -1.
    qint64 LumbreID = -1;
    AssetLumbreCollection RawLumbreCollection = AssetLumbreCollection::None;
    AssetContentWarnings ContentWarnings;
    QString CollectionCode;
    QString Title;
    QString Description;
    const Country* ShootCountry = nullptr;
    std::optional<DateTime> ShootDate;
    QString FileOrigPath;
    QByteArray FileHash;
    qint64 FileSize = 0;
    qint32 ImageWidth = 0;
    qint32 ImageHeight = 0;
    qint32 ImageOrientation = 0;
    DateTime AddedAt;
    std::optional<DateTime> UpdatedAt;
    std::optional<DateTime> RawUploadedAt;
    std::optional<DateTime> KRTUpdatedAt;
    std::optional<DateTime> KRTPublishedAt;
    Velmora::TermRefs TermRefs;
    SparseField<Velmora::Keywords> Keywords;
    SparseField<Velmora::ReleaseRefs> ReleaseRefs;
    /// The terms that the thumbnail suggests. None until they were asked for.
    SparseField<std::optional<std::vector<qint32>>> VisualSuggestions;
    SparseField<AssetDetails> Details;
    SparseField<AssetEmbeddedMetadata> Embedded;
    SparseField<AssetVideo> Video;
    SparseField<AssetRaster> Raster;
    SparseField<AssetStatistics> Statistics;
    SparseField<AssetV2Statistics> V2Statistics;
    SparseField<AssetContribution> Contribution;
    SparseField<AssetPortalState> PortalState;
    SparseField<AssetRuntimeData> RuntimeData;

    bool Has(AssetFlag flag) const { return Flags & quint32(flag); }

    void Set(AssetFlag flag, bool on) { Flags = on ? Flags | quint32(flag) : Flags & ~quint32(flag); }

    /// As the portal tells, else as its number on the second brand's site does, else when it was taken.
    std::optional<DateTime> UploadedAt() const;

    /// As if the agency had never heard of it.
    void MakeLocal() {
        KRTID.clear();
        MasterID.clear();
        LumbreID = -1;
        RawUploadedAt.reset();
        Set(AssetFlag::PartlyUploaded, false);
        Set(AssetFlag::SubmissionInDoubt, false);
        Set(AssetFlag::FileNotReadByPortal, false);
        Set(AssetFlag::LateEditsUnreported, false);
        Contribution = AssetContribution();
        if (PortalState->UnconfirmedVersion)
            PortalState.Edit().UnconfirmedVersion = {};
    }

    /// The portal gets a file, and may put what it reads there in the place of what it was sent.
    void RequireFullWrite() {
        Set(AssetFlag::StockDirty, true);
        Set(AssetFlag::NeedsFullWrite, true);
        Set(AssetFlag::FileNotReadByPortal, true);
    }

    const QUuid& OriginOrID() const { return Origin.isNull() ? ID : Origin; }

    /// Whether it waits for its upload.
    bool IsInQueue() const {
        using enum AssetStatus;
        return !Has(AssetFlag::IsDeleted) && IsOneOf(Status, {Queued, QueuedReleases, QueuedSubmit, QueuedResubmit});
    }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const AssetFields&) const = default;
};

} // namespace Velmora
