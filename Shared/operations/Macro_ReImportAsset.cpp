#include "operations/Macro_ReImportAsset.h"

#include "base/Failure.h"
#include "catalogue/AssetTexts.h"
#include "catalogue/Assets.h"
#include "catalogue/FileChange.h"
#include "media/FileKind.h"
#include "operations/AssetImporter.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "submission/History.h"
#include "upload/Macro_UploadAssets.h"

#include <QFileInfo>
#include <QStringBuilder>

namespace Velmora {

namespace {

/// Thrown if the asset keeps its old file. The message tells the user why.
class NotReplaced : public Exception {
public:
    using Exception::Exception;

    explicit NotReplaced(Phrase reason) : Exception(Env::rsc(reason)) {}
};

/// Thrown if the user doesn't want the new file after all.
class Declined : public Exception {
public:
    Declined() : Exception(Env::rsc(Phrase::Canceled)) {}
};

/// Returns the message if a file of this kind can't replace the asset's file, or Phrase::NoText if it can.
Phrase GetRefusal(MediaType type, FileKind kind) {
    switch (type) {
    case MediaType::Illustration:
        return kind == FileKind::Vector || kind == FileKind::Photo ? Phrase::NoText
                                                                   : Phrase::ReplaceIllustrationNeedsEpsOrJpeg;
    case MediaType::Video:
        return kind == FileKind::Video ? Phrase::NoText : Phrase::ReplaceVideoNeedsVideo;
    default:
        return kind == FileKind::Photo ? Phrase::NoText : Phrase::ReplacePhotoNeedsJpeg;
    }
}

/// Returns the asset. Throws NotReplaced if a file of this kind can't replace its file.
std::shared_ptr<Asset> GetReplaceableAsset(const QUuid& id, FileKind newKind) {
    const auto asset = Dbs::Assets()[id];
    if (!asset)
        throw NotReplaced(Phrase::Deleted);
    if (!asset->AllowReImport())
        throw NotReplaced(Phrase::ReplaceNotInThisStatus);
    if (const Phrase refusal = GetRefusal(asset->AssetMediaType(), newKind); refusal != Phrase::NoText)
        throw NotReplaced(refusal);
    return asset;
}

/// Returns a copy of the asset for the import of its new files. They replace the old ones when nothing can fail any
/// more.
std::shared_ptr<Asset> MakeTemporaryAsset(const Asset& asset) {
    const auto copy = std::make_shared<Asset>(asset);
    copy->Change([](AssetFields& f) {
        f.ID = QUuid::createUuid();
        f.File = {};
        f.Raster = SparseField<AssetRaster>();
        f.Video.Edit().PosterTimecode.clear();
    });
    return copy;
}

/// If an illustration has a vector file, its JPEG file needs more pixels than without one. Throws NotReplaced if the
/// illustration gets its first vector file, but its JPEG file is too small for that. The importer doesn't notice this,
/// because it checks only new files.
void RequireLargeJpegFile(const Asset& asset, const FileGroup& newFiles, qint64 minPixels) {
    const bool isFirstVectorFile = newFiles.Type == BatchType::Illustration && asset.FilePath().isEmpty();
    if (!isFirstVectorFile || !newFiles.RasterPath.isEmpty())
        return;
    const qint64 pixels = qint64(asset.ImageWidth()) * asset.ImageHeight();
    // Assets from a sync may have no size.
    if (pixels == 0 || pixels >= minPixels)
        return;
    // Show the whole path, because there may be a larger JPEG file of the same name beside the new vector file.
    throw NotReplaced(
        Env::rsc(Phrase::ReplaceFailed, asset.RasterOrigPath() % Literals::LabelSeparator
                                            % Env::rsc(Phrase::ImageTooSmall, Img::GetMPAsString(minPixels))));
}

/// Reads the new files and makes their previews. Throws NotReplaced if the agency wouldn't accept them.
Task<> ImportAsync(AssetImporter* importer, FileGroup files, std::stop_token stop) {
    try {
        co_await importer->ReadFiles();
        co_await importer->MakePreviewsAndCopyFiles(stop);
    } catch (const ClipTooShort&) {
        throw NotReplaced(Env::rsc(Phrase::NewVideoTooShort, importer->Result()->ClipLengthStr()));
    } catch (const PictureRefused& e) {
        // If both files of an illustration are replaced, say which one was refused. It is always the JPEG file, because
        // vector files aren't checked.
        const bool isPair = !files.MainPath.isEmpty() && !files.RasterPath.isEmpty();
        const QString fileNamePrefix = isPair ? files.FileName() % Literals::LabelSeparator : QString();
        throw NotReplaced(Env::rsc(Phrase::ReplaceFailed, fileNamePrefix + e.Message()));
    }
}

/// True if the new file may be another photo or clip than the one that the user added. Cameras use the same file names
/// on each memory card, so the user may have chosen it by mistake.
bool MayBeOtherPhotoOrClip(const Asset& asset, const Asset& newAsset) {
    FileFingerprint newFile = newAsset.Data().File;
    // A program that has cut a clip may have removed its time. The Upload page takes such a clip for a new version of
    // the same one. But it may also be a clip that was cut on another card. So compare it as if it had another time.
    if (asset.AssetMediaType() == MediaType::Video && !newFile.TakenAt)
        newFile.TakenAt = DateTime();
    return CompareWithAddedFile(asset.Data(), false, newAsset.FileOrigPath(), newFile) == FileChange::OtherPhotoOrClip;
}

/// Asks the user whether the asset should really get another photo or clip. Throws Declined if not.
void ConfirmOtherPhotoOrClip(const Asset& asset, const Asset& newAsset, const std::stop_token& stop) {
    ThrowIfStopped(stop);
    const Phrase question = asset.AssetMediaType() == MediaType::Video ? Phrase::AskReplaceWithOtherVideo
                                                                       : Phrase::AskReplaceWithOtherPhoto;
    if (Env::Platform().UserConfirmsDialog(Env::rsc(question, newAsset.FileOrigName(), asset.FileOrigName()),
                                           Phrase::ReplaceFile, Phrase::Cancel, Phrase::Attention))
        return;
    // If the program is quitting, it has closed the question, so the user hasn't declined the new file.
    ThrowIfStopped(stop);
    throw Declined();
}

/// Returns the asset as it is now, or null if it has changed so that it needs other files or previews. Throws
/// NotReplaced if it must keep its old files.
std::shared_ptr<Asset> FetchIfUnchanged(const Asset& before) {
    auto asset = Dbs::Assets()[before.ID()];
    if (!asset)
        throw NotReplaced(Phrase::Deleted);
    // An edit may have changed the status. Uploads can't have changed it, because they wait until the file is replaced.
    if (!asset->AllowEdit())
        throw NotReplaced(Phrase::ReplaceNotInThisStatus);
    // If the asset was moved to a batch of another type, it may need other files, or store them in other fields. If the
    // user has chosen another poster frame, the new previews don't show it.
    const bool isUnchanged =
        asset->AssetMediaType() == before.AssetMediaType() && asset->PosterTimecode() == before.PosterTimecode();
    return isUnchanged ? asset : nullptr;
}

/// Copies only the fields that describe the files. The user may have edited the other fields meanwhile.
void CopyFileFields(AssetFields& f, const AssetFields& newFields, const FileGroup& files) {
    if (!files.RasterPath.isEmpty())
        f.Raster.Edit() = *newFields.Raster;
    if (!files.MainPath.isEmpty()) {
        const auto timeBefore = f.File.TakenAt;
        f.FileOrigPath = newFields.FileOrigPath;
        f.File = newFields.File;
        // When a program cuts a clip, it may remove the time at which the clip was recorded. Then keep the time of the
        // old file. It shows later whether a file at this path is a new version of the clip, or a clip from another
        // memory card.
        if (Asset::MediaTypeFromType(f.Type) == MediaType::Video && !f.File.TakenAt)
            f.File.TakenAt = timeBefore;
    }
    f.ImageWidth = newFields.ImageWidth;
    f.ImageHeight = newFields.ImageHeight;
    if (Asset::MediaTypeFromType(f.Type) == MediaType::Video) {
        const AssetVideo& video = *newFields.Video;
        auto& target = f.Video.Edit();
        target.ClipLength = video.ClipLength;
        target.Format = video.Format;
        target.VideoCodec = video.VideoCodec;
        target.VideoFramerate = video.VideoFramerate;
        target.VideoPixelFormat = video.VideoPixelFormat;
        target.AudioCodec = video.AudioCodec;
        target.PosterTimecode = video.PosterTimecode;
        f.Set(AssetFlag::Audio, newFields.Has(AssetFlag::Audio));
    }
}

/// Returns the time of the video's poster frame, or 0 if it is the one that the program chooses.
qint64 GetChosenPosterTime(const Asset& video) {
    Asset untouched(video);
    untouched.SetDefaultPosterTimecode();
    return untouched.PosterTimecode() == video.PosterTimecode() ? 0 : video.PosterTimecodeAsSpan().value_or(0);
}

/// True if both videos have their poster frame at the same time. Their timecodes may still differ: a timecode counts
/// frames, and the videos may have different frame rates.
bool HaveSamePosterTime(const Asset& a, const Asset& b) {
    constexpr qint64 LongestFrameMs = 50;
    return std::abs(a.PosterTimecodeAsSpan().value_or(0) - b.PosterTimecodeAsSpan().value_or(0)) < LongestFrameMs;
}

QStringList GetPaths(const FileGroup& files) {
    QStringList paths{files.MainPath, files.RasterPath};
    paths.removeAll(QString());
    return paths;
}

/// Gives `asset` the copies and previews of `newAsset`, which exists only during the import, and stores the properties
/// of the new files.
void StoreNewFiles(const Asset& asset, const Asset& newAsset, const FileGroup& files) {
    // Delete the copies of the old files in the data folder. The settings may ask for no copies of the new files, and
    // the upload would then send the old copies.
    for (const QString& path : GetPaths(files))
        Img::Delete(ImgSize::Full, asset.ID(), Img::ImgTypeFromPath(path));
    Img::MoveAllFiles(newAsset.ID(), asset.ID());
    const auto copy = std::make_shared<Asset>(asset);
    copy->Change([&](AssetFields& f) {
        CopyFileFields(f, newAsset.Data(), files);
        f.UpdatedAt = DateTime::Now();
    });
    if (!copy->IsLocal())
        copy->SetReImported(true);
    if (Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(copy->APIType(), FieldDef::AlternateId))
        copy->SetAlternateId(copy->FileOrRasterOrigName().toLower());
    copy->TrackEditForPortal(asset);
    Dbs::Assets().AddOrUpdate(copy, false)->UpdateStatusAfterEdit(false);
}

QString FindDuplicateWarning(const Asset& asset) {
    if (asset.FileHash().isEmpty())
        return {};
    for (const auto& other : Dbs::Assets())
        if (other->ID() != asset.ID() && other->FileHash() == asset.FileHash())
            return AssetImporter::GetDuplicateWarning(*other);
    return {};
}

/// Tells the user which files the asset has got.
void ShowNote(const Asset& asset, const Asset& before, const FileGroup& newFiles) {
    QStringList names;
    for (const QString& path : GetPaths(newFiles))
        names << QFileInfo(path).fileName();
    QString note =
        Env::rsc(Util::PlurifyRscIndex(int(names.size()), Phrase::OneFileReplaced, Phrase::ManyFilesReplaced),
                 names.join(QStringLiteral(", ")));
    if (!HaveSamePosterTime(asset, before))
        note += " · " % Env::rsc(Phrase::PosterTimecode) % Literals::LabelSeparator % asset.PosterTimecode();
    Env::Platform().ShowNoteInMainWindow(note);
}

} // namespace

void Macro_ReImportAsset::Request(const QUuid& assetID, const QString& path) {
    unfinishedAssets_ << assetID;
    Enqueue({assetID, path, std::make_shared<PendingUserDecision>(assetID),
             std::make_shared<Task<FileSizesAndTimes>>(FileSizesAndTimes::ReadAsync({path}))});
    // Stop sending the old file.
    Macros::UploadAssets().StopStep(assetID);
    // If an edit has taken the asset out of the queue, an undo may put it back during the replacement.
    if (const auto asset = Dbs::Assets()[assetID]; asset && (asset->IsInQueue() || asset->UnqueuedByEdit()))
        asset->SetFileBeingReplacedAndNotify(true);
    Start();
}

Task<> Macro_ReImportAsset::HandleAsync(ReImport item) {
    stopToken_ = NewStopToken();
    // Uploads of the asset wait until `pendingDecision` is destroyed. The parameter `item` is destroyed too late, after
    // the user has closed the alert at the end of the queue. So move `pendingDecision` into a variable of this
    // function.
    const auto pendingDecision = std::move(item.pendingDecision);
    ReportAction(Env::rsc(Phrase::ReplacingFile) % Literals::Ellipsis);
    HistoryItem entry(HistoryItemType::AssetImport);
    NewFiles newFiles;
    newFiles.files.MainPath = item.path;
    bool isReplaced = false;
    try {
        const FileSizesAndTimes chosenFile = co_await std::move(*item.chosenFile);
        // If the asset changes during the import, it may need other files. Then try again.
        while (!isReplaced) {
            newFiles = co_await FindNewFilesAsync(item.assetID, item.path);
            isReplaced = co_await ImportAndStoreAsync(newFiles, chosenFile);
        }
    } catch (const TaskCancelled&) {
        throw;
    } catch (const Declined& e) {
        entry.Result = e.Message();
    } catch (const NotReplaced& e) {
        entry.Failed = true;
        entry.Result = e.Message();
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::ReimportFailed, std::current_exception());
        entry.Failed = true;
        entry.Result = Env::rsc(Phrase::ReplaceFailed, GetMessage(std::current_exception()));
    }
    const auto asset = Dbs::Assets()[item.assetID];
    if (isReplaced) {
        entry.Result = Env::rsc(Phrase::FileReplaced) + FindDuplicateWarning(*asset);
        ShowNote(*asset, *newFiles.before, newFiles.files);
        partnerQuestions_.remove(item.assetID);
        if (newFiles.partnerAction == PartnerAction::Ask)
            partnerQuestions_.insert(
                item.assetID, {newFiles.isRaster ? asset->FileOrigPath() : asset->RasterOrigPath(), pendingDecision});
    }
    for (const QString& path : GetPaths(newFiles.files)) {
        entry.Action = Env::rsc(Phrase::ReplacingFileWith, path);
        Dbs::History().Add(entry);
        // If the user has deleted the asset meanwhile, no alert is needed.
        if (entry.Failed && asset)
            failures_.Add(QFileInfo(path).fileName(), entry.Result);
    }
    if (entry.Failed && asset)
        asset->RemoveFromUploadQueueWithoutUndo();
    unfinishedAssets_.removeOne(item.assetID);
    ClearFileBeingReplacedIfDone(item.assetID);
}

Task<Macro_ReImportAsset::NewFiles> Macro_ReImportAsset::FindNewFilesAsync(QUuid assetID, QString chosenPath) {
    const std::stop_token stop = stopToken_;
    const FileKind kind = GetFileKind(chosenPath);
    const auto before = std::make_shared<const Asset>(*GetReplaceableAsset(assetID, kind));
    if (kind == FileKind::Video && !co_await Macros::UpdateRuntime().HasVideoToolsAsync(stop))
        throw NotReplaced(Phrase::VideoToolsNotReadyYet);
    const BatchType type = Batch::TypeForAssetType(before->Type());
    if (type != BatchType::Illustration)
        co_return NewFiles{.files = {type, chosenPath, QString()}, .before = before};
    const bool isRaster = kind == FileKind::Photo;
    const PartnerDecision partner = co_await partners_.DecideAsync(before, chosenPath, isRaster, stop);
    const FileGroup files =
        isRaster ? FileGroup{type, partner.fileToRead, chosenPath} : FileGroup{type, chosenPath, partner.fileToRead};
    co_return NewFiles{files, isRaster, partner.action, before};
}

Task<bool> Macro_ReImportAsset::ImportAndStoreAsync(NewFiles newFiles, FileSizesAndTimes chosenFile) {
    const std::stop_token stop = stopToken_;
    const FileGroup& files = newFiles.files;
    const Asset& before = *newFiles.before;
    const bool hasMainFile = !before.FilePath().isEmpty() || !files.MainPath.isEmpty();
    const qint64 minPixels = AssetImporter::MinPixels(files.Type, hasMainFile);
    RequireLargeJpegFile(before, files, minPixels);

    const auto newAsset = MakeTemporaryAsset(before);
    AssetImporter importer(newAsset, files, minPixels);
    importer.SetPreviousPosterTime(GetChosenPosterTime(before));
    std::exception_ptr failure = co_await CatchFailure(ImportAsync(&importer, files, stop));
    // Check this even after a failure: a clip that is still being copied, for example, looks damaged.
    if (!stop.stop_requested() && co_await chosenFile.HaveChangedAsync(files))
        failure = std::make_exception_ptr(
            NotReplaced(Env::rsc(Phrase::ReplaceFailed, Env::rsc(Phrase::FileChangedSinceChosen))));
    bool isReplaced = false;
    try {
        isReplaced = !failure && StoreNewFilesIfAssetIsUnchanged(newFiles, *newAsset);
    } catch (...) {
        failure = std::current_exception();
    }
    if (!isReplaced)
        co_await importer.DeleteWrittenFiles();
    if (failure)
        std::rethrow_exception(failure);
    co_return isReplaced;
}

bool Macro_ReImportAsset::StoreNewFilesIfAssetIsUnchanged(const NewFiles& newFiles, const Asset& newAsset) {
    auto asset = FetchIfUnchanged(*newFiles.before);
    if (asset && MayBeOtherPhotoOrClip(*asset, newAsset)) {
        ConfirmOtherPhotoOrClip(*asset, newAsset, stopToken_);
        asset = FetchIfUnchanged(*newFiles.before);
    }
    if (!asset)
        return false;
    if (newFiles.files.Type == BatchType::Illustration)
        partners_.RememberReplacement(*asset, newFiles.isRaster, newFiles.partnerAction);
    StoreNewFiles(*asset, newAsset, newFiles.files);
    return true;
}

void Macro_ReImportAsset::ClearFileBeingReplacedIfDone(const QUuid& assetID) {
    const auto asset = Dbs::Assets()[assetID];
    if (asset && asset->FileBeingReplaced() && !unfinishedAssets_.contains(assetID)
        && !partnerQuestions_.contains(assetID))
        asset->SetFileBeingReplacedAndNotify(false);
}

void Macro_ReImportAsset::OnFinished() {
    // If the program is quitting, it calls ShowFailures itself after everything is saved.
    if (!stopToken_.stop_requested())
        ShowFailures();
}

void Macro_ReImportAsset::ShowFailures() {
    QStringList messages = std::exchange(unreadMessages_, {});
    for (const auto& [assetID, question] : std::exchange(partnerQuestions_, {}).asKeyValueRange())
        if (const auto asset = Dbs::Assets()[assetID]) {
            messages << Env::rsc(Phrase::PartnerFileNotReplaced, question.path);
            asset->RemoveFromUploadQueueWithoutUndo();
            ClearFileBeingReplacedIfDone(assetID);
        }
    QStringList interrupted;
    for (const QUuid& assetID : std::exchange(unfinishedAssets_, {}))
        if (const auto asset = Dbs::Assets()[assetID])
            interrupted << AssetTexts::GetLabel(*asset);
    interrupted.removeDuplicates();
    if (!interrupted.isEmpty())
        messages << Env::rsc(Phrase::NotReplacedBecauseClosed, interrupted.join(QStringLiteral(", ")));
    const bool wasQuitting = stopToken_.stop_requested();
    failures_.ShowAlert(messages);
    if (!wasQuitting && stopToken_.stop_requested())
        unreadMessages_ = messages;
}

} // namespace Velmora
