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

/// A photo, illustration or video of the user, with its metadata.
///
/// To edit an asset of the catalogue, copy it, change the copy and store it with Assets::AddOrUpdate, without a
/// `co_await` in between. Uploads and other background work change single values with the Set…AndNotify functions
/// instead.
class Asset : public AssetProperties {
public:
    /// Creates an asset with a new ID. AddedAt is the current time.
    Asset();
    /// Creates a new asset of this batch, with the batch's type.
    explicit Asset(const Velmora::Batch& batch);

    explicit Asset(std::shared_ptr<const AssetFields> fields) : AssetProperties(std::move(fields)) {}

    /// The copy has the same ID, so it stands for the same asset.
    Asset(const Asset& other) : AssetProperties(other) {}

    // These functions change the asset itself instead of a copy. If it is in the catalogue, they inform listeners, and
    // the catalogue is saved.

    void SetStatusAndNotify(AssetStatus status);
    void SetKRTIDAndNotify(const QString& id);
    void SetMasterIDAndNotify(const QString& id);
    void SetLumbreIDAndNotify(qint64 id);
    void SetUploadOrderAndNotify(qint32 order);
    void SetIsDeletedAndNotify(bool on);
    /// Records whether the portal lacks the asset's current file.
    void SetReImportedAndNotify(bool on);
    /// Makes the next write send all fields, because the portal overwrites some when it reads a new file. Call this
    /// before the program replaces the asset's file on the portal, or if the portal has already overwritten fields.
    void RequireSendingAllFieldsAndNotify();
    /// Records that the portal has received the asset's new file.
    void MarkFileSent();
    void SetSubmittedByThisProgramAndNotify(bool byThisProgram);
    void SetPartlyUploadedAndNotify(bool on);
    void SetAddedFileAndNotify(const AddedFile& file, bool isRaster);
    void SetUnqueuedByEditAndNotify(bool on);
    void SetFileBeingReplacedAndNotify(bool on);
    void SetSubmissionInDoubtAndNotify(bool on);
    void SetEditsMayBeTooLateAndNotify(bool on);
    void SetAutoSubmitQueuedAndNotify(bool on);
    /// Marks this asset as deleted, because the user has moved it to another batch and a copy replaces it there.
    void MarkMovedToOtherBatch();
    void SetLinkedReleasesAndNotify(const QStringList& names);
    /// Records that the program is asking the portal to create a contribution: the portal's record of an uploaded
    /// asset. `now` is the time by the portal's clock. If the answer gets lost, this time shows which contribution
    /// belongs to the asset.
    void MarkContributionCreationRequested(const DateTime& now);
    /// Records that the request for a contribution has failed. The portal may have created one all the same.
    void MarkContributionCreationInDoubt(const DateTime& now);
    /// Stores the ID of the contribution that the portal has created for this asset. The contribution has no file and
    /// no fields yet. `releaseKeys` are the keys of the asset's releases. The upload will link them later, so they
    /// don't count as unsent edits.
    void StoreIDOfNewContribution(const QString& idOnPortal, const QStringList& releaseKeys);
    /// Makes the asset local again, because its contribution was deleted.
    void ForgetContribution();
    /// Stores the status that the asset has after a submission. `submittedAt` is the time of the submission as the
    /// portal reports it.
    void ApplySubmissionResult(AssetStatus status, std::optional<DateTime> submittedAt);
    void SetUploadPercentageAndNotify(qint32 percentage);
    void NotifyCoreItemChanged();

    // Basic facts.

    /// Returns Deleted for a deleted asset, and otherwise the stored status.
    AssetStatus Status() const { return IsDeleted() ? AssetStatus::Deleted : StoredStatus(); }

    /// Throws Exception for Deleted. Use SetIsDeleted instead.
    void SetStatus(AssetStatus status);

    /// Returns the progress of the running upload in percent. 0 if none is running.
    qint32 UploadPercentage() const { return uploadPercentage_; }

    bool IsUploading() const { return uploadPercentage_ > 0; }

    /// Returns when Assets::AddOrUpdate last changed this asset, after an edit or a sync. The time is that of the
    /// monotonic clock, in ticks of 100 ns. 0 if that hasn't happened since the program started.
    qint64 LastChangeTicks() const { return lastChangeTicks_; }

    void SetLastChangeTicks(qint64 ticks) { lastChangeTicks_ = ticks; }

    bool IsOnKRT() const { return !Data().KRTID.isEmpty(); }

    /// True if neither the portal nor the agency's sites have the asset.
    bool IsLocal() const { return Data().KRTID.isEmpty() && Data().MasterID.isEmpty() && Data().LumbreID == -1; }

    bool IsEditorial() const { return IsEditorialFromType(Type()); }

    MediaType AssetMediaType() const { return MediaTypeFromType(Type()); }

    /// Returns the portal's type for this asset. Illustrations and editorial videos have one even if the account's site
    /// doesn't accept them.
    AssetAPIType APIType() const;
    /// Returns the format in which the program keeps a copy of the asset's main file.
    ImgType OrigImgType() const;
    QString MimeType() const;

    bool StatusIsPastSubmit() const;
    /// True if the reviewers have sent the asset back, and it wasn't submitted again since. Deleting the asset doesn't
    /// change that.
    bool IsSentBack() const;
    /// True if errors in the asset's metadata are ignored, because nobody can correct them any more. Resubmitted assets
    /// are an exception: their errors still count.
    bool SuppressErrors() const;
    bool IgnoreKeywordErrors() const;
    AssetTPlusNomination Nomination() const;

    // The user's edits and changes on the portal. AssetPortalState explains how the program keeps them apart.

    /// Records an edit. Call it on the edited copy; `before` is the asset without the edit.
    void TrackEditForPortal(const Asset& before);
    /// Returns the fields whose current value the portal lacks, or nullopt if all fields must be sent.
    std::optional<std::vector<FieldDef>> GetUnsentFields() const;
    /// Returns the asset as the portal was last known to have it. If the portal has all edits, this is the asset
    /// itself.
    const std::shared_ptr<const AssetFields>& GetPortalVersion() const;
    /// Records that the program is sending `assetToSend` to the portal.
    void StoreSnapshotBeforePortalWrite(const Asset& assetToSend);
    /// Applies the changes that were made on the portal, and keeps edits that the portal lacks. `portalAsset` is the
    /// asset as the portal has it now. `refused` are fields whose values the portal has just refused or changed. If the
    /// portal has all others, the next write sends only these. Returns true if a field has changed.
    bool MergePortalChanges(const Asset& portalAsset, const std::vector<FieldDef>& refused = {});
    /// Like MergePortalChanges, but for the answer to a write that the portal has accepted. `written` is the asset as
    /// it was sent, and `answer` is the asset as the portal returned it. If the portal returns a sent value in another
    /// form, that doesn't count as a change.
    bool RecordWriteAcceptedByPortal(const Asset& written, const Asset& answer);

    // Texts, numbers and dates for lists and forms.

    QString StatusStr() const { return StatusAsStr(Status(), IsUploading()); }

    qint32 StatusSortOrder() const { return StatusAsSortOrder(Status(), IsUploading()); }

    QString TypeStr() const { return TypeAsStr(Type()); }

    QString NominationStr() const { return NominationAsStr(Nomination()); }

    QString ViewsIndicationStr() const { return ViewsIndicationAsStr(ViewsIndication()); }

    AssetLumbreCollection LumbreCollection() const {
        return LumbreCollectionFromRaw(RawLumbreCollection(), CollectionCode());
    }

    QString LumbreCollectionStr() const { return LumbreCollectionAsStr(LumbreCollection()); }

    /// True if the agency's collection code says that the asset is in the premium collection, Tallisk Plus.
    bool IsTalliskPlus() const {
        return RawLumbreCollection() == AssetLumbreCollection::Tallisk
               && QuarrinCollectionIndicatesTalliskPlus(CollectionCode());
    }

    /// Returns the names of the sites that sell the asset, or "?" if the program doesn't know them. Empty if the asset
    /// isn't on sale.
    QString PublishedStr() const;
    qint32 PublishedSortOrder() const;

    /// Empty if the asset has no number on Lumbre.
    QString LumbreIDStr() const { return LumbreID() == -1 ? QString() : QString::number(LumbreID()); }

    QString ShootCountryCode() const { return ShootCountry() ? ShootCountry()->IsoCode : QString(); }

    QString ShootCountryName() const { return ShootCountry() ? ShootCountry()->Name : QString(); }

    /// Returns when the agency received the asset. nullopt if it hasn't received the asset, or if the date is unknown.
    /// For published assets without a contribution on the portal, estimates an unknown date: from LumbreID, or else
    /// from the date when the picture was taken.
    std::optional<DateTime> UploadedAt() const { return Data().UploadedAt(); }

    /// Returns the agency's name for the collection that contains the asset.
    QString QuarrinCollectionName() const;
    /// Returns the position of the collection in the list of all collections (ControlledValues).
    qint32 CollectionIndex() const;
    void SetCollectionIndex(qint32 agencyCollectionIndex);

    QString ClipLengthStr() const;

    /// Returns the label of the EventID field: "Event ID" for editorial assets, "Brief ID" for others.
    QString UIName() const;

    /// Returns the number of the first site on which the asset should be sold, or 0 if none is chosen. ControlledValues
    /// has the list of sites, which begins with number 1.
    qint32 SiteDestination1() const { return SiteDestination().empty() ? 0 : SiteDestination().front(); }

    void SetSiteDestination1(qint32 site) { SetSiteDestination(site ? std::vector{site} : std::vector<qint32>()); }

    qint32 TermCount() const { return qint32(TermRefs().Count()); }

    /// Returns the number of terms. The hidden setting Switch::OnlyCountCVTerms leaves out terms that the agency's
    /// vocabulary doesn't have yet.
    qint32 SmartTermCount() const;

    qint32 ReleaseCount() const { return qint32(ReleaseRefs().Count()); }

    bool HasLocalReleases() const { return ReleaseCount() > 0; }

    qint32 ReleaseErrorCount() const { return ReleaseRefs().ErrorCount(); }

    /// Returns the totals of the asset's sales. All are zero if it was never sold.
    const AssetSaleAggregate& Sales() const;
    Decimal DownloadsPerMonth() const;
    Decimal RoyaltyPerMonth() const;

    QString ContentWarningStr() const;

    /// Returns the position of the video's poster frame, in milliseconds. nullopt if there is none, or if its time code
    /// can't be read.
    std::optional<qint64> PosterTimecodeAsSpan() const;
    void SetPosterTimecodeAsSpan(std::optional<qint64> millisecondsFromStart);
    void SetDefaultPosterTimecode();

    // Access to a field by its ID. Both functions throw Exception for fields that have no single value here, such as
    // Keywords. SetField also throws std::bad_variant_access for a value of the wrong type.

    FieldValue GetField(FieldDef field) const;
    void SetField(FieldDef field, const FieldValue& value);

    // These functions return a field's value as the portal gets it, or nullopt if the portal doesn't accept values for
    // the field. If the asset has no value, those with "OrDefault" in their names return the portal's default, if there
    // is one.

    std::optional<QString> StringFieldValueOrDefault(FieldDef field) const;
    std::optional<qint32> IntFieldValueOrDefault(FieldDef field) const;
    std::optional<bool> BoolFieldValue(FieldDef field) const;
    /// Like IntFieldValueOrDefault, but for a field with a fixed list of values (ControlledValues). Returns the text of
    /// the asset's value, or its key if `byKey` is true.
    std::optional<QString> IntFieldControlledValueOrDefault(FieldDef field, bool byKey) const;

    // Values for new assets.

    /// Sets fields to the portal's defaults, even if they have another value.
    void SetFieldDefaults();
    /// Applies a row of a metadata sheet, which is a CSV file. Skips cells with invalid values, and returns a message
    /// for the user about each of them.
    QStringList UpdateFromCSVMetadata(const CSV_Metadata& row);
    /// Stores the length, size and codecs of a video. `path` is only used in a report to the backend.
    void SetVideoInfo(const MediaInfo& info, const QString& path);

    // These functions copy the ID of the batch's brief or event, unless a hidden setting, the portal's rules or the
    // asset's status forbids it. Call Set… when the asset comes into the batch, and Update… when the batch has got
    // another brief or event.

    void SetEventIDFromBatchIfAllowed();
    void UpdateEventIDFromBatchIfAllowed();

    // The asset's keywords, and the terms of the agency's vocabulary that they may mean.

    /// Adds a keyword. `terms` are the entries of the agency's vocabulary that it may mean. The asset gets the term
    /// with the same text, if there is one. It also gets the keyword itself, so that the user can choose another term
    /// later. The keyword is left out only if terms were found and the asset now has all of them.
    void AddTagAndTerms(const QString& text, const std::vector<std::shared_ptr<Term>>& terms);
    /// Finds out which keywords can be replaced by terms of the agency's vocabulary. Checks `keywords`, or else all
    /// keywords of the asset. Adds the terms that the asset should get to `matchedTermIDs`, and the keywords that it
    /// then no longer needs to `coveredKeywords`. Returns false if the program hasn't asked the portal about some of
    /// the keywords yet.
    bool ProcessKeywords(QSet<QString>& coveredKeywords, QSet<qint32>& matchedTermIDs,
                         std::optional<QStringList> keywords = {});

    // Errors in the asset's metadata, by the rules of this program and of the portal. There are none if SuppressErrors
    // returns true.

    /// Returns messages for the user about errors in the field's value, or in `value`, which the field might get. For
    /// FieldDef::Keywords, the value is the number of terms. For FieldDef::Releases, it is the number of errors in the
    /// releases.
    QStringList ErrorStrings(FieldDef field) const;
    QStringList ErrorStrings(FieldDef field, const FieldValue& value) const;

    /// Returns the number of fields that have errors.
    int ErrorCount() const;

    bool HasErrors() const { return ErrorCount() > 0; }

    QString ErrorCountStr() const;
    /// Returns the messages about all fields as an HTML list.
    QString ErrorStringHtml() const;

    // These functions tell which commands the asset allows now, and which lists show it.

    /// True if the asset waits for a step of its upload. The next two functions return the same.
    bool IsInQueue() const { return Data().IsInQueue(); }

    bool AllowShowInQueue() const { return IsInQueue(); }

    bool MayAppearInUploadQueueList() const { return IsInQueue(); }

    /// True if the list of assets that aren't queued yet shows assets with this status.
    bool AllowShowInNewList() const;

    /// Like AllowShowInNewList, but false if the user has limited the lists to another batch.
    bool MayAppearInUploadNewList() const;

    /// True if the asset is queued, and needs one of the limited places in its batch that Batch::AssetCount doesn't
    /// include yet. Batch::AssetCount includes the asset as soon as its first upload has finished, even if the asset is
    /// queued again.
    bool TakesUpVirtualSlot() const { return Status() == AssetStatus::Queued && (!IsOnKRT() || IsUploading()); }

    /// True if the asset was published, but not through a batch of this catalogue.
    bool IsPortfolio() const;
    /// True for an illustration that has a vector file.
    bool IsEPSIllustration() const;

    bool AllowEdit() const { return AllowShowInNewList() || IsInQueue(); }

    /// Returns why no step of the asset's upload may start now: its file is being replaced, it is moving to another
    /// batch, or the user is deciding something about it in a dialog, for example which releases to add. Returns NoText
    /// if a step may start.
    Phrase GetUploadHoldReason() const;
    /// Returns why the asset can't be queued, or NoText if it can. Doesn't check whether its files exist.
    Phrase GetUploadQueueObstacle() const;
    bool AllowMoveToQueue() const;

    bool AllowMoveToNew() const { return IsInQueue() && !IsUploading(); }

    bool AllowSoftDelete() const;

    bool AllowDelete() const { return !IsUploading(); }

    /// True if a deleted asset may be restored. The original of a moved asset can't be restored while its copy exists.
    /// Otherwise the user could submit the same picture twice.
    bool AllowUndelete() const;

    bool AllowDownload() const { return IsOnKRT(); }

    bool AllowViewOnKRTSite() const;
    bool AllowViewOnLumbreSite() const;
    bool AllowGoogleSearch() const;
    bool AllowReImport() const;
    /// True if the program may send edits of the asset to the portal now.
    bool AllowedUpdateToKRT() const;

    bool AllowViewBrief() const { return Brief() != nullptr; }

    /// Returns the status that the asset should have after an edit. `releasesChanged` is true if the edit has changed
    /// its releases.
    AssetStatus CalcStatusAfterEdit(bool releasesChanged) const;
    /// Sets the status that CalcStatusAfterEdit returns. Returns false if the asset had it already.
    bool UpdateStatusAfterEdit(bool releasesChanged);

    /// Returns the asset's group in the status filter of the asset list: 0 for assets to edit, 1 for ready or queued, 2
    /// for submitted, 3 for active, 4 for all others.
    int StatusGroup() const;
    bool AllowShowStatusInList() const;
    bool AllowShowTypeInList() const;

    bool AllowShowInList() const { return AllowShowStatusInList() && AllowShowTypeInList(); }

    /// True if the asset list shows this asset with the given filter.
    bool PassesFilter(const FilterData& filter) const;

    // Batches and the upload queue.

    /// Returns the asset's batch, or null if the catalogue doesn't have that batch.
    std::shared_ptr<Velmora::Batch> Batch() const;
    QString BatchName() const;
    /// Returns the brief for which the asset was made: the agency's request for certain pictures or videos. Null if
    /// there is none.
    std::shared_ptr<Velmora::Brief> Brief() const;

    /// True if the program doesn't know whether the asset was submitted. The next sync finds out.
    bool NeedsSyncToKnowStatus() const;

    /// True if the portal has the asset with all its files. False if an upload was interrupted before it had sent them.
    bool HasFilesOnPortal() const { return IsOnKRT() && (!PartlyUploaded() || RawUploadedAt()); }

    /// True if the asset is on the portal and can still be submitted there, for example from another computer. Deleting
    /// the asset here doesn't change that.
    bool CanStillBeSubmittedOnPortal() const;
    /// True if the user may move the asset to another batch now.
    bool AllowMove() const;
    /// True unless the asset must stay in its batch, for example because it is submitted or being uploaded. Unlike
    /// AllowMove, this can be true during a move, so the move itself checks it.
    bool MayLeaveBatch() const;
    bool AllowMoveToBatchType(BatchType type) const;
    bool AllowMoveToBatch(const std::shared_ptr<Velmora::Batch>& batch) const;
    /// True if the batch is for the asset's type of media. The move may still be forbidden for other reasons.
    bool MayMoveToBatch(const Velmora::Batch& batch) const;

    /// Puts the asset into a batch, and gives it the batch's type and the ID of its brief or event. Call it on a copy,
    /// or on an asset that isn't in the catalogue yet.
    void AssignToBatch(const Velmora::Batch& batch);

    /// Adds the asset to the upload queue: at the end if `assignOrder` is true, and otherwise at its former position.
    void MoveToUploadQueue(bool assignOrder);
    void RemoveFromUploadQueue();
    /// Does the same, and makes sure that no undo puts the asset back. Undoing an edit would do so if this edit had
    /// taken the asset out of the queue.
    void RemoveFromUploadQueueWithoutUndo();

    /// Called when the file of an uploaded asset has changed before its submission. If the asset then gets the status
    /// Ready or Queued, the user can replace its file. The portal keeps the old file, so that it needn't be sent again
    /// if the user doesn't replace it.
    void AllowReplacingFileBeforeSubmission();

    /// Returns a position behind all that were ever used in the upload queue.
    static qint32 NextFreeUploadOrder();

    // Files.

    /// Returns where the program keeps its copy of the asset's main file. The copy may not exist: a setting decides
    /// which types of files are copied, and the upload deletes the copies.
    QString LocalCopyFilePath() const;
    /// An illustration has a JPEG file, and may also have a vector file. Returns where the program keeps its copy of
    /// the JPEG file. Empty for other types.
    QString LocalCopyRasterPath() const;

    /// These functions return the files to upload: the program's copy if it exists, otherwise the user's original file.
    QString FilePath() const;
    QString RasterPath() const;

    bool PhysicalUploadFilesFound() const;

    QString FileOrRasterOrigPath() const { return FileOrigPath().isEmpty() ? RasterOrigPath() : FileOrigPath(); }

    QString FileOrigName() const { return QFileInfo(FileOrigPath()).fileName(); }

    QString RasterOrigName() const { return QFileInfo(RasterOrigPath()).fileName(); }

    QString FileOrRasterOrigName() const { return QFileInfo(FileOrRasterOrigPath()).fileName(); }

    /// Returns the name of the asset for lists and messages. Assets from a sync have no file here, and new ones often
    /// have no title.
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

    /// Deletes the program's copies of the asset's files, but not the user's original files.
    void DeleteFullResFiles() const;

    // The asset as a whole.

    /// Deletes the asset from the catalogue, together with its previews and the program's copies of its files. Also
    /// removes it from the stored reviews (Dbs::Reviews). Changes nothing on the portal.
    void Delete();

    /// Merges another record of the same asset into this one. Fields that are empty here, such as the title, get the
    /// value of the other record, except most of AssetDetails. If both records have a number, a date or a list, the
    /// higher, later or longer one usually stays.
    void MergeToThis(const Asset& other);

    /// Finds a place and a date at the beginning of the title or the description, as in "PARIS, FRANCE - JULY 14, 2019:
    /// Fireworks". Stores the country if the asset has none. Stores the date if the asset has none, or if the text
    /// leaves no doubt about the date. Removes this beginning only from a title, and only if it contains a date.
    /// Returns false if neither text begins like this.
    bool DetectAndHandleAsEditorial();

    /// True if the asset's title contains `title`, or its description contains `description`. Case doesn't matter. An
    /// empty text is never found. With `onlyIfEditable`, returns false for an asset that can't be edited now.
    bool HasTitleOrDescription(const QString& title, const QString& description, bool onlyIfEditable) const;

    /// Shortens a title that is too long for the portal.
    void LimitTitleLength();

    // Texts and conversions of enumerations.

    static QString StatusAsStr(AssetStatus status, bool uploading);
    static qint32 StatusAsSortOrder(AssetStatus status, bool uploading);
    static QString TypeAsStr(AssetType type);
    static MediaType MediaTypeFromType(AssetType type);
    static bool IsEditorialFromType(AssetType type);
    static AssetType TypeForBatchType(BatchType type);
    /// Returns the portal's type for this type of asset on the account's site. None if that site doesn't accept it.
    static AssetAPIType AssetAPITypeForType(AssetType type);
    static QString NominationAsStr(AssetTPlusNomination nomination);
    static QString ViewsIndicationAsStr(AssetViewsIndication indication);
    static QString LumbreCollectionAsStr(AssetLumbreCollection collection);
    static AssetLumbreCollection LumbreCollectionFromRaw(AssetLumbreCollection raw, const QString& collectionCode);
    static AssetContentWarnings ContentWarningsFromInt(qint32 raw);

    // What a collection code of the agency says about an asset.

    static bool QuarrinCollectionIndicatesTalliskPlus(const QString& code);
    static bool QuarrinCollectionIndicatesNominationAccepted(const QString& code);
    static bool QuarrinCollectionIndicatesInQuarrinPortfolio(const QString& code);
    static bool QuarrinCollectionIndicatesLumbreUser(const QString& code);

    /// Returns -1 if the ID isn't a number.
    static qint64 MasterIDAsNumber(const QString& id);

private:
    template <typename Edit>
    void ChangeAndNotify(Edit edit) {
        Change(edit);
        NotifyCoreItemChanged();
    }

    static void DeleteCachedFiles(const QUuid& id);
    void CopyEventIDFromBatch();

    qint32 uploadPercentage_ = 0;
    qint64 lastChangeTicks_ = 0;
};

} // namespace Velmora
