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
Asset MakeFilledAsset() {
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

QByteArray WriteOldRecord(const Asset& asset, qint32 format) {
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
    return to.TakeBytes();
}

AssetFields Read(const QByteArray& bytes, qint32 format) {
    BinaryReader from(bytes, PersistID::Make(6, 1, format));
    AssetFields fields;
    EXPECT_TRUE(fields.UnpersistData(from));
    EXPECT_EQ(from.BytesLeft(), 0);
    return fields;
}

TEST(AssetRecord, WritesTheValuesInTheOrderOfTheFormat) {
    const Asset asset = MakeFilledAsset();
    BinaryWriter to;
    asset.Data().PersistData(to);
    EXPECT_EQ(to.Bytes().toHex(), WriteOldRecord(asset, PersistID::CurrentMinor).toHex());
}

TEST(AssetRecord, ReadsRecordsOfEveryFormat) {
    for (qint32 format = 0; format <= PersistID::CurrentMinor; ++format) {
        SCOPED_TRACE(format);
        Asset asset = MakeFilledAsset();
        const QString masterID = asset.MasterID();
        if (format < 10)
            asset.Change([](AssetFields& f) { f.RuntimeData.Edit().V36TagRefs = MakeOldTagRefs(); });
        const auto bytes = WriteOldRecord(asset, format);

        const AssetFields defaults;
#define RESET(since, Name, How)                                                                                        \
    if (since > format)                                                                                                \
        asset.Set##Name(Asset(std::make_shared<AssetFields>(defaults)).Name());
        ITEMS_BEHIND_TAGS(RESET)
#undef RESET
        if (format >= 2)
            asset.SetMasterID(masterID);
        // Before format 41, files don't tell which terms the portal leaves out. The program assumes that it leaves out
        // the candidates.
        if (format < 41)
            asset.Change([](AssetFields& f) {
                f.PortalState = AssetPortalState{{}, {}, {}, f.TermRefs.IDs};
                std::erase_if(f.PortalState.Edit().UnlistedTerms, [](qint32 id) { return id >= 0; });
                f.Contribution.Edit().AskedForUntil.reset();
            });
        if (format < 42)
            asset.SetOrigin({});
        const AssetFields read = Read(bytes, format);
        EXPECT_EQ(read, asset.Data());
        if (format >= 42)
            EXPECT_EQ(read.Keywords->AutoMatch, asset.Keywords().AutoMatch);
    }
}

TEST(AssetRecord, AnUploadThatAnEarlierVersionBeganCountsAsUnsent) {
    Asset asset = MakeFilledAsset();
    asset.SetPartlyUploaded(false);
    asset.SetKRTID("4711");
    // Since format 39, files mark interrupted uploads, and the status no longer counts.
    for (const auto [status, hasBegunUpload] :
         {std::pair(AssetStatus::Queued, true), {AssetStatus::ReadySubmit, false}})
        for (const qint32 format : {38, 39}) {
            asset.SetStatus(status);
            const Asset read(std::make_shared<AssetFields>(Read(WriteOldRecord(asset, format), format)));
            EXPECT_EQ(read.PartlyUploaded() && read.StockDirty(), hasBegunUpload && format == 38);
        }
}

TEST(AssetRecord, TextsThatWereEmptiedInAnEarlierVersionStayEmpty) {
    Asset asset = MakeFilledAsset();
    asset.SetTitle({});
    asset.SetDescription({});
    Asset read(std::make_shared<AssetFields>(Read(WriteOldRecord(asset, 40), 40)));
    Asset onPortal(read);
    onPortal.SetFileNotReadByPortal(false);
    onPortal.SetTitle("Harbor");
    onPortal.SetDescription("Boats");
    read.MergePortalChanges(onPortal);
    EXPECT_EQ(read.Title() + read.Description(), "");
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

TEST_F(CatalogueTest, KeywordsOfAnOlderFileAreLookedUpUnlessTheyHaveATag) {
    Asset asset = MakeFilledAsset();
    const QStringList texts = asset.Keywords().Texts;
    OldWriter tag;
    tag.WriteString(texts[0]);
    // Two empty lists of terms, each with its length in bytes and its count.
    for (int list = 0; list < 2; ++list) {
        tag.WriteInt32(4);
        tag.WriteInt32(0);
    }
    Dbs::Close();
    QDir().mkpath(Env::DataPathAccountDbs());
    WriteCollectionFile(Dbs::Tags().CurPath(), PersistID::Make(5, 1, 41), {tag.Bytes()});
    WriteCollectionFile(Dbs::Assets().CurPath(), PersistID::Make(6, 1, 41), {WriteOldRecord(asset, 41)});
    Load();
    const auto loaded = Dbs::Assets()[asset.ID()];
    ASSERT_TRUE(loaded && Dbs::Tags().Count() == 1);
    EXPECT_FALSE(loaded->Keywords().NeedsAutoMatch(texts[0]))
        << "a new lookup could add terms that the user has removed";
    EXPECT_TRUE(loaded->Keywords().NeedsAutoMatch(texts[1]));
}

/// A catalogue in the oldest format, with two tags. The parameter is the text of the second tag, which may equal that
/// of the first.
class OldestFormatTest : public CatalogueTest, public testing::WithParamInterface<const char16_t*> {};

TEST_P(OldestFormatTest, KeepsItsKeywordsAndTerms) {
    constexpr qint32 Format = 9;
    const auto refs = MakeOldTagRefs();
    std::vector<QByteArray> tags;
    for (const auto& [id, text] : {std::pair(refs[0].TagID, u"Harbour Lights"), {refs[1].TagID, GetParam()}}) {
        OldWriter tag;
        tag.WriteGuid(id);
        tag.WriteInt32(0);
        tag.WriteString(text);
        tag.WriteBytes(QByteArray(4, 0));
        tag.WriteDateTime(DateTime(2016, 1, 1));
        tags.push_back(tag.Bytes());
    }
    Asset asset = MakeFilledAsset();
    asset.Change([&](AssetFields& f) { f.RuntimeData.Edit().V36TagRefs = refs; });
    Dbs::Close();
    QDir().mkpath(Env::DataPathAccountDbs());
    WriteCollectionFile(Dbs::Tags().CurPath(), PersistID::Make(5, 1, Format), tags);
    WriteCollectionFile(Dbs::Assets().CurPath(), PersistID::Make(6, 1, Format), {WriteOldRecord(asset, Format)});

    Load();
    for (const char* start : {"loaded from the old files", "loaded from the new files"}) {
        SCOPED_TRACE(start);
        const auto loaded = Dbs::Assets()[asset.ID()];
        ASSERT_TRUE(loaded);
        EXPECT_EQ(loaded->Keywords().Texts, QStringList("harbour lights"));
        const auto termOfSecondTag = Dbs::Terms().FindOrAddTerm(QString::fromUtf16(GetParam()), false);
        ASSERT_TRUE(termOfSecondTag);
        EXPECT_EQ(loaded->TermRefs().IDs, (std::vector{termOfSecondTag->ID(), 12, 34}));
        Restart();
    }
}

INSTANTIATE_TEST_SUITE_P(, OldestFormatTest, testing::Values(u"Sunset", u"Harbour Lights"));

} // namespace

} // namespace Velmora
