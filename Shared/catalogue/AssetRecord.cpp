#include "catalogue/Asset.h"
#include "catalogue/Refs.h"

namespace Velmora {

namespace {

/// Some dates are stored as the number of days since this one. 0 means that there is no date.
constexpr QDate FirstDay = QDate::fromJulianDay(2440588); // 1970-01-01

/// Writes the values of an asset to a file. SerializeFields calls it with one value after the other.
class AssetFieldWriter {
public:
    explicit AssetFieldWriter(BinaryWriter& to) : to_(to) {}

    /// SerializeFields asks this before each group of fields that older files lack. Always true here, because the
    /// writer writes all fields.
    static constexpr bool HasFieldsOfFormat(qint32) { return true; }

    void operator()(qint32 value) { to_.WriteInt32(value); }

    void operator()(quint32 value) { to_.WriteUInt32(value); }

    void operator()(qint64 value) { to_.WriteInt64(value); }

    void operator()(double value) { to_.WriteDouble(value); }

    void operator()(const Decimal& value) { to_.WriteDecimal(value); }

    void operator()(const QUuid& value) { to_.WriteGuid(value); }

    void operator()(const QString& value) { to_.WriteString(value); }

    void operator()(const QByteArray& value) { to_.WriteBytes(value); }

    void operator()(const DateTime& value) { to_.WriteDateTime(value); }

    void operator()(const std::optional<DateTime>& value) { to_.WriteNullableDateTime(value); }

    void operator()(const Country* value) { Countries::WriteRefToCountry(to_, value); }

    void operator()(const std::vector<qint32>& values) {
        to_.WriteInt32(qint32(values.size()));
        for (const qint32 value : values)
            to_.WriteInt32(value);
    }

    void operator()(const QStringList& texts) {
        to_.WriteInt32(qint32(texts.size()));
        for (const QString& text : texts)
            to_.WriteString(text);
    }

    void operator()(const QHash<QString, QString>& texts) {
        to_.WriteInt32(qint32(texts.size()));
        for (const auto& [key, value] : texts.asKeyValueRange()) {
            to_.WriteString(key);
            to_.WriteString(value);
        }
    }

    void operator()(const std::optional<std::vector<qint32>>& values) {
        if (values)
            (*this)(*values);
        else
            to_.WriteInt32(-1);
    }

    template <typename E>
        requires std::is_enum_v<E>
    void operator()(E value) {
        to_.WriteEnum(value);
    }

    void operator()(AssetContentWarnings value) { to_.WriteInt32(value.toInt()); }

    template <Persistable R>
    void operator()(const R& record) {
        Persist(to_, record);
    }

    void operator()(const RecordSnapshot<AssetFields>& value) { value.Write(to_); }

    void operator()(const std::vector<FieldDef>& fields) {
        to_.WriteInt32(qint32(fields.size()));
        for (const FieldDef field : fields)
            to_.WriteEnum(field);
    }

    void UniqueText(const QString& text) { to_.WriteString(text); }

    void Unchecked(AssetStatus value) { to_.WriteEnum(value); }

    void Day(const std::optional<DateTime>& value) {
        to_.WriteUInt16(value ? quint16(FirstDay.daysTo(value->Date())) : 0);
    }

    void Byte(AssetViewsIndication value) { to_.WriteByte(quint8(value)); }

    void EventID(const QString& id) {
        to_.WriteString(id);
        to_.WriteString(id);
    }

    void MasterNumber(const QString& id) { to_.WriteInt64(Asset::MasterIDAsNumber(id)); }

    void OldTagRefs(const std::vector<V36TagRef>&) {}

private:
    BinaryWriter& to_;
};

/// Reads the values of an asset from a file. SerializeFields calls it with one value after the other.
class AssetFieldReader {
public:
    explicit AssetFieldReader(BinaryReader& from) : from_(from) {}

    bool HasFieldsOfFormat(qint32 format) const { return from_.MinorVersion() >= format; }

    void operator()(qint32& value) { value = from_.ReadInt32(); }

    void operator()(quint32& value) { value = from_.ReadUInt32(); }

    void operator()(qint64& value) { value = from_.ReadInt64(); }

    void operator()(double& value) { value = from_.ReadDouble(); }

    void operator()(Decimal& value) { value = from_.ReadDecimal(); }

    void operator()(QUuid& value) { value = from_.ReadGuid(); }

    void operator()(QString& value) { value = from_.ReadSharedString(); }

    void operator()(QByteArray& value) { value = from_.ReadBytes(); }

    void operator()(DateTime& value) { value = from_.ReadDateTime(); }

    void operator()(std::optional<DateTime>& value) { value = from_.ReadNullableDateTime(); }

    void operator()(const Country*& value) { value = Refs::Countries().ReadRefToCountry(from_); }

    void operator()(std::vector<qint32>& values) { ReadItems(values, from_.ReadInt32()); }

    void operator()(QStringList& texts) {
        for (qint32 count = from_.ReadCount(1); count > 0; --count)
            texts << from_.ReadSharedString();
    }

    void operator()(QHash<QString, QString>& texts) {
        for (qint32 count = from_.ReadCount(1); count > 0; --count) {
            const QString key = from_.ReadSharedString();
            texts.insert(key, from_.ReadSharedString());
        }
    }

    void operator()(std::optional<std::vector<qint32>>& values) {
        if (const qint32 count = from_.ReadInt32(); count != -1)
            ReadItems(values.emplace(), count);
    }

    template <typename E>
        requires std::is_enum_v<E>
    void operator()(E& value) {
        value = Enum<E>::CastOrDefault(from_.ReadInt32(), E{});
    }

    void operator()(AssetContentWarnings& value) { value = Asset::ContentWarningsFromInt(from_.ReadInt32()); }

    template <Persistable R>
    void operator()(R& record) {
        Unpersist(from_, record);
    }

    void operator()(RecordSnapshot<AssetFields>& value) { value.Read(from_); }

    void operator()(std::vector<FieldDef>& fields) {
        for (qint32 count = from_.ReadCount(4); count > 0; --count)
            fields.push_back(Enum<FieldDef>::CastOrDefault(from_.ReadInt32(), FieldDef::None));
    }

    /// Reads a text that no other asset has, such as the path of its file. So it doesn't use ReadSharedString, which
    /// searches for an equal text to share its memory.
    void UniqueText(QString& text) { text = from_.ReadString(); }

    void Unchecked(AssetStatus& value) { value = AssetStatus(from_.ReadInt32()); }

    void Day(std::optional<DateTime>& value) {
        if (const quint16 days = from_.ReadUInt16())
            value = DateTime::FromDate(FirstDay.addDays(days));
    }

    void Byte(AssetViewsIndication& value) {
        value = Enum<AssetViewsIndication>::CastOrDefault(from_.ReadByte(), AssetViewsIndication::None);
    }

    /// Reads the event ID, which the file contains twice. Before format 21, the second one may be empty while the first
    /// one is valid.
    void EventID(QString& id) {
        const QString old = from_.ReadSharedString();
        id = from_.ReadSharedString();
        if (id.isEmpty() && !HasFieldsOfFormat(21))
            id = old;
    }

    void MasterNumber(QString& id) {
        if (const qint64 number = from_.ReadInt64(); number != -1)
            id = QString::number(number);
    }

    void OldTagRefs(std::vector<V36TagRef>& refs) {
        if (HasFieldsOfFormat(10))
            return;
        auto inner = from_.MakeSubReader(from_.ReadCount(1));
        refs = UnpersistList<V36TagRef>(inner);
    }

private:
    void ReadItems(std::vector<qint32>& values, qint32 count) {
        if (count <= 0)
            return;
        const auto bytes = from_.ReadRawBytes(qsizetype(count) * 4);
        values.resize(count);
        std::memcpy(values.data(), bytes.data(), bytes.size());
    }

    BinaryReader& from_;
};

/// References to all fields and groups of an asset, so that SerializeFields can read and write them in the same way.
/// When an asset is written, the references are const.
template <typename Fields, typename Details, typename Embedded, typename Video, typename Raster, typename Statistics,
          typename V2Statistics, typename Keywords, typename ReleaseRefs, typename VisualSuggestions,
          typename Contribution, typename PortalState, typename RuntimeData>
struct UnpackedAsset {
    Fields& fields;
    Details& details;
    Embedded& embedded;
    Video& video;
    Raster& raster;
    Statistics& statistics;
    V2Statistics& v2Statistics;
    Keywords& keywords;
    ReleaseRefs& releaseRefs;
    VisualSuggestions& visualSuggestions;
    Contribution& contribution;
    PortalState& portalState;
    RuntimeData& runtimeData;
};

/// Defines the order of the fields in a file, for both reading and writing.
template <typename Stream, typename Asset>
void SerializeFields(Stream& stream, Asset asset) {
    auto& [f, details, embedded, video, raster, statistics, v2, keywords, releaseRefs, suggestions, contribution,
           portalState, runtimeData] = asset;
    stream(f.ID);
    stream(f.Flags);
    stream.UniqueText(f.KRTID);
    stream(f.BatchID);
    stream(f.Type);
    stream.Unchecked(f.Status);
    stream(f.Title);
    stream(f.Description);
    stream.EventID(details.EventID);
    stream.UniqueText(f.FileOrigPath);
    stream.UniqueText(raster.RasterOrigPath);
    stream(f.ShootCountry);
    stream(f.ShootDate);
    stream(video.PosterTimecode);
    stream(f.UploadOrder);
    stream.OldTagRefs(runtimeData.V36TagRefs);
    stream(releaseRefs);
    stream(f.RawLumbreCollection);
    stream(details.Rank);
    stream(f.ContentWarnings);
    stream(f.AddedAt);
    stream(f.UpdatedAt);
    stream(f.RawUploadedAt);
    stream(embedded.ExifDateTimeOriginal);
    stream(embedded.IptcObjectName);
    stream(embedded.IptcCaption);
    stream(embedded.IptcKeywords);
    stream(embedded.IptcCountry);
    if (!stream.HasFieldsOfFormat(1))
        return;
    stream(f.File.Digest);
    stream(raster.File.Digest);
    if (!stream.HasFieldsOfFormat(2))
        return;
    stream.MasterNumber(f.MasterID);
    stream(f.LumbreID);
    stream(v2.V2LastDownloadAt);
    stream(v2.V2Royalty);
    stream(v2.V2Views);
    stream(v2.V2Downloads);
    if (!stream.HasFieldsOfFormat(3))
        return;
    stream(f.ImageWidth);
    stream(f.ImageHeight);
    stream(f.File.Size);
    stream(raster.File.Size);
    stream(video.ClipLength);
    stream(video.Format);
    stream(video.VideoCodec);
    stream(video.VideoFramerate);
    stream(video.VideoPixelFormat);
    stream(video.AudioCodec);
    if (!stream.HasFieldsOfFormat(4))
        return;
    stream(statistics.RecentViews);
    stream(statistics.ViewChanges);
    stream.Day(statistics.LastViewDate);
    stream(statistics.RecentInteractions);
    stream(statistics.InteractionChanges);
    stream.Day(statistics.LastInteractionDate);
    if (!stream.HasFieldsOfFormat(10))
        return;
    stream(f.TermRefs);
    stream(keywords);
    if (!stream.HasFieldsOfFormat(11))
        return;
    stream(f.KRTUpdatedAt);
    stream(f.KRTPublishedAt);
    if (!stream.HasFieldsOfFormat(19))
        return;
    stream(f.CollectionCode);
    stream(details.ArtistName);
    if (!stream.HasFieldsOfFormat(21))
        return;
    stream(f.ImageOrientation);
    stream(video.MasteredToCompression);
    stream(video.FrameComposition);
    stream(video.FrameRate);
    stream(video.MediaFormat);
    stream(video.OriginalFrameComposition);
    stream(video.OriginalFrameRate);
    stream(video.OriginalMediaFormat);
    stream(details.ContentProviderTitle);
    stream(details.ParentSource);
    stream(details.PreferredLicenseModel);
    stream(details.Era);
    stream(details.ReleaseInformation);
    stream(details.PulledReason);
    stream(details.RawMediaType);
    stream(details.ClipType);
    stream(details.Priority);
    stream(details.Source);
    stream(details.ShotSpeed);
    stream(details.VisualColor);
    stream(video.FrameSize);
    stream(video.OriginalFrameSize);
    stream(details.SpecialInstructions);
    stream(details.RiskCategory);
    stream(details.CreditLine);
    stream(details.Copyright);
    stream(details.City);
    stream(details.ProvinceState);
    stream(details.ContentProviderName);
    stream(details.AlternateId);
    stream(details.IptcCategory);
    stream(details.IptcCaptionWriter);
    stream(details.Note);
    stream(details.SourceCode);
    stream(details.SiteDestination);
    stream(details.IptcSubjects);
    if (!stream.HasFieldsOfFormat(23))
        return;
    stream.UniqueText(f.MasterID);
    if (!stream.HasFieldsOfFormat(24))
        return;
    stream(suggestions);
    if (!stream.HasFieldsOfFormat(37))
        return;
    stream.Byte(statistics.ViewsIndication);
    stream(details.BriefNotes);
    if (!stream.HasFieldsOfFormat(39))
        return;
    stream(contribution.RevisedSubmission);
    stream(contribution.LinkedReleases);
    if (!stream.HasFieldsOfFormat(40))
        return;
    stream(contribution.AskedForAfter);
    if (!stream.HasFieldsOfFormat(41))
        return;
    stream(portalState.PortalVersion);
    stream(portalState.UnconfirmedVersion);
    stream(portalState.EmptiedFields);
    stream(portalState.UnlistedTerms);
    stream(contribution.AskedForUntil);
    if (!stream.HasFieldsOfFormat(42))
        return;
    stream(keywords.AutoMatch);
    stream(f.Origin);
    if (!stream.HasFieldsOfFormat(43))
        return;
    for (auto* file : {&f.File, &raster.File}) {
        stream(file->PictureDigest);
        stream(file->TakenAt);
        stream(file->ModifiedAt);
        stream(file->SeenPicture);
    }
    stream(contribution.AskedForFileNames);
}

/// Files before format 10 store V36TagRef::Selection not as a plain text, but as a record with this text as its only
/// field.
struct V36Selection : PersistableObject {
    QString Text;

    void PersistData(BinaryWriter& to) const { to.WriteString(Text); }

    bool UnpersistData(BinaryReader& from) {
        Text = from.ReadSharedString();
        return true;
    }
};

} // namespace

void V36TagRef::PersistData(BinaryWriter& to) const {
    to.WriteGuid(TagID);
    V36Selection selection;
    selection.Text = Selection;
    Persist(to, selection);
}

bool V36TagRef::UnpersistData(BinaryReader& from) {
    TagID = from.ReadGuid();
    V36Selection selection;
    Unpersist(from, selection);
    Selection = selection.Text;
    return true;
}

void AssetFields::PersistData(BinaryWriter& to) const {
    AssetFieldWriter stream(to);
    SerializeFields(stream,
                    UnpackedAsset{*this, *Details, *Embedded, *Video, *Raster, *Statistics, *V2Statistics, *Keywords,
                                  *ReleaseRefs, *VisualSuggestions, *Contribution, *PortalState, *RuntimeData});
}

bool AssetFields::UnpersistData(BinaryReader& from) {
    AssetDetails details;
    AssetEmbeddedMetadata embedded;
    AssetVideo video;
    AssetRaster raster;
    AssetStatistics statistics;
    AssetV2Statistics v2Statistics;
    Velmora::Keywords keywords;
    Velmora::ReleaseRefs releaseRefs;
    std::optional<std::vector<qint32>> suggestions;
    AssetContribution contribution;
    AssetPortalState portalState;
    AssetRuntimeData runtimeData;

    AssetFieldReader stream(from);
    SerializeFields(stream, UnpackedAsset{*this, details, embedded, video, raster, statistics, v2Statistics, keywords,
                                          releaseRefs, suggestions, contribution, portalState, runtimeData});

    Details = std::move(details);
    // Catalogues before format 43 have no TakenAt. Use the date that the program has read from the file's metadata. It
    // is nearly always the same.
    if (!stream.HasFieldsOfFormat(43))
        File.TakenAt = embedded.ExifDateTimeOriginal;
    Embedded = std::move(embedded);
    Video = std::move(video);
    Raster = std::move(raster);
    Statistics = std::move(statistics);
    V2Statistics = std::move(v2Statistics);
    // Files before format 42 don't say which keywords must still be looked up in the agency's vocabulary. So mark all
    // of them for now (AutoMatch). Assets::OnLoaded removes the marks of keywords that were looked up before, and adds
    // the language in which the others will be looked up.
    if (!stream.HasFieldsOfFormat(42))
        for (const QString& text : keywords.Texts)
            keywords.AutoMatch.insert(text, {});
    Keywords = std::move(keywords);
    ReleaseRefs = std::move(releaseRefs);
    VisualSuggestions = std::move(suggestions);
    // Files before format 43 don't say for which files the program has asked for a contribution. Assume that the user
    // hasn't replaced them since.
    if (!stream.HasFieldsOfFormat(43) && Has(AssetFlag::PartlyUploaded) && KRTID.isEmpty())
        contribution.AskedForFileNames = {QFileInfo(FileOrigPath).fileName(),
                                          QFileInfo(Raster->RasterOrigPath).fileName()};
    Contribution = std::move(contribution);
    // Files before format 41 don't say which terms the portal leaves out of its answers. Assume that these are the
    // terms with negative IDs: the user has proposed them, and the agency's vocabulary doesn't have them yet.
    if (!stream.HasFieldsOfFormat(41) && !KRTID.isEmpty())
        std::ranges::copy_if(TermRefs.IDs, std::back_inserter(portalState.UnlistedTerms),
                             [](qint32 id) { return id < 0; });
    PortalState = std::move(portalState);
    RuntimeData = std::move(runtimeData);
    // Files before format 39 don't mark interrupted uploads. But if an asset that the portal knows is still Ready or
    // Queued, its upload was interrupted.
    if (!stream.HasFieldsOfFormat(39) && !KRTID.isEmpty()
        && IsOneOf(Status, {AssetStatus::Ready, AssetStatus::Queued})) {
        Set(AssetFlag::PartlyUploaded, true);
        Set(AssetFlag::StockDirty, true);
    }
    // Files before format 41 don't say which edits the portal lacks, so all fields must be sent.
    if (!stream.HasFieldsOfFormat(41) && Has(AssetFlag::StockDirty)) {
        RequireSendingAllFields();
        // If a text of an uploaded asset is empty, assume that the user has emptied it. Otherwise, the asset would get
        // the portal's text, which may come from the asset's file.
        for (const auto& [field, text] : {std::pair(FieldDef::Title, &Title), {FieldDef::Description, &Description}})
            if (!KRTID.isEmpty() && text->isEmpty())
                PortalState.Edit().EmptiedFields.push_back(field);
    }
    return true;
}

} // namespace Velmora
