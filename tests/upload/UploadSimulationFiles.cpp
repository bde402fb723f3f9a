// The files of the simulation's assets: the user adds, replaces and changes them, and the checks compare their
// versions.

#include "StandIn/ServiceTools.h"
#include "catalogue/AssetTexts.h"
#include "catalogue/Assets.h"
#include "grids/AssetGrid.h"
#include "media/FileFingerprint.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "runtime/Phrase.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/SampleUploads.h"
#include "upload/UploadSimulation.h"

#include <QBuffer>
#include <QDir>
#include <QImage>

#include <exiv2/exiv2.hpp>

namespace Velmora {

using namespace SampleUploads;

namespace {

/// The label of a photo on another memory card, which has the same name as the user's photo.
constexpr const char* OtherPhoto = "photo";

/// Writes one field of a photo's metadata. The picture stays the same.
QByteArray WriteExif(const QByteArray& photo, const char* field, const QString& value) {
    const auto image =
        Exiv2::ImageFactory::open(reinterpret_cast<const Exiv2::byte*>(photo.data()), size_t(photo.size()));
    image->readMetadata();
    image->exifData()[field] = value.toStdString();
    image->writeMetadata();
    return {reinterpret_cast<const char*>(image->io().mmap()), qsizetype(image->io().size())};
}

QByteArray SetTimeTaken(const QByteArray& photo, const QDateTime& time) {
    return WriteExif(photo, "Exif.Photo.DateTimeOriginal", time.toString(u"yyyy:MM:dd HH:mm:ss"));
}

/// Returns a photo that is taken now.
QByteArray TakePhoto() {
    static const QByteArray picture = [] {
        QImage image(2000, 1500, QImage::Format_RGB32);
        image.fill(Qt::blue);
        QBuffer buffer;
        image.save(&buffer, "JPEG");
        return buffer.data();
    }();
    return SetTimeTaken(picture, GetCurrentUtcTime());
}

/// Returns a photo with another picture, but with the same metadata. Each number gives another picture.
QByteArray Retouch(QByteArray photo, int number) {
    // This table of a JPEG file decides how bright the picture is. Changing it is much faster than painting.
    const qsizetype table = photo.indexOf("\xFF\xDB") + 5;
    photo[table] = char(1 + number % 255);
    photo[table + 1] = char(100 + number / 255);
    return photo;
}

QByteArray ReadFile(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

void SetFileTime(const QString& path, const QDateTime& time) {
    QFile file(path);
    if (file.exists() && !(file.open(QFile::ReadWrite) && file.setFileTime(time, QFile::FileModificationTime)))
        throw Exception("Time not set: " + path);
}

/// Writes a file at the time of the simulated clock.
void WriteFileNow(const QString& path, const QByteArray& bytes) {
    WriteFile(path, bytes);
    SetFileTime(path, GetCurrentUtcTime());
}

} // namespace

/// Adds an asset. The file of a photo is a real picture, and other files have only a few bytes. One file in ten is so
/// long that it is sent in two parts.
QString UploadSimulation::Add(int number, int variant) {
    constexpr size_t BatchIndexes[] = {0, 1, 0, 1, 2, 3};
    const auto batch = Dbs::Batches()[batches_[BatchIndexes[variant % 6]]];
    const bool keepsOriginal = variant / 6 % 2 == 0;
    const bool hasTwoParts = variant / 12 % 10 == 7;
    const QString name = MakeUniqueText(number);
    static const QByteArray firstPart = MakeRandomBytes(SimulatedObjectStorage::PartSize).replace('p', 'q');
    TrackedAsset tracked;
    const bool isPhoto = batch->BatchMediaType() == MediaType::Photo;
    tracked.file = (isPhoto ? TakePhoto() : QByteArray()) + (hasTwoParts ? firstPart : QByteArray())
                   + (variant / 24 % 2 == 0 ? MakeCameraTexts(tracked, name) : QByteArray()) + name.toUtf8();
    const auto asset = AddAsset(*batch, name, tracked.file);
    const QString path = GetTempPath(name) + '.' + QFileInfo(asset->LocalCopyFilePath()).suffix();
    asset->SetFileOrigPath(path);
    asset->Change([&](AssetFields& f) { f.File = {FileFingerprint::Read(asset->LocalCopyFilePath())}; });
    asset->SetStockDirty(true);
    asset->SetNeedsFullWrite(true);
    for (const ImgSize size : {ImgSize::Small, ImgSize::Large})
        WriteFile(asset->GetImagePath(size), "picture");
    if (variant / 48 % 2 == 0 && site_ == AgencySite::Quarrin)
        asset->SetCopyright("from a sheet");
    SetFileTime(asset->LocalCopyFilePath(), GetCurrentUtcTime());
    if (keepsOriginal)
        WriteFileNow(path, tracked.file);
    if (batch->Type() == BatchType::Illustration) {
        tracked.raster = "raster of " + name.toUtf8();
        const QByteArray digest = ComputeDigest(tracked.raster);
        const AssetRaster raster{path + ".jpg", {{digest, tracked.raster.size(), digest}}};
        asset->Change([&](AssetFields& f) { f.Raster = raster; });
        WriteFileNow(keepsOriginal ? raster.RasterOrigPath : asset->LocalCopyRasterPath(), tracked.raster);
    }
    const QStringList words = AddKeywordsOfFile(asset, variant / 96);
    tracked.id = asset->ID();
    trackedAssets_[number] = tracked;
    return "add to " + asset->BatchName() + (hasTwoParts ? ", in two parts" : "")
           + (keepsOriginal ? "" : ", without its original file")
           + (words.isEmpty() ? QString() : ", with the keywords " + words.join(", "));
}

/// Returns texts as a camera writes them into a file, and notes what the portal may find in them.
QByteArray UploadSimulation::MakeCameraTexts(TrackedAsset& tracked, const QString& name) const {
    tracked.textsInFiles.insert("description", "seen by " + name);
    if (site_ == AgencySite::Quarrin) {
        tracked.textsInFiles.insert("copyright", "of " + name);
        tracked.textsInFiles.insert("city", "city of " + name);
    }
    return MakeXmpPacket(QStringLiteral("dc:title='Clip of %1' dc:description='seen by %1' dc:subject='taken by %1' "
                                        "dc:rights='of %1' photoshop:City='city of %1'>")
                             .arg(name)
                             .toUtf8());
}

QString UploadSimulation::ReplaceFile(int number, int variant) {
    TrackedAsset& tracked = trackedAssets_[number];
    const auto asset = Dbs::Assets()[tracked.id];
    if (asset->AssetMediaType() != MediaType::Photo && !asset->PhysicalUploadFilesFound()) {
        if (!asset->FileOrigPath().isEmpty())
            WriteFileNow(asset->FileOrigPath(), tracked.file);
        if (!asset->RasterOrigPath().isEmpty())
            WriteFileNow(asset->RasterOrigPath(), tracked.raster);
        // An upload may use a copy in the data folder instead of the original. If that copy was overwritten, it still
        // is.
        tracked.isOverwritten &= asset->FilePath() != asset->FileOrigPath();
        return "restore the original files";
    }
    if (!AssetGrid::CommandAllow(AssetGridCommand::ReImport, {asset}).IsAllowed)
        return {};
    tracked.isOverwritten = false;
    const bool isPhoto = asset->AssetMediaType() == MediaType::Photo;
    // Usually the user chooses the version that was exported over the original.
    if (isPhoto && variant % 4 > 0 && HasUnacceptedVersion(tracked)) {
        ReplacePhoto(tracked, asset->FileOrigPath());
        return "replace file by its newer version";
    }
    const QString name = MakeUniqueText(number);
    const QByteArray cameraTexts = variant % 2 ? MakeCameraTexts(tracked, name) : QByteArray();
    abandonedUploads_ << asset->FileOrigName();
    if (!isPhoto)
        return ReplaceFileDirectly(tracked, cameraTexts + name.toUtf8());
    WriteFileNow(GetTempPath(name + ".jpg"), TakePhoto() + cameraTexts + name.toUtf8());
    ReplacePhoto(tracked, GetTempPath(name + ".jpg"));
    return cameraTexts.isEmpty() ? "replace file" : "replace file, with texts in it";
}

void UploadSimulation::ReplacePhoto(TrackedAsset& tracked, const QString& path) {
    tracked.file = ReadFile(path);
    Macros::ReImportAsset().Request(tracked.id, path);
    WaitUntilIdle();
    if (Dbs::History().AsList().back()->Failed)
        throw Violation{"a file could not be replaced", Dbs::History().AsList().back()->Result};
}

/// Replaces the file of a video or an illustration without the program's import, which would need real media. For an
/// illustration, it replaces both files.
QString UploadSimulation::ReplaceFileDirectly(TrackedAsset& tracked, const QByteArray& file) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto copy = std::make_shared<Asset>(*asset);
    const bool isDrawing = asset->AssetMediaType() == MediaType::Illustration;
    const QString path = GetTempPath(GetFileLabel(file)) + '.' + QFileInfo(asset->LocalCopyFilePath()).suffix();
    tracked.file = file;
    WriteFileNow(path, tracked.file);
    QFile::remove(asset->LocalCopyFilePath());
    if (isDrawing) {
        tracked.raster = "raster of " + GetFileLabel(file).toUtf8();
        WriteFileNow(path + ".jpg", tracked.raster);
        QFile::remove(asset->LocalCopyRasterPath());
    }
    copy->Change([&](AssetFields& f) {
        f.FileOrigPath = path;
        f.File = {FileFingerprint::Read(path)};
        if (isDrawing)
            f.Raster = AssetRaster{path + ".jpg", {FileFingerprint::Read(path + ".jpg")}};
    });
    if (!copy->IsLocal())
        copy->SetReImported(true);
    copy->TrackEditForPortal(*asset);
    Dbs::Assets().AddOrUpdate(copy, false)->UpdateStatusAfterEdit(false);
    return isDrawing ? "replace both files" : "replace file";
}

/// Changes an original file of an asset: the user exports it again, another program writes metadata into it, or the
/// next memory card has a photo of this name.
QString UploadSimulation::ChangeOriginal(int number, int variant) {
    TrackedAsset& tracked = trackedAssets_[number];
    const auto asset = Dbs::Assets()[tracked.id];
    const bool isPhoto = asset->AssetMediaType() == MediaType::Photo;
    const bool isRaster = !tracked.raster.isEmpty() && variant % 2 == 0;
    const QString path = isRaster ? asset->RasterOrigPath() : asset->FileOrigPath();
    if (!QDir::isAbsolutePath(path))
        return {};
    clock_.Advance(1'000);
    QDateTime time = GetCurrentUtcTime();
    QString description;
    const QByteArray& current = isRaster ? tracked.raster : tracked.file;
    const QByteArray withoutLabel = current.chopped(GetFileLabel(current).size());
    QByteArray changed;
    if (isPhoto && variant % 8 == 0) {
        if (!QFile::exists(path))
            return {};
        changed = WriteExif(ReadFile(path), "Exif.Image.ImageDescription", MakeUniqueText(number));
        description = "another program writes metadata into the file";
    } else if (isPhoto && variant % 8 == 1) {
        time = time.addDays(variant / 8 % 2 ? 1 : -1);
        changed = Retouch(SetTimeTaken(withoutLabel + OtherPhoto, time), ++lastTextNumber_);
        description = "the next memory card has another photo of this name";
    } else {
        const bool isOld = variant / 8 % 3 == 0;
        // Without a copy, the program can notice an old file only by its size.
        changed = withoutLabel + (isOld ? QByteArray(current.size(), '-') : "") + MakeUniqueText(number).toUtf8();
        if (isPhoto)
            changed = Retouch(changed, lastTextNumber_);
        time = time.addDays(isOld ? -100 : 0);
        description = "export " + GetFileLabel(changed) + (isOld ? " with an old date" : "");
    }
    // An upload sends the original only if the program has no copy of it.
    tracked.isOverwritten |= asset->FilePath() == path;
    const bool isProgramClosed = variant / 24 % 4 == 0;
    if (isProgramClosed) {
        WaitFor(Env::HandleApplicationClosing());
        EndProgram();
    }
    WriteFile(path, changed);
    SetFileTime(path, time);
    if (isProgramClosed)
        StartProgram();
    return description + (isProgramClosed ? " while the program is closed" : "");
}

/// Damages the program's copy of an asset's file.
QString UploadSimulation::DamageCopy(TrackedAsset& tracked, int variant) {
    const QString path = Dbs::Assets()[tracked.id]->LocalCopyFilePath();
    if (!QFile::exists(path))
        return {};
    QByteArray other = tracked.file;
    if (variant % 3 == 0)
        other.back() = 'x';
    else if (variant % 3 == 1)
        other += 'x';
    else
        other.truncate(other.size() / 2);
    WriteFileNow(path, other);
    tracked.isOverwritten = true;
    return "overwrite the program's copy with "
           + QStringList{"another file of the same length", "a longer one", "half of it"}[variant % 3];
}

/// Removes an original file, as if its drive had been unplugged. ReplaceFile brings it back.
QString UploadSimulation::RemoveDrive(TrackedAsset& tracked, int variant) {
    const auto asset = Dbs::Assets()[tracked.id];
    const QString path = variant % 3 ? asset->RasterOrigPath() : asset->FileOrigPath();
    if (path.isEmpty() || !QFile::remove(path))
        return {};
    tracked.mayLackOneFile |= asset->IsUploading();
    return "unplug the drive with " + QFileInfo(path).fileName();
}

/// Returns the versions that the user has exported over the asset's originals. An empty name means that there is none.
auto UploadSimulation::FindNewerVersions(const TrackedAsset& tracked) -> FileLabels {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto findVersion = [](const QString& path, const QByteArray& current) {
        const QString version = QDir::isAbsolutePath(path) ? GetFileLabel(ReadFile(path)) : QString();
        return version == OtherPhoto || version == GetFileLabel(current) ? QString() : version;
    };
    return {findVersion(asset->FileOrigPath(), tracked.file), findVersion(asset->RasterOrigPath(), tracked.raster)};
}

/// True if there is a newer version, and the user hasn't agreed that the old one is sold.
bool UploadSimulation::HasUnacceptedVersion(const TrackedAsset& tracked) {
    const FileLabels newer = FindNewerVersions(tracked);
    return std::ranges::any_of(std::array{0, 1},
                               [&](int i) { return !newer[i].isEmpty() && newer[i] != tracked.acceptedVersions[i]; });
}

/// True if the next upload has to send the asset's files, but they are missing or have changed. The user then has to
/// replace them.
bool UploadSimulation::LacksFilesToSend(const TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto portal = agency_.GetService<SimulatedPortal>();
    const auto contribution = FindContribution(asset->KRTID());
    const bool hasPortalFiles = contribution && contribution->isFileConfirmed && !contribution->isFileUnreadable
                                && !asset->ReImported() && portal->GetUploadedFile(asset->KRTID()) == tracked.file
                                && portal->GetUploadedFile(asset->KRTID(), true) == tracked.raster;
    return !hasPortalFiles
           && (ReadFile(asset->FilePath()) != tracked.file || ReadFile(asset->RasterPath()) != tracked.raster);
}

/// Notes which newer versions the Upload page names. Each warning ends with the names.
void UploadSimulation::TrackNamedVersions(const QString& warnings) {
    QStringList names;
    using enum Phrase;
    for (const Phrase phrase :
         {OneFileChanged, ManyFilesChanged, OneFileChangedBeforeResubmission, ManyFilesChangedBeforeResubmission})
        for (const QString& warning : warnings.split('\n'))
            if (const QString text = Env::rsc(phrase, QString()); warning.startsWith(text))
                names << warning.mid(text.size()).split(", ");
    for (TrackedAsset& tracked : std::views::values(trackedAssets_)) {
        tracked.namedVersions = {};
        tracked.isNamedWithoutReason = false;
        const auto asset = Dbs::Assets()[tracked.id];
        if (!asset)
            continue;
        const std::array isNamed{names.contains(AssetTexts::GetLabel(*asset)),
                                 names.contains(AssetTexts::GetLabel(*asset, /*isRaster*/ true))};
        const FileLabels newer = FindNewerVersions(tracked);
        for (size_t i = 0; i < newer.size(); ++i)
            if (isNamed[i])
                tracked.namedVersions[i] = newer[i];
        tracked.isNamedWithoutReason =
            (isNamed[0] || isNamed[1]) && !HasUnacceptedVersion(tracked) && !LacksFilesToSend(tracked);
    }
}

/// Starts the upload. By doing so, the user agrees that the old versions of all assets are sold that the Upload page
/// names. An impatient user doesn't wait until the page has checked the latest changes.
void UploadSimulation::StartUpload(bool isImpatient) {
    if (!isImpatient) {
        clock_.Advance(1'000);
        WaitUntilIdle();
    }
    for (TrackedAsset& tracked : std::views::values(trackedAssets_)) {
        if (tracked.isNamedWithoutReason && !isImpatient)
            throw Violation{"the Upload page names a newer version that doesn't exist", GetFileLabel(tracked.file)};
        for (size_t i = 0; i < tracked.namedVersions.size(); ++i)
            if (!tracked.namedVersions[i].isEmpty())
                tracked.acceptedVersions[i] = tracked.namedVersions[i];
    }
    uploadPage_->ClickStartUpload();
}

/// Looks for old versions in the requests to submit that the program has just sent. It ignores older requests, because
/// the user may have exported the file again since then.
void UploadSimulation::CheckSubmitRequests() {
    QStringList requests;
    for (const auto& request : proxy_.waitingRequests) {
        if (!request.Name().endsWith("/submit"))
            continue;
        requests << request.Name();
        if (const TrackedAsset* tracked = FindAssetOf(request);
            tracked && !submitRequests_.contains(request.Name()) && HasUnacceptedVersion(*tracked))
            throw Violation{"an old version is submitted", GetFileLabel(tracked->file)};
    }
    submitRequests_ = requests;
}

/// If the history says that an asset was refused because of a changed file, checks that there is such a file.
void UploadSimulation::CheckRefusal(const TrackedAsset& tracked, const QString& message) {
    const auto isMessage = [&](Phrase phrase) {
        const QString textAfterName = Env::rsc(phrase, QStringLiteral("|")).section('|', -1);
        return message.contains(textAfterName);
    };
    if ((isMessage(Phrase::ChangedFileNotSubmitted) && !HasUnacceptedVersion(tracked))
        || (isMessage(Phrase::NotTheAddedFile) && !LacksFilesToSend(tracked)))
        wrongRefusal_ = {"refused although there is no newer version", GetFileLabel(tracked.file)};
}

} // namespace Velmora
