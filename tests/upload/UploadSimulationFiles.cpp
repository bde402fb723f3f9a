// The files of the simulation's assets: the user adds, replaces and changes them, and the checks compare their
// versions.

#include "StandIn/ServiceTools.h"
#include "catalogue/Assets.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "grids/AssetGrid.h"
#include "media/FileFingerprint.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/SampleUploads.h"
#include "upload/UploadSimulation.h"

#include <QFileInfo>

namespace Velmora {

using namespace SampleUploads;

namespace {

/// Stores in the catalogue what an import stores about an asset's files, so that the program notices later changes. The
/// files exist already.
void StoreFileFacts(Asset& asset, const FileTracker& file, const FileTracker& jpeg) {
    asset.Change([&](AssetFields& f) {
        f.FileOrigPath = file.Path();
        if (jpeg.Exists())
            f.Raster.Edit().RasterOrigPath = jpeg.Path();
    });
    asset.Change([&](AssetFields& f) {
        f.File = {FileFingerprint::Read(asset.FilePath())};
        if (jpeg.Exists())
            f.Raster.Edit().File = {FileFingerprint::Read(asset.RasterPath())};
    });
}

QString ListNames(const std::vector<FileTracker*>& files) {
    QStringList names;
    for (const FileTracker* file : files)
        names << QFileInfo(file->Path()).fileName();
    return names.join(", ");
}

/// True if the file comes straight from a camera. The next memory card may have a file with the same name.
bool IsOnMemoryCard(const FileTracker& file) {
    return file.Path().contains("/DCIM/");
}

} // namespace

/// Adds an asset. Depending on the user's settings, the program makes copies of the files. If it does, the user keeps
/// the originals of only every second asset.
QString UploadSimulation::Add(int number, Choices choices) {
    constexpr size_t BatchIndexes[] = {0, 1, 0, 1, 2, 3};
    const auto batch = Dbs::Batches()[batches_[BatchIndexes[choices.Next(std::size(BatchIndexes))]]];
    const bool isIllustration = batch->Type() == BatchType::Illustration;
    const bool hasCopies = Dbs::Admin().CopyFileOnImport(batch->Type());
    const bool keepsOriginals = choices.Next(2) == 0 || !hasCopies;
    const bool isOnCard = choices.Next(2) == 0 && !isIllustration;
    const bool hasTwoParts = choices.Next(10) == 7, hasTexts = choices.Next(2) == 0,
               hasCopyright = choices.Next(2) == 0;
    const QString name = MakeUniqueText(number);
    TrackedAsset tracked{.number = number};
    tracked.takenAt = GetCurrentUtcTime();
    MakeFilesForAgency(tracked, batch->BatchMediaType(), (isOnCard ? "DCIM/" : "") + name,
                       {tracked.takenAt, hasTexts ? MakeMetadataFromCamera(tracked, name) : QByteArray(), hasTwoParts});
    const auto asset = AddAsset(*batch, name, tracked.file.Chosen().content);
    tracked.id = asset->ID();
    WriteFileAt(GetCurrentUtcTime(), asset->LocalCopyFilePath(), tracked.file.Chosen().content);
    if (isIllustration)
        WriteFileAt(GetCurrentUtcTime(), asset->LocalCopyRasterPath(), tracked.jpeg.Chosen().content);
    if (keepsOriginals)
        for (FileTracker* file : tracked.Files())
            file->ConnectDriveAgain();
    if (!hasCopies)
        asset->DeleteFullResFiles();
    StoreFileFacts(*asset, tracked.file, tracked.jpeg);
    asset->SetStockDirty(true);
    asset->SetNeedsFullWrite(true);
    if (hasCopyright && site_ == AgencySite::Quarrin)
        asset->SetCopyright("from a sheet");
    for (const ImgSize size : {ImgSize::Small, ImgSize::Large})
        WriteFile(asset->GetImagePath(size), "picture");
    const QStringList words = AddKeywordsOfFile(asset, choices);
    trackedAssets_[number] = tracked;
    return "add to " + asset->BatchName() + (hasTwoParts ? ", in two parts" : "") + (isOnCard ? ", from a card" : "")
           + (hasCopies ? "" : ", without a copy") + (keepsOriginals ? "" : ", without its original file")
           + (words.isEmpty() ? QString() : ", with the keywords " + words.join(", "));
}

/// Makes the files of a new asset, or new files for an old one. From now on, the simulation expects that the agency
/// gets these files.
void UploadSimulation::MakeFilesForAgency(TrackedAsset& tracked, MediaType type, const QString& name,
                                          const SimulatedMedia::Details& details) const {
    using enum SimulatedMedia::Format;
    const bool isIllustration = type == MediaType::Illustration;
    const SimulatedMedia::Format format = isIllustration ? VectorFile : type == MediaType::Video ? Clip : Photo;
    const QString label = name.section('/', -1), suffix = isIllustration ? ".eps" : format == Clip ? ".mov" : ".jpg";
    const auto choose = [&](FileTracker& file, SimulatedMedia::Format fileFormat, const QString& path) {
        if (!file.Exists())
            file = FileTracker(fileFormat);
        file.Choose(path, {SimulatedMedia::MakeFile(fileFormat, label, details), GetCurrentUtcTime()});
    };
    choose(tracked.file, format, GetTempPath(name + suffix));
    if (isIllustration)
        choose(tracked.jpeg, Photo, GetTempPath(name + suffix + ".jpg"));
}

/// Adds up to two keywords as if the import had found them in the file, and has their meanings looked up.
QStringList UploadSimulation::AddKeywordsOfFile(const std::shared_ptr<Asset>& asset, Choices choices) {
    const bool isEnglish = &KeywordText::Language() == &Refs::Languages().DefaultLanguage();
    Keywords keywords = asset->Keywords();
    for (int count = choices.Next(3); count > 0; --count) {
        const Word& word = GetWords()[size_t(choices.Next(int(GetWords().size())))];
        keywords.Add(isEnglish ? word.first : word.second, true);
    }
    const QStringList words = keywords.Texts;
    asset->SetKeywords(std::move(keywords));
    Macros::LookupKeywords().Request(words, {asset});
    return words;
}

/// Returns texts as a camera writes them into a file, and notes what the portal may find in them.
QByteArray UploadSimulation::MakeMetadataFromCamera(TrackedAsset& tracked, const QString& name) const {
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

/// Chooses "Replace File". Usually the user chooses the new version that was saved over the old file. Otherwise, or if
/// there is no such version, the user exports one to another place and chooses that.
QString UploadSimulation::ReplaceFile(TrackedAsset& tracked, Choices choices) {
    const auto asset = Dbs::Assets()[tracked.id];
    if (!AssetGrid::CommandAllow(AssetGridCommand::ReImport, {asset}).IsAllowed)
        return {};
    clock_.Advance(1'000);
    tracked.hasCorrectedTime = false;
    const bool hasTexts = choices.Next(2) == 1;
    const bool choosesCurrentFiles = choices.Next(4) < 3 && HasNewVersionOfEachFile(tracked);
    if (choosesCurrentFiles) {
        for (FileTracker* file : tracked.Files())
            file->ChooseFileAtPath();
    } else {
        const QString name = MakeUniqueText(tracked.number);
        MakeFilesForAgency(tracked, asset->AssetMediaType(), name,
                           {tracked.takenAt, hasTexts ? MakeMetadataFromCamera(tracked, name) : QByteArray()});
        for (FileTracker* file : tracked.Files())
            file->ConnectDriveAgain();
    }
    if (asset->AssetMediaType() == MediaType::Photo)
        RequestReplacementOfPhoto(tracked);
    else
        ReplaceFilesWithoutImport(tracked);
    return choosesCurrentFiles ? "replace file by the version in its place"
                               : "replace file by " + tracked.file.Label() + (hasTexts ? ", with texts in it" : "");
}

/// True if each file of the asset has another version in its place, and they belong together.
bool UploadSimulation::HasNewVersionOfEachFile(TrackedAsset& tracked) {
    return std::ranges::all_of(tracked.Files(), [&](const FileTracker* file) {
        return file->GetState() == FileState::OtherVersion && file->CurrentLabel() == tracked.file.CurrentLabel();
    });
}

void UploadSimulation::RequestReplacementOfPhoto(const TrackedAsset& tracked) {
    // If the user has corrected the time in the old photo, the program may ask whether this is another one.
    Platform().answers = {true};
    Macros::ReImportAsset().Request(tracked.id, tracked.file.Path());
    WaitUntilIdle();
    Platform().answers.clear();
    if (Dbs::History().AsList().back()->Failed)
        throw Violation{"a file could not be replaced", Dbs::History().AsList().back()->Result};
}

/// Replaces the file of a video, or both files of an illustration, without the program's import, which would need real
/// media.
void UploadSimulation::ReplaceFilesWithoutImport(const TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    asset->DeleteFullResFiles();
    const auto copy = std::make_shared<Asset>(*asset);
    StoreFileFacts(*copy, tracked.file, tracked.jpeg);
    if (Dbs::Admin().CopyFileOnImport(asset->Batch()->Type())) {
        WriteFileAt(tracked.file.Chosen().modifiedAt, asset->LocalCopyFilePath(), tracked.file.Chosen().content);
        if (tracked.jpeg.Exists())
            WriteFileAt(tracked.jpeg.Chosen().modifiedAt, asset->LocalCopyRasterPath(), tracked.jpeg.Chosen().content);
    }
    if (!copy->IsLocal())
        copy->SetReImported(true);
    copy->TrackEditForPortal(*asset);
    Dbs::Assets().AddOrUpdate(copy, false)->UpdateStatusAfterEdit(false);
}

/// Returns the files that the user changes in one step. An illustration has two, and sometimes the user forgets one.
std::vector<FileTracker*> UploadSimulation::ChooseFiles(TrackedAsset& tracked, Choices& choices) {
    std::vector<FileTracker*> files = tracked.Files();
    if (const int forgotten = choices.Next(4); size_t(forgotten) < files.size() && files.size() > 1)
        files.erase(files.begin() + forgotten);
    return files;
}

/// Exports a retouched photo, a drawing or a clip over the old version.
QString UploadSimulation::ExportAgain(TrackedAsset& tracked, Choices choices) {
    // The program can't tell an export to a memory card from a clip on another card.
    if (tracked.hasCorrectedTime
        || (tracked.file.Format() == SimulatedMedia::Format::Clip && IsOnMemoryCard(tracked.file)))
        return {};
    const std::vector<FileTracker*> files = ChooseFiles(tracked, choices);
    if (std::ranges::count(files, FileState::OtherPhotoOrClip, &FileTracker::GetState) > 0)
        return {};
    clock_.Advance(1'000);
    // Some programs give a new version the time of the old one.
    const bool isOld = choices.Next(3) == 0;
    const QDateTime time = GetCurrentUtcTime().addDays(isOld ? -100 : 0);
    const QString label = MakeUniqueText(tracked.number);
    for (FileTracker* file : files)
        file->Save({SimulatedMedia::MakeFile(file->Format(), label, {tracked.takenAt}), time});
    return "export " + label + " over " + ListNames(files) + (isOld ? ", with an old date" : "");
}

/// Restores an earlier or later version of a file.
QString UploadSimulation::RestoreFilesFromBackup(TrackedAsset& tracked, Choices choices) {
    const std::vector<FileTracker*> files = ChooseFiles(tracked, choices);
    const auto versions = files.front()->ListVersionsToRestore();
    if (versions.empty() || tracked.hasCorrectedTime
        || std::ranges::count(files, FileState::OtherPhotoOrClip, &FileTracker::GetState) > 0)
        return {};
    clock_.Advance(1'000);
    const QString label = versions[size_t(choices.Next(int(versions.size())))].Label();
    const bool keepsTime = choices.Next(2) == 0;
    for (FileTracker* file : files)
        for (const FileTracker::Version& version : file->ListVersionsToRestore())
            if (version.Label() == label)
                file->Save({version.content, keepsTime ? version.modifiedAt : GetCurrentUtcTime()});
    return "restore " + label + " over " + ListNames(files) + (keepsTime ? ", with its old date" : "");
}

/// Changes only the metadata of the files: the user rates a photo, gives it a keyword, or corrects its time.
QString UploadSimulation::EditFileMetadata(TrackedAsset& tracked, Choices choices) {
    std::vector<FileTracker*> files = ChooseFiles(tracked, choices);
    std::erase_if(files, [](const FileTracker* file) {
        return file->Format() == SimulatedMedia::Format::VectorFile
               || !IsOneOf(file->GetState(), {FileState::SameVersion, FileState::OtherVersion});
    });
    if (files.empty())
        return {};
    clock_.Advance(1'000);
    const int number = ++lastTextNumber_;
    const bool correctsTime = choices.Next(3) == 0 && tracked.file.Format() == SimulatedMedia::Format::Photo
                              && tracked.file.GetState() == FileState::SameVersion;
    tracked.hasCorrectedTime |= correctsTime;
    for (FileTracker* file : files) {
        const QByteArray content = ReadFileIfExists(file->Path());
        file->Save({correctsTime ? SimulatedMedia::SetTimeTaken(content, tracked.takenAt.addSecs(60 * number))
                                 : SimulatedMedia::EditMetadata(content, file->Format(), number),
                    GetCurrentUtcTime()});
    }
    return (correctsTime ? "correct the time in " : "change other metadata in ") + ListNames(files);
}

/// Puts another memory card in, which has another photo or clip of this name, or puts the right one back.
QString UploadSimulation::SwapMemoryCard(TrackedAsset& tracked) {
    FileTracker& file = tracked.file;
    if (!IsOnMemoryCard(file) || file.GetState() == FileState::Missing)
        return {};
    clock_.Advance(1'000);
    if (file.GetState() == FileState::OtherPhotoOrClip) {
        file.ConnectDriveAgain();
        return "put the right memory card back in";
    }
    const QDateTime time = tracked.takenAt.addDays(++lastTextNumber_ % 2 ? 1 : -1);
    // The pictures with neighbouring numbers may be similar, so take another number.
    const QString label = "other-" + QString::number(500 + lastTextNumber_);
    file.InsertOtherMemoryCard({SimulatedMedia::MakeFile(file.Format(), label, {time}), time});
    return "put another memory card in, which has " + label + " in place of " + QFileInfo(file.Path()).fileName();
}

/// Deletes original files, or unplugs their drive. PlugDriveIn brings them back.
QString UploadSimulation::UnplugDrive(TrackedAsset& tracked, Choices choices) {
    std::vector<FileTracker*> files = ChooseFiles(tracked, choices);
    std::erase_if(files, [](FileTracker* file) { return !file->Remove(); });
    if (files.empty())
        return {};
    tracked.mayLackOneFile |= Dbs::Assets()[tracked.id]->IsUploading();
    return "unplug the drive with " + ListNames(files);
}

/// Puts the right drive or memory card back in.
QString UploadSimulation::PlugDriveIn(TrackedAsset& tracked) {
    std::vector<FileTracker*> files = tracked.Files();
    std::erase_if(files, [](const FileTracker* file) {
        return !IsOneOf(file->GetState(), {FileState::Missing, FileState::OtherPhotoOrClip});
    });
    std::ranges::for_each(files, &FileTracker::ConnectDriveAgain);
    return files.empty() ? QString() : "put back " + ListNames(files);
}

/// Damages the program's copy of an asset's file.
QString UploadSimulation::DamageCopy(const TrackedAsset& tracked, Choices choices) {
    const QString path = Dbs::Assets()[tracked.id]->LocalCopyFilePath();
    if (!QFile::exists(path))
        return {};
    QByteArray damaged = tracked.file.Chosen().content;
    const int damage = choices.Next(3);
    if (damage == 0)
        damaged.back() = 'x';
    else if (damage == 1)
        damaged += 'x';
    else
        damaged.truncate(damaged.size() / 2);
    WriteFileAt(GetCurrentUtcTime(), path, damaged);
    return "overwrite the program's copy with "
           + QStringList{"another file of the same length", "a longer one", "half of it"}[damage];
}

/// True if the next upload has to send the asset's files, but they are missing or show something else. The user then
/// has to put them back or replace them.
bool UploadSimulation::LacksFilesToSend(const TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    const auto contribution = FindContribution(asset->KRTID());
    const bool hasPortalFiles = contribution && contribution->isFileConfirmed && !contribution->isFileUnreadable
                                && !asset->ReImported() && HasPortalVersion(tracked, tracked.file)
                                && HasPortalVersion(tracked, tracked.jpeg);
    const auto isUsable = [](const FileTracker& file, const QString& pathToSend) {
        return !file.Exists() || SimulatedMedia::GetPictureLabel(ReadFileIfExists(pathToSend)) == file.Label();
    };
    return !hasPortalFiles
           && !(isUsable(tracked.file, asset->FilePath()) && isUsable(tracked.jpeg, asset->RasterPath()));
}

/// True if the portal has the version of the file that it must get.
bool UploadSimulation::HasPortalVersion(const TrackedAsset& tracked, const FileTracker& file) {
    const auto contribution = FindContribution(Dbs::Assets()[tracked.id]->KRTID());
    const bool isRaster = &file == &tracked.jpeg;
    return contribution
           && file.Label()
                  == SimulatedMedia::GetPictureLabel(
                      agency_.GetService<SimulatedPortal>()->GetUploadedFile(contribution->id, isRaster));
}

/// Checks that the program keeps its copies of files until the agency has them.
void UploadSimulation::CheckThatCopiesAreKept(TrackedAsset& tracked) {
    const auto asset = Dbs::Assets()[tracked.id];
    for (FileTracker* file : tracked.Files()) {
        const QString path = file == &tracked.file ? asset->LocalCopyFilePath() : asset->LocalCopyRasterPath();
        if (std::exchange(file->hasCopy, QFile::exists(path)) && !file->hasCopy && !asset->IsDeleted()
            && !HasPortalVersion(tracked, *file))
            throw Violation{"the program deletes its copy of a file before the agency has the file", file->Label()};
    }
}

void UploadSimulation::RememberWarningsOfUploadPage(const SimulatedUploadPage::NamedFiles& namedFiles) {
    for (TrackedAsset& tracked : std::views::values(trackedAssets_))
        for (FileTracker* file : tracked.Files())
            file->SetStateOnUploadPage(namedFiles.value(QFileInfo(file->Path()).fileName(), FileState::SameVersion));
}

/// Returns to the Upload page, and waits until it has checked all files of the queue.
void UploadSimulation::LookAtUploadPage() {
    uploadPage_->ReturnToPage();
    clock_.Advance(1'000);
    WaitUntilIdle();
}

/// Starts the upload. An impatient user doesn't wait until the Upload page has checked the latest changes.
void UploadSimulation::StartUpload(bool isImpatient) {
    // The connection is back, if it was lost.
    outageRequestsLeft_ = 0;
    if (!isImpatient)
        LookAtUploadPage();
    for (TrackedAsset& tracked : std::views::values(trackedAssets_)) {
        const auto asset = Dbs::Assets()[tracked.id];
        for (FileTracker* file : tracked.Files()) {
            file->OnUploadStarted();
            if (isImpatient)
                continue;
            if (const auto violation = file->FindWrongStateOnUploadPage())
                ThrowUnlessIgnored(*violation);
            // If the agency may already have the submission, the file can't be replaced any more.
            if (asset->IsInQueue() && !asset->SubmissionInDoubt() && file->IsNewVersionUnknownToUser())
                ThrowUnlessIgnored({"the Upload page doesn't say that a file has changed", file->Label()});
        }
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
        TrackedAsset* tracked = FindAssetOf(request);
        if (tracked && !submitRequests_.contains(request.Name()))
            for (const FileTracker* file : tracked->Files())
                if (file->IsNewVersionUnknownToUser())
                    ThrowUnlessIgnored({"an old version is submitted, and the Upload page has not named the other one",
                                        file->Label()});
    }
    submitRequests_ = requests;
}

/// If the history says that an asset was refused because of its files, checks that they have really changed.
void UploadSimulation::CheckRefusal(TrackedAsset& tracked, const QString& message) {
    if (SimulatedUploadPage::IsRefusalOfFile(message) && !LacksFilesToSend(tracked)
        && std::ranges::none_of(tracked.Files(), &FileTracker::WasChangedDuringRun))
        wrongRefusal_ = {"refused although at most the metadata of its files have changed", tracked.file.Label()};
}

} // namespace Velmora
