#include "operations/Macro_ReImportAsset.h"

#include "catalogue/Assets.h"
#include "media/FileKind.h"
#include "operations/AssetIntake.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/History.h"
#include "upload/Macro_UploadAssets.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <QStringBuilder>

namespace Velmora {

namespace {

/// Why an asset keeps the file that it has.
class NotReplaced : public Exception {
public:
    using Exception::Exception;

    explicit NotReplaced(Phrase why) : Exception(Env::rsc(why)) {}
};

/// The phrase that refuses a file of this kind for an asset, if any.
Phrase RefusalOf(MediaType type, FileKind kind) {
    switch (type) {
    case MediaType::Illustration:
        return kind == FileKind::Vector || kind == FileKind::Photo ? Phrase::Absent
                                                                   : Phrase::ReplaceIllustrationNeedsEpsOrJpeg;
    case MediaType::Video:
        return kind == FileKind::Video ? Phrase::Absent : Phrase::ReplaceVideoNeedsVideo;
    default:
        return kind == FileKind::Photo ? Phrase::Absent : Phrase::ReplacePhotoNeedsJpeg;
    }
}

/// Takes over what the new file says, and leaves alone what the user may have edited meanwhile.
void TakeOver(AssetFields& f, const AssetFields& found, bool isRaster) {
    if (isRaster) {
        f.Raster.Edit() = *found.Raster;
    } else {
        f.FileOrigPath = found.FileOrigPath;
        f.FileHash = found.FileHash;
        f.FileSize = found.FileSize;
    }
    f.ImageWidth = found.ImageWidth;
    f.ImageHeight = found.ImageHeight;
    if (Asset::MediaTypeFromType(f.Type) == MediaType::Video) {
        const AssetVideo& video = *found.Video;
        auto& own = f.Video.Edit();
        own.ClipLength = video.ClipLength;
        own.Format = video.Format;
        own.VideoCodec = video.VideoCodec;
        own.VideoFramerate = video.VideoFramerate;
        own.VideoPixelFormat = video.VideoPixelFormat;
        own.AudioCodec = video.AudioCodec;
        own.PosterTimecode = video.PosterTimecode;
        f.Set(AssetFlag::Audio, found.Has(AssetFlag::Audio));
    }
}

QString DuplicateNote(const Asset& asset) {
    if (asset.FileHash().isEmpty())
        return {};
    for (const auto& other : Dbs::Assets())
        if (other->ID() != asset.ID() && other->FileHash() == asset.FileHash())
            return AssetIntake::DuplicateNote(*other);
    return {};
}

} // namespace

void Macro_ReImportAsset::Request(const QUuid& assetID, const QString& path) {
    failures_.Expect(QFileInfo(path).fileName());
    Enqueue({assetID, path, std::make_shared<AwaitedUser>(assetID)});
    TakeOutOfQueue(assetID);
    Start();
}

void Macro_ReImportAsset::TakeOutOfQueue(const QUuid& assetID) {
    const auto asset = Dbs::Assets()[assetID];
    if (!asset || !asset->AllowReImport())
        return;
    Macros::UploadAssets().BreakOff(assetID);
    if (asset->IsInQueue())
        toQueue_.insert(assetID);
    asset->RemoveFromUploadQueue();
    // Nor does it go back there by an undo.
    if (asset->UnqueuedByEdit())
        asset->SetCoreUnqueuedByEdit(false);
}

Task<> Macro_ReImportAsset::HandleAsync(ReImport item) {
    // Or it would live as long as the alert at the end is open.
    const auto mark = std::move(item.mark);
    const auto atEnd = qScopeGuard([&] { toQueue_.remove(item.assetID); });
    const QString fileName = QFileInfo(item.path).fileName();
    if (!Dbs::Assets().ContainsKey(item.assetID))
        co_return failures_.Settle(fileName);
    // An earlier one may have put it back.
    TakeOutOfQueue(item.assetID);
    ReportAction(Env::rsc(Phrase::ReplacingFile) % Literals::Ellipsis);
    HistoryItem entry(HistoryItemType::AssetImport);
    entry.Action = Env::rsc(Phrase::ReplacingFileWith, item.path);
    try {
        entry.Result = Env::rsc(Phrase::FileReplaced) + co_await ReplaceFileAsync(item.assetID, item.path);
    } catch (const TaskCancelled&) {
        throw;
    } catch (const NotReplaced& e) {
        entry.Failed = true;
        entry.Result = e.Message();
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::ReimportFailed, std::current_exception());
        entry.Failed = true;
        entry.Result = Env::rsc(Phrase::ReplaceFailed, MessageOf(std::current_exception()));
    }
    // Who has deleted the asset meanwhile needs no alert.
    const auto asset = Dbs::Assets()[item.assetID];
    if (entry.Failed && asset)
        failures_.Add(fileName, entry.Result);
    else
        failures_.Settle(fileName);
    if (!entry.Failed && toQueue_.contains(item.assetID) && !asset->HasErrors())
        asset->MoveToUploadQueue(false);
    Dbs::History().Add(std::move(entry));
}

void Macro_ReImportAsset::WhenDone() {
    // The end of the program tells them when all is saved.
    if (!token_.stop_requested())
        ShowFailures();
}

Task<QString> Macro_ReImportAsset::ReplaceFileAsync(QUuid assetID, QString path) {
    const std::stop_token stop = token_ = NewToken();
    auto& assets = Dbs::Assets();
    const auto asset = assets[assetID];
    const FileKind kind = FileKindOf(path);
    if (!asset->AllowReImport())
        throw NotReplaced(Phrase::ReplaceNotInThisStatus);
    if (const Phrase refusal = RefusalOf(asset->AssetMediaType(), kind); refusal != Phrase::Absent)
        throw NotReplaced(refusal);

    if (kind == FileKind::Video && !co_await Macros::UpdateRuntime().HasVideoToolsAsync(stop))
        throw NotReplaced(Phrase::VideoToolsNotThereYet);

    // All is made for an asset that doesn't exist. Only when nothing can fail any more does it replace what is there.
    const auto made = std::make_shared<Asset>(*asset);
    made->Change([](AssetFields& f) {
        f.ID = QUuid::createUuid();
        f.FileHash.clear();
        f.Raster = Sparse<AssetRaster>();
        f.Video.Edit().PosterTimecode.clear();
    });
    const BatchType type = Batch::TypeForAssetType(asset->Type());
    const bool isRaster = type == BatchType::Illustration && kind == FileKind::Photo;
    const FileGroup group = isRaster ? FileGroup{type, {}, path} : FileGroup{type, path, {}};
    AssetIntake intake(made, group, AssetIntake::MinPixels(type, !asset->FilePath().isEmpty()));
    QString refusal;
    std::exception_ptr failure;
    try {
        co_await intake.ReadFiles();
        co_await intake.MakePictures(stop);
    } catch (const ClipTooShort&) {
        refusal = Env::rsc(Phrase::NewVideoTooShort, made->ClipLengthStr());
    } catch (const PictureRefused& e) {
        refusal = Env::rsc(Phrase::ReplaceFailed, e.Message());
    } catch (...) {
        failure = std::current_exception();
    }
    const bool isThere = assets[assetID] == asset;
    // It may have got another status by an edit. But nothing of it was uploaded meanwhile.
    if (failure || !refusal.isEmpty() || !isThere || !asset->AllowEdit()) {
        co_await intake.Undo();
        if (failure)
            std::rethrow_exception(failure);
        if (!refusal.isEmpty())
            throw NotReplaced(refusal);
        throw NotReplaced(isThere ? Phrase::ReplaceNotInThisStatus : Phrase::Deleted);
    }
    // Moved to another kind of batch meanwhile, it takes other files, or has another place for them.
    if (asset->AssetMediaType() != made->AssetMediaType()) {
        co_await intake.Undo();
        co_return co_await ReplaceFileAsync(assetID, path);
    }

    // An older copy of the file must go even if there is no new one, since it would be uploaded in its place.
    Img::Delete(ImgSize::Full, asset->ID(), Img::ImgTypeFromPath(path));
    Img::MoveAll(made->ID(), asset->ID());
    const auto copy = std::make_shared<Asset>(*asset);
    copy->Change([&](AssetFields& f) {
        TakeOver(f, made->Data(), isRaster);
        f.UpdatedAt = DateTime::Now();
    });
    if (!copy->IsLocal())
        copy->SetReImported(true);
    if (Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(copy->APIType(), FieldDef::AlternateId))
        copy->SetAlternateId(copy->FileOrRasterOrigName().toLower());
    copy->NoteEdit(*asset);
    assets.AddOrUpdate(copy, false)->UpdateStatusAfterEdit(false);
    co_return DuplicateNote(*asset);
}

} // namespace Velmora
