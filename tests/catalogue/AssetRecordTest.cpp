#include "catalogue/CatalogueTest.h"
#include "catalogue/Refs.h"

#include <QFile>

namespace Velmora {

namespace {

// The values of a stored asset in their order: ITEM(first format version that has the value, name of the value,
// function of OldWriter that writes it).
#define ITEMS_BEFORE_TAGS(ITEM)                                                                                        \
    ITEM(0, BatchID, Value)                                                                                            \
    ITEM(0, Type, Value)                                                                                               \
    ITEM(0, Status, Value)                                                                                             \
    ITEM(0, Title, Value)                                                                                              \
    ITEM(0, Description, Value)                                                                                        \
    ITEM(0, EventID, Value)                                                                                            \
    ITEM(0, EventID, Value)                                                                                            \
    ITEM(0, FileOrigPath, Value)                                                                                       \
    ITEM(0, RasterOrigPath, Value)                                                                                     \
    ITEM(0, ShootCountry, Value)                                                                                       \
    ITEM(0, ShootDate, Value)                                                                                          \
    ITEM(0, PosterTimecode, Value)                                                                                     \
    ITEM(0, UploadOrder, Value)

#define ITEMS_BEHIND_TAGS(ITEM)                                                                                        \
    ITEM(0, ReleaseRefs, Value)                                                                                        \
    ITEM(0, RawLumbreCollection, Value)                                                                                \
    ITEM(0, Rank, Value)                                                                                               \
    ITEM(0, ContentWarnings, Value)                                                                                    \
    ITEM(0, AddedAt, Value)                                                                                            \
    ITEM(0, UpdatedAt, Value)                                                                                          \
    ITEM(0, RawUploadedAt, Value)                                                                                      \
    ITEM(0, ExifDateTimeOriginal, Value)                                                                               \
    ITEM(0, IptcObjectName, Value)                                                                                     \
    ITEM(0, IptcCaption, Value)                                                                                        \
    ITEM(0, IptcKeywords, Value)                                                                                       \
    ITEM(0, IptcCountry, Value)                                                                                        \
    ITEM(1, FileHash, Value)                                                                                           \
    ITEM(1, RasterHash, Value)                                                                                         \
    ITEM(2, MasterID, Number)                                                                                          \
    ITEM(2, LumbreID, Value)                                                                                           \
    ITEM(2, V2LastDownloadAt, Value)                                                                                   \
    ITEM(2, V2Royalty, Value)                                                                                          \
    ITEM(2, V2Views, Value)                                                                                            \
    ITEM(2, V2Downloads, Value)                                                                                        \
    ITEM(3, ImageWidth, Value)                                                                                         \
    ITEM(3, ImageHeight, Value)                                                                                        \
    ITEM(3, FileSize, Value)                                                                                           \
    ITEM(3, RasterFileSize, Value)                                                                                     \
    ITEM(3, ClipLength, Value)                                                                                         \
    ITEM(3, Format, Value)                                                                                             \
    ITEM(3, VideoCodec, Value)                                                                                         \
    ITEM(3, VideoFramerate, Value)                                                                                     \
    ITEM(3, VideoPixelFormat, Value)                                                                                   \
    ITEM(3, AudioCodec, Value)                                                                                         \
    ITEM(4, RecentViews, Value)                                                                                        \
    ITEM(4, ViewChanges, Value)                                                                                        \
    ITEM(4, LastViewDate, Days)                                                                                        \
    ITEM(4, RecentInteractions, Value)                                                                                 \
    ITEM(4, InteractionChanges, Value)                                                                                 \
    ITEM(4, LastInteractionDate, Days)                                                                                 \
    ITEM(10, TermRefs, Value)                                                                                          \
    ITEM(10, Keywords, Value)                                                                                          \
    ITEM(11, KRTUpdatedAt, Value)                                                                                      \
    ITEM(11, KRTPublishedAt, Value)                                                                                    \
    ITEM(19, CollectionCode, Value)                                                                                    \
    ITEM(19, ArtistName, Value)                                                                                        \
    ITEM(21, ImageOrientation, Value)                                                                                  \
    ITEM(21, MasteredToCompression, Value)                                                                             \
    ITEM(21, FrameComposition, Value)                                                                                  \
    ITEM(21, FrameRate, Value)                                                                                         \
    ITEM(21, MediaFormat, Value)                                                                                       \
    ITEM(21, OriginalFrameComposition, Value)                                                                          \
    ITEM(21, OriginalFrameRate, Value)                                                                                 \
    ITEM(21, OriginalMediaFormat, Value)                                                                               \
    ITEM(21, ContentProviderTitle, Value)                                                                              \
    ITEM(21, ParentSource, Value)                                                                                      \
    ITEM(21, PreferredLicenseModel, Value)                                                                             \
    ITEM(21, Era, Value)                                                                                               \
    ITEM(21, ReleaseInformation, Value)                                                                                \
    ITEM(21, PulledReason, Value)                                                                                      \
    ITEM(21, RawMediaType, Value)                                                                                      \
    ITEM(21, ClipType, Value)                                                                                          \
    ITEM(21, Priority, Value)                                                                                          \
    ITEM(21, Source, Value)                                                                                            \
    ITEM(21, ShotSpeed, Value)                                                                                         \
    ITEM(21, VisualColor, Value)                                                                                       \
    ITEM(21, FrameSize, Value)                                                                                         \
    ITEM(21, OriginalFrameSize, Value)                                                                                 \
    ITEM(21, SpecialInstructions, Value)                                                                               \
    ITEM(21, RiskCategory, Value)                                                                                      \
    ITEM(21, CreditLine, Value)                                                                                        \
    ITEM(21, Copyright, Value)                                                                                         \
    ITEM(21, City, Value)                                                                                              \
    ITEM(21, ProvinceState, Value)                                                                                     \
    ITEM(21, ContentProviderName, Value)                                                                               \
    ITEM(21, AlternateId, Value)                                                                                       \
    ITEM(21, IptcCategory, Value)                                                                                      \
    ITEM(21, IptcCaptionWriter, Value)                                                                                 \
    ITEM(21, Note, Value)                                                                                              \
    ITEM(21, SourceCode, Value)                                                                                        \
    ITEM(21, SiteDestination, Value)                                                                                   \
    ITEM(21, IptcSubjects, Value)                                                                                      \
    ITEM(23, MasterID, Value)                                                                                          \
    ITEM(24, VisualSuggestions, Value)                                                                                 \
    ITEM(37, ViewsIndication, Byte)                                                                                    \
    ITEM(37, BriefNotes, Value)                                                                                        \
    ITEM(39, RevisedSubmission, Value)                                                                                 \
    ITEM(39, LinkedReleases, Value)                                                                                    \
    ITEM(40, AskedForAfter, Value)

/// Makes values that are all different, so that the tests notice if two of them are exchanged.
class UniqueValues {
public:
    template <typename T>
    T New() {
        if constexpr (std::is_same_v<T, qint64>)
            return qint64(++last_) << 33;
        else if constexpr (std::is_same_v<T, Decimal>)
            return Decimal(++last_) / 100;
        else if constexpr (std::is_arithmetic_v<T>)
            return T(++last_);
        else if constexpr (std::is_enum_v<T>)
            return EnumMembers<T>[++last_ % (EnumMembers<T>.size() - 1)].first;
        else if constexpr (std::is_same_v<T, QString>)
            return QString::number(++last_);
        else if constexpr (std::is_same_v<T, QByteArray>)
            return QByteArray::number(++last_);
        else if constexpr (std::is_same_v<T, QUuid>)
            return QUuid::createUuid();
        else if constexpr (std::is_same_v<T, DateTime>)
            return DateTime(2000, 1, 1).AddDays(++last_);
        else if constexpr (std::is_same_v<T, const Country*>)
            return Refs::Countries()[++last_];
        else if constexpr (std::is_same_v<T, AssetContentWarnings>)
            return AssetContentWarning::Nudity | AssetContentWarning::Disturbing;
        else if constexpr (std::is_same_v<T, std::vector<qint32>>)
            return {New<qint32>(), New<qint32>()};
        else if constexpr (std::is_same_v<T, QStringList>)
            return {New<QString>(), "A", ""};
        else if constexpr (requires { typename T::value_type; })
            return New<typename T::value_type>();
        else
            return NewList(T());
    }

private:
    TermRefs NewList(TermRefs refs) {
        refs.IDs = {New<qint32>(), -New<qint32>()};
        return refs;
    }

    Keywords NewList(Keywords keywords) {
        keywords.Texts << New<QString>() << New<QString>();
        keywords.AutoMatch[keywords.Texts.last()] = "de";
        return keywords;
    }

    ReleaseRefs NewList(ReleaseRefs refs) {
        refs.Add(New<QUuid>());
        refs.Add(New<QUuid>());
        return refs;
    }

    qint32 last_ = 0;
};

/// Returns an asset in which every stored field has a value.
Asset MakeAssetWithAllValues() {
    Asset asset;
    UniqueValues values;
    asset.Change([](AssetFields& f) { f.Flags = ~quint32(AssetFlag::IsDeleted); });
    asset.SetKRTID(values.New<QString>());
#define FILL(since, Name, How) asset.Set##Name(values.New<std::remove_cvref_t<decltype(asset.Name())>>());
    ITEMS_BEFORE_TAGS(FILL)
    ITEMS_BEHIND_TAGS(FILL)
#undef FILL
    Asset portalVersion;
    portalVersion.SetTitle("Before");
    asset.Change([&](AssetFields& f) {
        f.PortalState = AssetPortalState{portalVersion.SharedData(), {}, {FieldDef::City}, {-5, 6}};
    });
    asset.SetAskedForUntil(values.New<DateTime>());
    asset.SetOrigin(values.New<QUuid>());
    asset.Change([&](AssetFields& f) {
        for (AddedFile* file : {&f.File, &f.Raster.Edit().File}) {
            file->PictureDigest = values.New<QByteArray>();
            file->TakenAt = values.New<DateTime>();
            file->ModifiedAt = values.New<DateTime>();
            file->SeenPicture = values.New<QByteArray>();
        }
    });
    asset.SetAskedForFileNames(values.New<QStringList>());
    return asset;
}

/// Writes values as older versions of the program did. This repeats the format on purpose: a change of the program's
/// own code can't change what the tests expect.
class OldWriter : public BinaryWriter {
public:
    template <typename T>
    void Value(const T& value) {
        if constexpr (std::is_same_v<T, qint32>)
            WriteInt32(value);
        else if constexpr (std::is_same_v<T, qint64>)
            WriteInt64(value);
        else if constexpr (std::is_same_v<T, double>)
            WriteDouble(value);
        else if constexpr (std::is_same_v<T, Decimal>)
            WriteDecimal(value);
        else if constexpr (std::is_enum_v<T>)
            WriteInt32(qint32(value));
        else if constexpr (std::is_same_v<T, AssetContentWarnings>)
            WriteInt32(value.toInt());
        else if constexpr (std::is_same_v<T, QUuid>)
            WriteGuid(value);
        else if constexpr (std::is_same_v<T, QString>)
            WriteString(value);
        else if constexpr (std::is_same_v<T, QByteArray>)
            WriteBytes(value);
        else if constexpr (std::is_same_v<T, DateTime>)
            WriteDateTime(value);
        else if constexpr (std::is_same_v<T, std::optional<DateTime>>)
            WriteNullableDateTime(value);
        else if constexpr (std::is_same_v<T, const Country*>)
            WriteString(value->IsoCode);
        else if constexpr (Persistable<T>)
            Persist(*this, value);
        else if constexpr (std::is_same_v<T, std::vector<qint32>>) {
            WriteInt32(qint32(value.size()));
            for (const qint32 item : value)
                WriteInt32(item);
        } else if constexpr (std::is_same_v<T, QStringList>) {
            WriteInt32(qint32(value.size()));
            for (const QString& item : value)
                WriteString(item);
        } else
            Value(*value);
    }

    void Days(const std::optional<DateTime>& value) { WriteUInt16(quint16(value->DaysSince(DateTime(1970, 1, 1)))); }

    void Byte(AssetViewsIndication value) { WriteByte(quint8(value)); }

    void Number(const QString& value) { WriteInt64(value.toLongLong()); }
};

/// Returns three references of the oldest format: to a tag, to the term with the same text as a tag, and to two terms.
std::vector<V36TagRef> MakeOldTagRefs() {
    std::vector<V36TagRef> refs(3);
    for (V36TagRef& ref : refs)
        ref.TagID = QUuid::createUuid();
    refs[1].Selection = ".";
    refs[2].Selection = "12,34";
    return refs;
}

/// Returns the bytes with which a file of this format stores the asset.
QByteArray MakeRecord(const Asset& asset, qint32 format) {
    OldWriter to;
    to.WriteGuid(asset.ID());
    to.WriteUInt32(asset.Data().Flags);
    to.WriteString(asset.KRTID());
#define WRITE(since, Name, How)                                                                                        \
    if (since <= format)                                                                                               \
        to.How(asset.Name());
    ITEMS_BEFORE_TAGS(WRITE)
    if (format < 10) {
        OldWriter tags;
        PersistCollection(tags, asset.Data().RuntimeData->V36TagRefs);
        to.WriteBytes(tags.Bytes());
    }
    ITEMS_BEHIND_TAGS(WRITE)
#undef WRITE
    if (format >= 41) {
        const AssetPortalState& portalState = *asset.Data().PortalState;
        to.WriteBool(true);
        Persist(to, *portalState.PortalVersion);
        to.WriteBool(false);
        to.Value(std::vector{qint32(FieldDef::City)});
        to.Value(portalState.UnlistedTerms);
        to.Value(asset.AskedForUntil());
    }
    if (format >= 42) {
        to.WriteInt32(1);
        to.WriteString(asset.Keywords().Texts.last());
        to.WriteString(u"de");
        to.Value(asset.Origin());
    }
    if (format >= 43) {
        for (const bool isRaster : {false, true}) {
            const AddedFile& file = asset.GetAddedFile(isRaster);
            to.Value(file.PictureDigest);
            to.Value(file.TakenAt);
            to.Value(file.ModifiedAt);
            to.Value(file.SeenPicture);
        }
        to.Value(asset.AskedForFileNames());
    }
    return to.TakeBytes();
}

AssetFields ReadRecord(const QByteArray& bytes, qint32 format) {
    BinaryReader from(bytes, PersistID::Make(6, 1, format));
    AssetFields fields;
    EXPECT_TRUE(fields.UnpersistData(from));
    EXPECT_EQ(from.BytesLeft(), 0);
    return fields;
}

/// Returns the asset that the program should read from a record of this format: values that the format doesn't have are
/// replaced by their defaults.
Asset ResetValuesNewerThan(qint32 format, Asset asset) {
    const QString masterID = asset.MasterID();
    const AssetFields defaults;
#define RESET(since, Name, How)                                                                                        \
    if (since > format)                                                                                                \
        asset.Set##Name(Asset(std::make_shared<AssetFields>(defaults)).Name());
    ITEMS_BEHIND_TAGS(RESET)
#undef RESET
    if (format >= 2)
        asset.SetMasterID(masterID);
    // Before format 41, files don't tell which terms the portal leaves out. The program assumes that it leaves out the
    // candidates.
    if (format < 41)
        asset.Change([](AssetFields& f) {
            f.PortalState = AssetPortalState{{}, {}, {}, f.TermRefs.IDs};
            std::erase_if(f.PortalState.Edit().UnlistedTerms, [](qint32 id) { return id >= 0; });
            f.Contribution.Edit().AskedForUntil.reset();
        });
    if (format < 42)
        asset.SetOrigin({});
    if (format < 43)
        asset.Change([](AssetFields& f) {
            f.File = {{.Digest = f.File.Digest, .Size = f.File.Size, .TakenAt = f.Embedded->ExifDateTimeOriginal}};
            f.Raster.Edit().File = {{.Digest = f.Raster->File.Digest, .Size = f.Raster->File.Size}};
            f.Contribution.Edit().AskedForFileNames.clear();
        });
    return asset;
}

TEST(AssetRecord, AnAssetIsStoredExactlyAsTheFileFormatDemands) {
    // If this fails, other versions of the program can no longer read the user's catalogue.
    const Asset asset = MakeAssetWithAllValues();
    BinaryWriter written;
    asset.Data().PersistData(written);
    const QByteArray expected = MakeRecord(asset, PersistID::CurrentMinor);
    EXPECT_EQ(written.Bytes().toHex(), expected.toHex());
}

TEST(AssetRecord, AssetsInFilesOfAllOlderFormatsAreStillRead) {
    for (qint32 format = 0; format <= PersistID::CurrentMinor; ++format) {
        SCOPED_TRACE("file format " + std::to_string(format));
        Asset stored = MakeAssetWithAllValues();
        // Before format 10, assets had references to tags instead of keywords.
        if (format < 10)
            stored.Change([](AssetFields& f) { f.RuntimeData.Edit().V36TagRefs = MakeOldTagRefs(); });
        const AssetFields read = ReadRecord(MakeRecord(stored, format), format);
        EXPECT_EQ(read, ResetValuesNewerThan(format, stored).Data());
        // Since format 42, files also tell in which language a keyword must be looked up. The comparison above ignores
        // that.
        if (format >= 42)
            EXPECT_EQ(read.Keywords->AutoMatch, stored.Keywords().AutoMatch);
    }
}

TEST(AssetRecord, AnInterruptedUploadIsRecognizedInFilesThatDoNotMarkIt) {
    // Only since format 39, files mark an upload that was interrupted. In older files, an asset that already has an ID
    // of the portal but is still queued must be one. An asset whose upload was finished is ready to be submitted.
    const struct {
        qint32 format;
        AssetStatus status;
        bool isInterrupted;
    } cases[] = {
        {.format = 38, .status = AssetStatus::Queued, .isInterrupted = true},
        {.format = 38, .status = AssetStatus::ReadySubmit, .isInterrupted = false},
        {.format = 39, .status = AssetStatus::Queued, .isInterrupted = false},
        {.format = 39, .status = AssetStatus::ReadySubmit, .isInterrupted = false},
    };

    Asset stored = MakeAssetWithAllValues();
    stored.SetKRTID("4711");
    stored.SetPartlyUploaded(false);
    for (const auto& [format, status, isInterrupted] : cases) {
        stored.SetStatus(status);
        const Asset read(std::make_shared<AssetFields>(ReadRecord(MakeRecord(stored, format), format)));
        const bool mustBeUploadedAgain = read.PartlyUploaded() && read.StockDirty();
        EXPECT_EQ(mustBeUploadedAgain, isInterrupted)
            << "format " << format << ", status " << Enum<AssetStatus>::GetName(status).toString().toStdString();
    }
}

TEST(AssetRecord, AContributionThatAnOlderVersionHasAskedForIsRecognizedByTheNamesOfTheFiles) {
    // Only since format 43, files contain the names that the portal got with the request.
    constexpr qint32 OlderFormat = 42;
    Asset stored = MakeAssetWithAllValues();
    stored.SetKRTID({});
    stored.SetPartlyUploaded(true);
    stored.SetFileOrigPath("/card/harbor.eps");
    stored.SetRasterOrigPath("/card/harbor.jpg");
    const AssetFields read = ReadRecord(MakeRecord(stored, OlderFormat), OlderFormat);
    EXPECT_EQ(read.Contribution->AskedForFileNames, QStringList({"harbor.eps", "harbor.jpg"}));
}

TEST(AssetRecord, ATitleThatTheUserEmptiedInAnOlderVersionStaysEmpty) {
    // A sync fills empty fields with the portal's values, except for fields that the user has emptied. Files tell only
    // since format 41 which ones these are. In older files, every empty title or description counts as emptied by the
    // user.
    constexpr qint32 OlderFormat = 40;
    Asset stored = MakeAssetWithAllValues();
    stored.SetTitle({});
    stored.SetDescription({});
    const QByteArray oldRecord = MakeRecord(stored, OlderFormat);
    Asset read(std::make_shared<AssetFields>(ReadRecord(oldRecord, OlderFormat)));
    // The portal has read the asset's file, and found these texts there.
    Asset onPortal(read);
    onPortal.SetFileNotReadByPortal(false);
    onPortal.SetTitle("Harbor");
    onPortal.SetDescription("Boats");
    read.MergePortalChanges(onPortal);
    EXPECT_EQ(read.Title(), "");
    EXPECT_EQ(read.Description(), "");
}

/// Writes the file of a collection in an old format.
void WriteCollectionFile(const QString& path, PersistID format, const std::vector<QByteArray>& records) {
    BinaryWriter to;
    to.WriteInt32(format.value);
    to.WriteInt32(-1);
    to.WriteInt32(qint32(records.size()));
    for (const QByteArray& record : records) {
        to.WriteInt32(qint32(record.size()));
        to.WriteRawBytes(record);
    }
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(DeflateFile(to.Bytes()));
}

/// Replaces the files of the account by files of an older format, which contain these tags and this asset. Closes the
/// catalogue, so that Load() will read them.
void WriteOldCatalogue(qint32 format, const std::vector<QByteArray>& tags, const Asset& asset) {
    Dbs::Close();
    QDir().mkpath(Env::DataPathAccountDbs());
    WriteCollectionFile(Dbs::Tags().CurPath(), PersistID::Make(5, 1, format), tags);
    WriteCollectionFile(Dbs::Assets().CurPath(), PersistID::Make(6, 1, format), {MakeRecord(asset, format)});
}

/// Returns the record of a tag without terms, as in the formats 10 to 42.
QByteArray MakeTagRecord(const QString& text) {
    OldWriter tag;
    tag.WriteString(text);
    // Two empty lists of terms, each with its length in bytes and its count.
    for (int list = 0; list < 2; ++list) {
        tag.WriteInt32(4);
        tag.WriteInt32(0);
    }
    return tag.TakeBytes();
}

/// Returns the record of a tag as in format 9.
QByteArray MakeOldestTagRecord(const QUuid& id, const QString& text) {
    OldWriter tag;
    tag.WriteGuid(id);
    tag.WriteInt32(0);
    tag.WriteString(text);
    tag.WriteBytes(QByteArray(4, 0));
    tag.WriteDateTime(DateTime(2016, 1, 1));
    return tag.TakeBytes();
}

TEST_F(CatalogueTest, KeywordsOfAnOlderFileAreLookedUpUnlessTheyHaveATag) {
    // The program looks up each new keyword in the agency's vocabulary, adds the terms that it finds to the asset, and
    // stores a tag for the keyword. Files before format 42 don't tell which keywords must still be looked up.
    const Asset asset = MakeAssetWithAllValues();
    const QString lookedUp = asset.Keywords().Texts[0], unknown = asset.Keywords().Texts[1];
    WriteOldCatalogue(41, {MakeTagRecord(lookedUp)}, asset);
    Load();
    const auto loaded = Dbs::Assets()[asset.ID()];
    ASSERT_TRUE(loaded);
    ASSERT_EQ(Dbs::Tags().Count(), 1);
    EXPECT_FALSE(loaded->Keywords().NeedsAutoMatch(lookedUp))
        << "a second lookup could add terms that the user has removed";
    EXPECT_TRUE(loaded->Keywords().NeedsAutoMatch(unknown));
}

/// These tests load an asset from files before format 10. There, the asset refers to tags. A tag is the text of a
/// keyword.
class OldestFilesTest : public CatalogueTest {
protected:
    /// A tag of the asset, and the IDs of the terms that the user has chosen for its text.
    struct OldTag {
        QString text;
        QString chosenTerms;
    };

    // These texts stand for no term, and for the term with the same text as the tag.
    const QString none_ = "", termWithSameText_ = ".";

    /// Returns the ID of the loaded asset.
    static QUuid LoadAssetWithTags(const std::vector<OldTag>& tags) {
        constexpr qint32 OldestTagFormat = 9;
        Asset asset = MakeAssetWithAllValues();
        std::vector<V36TagRef> references;
        std::vector<QByteArray> tagRecords;
        for (const auto& [text, chosenTerms] : tags) {
            references.push_back({.TagID = QUuid::createUuid(), .Selection = chosenTerms});
            tagRecords.push_back(MakeOldestTagRecord(references.back().TagID, text));
        }
        asset.Change([&](AssetFields& f) { f.RuntimeData.Edit().V36TagRefs = references; });
        WriteOldCatalogue(OldestTagFormat, tagRecords, asset);
        Load();
        return asset.ID();
    }
};

TEST_F(OldestFilesTest, AnAssetGetsTheTermsThatTheUserHadChosenForItsTags) {
    // Now, an asset has the chosen terms of the agency's vocabulary instead of tags. It keeps the text of a tag as a
    // keyword only if the user had chosen no term.
    constexpr qint32 Bird = 12, Machine = 34;
    const QUuid id = LoadAssetWithTags({{.text = "Harbour Lights", .chosenTerms = none_},
                                        {.text = "Sunset", .chosenTerms = termWithSameText_},
                                        {.text = "Crane", .chosenTerms = "12,34"}});
    for (const char* start : {"after the first start with the old files", "after the second start"}) {
        SCOPED_TRACE(start);
        const auto asset = Dbs::Assets()[id];
        ASSERT_TRUE(asset);
        EXPECT_EQ(asset->Keywords().Texts, QStringList("harbour lights"));
        const auto sunset = Dbs::Terms().FindOrAddTerm("Sunset", false);
        ASSERT_TRUE(sunset);
        EXPECT_EQ(asset->TermRefs().IDs, (std::vector{sunset->ID(), Bird, Machine}));
        // Save the catalogue in the current format, and load it again.
        Restart();
    }
}

TEST_F(OldestFilesTest, TwoTagsWithTheSameTextAreBothConverted) {
    // The program now stores only one tag for each text. But the asset refers to both old tags by their IDs. The first
    // one becomes a keyword, and the second one a term.
    const QUuid id = LoadAssetWithTags({{.text = "Harbour Lights", .chosenTerms = none_},
                                        {.text = "Harbour Lights", .chosenTerms = termWithSameText_}});
    for (const char* start : {"after the first start with the old files", "after the second start"}) {
        SCOPED_TRACE(start);
        const auto asset = Dbs::Assets()[id];
        ASSERT_TRUE(asset);
        EXPECT_EQ(asset->Keywords().Texts, QStringList("harbour lights"));
        const auto harbourLights = Dbs::Terms().FindOrAddTerm("Harbour Lights", false);
        ASSERT_TRUE(harbourLights);
        EXPECT_EQ(asset->TermRefs().IDs, std::vector{harbourLights->ID()});
        // Save the catalogue in the current format, and load it again.
        Restart();
    }
}

} // namespace

} // namespace Velmora
