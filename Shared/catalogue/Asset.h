#pragma once

#include "catalogue/AssetProperties.h"
#include "catalogue/Country.h"
#include "catalogue/FieldValue.h"
#include "media/Img.h"

#include <QFileInfo>

namespace Velmora {

class Batch;
class Brief;
class CSV_Metadata;
class FilterData;
class Term;
enum class BatchType;
struct AssetSaleAggregate;
struct MediaInfo;

/// A photo, an illustration or a video of the user's, with all that the agency wants to know about it.
///
/// To edit an asset of the catalogue, copy it, set what you like on the copy, store it with Assets::AddOrUpdate and
/// drop it, without a `co_await` in between. What happens to an asset on its own (uploads, status changes) goes through
/// the SetCore… functions, which change the live record and tell the catalogue.
class Asset : public AssetProperties {
public:
    /// A new asset, made now.
    Asset();
    /// A new asset of this batch and its kind.
    explicit Asset(const Velmora::Batch& batch);

    explicit Asset(std::shared_ptr<const AssetFields> fields) : AssetProperties(std::move(fields)) {}

    /// The copy is of the same asset, with the same ID.
    Asset(const Asset& other) : AssetProperties(other) {}

    // What happens to the live record: each stores the value and tells the catalogue, if the asset is in it.

    void SetCoreStatus(AssetStatus status);
    void SetCoreKRTID(const QString& id);
    void SetCoreMasterID(const QString& id);
    void SetCoreLumbreID(qint64 id);
    void SetCoreUploadOrder(qint32 order);
    void SetCoreIsDeleted(bool on);
    void SetCoreReImported(bool on);
    /// The portal is to get its new file.
    void MarkFileForReplacement();
    /// The portal has its new file.
    void MarkFileSent();
    void SetCoreSubmittedWithVL(bool on);
    void SetCorePartlyUploaded(bool on);
    void SetCoreUnqueuedByEdit(bool on);
    void SetCoreSubmissionInDoubt(bool on);
    void SetCoreLateEditsUnreported(bool on);
    void SetCoreQueuedByUpload(bool on);
    /// Another asset goes on for it in another batch.
    void MarkMovedAway();
    void SetCoreLinkedReleases(const QStringList& names);
    /// The portal is being asked for a contribution for it, at this time by its clock.
    void MarkContributionRequested(const DateTime& now);
    /// No answer has come by then.
    void MarkContributionUnanswered(const DateTime& now);
    /// The portal has made a contribution for it, which holds nothing of it yet but will be linked to these releases.
    void SetNewContribution(const QString& krtID, const QStringList& releases);
    /// The asset's contribution is gone.
    void ForgetContribution();
    /// What came of a submission at that time, as the portal tells.
    void ApplySubmissionResult(AssetStatus status, std::optional<DateTime> submittedAt);
    void SetCoreUploadPercentage(qint32 percentage);
    void NotifyCoreItemChanged();

    // The basic facts.

    /// What lists show: as stored, or Deleted.
    AssetStatus Status() const { return IsDeleted() ? AssetStatus::Deleted : StoredStatus(); }

    /// Throws Exception for Deleted, which is a flag.
    void SetStatus(AssetStatus status);

    /// How far the upload that runs has come; above 0 while there is one.
    qint32 UploadPercentage() const { return uploadPercentage_; }

    bool IsUploading() const { return uploadPercentage_ > 0; }

    /// When an edited copy of it was last stored, be it the user's or a sync's, in ticks of a clock that never jumps. 0
    /// until this run stores one.
    qint64 LastChangeTicks() const { return lastChangeTicks_; }

    void SetLastChangeTicks(qint64 ticks) { lastChangeTicks_ = ticks; }

    bool IsOnKRT() const { return !Data().KRTID.isEmpty(); }

    /// Whether it exists on this computer alone.
    bool IsLocal() const { return Data().KRTID.isEmpty() && Data().MasterID.isEmpty() && Data().LumbreID == -1; }

    bool IsEditorial() const { return IsEditorialFromType(Type()); }

    MediaType AssetMediaType() const { return MediaTypeFromType(Type()); }

    /// The kind that the portal counts it as, whatever the account's site.
    AssetAPIType APIType() const;
    /// The kind of its main file in the cache.
    ImgType OrigImgType() const;
    QString MimeType() const;

    bool StatusIsPastSubmit() const;
    /// Whether nobody can do anything about the asset's errors any more.
    bool SuppressErrors() const;
    bool IgnoreKeywordErrors() const;
    AssetTPlusNomination Nomination() const;

    // What the portal lacks of it, and what it has that is new here.

    /// The user has edited this copy, which was like `before`.
    void TrackEdit(const Asset& before);
    /// What differs from what the portal is known to have. None when it has to be sent all.
    std::optional<std::vector<FieldDef>> GetUnsentFields() const;
    /// The asset as the portal was last known to have it, as far as that matters.
    const std::shared_ptr<const AssetFields>& GetPortalVersion() const;
    /// The portal is being sent the asset as it was then.
    void TrackWrite(const Asset& written);
    /// Takes over what has changed in the asset as the portal has it now. The user's edits since then hold. True when a
    /// field has another value now. The portal may have refused some fields that it was sent.
    bool MergePortalChanges(const Asset& portalAsset, const std::vector<FieldDef>& refused = {});
    /// The same when the portal has taken what it was sent, in whatever spelling.
    bool ConfirmWrite(const Asset& written, const Asset& answer);

    // What lists and forms show of it. The names of controlled values are those of vocabulary/ControlledValues.h.

    QString StatusStr() const { return StatusAsStr(Status(), IsUploading()); }

    qint32 StatusSortOrder() const { return StatusAsSortOrder(Status(), IsUploading()); }

    QString TypeStr() const { return TypeAsStr(Type()); }

    QString NominationStr() const { return NominationAsStr(Nomination()); }

    QString ViewsIndicationStr() const { return ViewsIndicationAsStr(ViewsIndication()); }

    AssetLumbreCollection LumbreCollection() const {
        return LumbreCollectionFromRaw(RawLumbreCollection(), CollectionCode());
    }

    QString LumbreCollectionStr() const { return LumbreCollectionAsStr(LumbreCollection()); }

    /// Whether it is in the premium collection by what the agency's own code says.
    bool IsTalliskPlus() const {
        return RawLumbreCollection() == AssetLumbreCollection::Tallisk
               && QuarrinCollectionIndicatesTalliskPlus(CollectionCode());
    }

    /// The sites that sell it. Empty when it is not active.
    QString PublishedStr() const;
    qint32 PublishedSortOrder() const;

    /// Empty when it has none.
    QString LumbreIDStr() const { return LumbreID() == -1 ? QString() : QString::number(LumbreID()); }

    QString ShootCountryCode() const { return ShootCountry() ? ShootCountry()->IsoCode : QString(); }

    QString ShootCountryName() const { return ShootCountry() ? ShootCountry()->Name : QString(); }

    /// When the agency got it: as the portal says, or else as its number on the second brand's site tells. None for one
    /// that exists on this computer alone.
    std::optional<DateTime> UploadedAt() const { return Data().UploadedAt(); }

    /// What the agency calls its collection.
    QString QuarrinCollectionName() const;
    /// The place of the collection in the list of collections.
    qint32 CollectionIndex() const;
    void SetCollectionIndex(qint32 index);

    QString ClipLengthStr() const;

    /// What messages call its event or brief.
    QString UIName() const;

    /// The first of the sites that it is meant for; 0 for none.
    qint32 SiteDestination1() const { return SiteDestination().empty() ? 0 : SiteDestination().front(); }

    void SetSiteDestination1(qint32 site) { SetSiteDestination(site ? std::vector{site} : std::vector<qint32>()); }

    qint32 TermCount() const { return qint32(TermRefs().Count()); }

    /// The count of terms, without candidates if the settings say so.
    qint32 SmartTermCount() const;

    qint32 ReleaseCount() const { return qint32(ReleaseRefs().Count()); }

    bool HasLocalReleases() const { return ReleaseCount() > 0; }

    qint32 ReleaseErrorCount() const { return ReleaseRefs().ErrorCount(); }

    /// What it sold. All zero for an asset that never did.
    const AssetSaleAggregate& Sales() const;
    Decimal DownloadsPerMonth() const;
    Decimal RoyaltyPerMonth() const;

    QString ContentWarningStr() const;

    /// The place of the frame that stands for the video, in milliseconds. None when it has no such place.
    std::optional<qint64> PosterTimecodeAsSpan() const;
    void SetPosterTimecodeAsSpan(std::optional<qint64> milliseconds);
    void SetDefaultPosterTimecode();

    // Metadata fields that are chosen at run time. Throws Exception for one that assets don't have, and
    // std::bad_variant_access for a value of another kind than the field's.

    FieldValue GetField(FieldDef field) const;
    void SetField(FieldDef field, const FieldValue& value);

    // What the portal gets of a field. None for one that it doesn't take from the user; its own default where the asset
    // has no value.

    std::optional<QString> StringFieldValueOrDefault(FieldDef field) const;
    std::optional<qint32> IntFieldValueOrDefault(FieldDef field) const;
    std::optional<bool> BoolFieldValue(FieldDef field) const;
    /// The text of a value out of a list, or its key.
    std::optional<QString> IntFieldControlledValueOrDefault(FieldDef field, bool byKey) const;

    // What a new asset takes over.

    /// The portal's defaults, over whatever the fields hold.
    void SetFieldDefaults();
    /// What a line of a metadata file says about it. Returns a sentence for the user about each cell that makes no
    /// sense; the others count.
    QStringList UpdateFromCSVMetadata(const CSV_Metadata& row);
    /// What the video file at this path says about itself.
    void SetVideoInfo(const MediaInfo& info, const QString& path);

    // Its batch's brief or event, unless the settings, the portal or its status forbid it: for a new asset of the
    // batch, and for one whose batch got another brief.

    void SetEventIDFromBatchIfAllowed();
    void UpdateEventIDFromBatchIfAllowed();

    // Keywords that wait for a term.

    /// Adds a keyword that was found to mean these terms.
    void AddTagAndTerms(const QString& text, const std::vector<std::shared_ptr<Term>>& terms);
    /// Looks up these keywords, or all, and takes the marks off those that find a term. Adds the terms that the asset
    /// should get, and the keywords that it no longer needs, to the sets. False while the vocabulary wasn't asked for
    /// all of them.
    bool ProcessKeywords(QSet<QString>& coveredKeywords, QSet<qint32>& matchedTermIDs,
                         std::optional<QStringList> keywords = {});

    // What is wrong with it, by this program's rules and by those of the portal. Nothing is, once nobody can do
    // anything about it any more.

    /// The texts for the user about a field, or about a value that it might get. For keywords and releases, that value
    /// is the number of terms and of errors.
    QStringList ErrorStrings(FieldDef field) const;
    QStringList ErrorStrings(FieldDef field, const FieldValue& value) const;

    /// The fields that have errors.
    int ErrorCount() const;

    bool HasErrors() const { return ErrorCount() > 0; }

    QString ErrorCountStr() const;
    /// All of them as a list for a page.
    QString ErrorStringHtml() const;

    // What may be done with it, and which lists show it.

    /// One question under three names: of the asset, of its lists and of the uploads.
    bool IsInQueue() const { return Data().IsInQueue(); }

    bool AllowShowInQueue() const { return IsInQueue(); }

    bool MayAppearInUploadQueueList() const { return IsInQueue(); }

    bool AllowShowInNewList() const;

    /// Only assets of the active batch may, if there is one.
    bool MayAppearInUploadNewList() const;

    /// Whether the portal will count it in its batch once it is uploaded.
    bool TakesUpVirtualSlot() const { return Status() == AssetStatus::Queued; }

    /// Whether it was published, and not through a batch that the catalogue knows.
    bool IsPortfolio() const;
    /// An illustration with a vector file beside its picture.
    bool IsEPSIllustration() const;

    bool AllowEdit() const { return AllowShowInNewList() || IsInQueue(); }

    /// What is on its way to it, another file or its place in another batch, and has to arrive before anything else
    /// begins. Or Absent.
    Phrase GetHoldReason() const;
    /// Why it isn't fit to be uploaded, or Absent if it is. Its files may still be missing.
    Phrase GetQueueObstacle() const;
    bool AllowMoveToQueue() const;

    bool AllowMoveToNew() const { return IsInQueue() && !IsUploading(); }

    bool AllowSoftDelete() const;

    bool AllowDelete() const { return !IsUploading(); }

    /// Not for what a move has left behind, as long as the catalogue has what went: it would be submitted twice.
    bool AllowUndelete() const;

    bool AllowDownload() const { return IsOnKRT(); }

    bool AllowViewOnKRTSite() const;
    bool AllowViewOnLumbreSite() const;
    bool AllowGoogleSearch() const;
    bool AllowReImport() const;
    /// Whether the portal takes changes of it.
    bool AllowedUpdateToKRT() const;

    bool AllowViewBrief() const { return Brief() != nullptr; }

    /// The status that an edit leads to, of its releases or of anything else.
    AssetStatus CalcStatusAfterEdit(bool releasesChanged) const;
    /// Gives it that status. False when it had it already.
    bool UpdateStatusAfterEdit(bool releasesChanged);

    /// 0 to be worked on, 1 ready, 2 submitted, 3 active, 4 the rest: the groups of the asset list's filter.
    int StatusGroup() const;
    bool AllowShowStatusInList() const;
    bool AllowShowTypeInList() const;

    bool AllowShowInList() const { return AllowShowStatusInList() && AllowShowTypeInList(); }

    /// Whether it is in the list that this filter leaves.
    bool PassesFilter(const FilterData& filter) const;

    // Batches and the upload queue.

    /// Its batch, or none if the catalogue doesn't have it.
    std::shared_ptr<Velmora::Batch> Batch() const;
    QString BatchName() const;
    /// The brief that it answers, or none.
    std::shared_ptr<Velmora::Brief> Brief() const;

    /// Whether nobody here can tell if it was submitted, until a sync has asked.
    bool NeedsSyncToKnowStatus() const;
    /// Whether the portal keeps it to be submitted, also from another computer and whatever happens to it here.
    bool AwaitsSubmissionOnPortal() const;
    /// Whether it may leave its batch at all.
    bool AllowMove() const;
    /// The same for a move that has begun.
    bool MayLeaveBatch() const;
    bool AllowMoveToBatchType(BatchType type) const;
    bool AllowMoveToBatch(const std::shared_ptr<Velmora::Batch>& batch) const;
    /// Whether the batch holds its kind of media, whatever else may forbid the move.
    bool MayMoveToBatch(const Velmora::Batch& batch) const;

    /// Makes a copy, or an asset that isn't stored yet, one of this batch: its type too, and its brief or event.
    void AssignToBatch(const Velmora::Batch& batch);

    /// With `assignOrder` it goes to the queue's end.
    void MoveToUploadQueue(bool assignOrder);
    void RemoveFromUploadQueue();

    /// The next number behind all that ever waited in the queue.
    static qint32 NextFreeUploadOrder();

    // Its files.

    /// Where the copy of its main file is kept, if files of its kind are copied.
    QString LocalCopyFilePath() const;
    /// Where the copy of an illustration's picture is kept. Empty for other kinds.
    QString LocalCopyRasterPath() const;

    /// The files to upload: the copy, or the file that it was added from.
    QString FilePath() const;
    QString RasterPath() const;

    bool PhysicalUploadFilesFound() const;

    QString FileOrRasterOrigPath() const { return FileOrigPath().isEmpty() ? RasterOrigPath() : FileOrigPath(); }

    QString FileOrigName() const { return QFileInfo(FileOrigPath()).fileName(); }

    QString RasterOrigName() const { return QFileInfo(RasterOrigPath()).fileName(); }

    QString FileOrRasterOrigName() const { return QFileInfo(FileOrRasterOrigPath()).fileName(); }

    /// What lists and notes call it. Assets that a sync has brought have no file here, and new ones often no title.
    QString TitleOrFileName() const { return Title().isEmpty() ? FileOrRasterOrigName() : Title(); }

    QString FileNameOrTitle() const {
        const QString fileName = FileOrRasterOrigName();
        return fileName.isEmpty() ? Title() : fileName;
    }

    qint64 FileOrRasterOrigSize() const { return FileSize() ? FileSize() : RasterFileSize(); }

    QString GetImagePath(ImgSize size) const { return Img::GetFilePathForImage(size, ID(), ImgType::jpg); }

    QString GetFullResImagePath(ImgSize size) const { return Img::GetFilePathForImage(size, ID(), OrigImgType()); }

    QString LargeThumbFilePath() const { return GetImagePath(ImgSize::Large); }

    bool ImageExists(ImgSize size) const { return Img::ImageExists(size, ID(), ImgType::jpg); }

    bool ThumbsExist() const { return ImageExists(ImgSize::Large) && ImageExists(ImgSize::Small); }

    /// Deletes the copies of its files, not the files that it was added from.
    void DeleteFullResFiles() const;

    // Assets as a whole.

    /// Takes it out of the catalogue with its pictures, its copies and what reviews say of it.
    void Delete();

    /// Folds another record of the same asset into this copy: whatever this one lacks, and the higher figures.
    void MergeToThis(const Asset& other);

    /// Takes place and date out of a press caption, and its beginning off the title. For new assets. Tells whether
    /// there was one.
    bool DetectAndHandleAsEditorial();

    /// Whether its title holds the one text or its description the other, in any case. An empty text is never found.
    bool HasTitleOrDescription(const QString& title, const QString& description, bool onlyIfEditable) const;

    /// Cuts a title that the portal would not take.
    void LimitTitleLength();

    // The texts and relations of the enumerations.

    static QString StatusAsStr(AssetStatus status, bool uploading);
    static qint32 StatusAsSortOrder(AssetStatus status, bool uploading);
    static QString TypeAsStr(AssetType type);
    static MediaType MediaTypeFromType(AssetType type);
    static bool IsEditorialFromType(AssetType type);
    static AssetType TypeForBatchType(BatchType type);
    /// The kind that the portal of the account's site knows it as. None for those that it doesn't take.
    static AssetAPIType AssetAPITypeForType(AssetType type);
    static QString NominationAsStr(AssetTPlusNomination nomination);
    static QString ViewsIndicationAsStr(AssetViewsIndication indication);
    static QString LumbreCollectionAsStr(AssetLumbreCollection collection);
    static AssetLumbreCollection LumbreCollectionFromRaw(AssetLumbreCollection raw, const QString& collectionCode);
    static AssetContentWarnings ContentWarningsFromInt(qint32 raw);

    // What the agency's collection codes tell.

    static bool QuarrinCollectionIndicatesTalliskPlus(const QString& code);
    static bool QuarrinCollectionIndicatesNominationAccepted(const QString& code);
    static bool QuarrinCollectionIndicatesInQuarrinPortfolio(const QString& code);
    static bool QuarrinCollectionIndicatesLumbreUser(const QString& code);

    /// -1 for what is no number.
    static qint64 MasterIDAsNumber(const QString& id);

private:
    template <typename Edit>
    void ChangeCore(Edit edit) {
        Change(edit);
        NotifyCoreItemChanged();
    }

    static void DeletePictures(const QUuid& id);
    void CopyEventIDFromBatch();

    qint32 uploadPercentage_ = 0;
    qint64 lastChangeTicks_ = 0;
};

} // namespace Velmora
