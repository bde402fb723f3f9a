/*
 * Turns a group of files into a filled-in asset with previews, in three steps that build on each
 * other. ReadFiles checks the files on the pool and keeps their sizes and embedded metadata in
 * `fileDetails_`. FillInFields merges these metadata with the portal defaults and the sheet's row.
 * MakePreviewsAndCopyFiles comes last, because the choice of a video's poster frame depends on
 * both the embedded metadata and the sheet. Work on the pool gets copies of the members it needs,
 * and the asset is changed after that work has returned.
 */
#include "operations/AssetImporter.h"

#include "backend/RuntimeItems.h"
#include "exchange/NamedReleases.h"
#include "media/FileFingerprint.h"
#include "media/ImageFiles.h"
#include "media/InputFile.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QFileInfo>
#include <QStringBuilder>

namespace Velmora {

namespace {

// Both limits are in bytes: 6 GiB here and 200 MiB below. The LL suffix is needed, because 6 << 30
// doesn't fit into a 32-bit int.
constexpr qint64 MaxVideoSize = 6LL << 30;
constexpr qint64 MaxIllustrationSize = 200LL << 20;

/// Returns the size of a file, or 0 for an empty path. Throws Exception if the file can't be read, is empty or is too
/// large for the agency.
qint64 CheckFile(const QString& path, MediaType type) {
    if (path.isEmpty())
        return 0;
    ThrowIfSpecialFileOrInvalidName(path);
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw Exception(file.errorString());
    const qint64 size = file.size();
    if (size == 0)
        throw Exception(Env::rsc(Phrase::FileIsEmpty));
    // The limit depends on the batch, not on the file, so the JPEG file of an illustration may be
    // as large as its vector file. Photos have no limit here.
    const qint64 limit = type == MediaType::Video          ? MaxVideoSize
                         : type == MediaType::Illustration ? MaxIllustrationSize
                                                           : std::numeric_limits<qint64>::max();
    if (size > limit)
        throw Exception(Env::rsc(Phrase::FileTooLarge, Util::ReadableFileSize(size), Util::ReadableFileSize(limit)));
    return size;
}

/// True if the file is in the program's data folder. Such a file belongs to another asset and is deleted with it, so
/// the new asset needs a copy of its own.
bool IsInDataFolder(const QString& path) {
    // The account's folder and the folders in it may be links to another disk, so compare the real paths.
    QStringList folders{Env::DataPath()};
    for (const auto& [size, name] : EnumMembers<ImgSize>)
        folders << Img::GetFilePathForImgSize(size);
    return std::ranges::any_of(folders, [file = QFileInfo(path).canonicalFilePath()](const QString& folder) {
        const QString real = QFileInfo(folder).canonicalFilePath();
        // The slash keeps a file in "/data2" from matching the folder "/data". A folder that
        // doesn't exist has an empty real path, and without the first test, the comparison with
        // "/" alone would match absolute Unix paths.
        return !real.isEmpty() && file.startsWith(real + '/');
    });
}

/// Copies the file for the new asset if `copyAll` is true, or if the file belongs to another asset (see
/// IsInDataFolder). Returns the fingerprint of the file that will be uploaded, which is the copy if there is one, and
/// otherwise the original.
FileFingerprint CopyAndRead(const QString& path, const QUuid& assetID, bool copyAll, const std::stop_token& stop) {
    if (path.isEmpty())
        return {};
    const bool copy = copyAll || IsInDataFolder(path);
    const QString cached = Img::GetFilePathForImage(ImgSize::Full, assetID, Img::ImgTypeFromPath(path));
    if (copy)
        Img::Copy(path, cached, stop);
    return FileFingerprint::Read(copy ? cached : path, stop);
}

/// Reads the properties of a video. The messages of FFProbe don't help users, so this function replaces them with
/// simpler ones.
Task<MediaInfo> Probe(QString path) {
    try {
        co_return co_await Singleton<RuntimeItems>::Instance().CreateFFProbe().GetMediaInfo(path);
    } catch (const ToolNotStarted&) {
        // ToolNotStarted is derived from Exception, so its handler must stay before the general
        // one. Otherwise, users would be told that their video is damaged when ffprobe couldn't be
        // started.
        throw Exception(Env::rsc(Phrase::VideoToolNotStarted), std::current_exception());
    } catch (const Exception&) {
        throw Exception(Env::rsc(Phrase::VideoDamaged), std::current_exception());
    }
}

bool HasPortalField(const Asset& asset, FieldDef field) {
    return Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), field);
}

// Keeps the old value if the text is empty, so that a file without a title or description doesn't
// erase what the field already contains.
void SetIfNotEmpty(QString& field, const QString& text) {
    if (!text.isEmpty())
        field = text;
}

} // namespace

// `unsavedFiles_` must take the ID from the member `asset_`, because the parameter is null after
// the move. This works because `asset_` is declared first in the class, and members are
// initialized in that order.
AssetImporter::AssetImporter(std::shared_ptr<Asset> asset, FileGroup group, qint64 minPixels)
    : asset_(std::move(asset)), unsavedFiles_(asset_->ID()), group_(std::move(group)), minPixels_(minPixels) {}

// For example, a JPEG file of 2000 x 1000 pixels has 2,000,000. That is enough for an illustration
// without a vector file, but too few for one with a vector file, or for a photo.
qint64 AssetImporter::MinPixels(BatchType type, bool hasVectorFile) {
    if (type != BatchType::Illustration)
        return 3'000'000;
    return hasVectorFile ? 5'320'000 : 1'920'000;
}

AssetImporter::FileDetails AssetImporter::Read(const FileGroup& group) {
    const MediaType type = Batch::MediaTypeFromType(group.Type);
    FileDetails details;
    details.MainSize = CheckFile(group.MainPath, type);
    details.RasterSize = CheckFile(group.RasterPath, type);
    details.MetaData = EmbeddedMetaData::Extract(group.RasterOrMainPath());
    if (!details.MetaData.IsComplete)
        throw Exception(Env::rsc(Phrase::FileIncompleteOrBeingWritten));
    const QFileInfo file(group.RasterOrMainPath());
    // Some file systems don't store when a file was created. In this case, use the time of its last change.
    const QDateTime createdAt = file.birthTime().isValid() ? file.birthTime() : file.lastModified();
    details.CreatedOn = DateTime::FromDate(createdAt.date());
    return details;
}

Task<> AssetImporter::ReadFiles() {
    // Read is static and gets a copy of the group, so the pool thread doesn't touch the importer.
    // If a check throws, the asset stays unchanged.
    fileDetails_ = co_await OnPool([group = group_] { return Read(group); });
    asset_->Change([&](AssetFields& f) {
        f.FileOrigPath = group_.MainPath;
        f.File.Size = fileDetails_.MainSize;
        f.Set(AssetFlag::StockDirty, true);
        f.Set(AssetFlag::NeedsFullWrite, true);
        if (!group_.RasterPath.isEmpty()) {
            f.Raster.Edit().RasterOrigPath = group_.RasterPath;
            f.Raster.Edit().File.Size = fileDetails_.RasterSize;
        }
    });
}

Task<QStringList> AssetImporter::FillInFields(const CSV_Metadata* row, const CSV_MetadataGroup* rows,
                                              const Country* defaultCountry) {
    if (asset_->AssetMediaType() == MediaType::Video)
        asset_->SetShotSpeed(1);
    if (HasPortalField(*asset_, FieldDef::AlternateId))
        asset_->SetAlternateId(asset_->FileOrRasterOrigName().toLower());
    asset_->SetFieldDefaults();
    // FillInEmbeddedMetadata must stay on the left of ||. On the right, it would be skipped
    // whenever the row contains a country, and the title, keywords and date from the file would be
    // lost.
    const bool namesCountry = FillInEmbeddedMetadata() || (row && !row->CountryName().isEmpty());
    QStringList cellErrors = row ? asset_->UpdateFromCSVMetadata(*row) : QStringList();
    // A country name that can't be parsed also counts as named, so the default doesn't hide that
    // the file or the row said something else.
    if (!namesCountry)
        asset_->SetShootCountry(defaultCountry);
    if (!Dbs::Options().Is(Switch::SkipAutoNomination)
        && Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(*asset_, FieldDef::TPlusNominated))
        asset_->SetTPlusNominated(true);
    if (row)
        cellErrors += co_await AddNamedReleases(asset_, row->Releases(), rows);
    co_return cellErrors;
}

bool AssetImporter::FillInEmbeddedMetadata() {
    const EmbeddedMetaData& metadata = fileDetails_.MetaData;
    const bool hasCity = !metadata.City.isEmpty() && HasPortalField(*asset_, FieldDef::City);
    const bool hasState = !metadata.ProvinceState.isEmpty() && HasPortalField(*asset_, FieldDef::ProvinceState);
    const Country* country = Country::ParseCountry(metadata.Country);
    asset_->Change([&](AssetFields& f) {
        SetIfNotEmpty(f.Title, metadata.Title);
        SetIfNotEmpty(f.Description, metadata.Description);
        if (metadata.Taken)
            f.ShootDate = metadata.Taken;
        if (country)
            f.ShootCountry = country;
        // Keeps the values as the file has them, apart from the editable fields. A country that
        // ParseCountry doesn't know is thus still recorded here, although `ShootCountry` isn't
        // changed.
        if (metadata.Taken || !metadata.Keywords.isEmpty() || !metadata.Country.isEmpty()) {
            auto& embedded = f.Embedded.Edit();
            embedded.ExifDateTimeOriginal = metadata.Taken;
            embedded.IptcKeywords = metadata.Keywords;
            embedded.IptcCountry = metadata.Country;
        }
        if (hasCity)
            f.Details.Edit().City = metadata.City;
        if (hasState)
            f.Details.Edit().ProvinceState = metadata.ProvinceState;
        // Must come after the embedded date has been applied, because the file's creation day is
        // only a fallback for illustrations that still have no date.
        if (f.Type == AssetType::Illustration && !f.ShootDate)
            f.ShootDate = fileDetails_.CreatedOn;
    });
    const bool hasDateline = asset_->IsEditorial() && !Dbs::Options().Is(Switch::SkipAutoEditorialCountryState)
                             && asset_->DetectAndHandleAsEditorial();
    if (Dbs::Options().IsFlagSet(FlagBank::Import, 1))
        asset_->LimitTitleLength();
    // A detected dateline counts as a country too, so that FillInFields doesn't replace its result
    // with the default country.
    return hasDateline || !metadata.Country.isEmpty();
}

Task<> AssetImporter::ReadVideo() {
    const MediaInfo info = co_await Probe(group_.MainPath);
    if (std::ranges::count(info.Streams, QStringLiteral("video"), &MediaInfo::Stream::CodecType) == 0)
        throw PictureRefused(Env::rsc(Phrase::VideoWithoutPicture));
    asset_->SetVideoInfo(info, group_.MainPath);
    if (asset_->ClipLength() < DateTime::TicksPerSecond)
        throw ClipTooShort(Env::rsc(Phrase::VideoTooShort, asset_->ClipLengthStr()));
    // The poster time comes from the sheet, then from the embedded metadata, then from the
    // replaced video if the new clip is long enough. A time of 0 counts as none, and if nothing is
    // left, the default is used.
    const auto sheetPoster = asset_->PosterTimecodeAsSpan();
    qint64 poster = sheetPoster.value_or(fileDetails_.MetaData.PosterTime);
    const qint64 clipMilliseconds = asset_->ClipLength() / DateTime::TicksPerMillisecond;
    if (poster == 0 && previousPosterTime_ <= clipMilliseconds)
        poster = previousPosterTime_;
    // Without a timecode in the sheet, the optional is empty and compares as less than the clip
    // length, so there is no error. The message must be built before the timecode is corrected
    // below. For a clip of 10,000 ms, a timecode of 12,000 ms is reported here and then brought
    // within bounds, so the import continues.
    if (sheetPoster > clipMilliseconds)
        posterTimecodeError_ = Env::rsc(Phrase::InvalidValueFor, QStringLiteral("PosterTimecode"))
                               % Literals::LabelSeparator % asset_->PosterTimecode() % " > " % asset_->ClipLengthStr();
    if (poster > 0)
        asset_->SetPosterTimecodeAsSpan(Util::BringTimecodeWithinBounds(poster, clipMilliseconds));
    else
        asset_->SetDefaultPosterTimecode();
    // Takes the time from the asset instead of `poster`, because the asset also has the corrected
    // or default time.
    const auto pictures =
        co_await ImageFiles::ExtractVideoThumb(Singleton<RuntimeItems>::Instance().CreateFFMpeg(), group_.MainPath,
                                               asset_->ID(), asset_->PosterTimecodeAsSpan());
    if (pictures && !pictures->Error.isEmpty())
        throw PictureRefused(pictures->Error);
}

Task<> AssetImporter::MakePreviews() {
    const MediaType type = asset_->AssetMediaType();
    if (type == MediaType::Video)
        co_return co_await ReadVideo();
    // The preview of an illustration is made from its JPEG file. With only a vector file, there is
    // nothing to draw, so the asset gets no previews and no image size.
    const QString picturePath = type == MediaType::Photo ? group_.MainPath : group_.RasterPath;
    if (picturePath.isEmpty())
        co_return;
    const auto result = co_await OnPool([picturePath, id = asset_->ID(), minPixels = minPixels_] {
        return ImageFiles::CreateAllFilesFromOrig(picturePath, id, {.MinPixels = minPixels});
    });
    if (!result.Error.isEmpty())
        throw PictureRefused(result.Error);
    asset_->Change([&](AssetFields& f) {
        f.ImageWidth = result.Width;
        f.ImageHeight = result.Height;
    });
}

Task<> AssetImporter::MakePreviewsAndCopyFiles(std::stop_token stop) {
    // The previews are made while the files are being copied. Both read the originals, so neither
    // needs the other's result.
    auto previews = MakePreviews();
    std::exception_ptr failure;
    try {
        const auto [mainFile, rasterFile] = co_await OnPool(
            [group = group_, id = asset_->ID(), copy = Dbs::Admin().CopyFileOnImport(group_.Type), stop] {
                return std::pair(CopyAndRead(group.MainPath, id, copy, stop),
                                 CopyAndRead(group.RasterPath, id, copy, stop));
            });
        asset_->Change([&](AssetFields& f) {
            f.File = AddedFile{mainFile};
            if (!group_.RasterPath.isEmpty())
                f.Raster.Edit().File = AddedFile{rasterFile};
        });
    } catch (...) {
        // A handler can't contain co_await, so the exception is kept until the previews are
        // finished.
        failure = std::current_exception();
    }
    // Wait for the previews even if copying has failed. Otherwise, they would still be written while DeleteWrittenFiles
    // deletes them.
    co_await std::move(previews);
    // If both parts fail, the await above throws first. The caller then gets the exception of the
    // previews, and the one from copying is dropped.
    if (failure)
        std::rethrow_exception(failure);
}

// The lambda holds only the ID, so the deletion doesn't use the importer while it runs. Start it
// after MakePreviewsAndCopyFiles has ended, or new files may appear behind it.
Task<> AssetImporter::DeleteWrittenFiles() const {
    return OnPool([id = asset_->ID()] { Img::DeleteAll(id); });
}

// The leading space lets the remark follow another sentence. It survives because simplified()
// applies only to the phrase, where it turns line breaks and repeated spaces, for example from a
// title, into single spaces.
QString AssetImporter::GetDuplicateWarning(const Asset& other) {
    return ' ' + Env::rsc(Phrase::PossibleDuplicate, other.KRTID(), other.TitleOrFileName()).simplified();
}

} // namespace Velmora
