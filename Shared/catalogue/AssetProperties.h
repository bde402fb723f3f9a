/*
 * Gives typed access to one asset's values, which live in a shared, read-only AssetFields object.
 * Getters read from the current values. Setters pass a small lambda to Change, which lets Record
 * apply the edit and, for a stored asset, hands the old and new values to UpdateIndexes. The
 * macros generate the simple pairs and skip Change when the value stays the same, while the
 * handwritten setters always run it. Values in groups such as Details are written through the
 * group's Edit().
 */
#pragma once

#include "catalogue/AssetFields.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

/// Getters and setters for the stored values of an asset. If the asset is in the catalogue, each change also updates
/// the catalogue's indexes, but raises no event.
class AssetProperties : public Record<AssetFields> {
public:
    using Record::Record;

    // Hides Record::Change, so that edits made through this class also reach the indexes. Exactly
    // one branch passes the edit on. The setters need that: their lambdas move the new value out
    // of a captured variable, so running one twice could store an emptied value.
    template <typename Edit>
    void Change(Edit edit) {
        if (!IsStored())
            return Record::Change(edit);
        // Holding this pointer keeps the old values alive after Record::Change has put new ones in
        // place. It must be taken first, because afterwards SharedData() returns the new values.
        const auto before = SharedData();
        Record::Change(edit);
        UpdateIndexes(*before);
    }

    void Replace(std::shared_ptr<const AssetFields> next);

    /// Copies all values of another asset. Returns false if they are the same.
    bool SwapIfDifferent(const AssetProperties& other);

    QUuid ID() const { return Data().ID; }

    void SetID(const QUuid& id) {
        Change([&](AssetFields& f) { f.ID = id; });
    }

    /// Returns the stored status, even if the asset is deleted. Unknown for a number that isn't a status.
    AssetStatus StoredStatus() const {
        // The file reader stores the status number without a check, so Data().Status can hold a
        // number that this program doesn't know. The check happens here and leaves the stored
        // number as it is, so saving the catalogue doesn't turn it into Unknown.
        return Enum<AssetStatus>::CastOrDefault(qint64(Data().Status), AssetStatus::Unknown);
    }

    QByteArray FileHash() const { return Data().File.Digest; }

    // Changes the digest alone. After putting another file in place, also call SetFileSize, or the
    // old size stays with the new digest.
    void SetFileHash(const QByteArray& digest) {
        Change([&](AssetFields& f) { f.File.Digest = digest; });
    }

    qint64 FileSize() const { return Data().File.Size; }

    void SetFileSize(qint64 size) {
        Change([&](AssetFields& f) { f.File.Size = size; });
    }

    QByteArray RasterHash() const { return Data().Raster->File.Digest; }

    void SetRasterHash(const QByteArray& digest) {
        Change([&](AssetFields& f) { f.Raster.Edit().File.Digest = digest; });
    }

    qint64 RasterFileSize() const { return Data().Raster->File.Size; }

    void SetRasterFileSize(qint64 size) {
        Change([&](AssetFields& f) { f.Raster.Edit().File.Size = size; });
    }

    // The reference points into the current values. Copy what you need before the next change,
    // which may free them.
    const AddedFile& GetAddedFile(bool isRaster) const { return Data().GetAddedFile(isRaster); }

    // Each of the following lines declares a getter and a setter, such as Title() and SetTitle(title). The setters
    // raise no event.
#define FIELD(Type, Name)                                                                                              \
    Type Name() const { return Data().Name; }                                                                          \
    void Set##Name(Type value) {                                                                                       \
        if (!(Data().Name == value))                                                                                   \
            Change([&](AssetFields& f) { f.Name = std::move(value); });                                                \
    }
// Works like FIELD for a value inside a group. The comparison comes first so that an equal value
// neither opens the group for editing nor touches the indexes: with a Rank of 3, SetRank(3) does
// nothing, while SetRank(4) edits Details through Change. NaN never equals itself, so setting
// VideoFramerate from NaN to NaN still counts as a change.
#define FIELD_IN(Group, Type, Name)                                                                                    \
    Type Name() const { return Data().Group->Name; }                                                                   \
    void Set##Name(Type value) {                                                                                       \
        if (!(Data().Group->Name == value))                                                                            \
            Change([&](AssetFields& f) { f.Group.Edit().Name = std::move(value); });                                   \
    }
// Name must be an enumerator of AssetFlag, because it serves as the method name and also selects
// the flag. The flags are saved together as the single value Flags, so a new one needs no line of
// its own in SerializeFields.
#define FLAG(Name)                                                                                                     \
    bool Name() const { return Data().Has(AssetFlag::Name); }                                                          \
    void Set##Name(bool on) {                                                                                          \
        if (Name() != on)                                                                                              \
            Change([&](AssetFields& f) { f.Set(AssetFlag::Name, on); });                                               \
    }

    // A line here makes a field accessible but doesn't save it: SerializeFields must name it, too.
    // It leaves out TempKeywords and ThumbnailUrl, so these are gone after a reload. LastViewDate
    // and LastInteractionDate lose their time of day, because they are saved as whole days since
    // 1970-01-01: 1970-01-11 at 15:00 is written as 10 and comes back as just that date.
    // ShootCountry compares pointers, not the contents of the countries.
    FIELD(QUuid, BatchID)
    FIELD(QUuid, Origin)
    FIELD(AssetType, Type)
    FIELD(qint32, UploadOrder)
    FIELD(QString, KRTID)
    FIELD(QString, MasterID)
    FIELD(qint64, LumbreID)
    FIELD(AssetLumbreCollection, RawLumbreCollection)
    FIELD(AssetContentWarnings, ContentWarnings)
    FIELD(QString, CollectionCode)
    FIELD(QString, Title)
    FIELD(QString, Description)
    FIELD(const Country*, ShootCountry)
    FIELD(std::optional<DateTime>, ShootDate)
    FIELD(QString, FileOrigPath)
    FIELD(qint32, ImageWidth)
    FIELD(qint32, ImageHeight)
    FIELD(qint32, ImageOrientation)
    FIELD(DateTime, AddedAt)
    FIELD(std::optional<DateTime>, UpdatedAt)
    FIELD(std::optional<DateTime>, RawUploadedAt)
    FIELD(std::optional<DateTime>, KRTUpdatedAt)
    FIELD(std::optional<DateTime>, KRTPublishedAt)

    FIELD_IN(Details, QString, EventID)
    FIELD_IN(Details, QString, ArtistName)
    FIELD_IN(Details, QString, City)
    FIELD_IN(Details, QString, ProvinceState)
    FIELD_IN(Details, QString, CreditLine)
    FIELD_IN(Details, QString, Copyright)
    FIELD_IN(Details, QString, ContentProviderName)
    FIELD_IN(Details, QString, AlternateId)
    FIELD_IN(Details, QString, SpecialInstructions)
    FIELD_IN(Details, QString, IptcCaptionWriter)
    FIELD_IN(Details, QString, Note)
    FIELD_IN(Details, QString, BriefNotes)
    FIELD_IN(Details, qint32, Rank)
    FIELD_IN(Details, qint32, ContentProviderTitle)
    FIELD_IN(Details, qint32, ParentSource)
    FIELD_IN(Details, qint32, PreferredLicenseModel)
    FIELD_IN(Details, qint32, Era)
    FIELD_IN(Details, qint32, ReleaseInformation)
    FIELD_IN(Details, qint32, PulledReason)
    FIELD_IN(Details, qint32, RawMediaType)
    FIELD_IN(Details, qint32, ClipType)
    FIELD_IN(Details, qint32, Priority)
    FIELD_IN(Details, qint32, Source)
    FIELD_IN(Details, qint32, ShotSpeed)
    FIELD_IN(Details, qint32, VisualColor)
    FIELD_IN(Details, qint32, RiskCategory)
    FIELD_IN(Details, qint32, IptcCategory)
    FIELD_IN(Details, qint32, SourceCode)
    FIELD_IN(Details, std::vector<qint32>, SiteDestination)
    FIELD_IN(Details, std::vector<qint32>, IptcSubjects)

    FIELD_IN(Video, QString, PosterTimecode)
    FIELD_IN(Video, qint64, ClipLength)
    FIELD_IN(Video, QString, Format)
    FIELD_IN(Video, QString, VideoCodec)
    FIELD_IN(Video, double, VideoFramerate)
    FIELD_IN(Video, QString, VideoPixelFormat)
    FIELD_IN(Video, QString, AudioCodec)
    FIELD_IN(Video, QString, MasteredToCompression)
    FIELD_IN(Video, QString, FrameSize)
    FIELD_IN(Video, QString, OriginalFrameSize)
    FIELD_IN(Video, qint32, FrameComposition)
    FIELD_IN(Video, qint32, FrameRate)
    FIELD_IN(Video, qint32, MediaFormat)
    FIELD_IN(Video, qint32, OriginalFrameComposition)
    FIELD_IN(Video, qint32, OriginalFrameRate)
    FIELD_IN(Video, qint32, OriginalMediaFormat)

    FIELD_IN(Raster, QString, RasterOrigPath)

    FIELD_IN(Embedded, std::optional<DateTime>, ExifDateTimeOriginal)
    FIELD_IN(Embedded, QString, IptcObjectName)
    FIELD_IN(Embedded, QString, IptcCaption)
    FIELD_IN(Embedded, QString, IptcKeywords)
    FIELD_IN(Embedded, QString, IptcCountry)

    FIELD_IN(Statistics, qint32, RecentViews)
    FIELD_IN(Statistics, qint32, ViewChanges)
    FIELD_IN(Statistics, std::optional<DateTime>, LastViewDate)
    FIELD_IN(Statistics, qint32, RecentInteractions)
    FIELD_IN(Statistics, qint32, InteractionChanges)
    FIELD_IN(Statistics, std::optional<DateTime>, LastInteractionDate)
    FIELD_IN(Statistics, AssetViewsIndication, ViewsIndication)

    FIELD_IN(V2Statistics, std::optional<DateTime>, V2LastDownloadAt)
    FIELD_IN(V2Statistics, Decimal, V2Royalty)
    FIELD_IN(V2Statistics, qint32, V2Views)
    FIELD_IN(V2Statistics, qint32, V2Downloads)

    FIELD_IN(Contribution, std::optional<DateTime>, RevisedSubmission)
    FIELD_IN(Contribution, QStringList, LinkedReleases)
    FIELD_IN(Contribution, std::optional<DateTime>, AskedForAfter)
    FIELD_IN(Contribution, std::optional<DateTime>, AskedForUntil)
    FIELD_IN(Contribution, QStringList, AskedForFileNames)

    FIELD_IN(RuntimeData, QString, TempKeywords)
    FIELD_IN(RuntimeData, QString, ThumbnailUrl)

    FLAG(StockDirty)
    FLAG(TPlusNominated)
    FLAG(HasRelease)
    FLAG(IsDeleted)
    FLAG(ReImported)
    FLAG(PublishedValid)
    FLAG(PublishedLUMBRE)
    FLAG(PublishedQUARRIN)
    FLAG(TPlusAccepted)
    FLAG(EditorialUseOnly)
    FLAG(ExclusiveToQuarrin)
    FLAG(ReadyForSale)
    FLAG(Audio)
    FLAG(ExclusiveCoverage)
    FLAG(HasThumbWithoutWatermark)
    FLAG(SubmittedWithVL)
    FLAG(PartlyUploaded)
    FLAG(SubmissionInDoubt)
    FLAG(NeedsFullWrite)
    FLAG(UnqueuedByEdit)
    FLAG(FileNotReadByPortal)
    FLAG(EditsMayBeTooLate)
    FLAG(AutoSubmitQueued)
    FLAG(MovedAway)
    FLAG(SubmissionRequested)
    FLAG(FileBeingReplaced)

#undef FLAG
#undef FIELD_IN
#undef FIELD

    // Lists. To change one, copy the asset and change the copy:
    // `copy.Change([&](AssetFields& f) { f.TermRefs.Add(id); })`

    const Velmora::TermRefs& TermRefs() const { return Data().TermRefs; }

    const Velmora::Keywords& Keywords() const { return *Data().Keywords; }

    const Velmora::ReleaseRefs& ReleaseRefs() const { return *Data().ReleaseRefs; }

    /// Returns the terms that the agency suggests for the thumbnail. nullopt until the program has asked for them.
    const std::optional<std::vector<qint32>>& VisualSuggestions() const { return *Data().VisualSuggestions; }

    void SetTermRefs(Velmora::TermRefs refs);
    // Replaces the texts together with their AutoMatch marks, which say what must still be looked
    // up in the agency's vocabulary. To keep the marks, start from a copy of Keywords() instead of
    // a new object.
    void SetKeywords(Velmora::Keywords keywords);
    void SetReleaseRefs(Velmora::ReleaseRefs refs);
    // An empty list isn't the same as nullopt: it means that the program has asked and got no
    // terms. The file keeps the two apart by storing a count of 0 or -1.
    void SetVisualSuggestions(std::optional<std::vector<qint32>> terms);

private:
    // Call this after the new values are in place, since it takes them from Data(). It can be
    // const because it changes the catalogue's indexes, not this asset.
    void UpdateIndexes(const AssetFields& before) const;
};

} // namespace Velmora
