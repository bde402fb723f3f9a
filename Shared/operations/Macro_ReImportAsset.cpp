#include "operations/Macro_ReImportAsset.h"

#include "base/PathCheck.h"
#include "catalogue/AssetTexts.h"
#include "catalogue/Assets.h"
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

#include <QDir>
#include <QScopeGuard>
#include <QStringBuilder>

namespace Velmora {

namespace {

/// Thrown if the asset keeps its old file. The message tells the user why.
class NotReplaced : public Exception {
public:
    using Exception::Exception;

    explicit NotReplaced(Phrase reason) : Exception(Env::rsc(reason)) {}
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

/// Returns what the catalogue knows of an illustration's picture or vector file.
FileFingerprint GetStoredVersion(const Asset& asset, bool isPicture) {
    // If the user has accepted a newer picture, this one counts.
    const AddedFile& file = asset.GetAddedFile(isPicture);
    return {.Digest = file.Digest,
            .PictureDigest = file.AcceptedPicture.isEmpty() ? file.PictureDigest : file.AcceptedPicture};
}

/// Returns an empty version if the file can't be read.
FileFingerprint ReadVersionIfPossible(const QString& path) {
    try {
        return FileFingerprint::Read(path);
    } catch (const Exception&) {
        return {};
    }
}

/// Finds the files that may be the partner of `path` in a new version of an illustration: the pictures for a vector
/// file, or the reverse. Finds the same files as an import of the whole folder.
std::vector<PartnerFacts::File> FindFilesWithSameName(const QString& path, const QString& currentPartner) {
    const QDir folder = QFileInfo(path).dir();
    // Put `path` first, so that its group is the first one. Put `currentPartner` second: if there are two vector files
    // with the same name, such as bee.eps and bee.EPS, the first one gets into this group.
    QStringList paths{path};
    for (const QString& name : folder.entryList(QDir::Files))
        if (IsOneOf(GetFileKind(name), {FileKind::Vector, FileKind::Photo}))
            paths << folder.filePath(name);
    if (const qsizetype current = paths.indexOf(currentPartner); current > 0)
        paths.move(current, 1);
    const FileGroup group = FileGroup::CreateListFromPaths(paths, BatchType::Illustration).front();
    std::vector<PartnerFacts::File> files;
    for (const QString& partner :
         group.MainPath == path ? QStringList(group.RasterPath) + group.OtherRasterPaths : QStringList(group.MainPath))
        if (!partner.isEmpty())
            files.push_back({partner, ReadVersionIfPossible(partner), QFileInfo(partner).lastModified()});
    return files;
}

/// Reads the current partner, which may be on another drive than the chosen file. If it can't be read, for example
/// because this drive doesn't respond, it counts as missing, so that the chosen file can still be used.
Task<std::optional<PartnerFacts::File>> ReadCurrentPartnerAsync(QString path, std::stop_token stop) {
    // The path of an asset that comes from the portal is only a file name.
    if (!QDir::isAbsolutePath(path))
        co_return std::nullopt;
    try {
        const FileFingerprint version = co_await FileFingerprint::ReadAsync(path, stop);
        const auto changedAt = co_await AccessFileAsync(path, [path] { return QFileInfo(path).lastModified(); }, stop);
        co_return PartnerFacts::File{path, version, changedAt};
    } catch (const TaskCancelled&) {
        throw;
    } catch (const Exception&) {
        co_return std::nullopt;
    }
}

/// Throws NotReplaced if the current picture of an illustration has fewer pixels.
void RequirePictureSize(const Asset& asset, qint64 minPixels) {
    const qint64 pixels = qint64(asset.ImageWidth()) * asset.ImageHeight();
    // Assets from a sync may have no size.
    if (pixels == 0 || pixels >= minPixels)
        return;
    // Show the whole path, because there may be a larger picture of the same name beside the new vector file.
    throw NotReplaced(
        Env::rsc(Phrase::ReplaceFailed, asset.RasterOrigPath() % Literals::LabelSeparator
                                            % Env::rsc(Phrase::ImageTooSmall, Img::GetMPAsString(minPixels))));
}

/// Copies only the fields that describe the files. The user may have edited the other fields meanwhile.
void CopyFileFields(AssetFields& f, const AssetFields& newFields, const FileGroup& files) {
    if (!files.RasterPath.isEmpty())
        f.Raster.Edit() = *newFields.Raster;
    if (!files.MainPath.isEmpty()) {
        f.FileOrigPath = newFields.FileOrigPath;
        f.File = newFields.File;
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

/// True if both videos have their poster frame at the same time. Their timecodes may differ nevertheless, because these
/// count frames.
bool HaveSamePosterTime(const Asset& a, const Asset& b) {
    constexpr qint64 LongestFrameMs = 50;
    return std::abs(a.PosterTimecodeAsSpan().value_or(0) - b.PosterTimecodeAsSpan().value_or(0)) < LongestFrameMs;
}

QString FindDuplicateWarning(const Asset& asset) {
    if (asset.FileHash().isEmpty())
        return {};
    for (const auto& other : Dbs::Assets())
        if (other->ID() != asset.ID() && other->FileHash() == asset.FileHash())
            return AssetImporter::GetDuplicateWarning(*other);
    return {};
}

} // namespace

void Macro_ReImportAsset::Request(const QUuid& assetID, const QString& path) {
    unfinishedAssets_ << assetID;
    Enqueue({assetID, path, std::make_shared<PendingUserDecision>(assetID),
             std::make_shared<Task<ChosenFiles>>(ChosenFiles::RememberAsync({path}))});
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
    FileGroup files;
    files.MainPath = item.path;
    Replacement replacement;
    try {
        const ChosenFiles chosenFile = co_await std::move(*item.chosenFile);
        replacement = co_await ReplaceFilesAsync(item.assetID, item.path, chosenFile, &files);
        entry.Result = Env::rsc(Phrase::FileReplaced) + replacement.warning;
    } catch (const TaskCancelled&) {
        throw;
    } catch (const NotReplaced& e) {
        entry.Failed = true;
        entry.Result = e.Message();
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::ReimportFailed, std::current_exception());
        entry.Failed = true;
        entry.Result = Env::rsc(Phrase::ReplaceFailed, GetMessage(std::current_exception()));
    }
    unfinishedAssets_.removeOne(item.assetID);
    const auto asset = Dbs::Assets()[item.assetID];
    QStringList names;
    for (const QString& path : {files.MainPath, files.RasterPath}) {
        if (path.isEmpty())
            continue;
        names << QFileInfo(path).fileName();
        // If the user has deleted the asset meanwhile, no alert is needed.
        if (entry.Failed && asset)
            failures_.Add(names.last(), entry.Result);
        entry.Action = Env::rsc(Phrase::ReplacingFileWith, path);
        Dbs::History().Add(entry);
    }
    if (entry.Failed) {
        // The user no longer wants to submit the old file.
        if (asset)
            asset->RemoveFromUploadQueueForGood();
        AllowUploadIfDone(item.assetID);
        co_return;
    }
    if (replacement.partnerToAskAbout.isEmpty())
        partnerQuestions_.remove(item.assetID);
    else
        partnerQuestions_.insert(item.assetID, {replacement.partnerToAskAbout, pendingDecision});
    AllowUploadIfDone(item.assetID);
    QString note =
        Env::rsc(Util::PlurifyRscIndex(int(names.size()), Phrase::OneFileReplaced, Phrase::ManyFilesReplaced),
                 names.join(QStringLiteral(", ")));
    if (!replacement.newPosterTimecode.isEmpty())
        note += " · " % Env::rsc(Phrase::PosterTimecode) % Literals::LabelSeparator % replacement.newPosterTimecode;
    Env::Platform().ShowNoteInMainWindow(note);
}

void Macro_ReImportAsset::AllowUploadIfDone(const QUuid& assetID) {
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
    QStringList messages;
    for (const auto& [assetID, question] : std::exchange(partnerQuestions_, {}).asKeyValueRange())
        if (const auto asset = Dbs::Assets()[assetID]) {
            messages << Env::rsc(Phrase::PartnerFileNotReplaced, question.path);
            asset->RemoveFromUploadQueueForGood();
            AllowUploadIfDone(assetID);
        }
    QStringList interrupted;
    for (const QUuid& assetID : std::exchange(unfinishedAssets_, {}))
        if (const auto asset = Dbs::Assets()[assetID])
            interrupted << AssetTexts::GetLabel(*asset);
    interrupted.removeDuplicates();
    if (!interrupted.isEmpty())
        messages << Env::rsc(Phrase::NotReplacedBecauseClosed, interrupted.join(QStringLiteral(", ")));
    failures_.ShowAlert(messages);
}

Task<PartnerAction> Macro_ReImportAsset::AddPartnerAsync(std::shared_ptr<Asset> asset, FileGroup* files) {
    const bool isPicture = files->MainPath.isEmpty();
    // An illustration that has only a picture gets no vector file, even if there is one beside the new picture.
    if (isPicture && !asset->IsEPSIllustration())
        co_return PartnerAction::Keep;
    PartnerFacts facts;
    facts.currentPath = isPicture ? asset->FileOrigPath() : asset->RasterOrigPath();
    const QString chosenPath = files->RasterOrMainPath();
    facts.files = co_await OnPool(
        [chosenPath, currentPath = facts.currentPath] { return FindFilesWithSameName(chosenPath, currentPath); });
    const bool hasSameName = std::ranges::count(facts.files, facts.currentPath, &PartnerFacts::File::path) > 0;
    if (!hasSameName)
        if (const auto current = co_await ReadCurrentPartnerAsync(facts.currentPath, stopToken_))
            facts.files.push_back(*current);
    facts.isCurrentInPlace = hasSameName || chosenPath == (isPicture ? asset->RasterOrigPath() : asset->FileOrigPath());
    facts.currentVersion = GetStoredVersion(*asset, !isPicture);
    facts.replacedDigests = GetReplacedPartners(*asset, isPicture);
    const PartnerDecision decision = DecideOnPartner(facts);
    (isPicture ? files->MainPath : files->RasterPath) = decision.fileToRead;
    co_return decision.action;
}

QList<QByteArray> Macro_ReImportAsset::GetReplacedPartners(const Asset& asset, bool isPicture) const {
    const auto last = lastReplacements_.constFind(asset.ID());
    const bool wasPartnerReplaced =
        last != lastReplacements_.cend() && last->isPicture != isPicture && last->uploadOrder == asset.UploadOrder();
    return wasPartnerReplaced ? last->oldDigests : QList<QByteArray>();
}

void Macro_ReImportAsset::RememberReplacement(const Asset& before, bool isPicture, PartnerAction action) {
    const bool wasPartnerReplaced = !GetReplacedPartners(before, isPicture).isEmpty();
    // If both files were replaced, together or one after the other, the illustration is complete. The next replacement
    // begins a new version.
    if (action == PartnerAction::Take || (wasPartnerReplaced && action == PartnerAction::Keep)) {
        lastReplacements_.remove(before.ID());
        return;
    }
    LastReplacement& last = lastReplacements_[before.ID()];
    if (last.isPicture != isPicture)
        last.oldDigests.clear();
    last.isPicture = isPicture;
    last.uploadOrder = before.UploadOrder();
    const FileFingerprint replaced = GetStoredVersion(before, isPicture);
    last.oldDigests << replaced.Digest << replaced.PictureDigest;
}

Task<Macro_ReImportAsset::Replacement>
Macro_ReImportAsset::ReplaceFilesAsync(QUuid assetID, QString path, ChosenFiles chosenFile, FileGroup* files) {
    const std::stop_token stop = stopToken_;
    auto& assets = Dbs::Assets();
    const auto asset = assets[assetID];
    const FileKind kind = GetFileKind(path);
    if (!asset)
        throw NotReplaced(Phrase::Deleted);
    if (!asset->AllowReImport())
        throw NotReplaced(Phrase::ReplaceNotInThisStatus);
    if (const Phrase refusal = GetRefusal(asset->AssetMediaType(), kind); refusal != Phrase::NoText)
        throw NotReplaced(refusal);

    if (kind == FileKind::Video && !co_await Macros::UpdateRuntime().HasVideoToolsAsync(stop))
        throw NotReplaced(Phrase::VideoToolsNotReadyYet);

    // Import the files for a temporary asset first. They replace the old files when nothing can fail any more.
    const auto newAsset = std::make_shared<Asset>(*asset);
    newAsset->Change([](AssetFields& f) {
        f.ID = QUuid::createUuid();
        f.File = {};
        f.Raster = SparseField<AssetRaster>();
        f.Video.Edit().PosterTimecode.clear();
    });
    const BatchType type = Batch::TypeForAssetType(asset->Type());
    const bool isIllustration = type == BatchType::Illustration;
    const bool isPicture = isIllustration && kind == FileKind::Photo;
    *files = isPicture ? FileGroup{type, {}, path} : FileGroup{type, path, {}};
    const PartnerAction partnerAction = isIllustration ? co_await AddPartnerAsync(asset, files) : PartnerAction::Keep;
    const bool hadMainFile = !asset->FilePath().isEmpty();
    const qint64 minPixels = AssetImporter::MinPixels(type, hadMainFile || !files->MainPath.isEmpty());
    // The first vector file of an illustration demands a larger picture. The importer only checks new pictures, so
    // check the current one here if it stays.
    if (isIllustration && !hadMainFile && files->RasterPath.isEmpty())
        RequirePictureSize(*asset, minPixels);
    AssetImporter importer(newAsset, *files, minPixels);
    const QString oldPosterTimecode = asset->PosterTimecode();
    importer.SetPreviousPosterTime(GetChosenPosterTime(*asset));
    QString refusal;
    std::exception_ptr failure;
    try {
        co_await importer.ReadFiles();
        co_await importer.MakePreviewsAndCopyFiles(stop);
    } catch (const ClipTooShort&) {
        refusal = Env::rsc(Phrase::NewVideoTooShort, newAsset->ClipLengthStr());
    } catch (const PictureRefused& e) {
        // If the vector file and the picture are both replaced, say which one was refused. It is always the picture,
        // because vector files aren't checked.
        const bool isPair = !files->MainPath.isEmpty() && !files->RasterPath.isEmpty();
        const QString fileNamePrefix = isPair ? files->FileName() % Literals::LabelSeparator : QString();
        refusal = Env::rsc(Phrase::ReplaceFailed, fileNamePrefix + e.Message());
    } catch (...) {
        failure = std::current_exception();
    }
    if (!stop.stop_requested() && co_await chosenFile.HaveChangedAsync(*files)) {
        failure = nullptr;
        refusal = Env::rsc(Phrase::ReplaceFailed, Env::rsc(Phrase::FileChangedSinceChosen));
    }
    const bool isStillStored = assets[assetID] == asset;
    // Check the asset's status again, since an edit may have changed it meanwhile. Uploads can't have changed it,
    // because they wait until the file is replaced.
    if (failure || !refusal.isEmpty() || !isStillStored || !asset->AllowEdit()) {
        co_await importer.DeleteWrittenFiles();
        if (failure)
            std::rethrow_exception(failure);
        if (!refusal.isEmpty())
            throw NotReplaced(refusal);
        throw NotReplaced(isStillStored ? Phrase::ReplaceNotInThisStatus : Phrase::Deleted);
    }
    // If the asset was moved to a batch of another type meanwhile, it may need other files, or store them in other
    // fields. If the user has chosen another poster frame, the new previews don't show it. Then begin again.
    if (asset->AssetMediaType() != newAsset->AssetMediaType() || asset->PosterTimecode() != oldPosterTimecode) {
        co_await importer.DeleteWrittenFiles();
        co_return co_await ReplaceFilesAsync(assetID, path, chosenFile, files);
    }

    // Delete the copies of the old files in the data folder. The settings may ask for no copies of the new files, and
    // the upload would then send the old copies.
    for (const QString& replaced : {files->MainPath, files->RasterPath})
        if (!replaced.isEmpty())
            Img::Delete(ImgSize::Full, asset->ID(), Img::ImgTypeFromPath(replaced));
    Img::MoveAllFiles(newAsset->ID(), asset->ID());
    const auto copy = std::make_shared<Asset>(*asset);
    copy->Change([&](AssetFields& f) {
        CopyFileFields(f, newAsset->Data(), *files);
        f.UpdatedAt = DateTime::Now();
    });
    if (isIllustration)
        RememberReplacement(*asset, isPicture, partnerAction);
    else
        lastReplacements_.remove(assetID);
    if (!copy->IsLocal())
        copy->SetReImported(true);
    if (Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(copy->APIType(), FieldDef::AlternateId))
        copy->SetAlternateId(copy->FileOrRasterOrigName().toLower());
    copy->TrackEditForPortal(*asset);
    Replacement result;
    if (partnerAction == PartnerAction::Ask)
        result.partnerToAskAbout = isPicture ? asset->FileOrigPath() : asset->RasterOrigPath();
    if (!HaveSamePosterTime(*copy, *asset))
        result.newPosterTimecode = copy->PosterTimecode();
    assets.AddOrUpdate(copy, false)->UpdateStatusAfterEdit(false);
    result.warning = FindDuplicateWarning(*asset);
    co_return result;
}

} // namespace Velmora
