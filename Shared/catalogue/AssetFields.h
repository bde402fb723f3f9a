#pragma once

#include "catalogue/AssetEnums.h"
#include "catalogue/Keywords.h"
#include "catalogue/TermRefs.h"
#include "media/FileFingerprint.h"
#include "store/RecordSnapshot.h"
#include "store/Records.h"
#include "store/SparseField.h"
#include "submission/ReleaseRefs.h"

#include <optional>
#include <vector>

namespace Velmora {

struct AssetFields;
struct Country;

/// The boolean values of an asset, stored as bits of AssetFields::Flags.
enum class AssetFlag : quint32 {
    /// The portal lacks edits of this asset, or its new file.
    StockDirty = 0x1,
    TPlusNominated = 0x2,
    HasRelease = 0x4,
    IsDeleted = 0x8,
    /// The portal lacks the current file of an uploaded asset, so the next submission sends this file. Despite its
    /// name, this flag doesn't always mean that the user has replaced the file: it is also set if the portal couldn't
    /// read the file.
    ReImported = 0x10,
    /// True if the program knows the values of PublishedLUMBRE and PublishedQUARRIN.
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
    /// An upload has submitted the asset, or has found out that somebody else had submitted it. If TPlusNominated isn't
    /// set then, the program assumes that nobody has nominated the asset for the premium collection. For other assets
    /// it can't know, because the portal reports a nomination only before the review.
    SubmittedWithVL = 0x10000,
    /// An upload is running or was interrupted, so the portal may have an incomplete contribution. The next upload
    /// completes or replaces it.
    PartlyUploaded = 0x20000,
    /// The program doesn't know whether the latest submission has reached the portal. The next upload or sync finds
    /// out.
    SubmissionInDoubt = 0x40000,
    /// Each write sends all fields, not only the edited ones. Set for a new file, because the portal may overwrite
    /// fields when it reads the metadata in this file. Cleared when the portal has confirmed all fields.
    NeedsFullWrite = 0x80000,
    /// An edit has removed the asset from the upload queue, so undoing the edit queues it again. Anything else that
    /// queues or unqueues the asset clears this flag.
    UnqueuedByEdit = 0x100000,
    /// The portal hasn't read the metadata in the asset's file yet. When it does, it may fill empty fields with them.
    /// Cleared as soon as the portal has read the file. But if the portal then has only the texts of the camera
    /// (KRT_Contribution::HasTextsOfCamera), the flag stays until the program has sent others.
    FileNotReadByPortal = 0x200000,
    /// The asset was submitted without its latest edits, or may have been, because a submission got no clear answer. If
    /// the agency really doesn't get these edits, the program has to say so in the history.
    EditsMayBeTooLate = 0x400000,
    /// The upload has queued the asset for submission, not the user. If the user then switches off automatic
    /// submission, the asset isn't submitted.
    AutoSubmitQueued = 0x800000,
    /// The user has moved the asset to another batch, where a copy replaces it. This original stays in the old batch
    /// and is marked as deleted.
    MovedAway = 0x1000000,
    /// The user has asked to submit the asset. So the next upload submits it, even if automatic submission is off. Set
    /// if the program couldn't submit the uploaded asset because its file has changed. Cleared if the file has to be
    /// uploaded again, or if the user takes the asset out of the queue.
    SubmissionRequested = 0x2000000,
    /// The user has chosen a new file for this queued asset, but the asset still has the old one. If the program ends
    /// meanwhile, its next start takes the asset out of the queue, so that the old file isn't submitted.
    FileBeingReplaced = 0x4000000,
};

/// Fields that only videos have.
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

/// Metadata that the program found in the asset's file.
struct AssetEmbeddedMetadata {
    std::optional<DateTime> ExifDateTimeOriginal;
    QString IptcObjectName;
    QString IptcCaption;
    QString IptcKeywords;
    QString IptcCountry;

    bool operator==(const AssetEmbeddedMetadata&) const = default;
};

/// A file of an asset, as it was when the user added it or chose it with "Replace File". Assets that were added before
/// format 43 lack most values.
struct AddedFile : FileFingerprint {
    /// The digest of a newer or older version of the picture (FileFingerprint::PictureDigest), which the program has
    /// last found in the place of the added file. Empty if the added version was there. The Upload page can name this
    /// change even after the drive with the file was removed.
    QByteArray SeenPicture = {};

    bool operator==(const AddedFile&) const = default;
};

/// The JPEG file of an illustration. If the illustration also has a vector file, AssetFields::File describes that one.
struct AssetRaster {
    QString RasterOrigPath;
    AddedFile File = {};

    bool operator==(const AssetRaster&) const = default;
};

/// How often visitors of the agency's sites have recently viewed the asset or interacted with it. The …Changes fields
/// are the differences from the previous numbers.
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

/// Statistics that were imported from version 2 of this program.
struct AssetV2Statistics {
    std::optional<DateTime> V2LastDownloadAt;
    Decimal V2Royalty;
    qint32 V2Views = 0;
    qint32 V2Downloads = 0;

    bool operator==(const AssetV2Statistics&) const = default;
};

/// Further metadata. Most of these fields exist only for accounts of Quarrin. Most numbers are positions in the field's
/// list of values (ControlledValues).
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

/// Facts about the asset's contribution (the portal's record of the asset) that the portal doesn't report.
struct AssetContribution {
    /// The time of the submission that the reviewers have sent back for revision. If the portal reports another time,
    /// somebody has submitted the contribution elsewhere since.
    std::optional<DateTime> RevisedSubmission;
    /// The keys (ReleaseUpload::GetKeysToFindReleasesOnPortal) of the releases that may be linked to the contribution.
    /// The program adds a key before it asks the portal for the link, because the portal's answer may get lost.
    QStringList LinkedReleases;
    /// The time span, by the portal's clock, in which the portal may have created a contribution for this asset. If the
    /// portal's answer is lost, the upload uses these times to find the contribution.
    std::optional<DateTime> AskedForAfter;
    std::optional<DateTime> AskedForUntil;
    /// The names of the asset's files when the program asked for this contribution. The upload needs them, too, because
    /// the user may have replaced the files since.
    QStringList AskedForFileNames;

    bool operator==(const AssetContribution&) const = default;
};

/// Keeps the user's edits apart from changes on the portal.
///
/// The same asset may be edited here, on another computer and on the portal's web site. If the portal reports another
/// value than the asset has, a comparison of the two doesn't show who has changed it. So the first edit stores the
/// asset as it was before: the portal version. From then on:
/// - A field that differs from the portal version was edited by the user. The program sends it, and keeps it when the
///   portal reports another value.
/// - Every other field takes the value that the portal reports.
///
/// For example, the title is "Crane" in the portal version, and the user has changed it to "Crane at dawn". If somebody
/// changes it to "Bird" on the web site, the user's title wins. But if the user has edited only the description, the
/// title becomes "Bird". Once the portal has the user's title, later changes on the web site apply again.
///
/// These functions of Asset do the work:
/// - TrackEditForPortal stores the portal version at the first edit.
/// - StoreSnapshotBeforePortalWrite stores what is being sent, in case the answer gets lost.
/// - RecordWriteAcceptedByPortal and MergePortalChanges apply the portal's answer. They delete the portal version when
///   the portal has all edits.
///
/// The portal also changes fields by itself, when it reads the metadata in a new file. Those values are nobody's edits.
/// They may fill empty fields, but must not replace values of the asset: see AssetFlag::NeedsFullWrite.
struct AssetPortalState {
    /// The asset as the portal last had it, or as it was before its first edit if it isn't on the portal. Empty if
    /// there are no unsent edits.
    RecordSnapshot<AssetFields> PortalVersion;
    /// The asset as the program last sent it. Empty once the portal has confirmed it. Until then, the portal may have
    /// these values or still those of PortalVersion, because the answer may get lost. In this copy, KRTUpdatedAt is the
    /// time when it was sent, by the portal's clock.
    RecordSnapshot<AssetFields> UnconfirmedVersion;
    /// The fields that were emptied, here or on the web site, and are still empty. The portal could fill them again
    /// with metadata from a file, so the program tells it that they are empty.
    std::vector<FieldDef> EmptiedFields;
    /// The terms that the portal has accepted but leaves out of its answers. Without this list, they would look as if
    /// somebody had removed them on the portal.
    std::vector<qint32> UnlistedTerms;

    bool IsEmptied(FieldDef field) const { return std::ranges::find(EmptiedFields, field) != EmptiedFields.end(); }

    bool operator==(const AssetPortalState&) const = default;
};

/// A keyword of an asset in old files (before format 10). Such a file stores the ID of a tag, and which of the tag's
/// terms the user has chosen. `V36` in names always refers to these files.
struct V36TagRef : PersistableObject {
    QUuid TagID;
    /// "." means the term with the same text as the tag. Otherwise, these are the IDs of terms, separated by commas.
    /// Empty if the user has chosen none.
    QString Selection;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const V36TagRef&) const = default;
};

/// Values that are never saved.
struct AssetRuntimeData {
    QString TempKeywords;
    QString ThumbnailUrl;
    /// The asset's keywords, if the catalogue was loaded from files before format 10. They refer to tags, which are
    /// stored in another file. Assets::OnLoaded converts them once both files are loaded.
    std::vector<V36TagRef> V36TagRefs;

    bool operator==(const AssetRuntimeData&) const = default;
};

/// All values of an asset. Groups of fields that most assets leave empty are SparseFields, which save memory.
struct AssetFields : PersistableObject {
    QUuid ID;
    QUuid BatchID;
    /// A move of an uploaded asset to another batch makes a copy. The original and all its copies then have the
    /// original's ID here. Null for all other assets.
    QUuid Origin;
    quint32 Flags = 0;
    AssetType Type = AssetType::None;
    /// The status as stored. It may be a number that this version of the program doesn't know. It is never Deleted,
    /// because AssetFlag::IsDeleted stores that.
    AssetStatus Status = AssetStatus::New;
    /// The position in the upload queue. Lower numbers are uploaded first.
    qint32 UploadOrder = 0;
    /// The ID of the portal's record of this asset (its contribution). Empty if the portal has none.
    QString KRTID;
    /// The agency's ID of the asset.
    QString MasterID;
    /// The number of the asset on Lumbre, or -1.
    qint64 LumbreID = -1;
    AssetLumbreCollection RawLumbreCollection = AssetLumbreCollection::None;
    AssetContentWarnings ContentWarnings;
    QString CollectionCode;
    QString Title;
    QString Description;
    const Country* ShootCountry = nullptr;
    std::optional<DateTime> ShootDate;
    QString FileOrigPath;
    AddedFile File;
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
    /// The terms that the agency suggests for the thumbnail. Not set until the program has asked for them.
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

    /// Returns the main file of the asset or, if `isRaster` is true, the JPEG file of an illustration.
    const AddedFile& GetAddedFile(bool isRaster) const { return isRaster ? Raster->File : File; }

    bool Has(AssetFlag flag) const { return Flags & quint32(flag); }

    void Set(AssetFlag flag, bool on) { Flags = on ? Flags | quint32(flag) : Flags & ~quint32(flag); }

    /// Returns when the agency received the asset, or an estimate. See Asset::UploadedAt.
    std::optional<DateTime> UploadedAt() const;

    /// Removes everything that connects the asset with the agency, as if it had never been uploaded.
    void ClearUploadData() {
        KRTID.clear();
        MasterID.clear();
        LumbreID = -1;
        RawUploadedAt.reset();
        Set(AssetFlag::PartlyUploaded, false);
        Set(AssetFlag::SubmissionInDoubt, false);
        Set(AssetFlag::FileNotReadByPortal, false);
        Set(AssetFlag::EditsMayBeTooLate, false);
        Set(AssetFlag::SubmissionRequested, false);
        Contribution = AssetContribution();
        if (PortalState->UnconfirmedVersion)
            PortalState.Edit().UnconfirmedVersion = {};
    }

    /// Makes the next writes send all fields, because the portal gets a new file and may overwrite fields when it reads
    /// the file.
    void RequireSendingAllFields() {
        Set(AssetFlag::StockDirty, true);
        Set(AssetFlag::NeedsFullWrite, true);
        Set(AssetFlag::FileNotReadByPortal, true);
    }

    const QUuid& OriginOrID() const { return Origin.isNull() ? ID : Origin; }

    /// True if the asset waits for any step of its upload: its file, its releases or its submission.
    bool IsInQueue() const {
        using enum AssetStatus;
        return !Has(AssetFlag::IsDeleted) && IsOneOf(Status, {Queued, QueuedReleases, QueuedSubmit, QueuedResubmit});
    }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const AssetFields&) const = default;
};

} // namespace Velmora
