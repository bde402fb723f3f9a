#include "sync/Macro_DownloadAssetThumbs.h"

#include "agency/SitePages.h"
#include "backend/API.h"
#include "base/Failure.h"
#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "sync/BatchSync.h"

#include <filesystem>

namespace Velmora {

namespace {

constexpr qint64 RetryMs = 600'000;

/// True if a later attempt may succeed: the server didn't answer, or answered with a temporary error.
bool IsTemporaryFailure(const std::exception_ptr& failure) {
    const auto* http = CastFailure<HttpException>(failure);
    return CastFailure<HttpTimeout>(failure) || (http && (!http->Status() || API::WorthRetrying(*http->Status())));
}

} // namespace

void Macro_DownloadAssetThumbs::SupplyNonWatermarkedUrl(const QString& masterID, const QString& url) {
    if (!url.isEmpty())
        nonWatermarkedUrls_.insert(masterID, url);
}

void Macro_DownloadAssetThumbs::Cancel() {
    retryTimer_.Stop();
    toRetry_ = {};
    ThumbMacro::Cancel();
}

void Macro_DownloadAssetThumbs::OnRetryTimer() {
    for (const QUuid& id : std::exchange(toRetry_, {}))
        Enqueue(id);
    Start();
}

Task<> Macro_DownloadAssetThumbs::RequestMissingAsync() {
    try {
        const auto missingIDs = co_await OnPool([assets = Dbs::Assets().Values()] {
            std::vector<QUuid> ids;
            assets.ForEach([&ids](const auto& fields) {
                if (const Asset asset(fields); !asset.IsLocal() && !asset.ThumbsExist())
                    ids.push_back(asset.ID());
            });
            return ids;
        });
        TimeSlice timeSlice;
        for (const QUuid& id : missingIDs) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            Enqueue(id);
        }
        if (!missingIDs.empty())
            Start();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::MissingThumbsSearchFailed, std::current_exception());
    }
}

Task<> Macro_DownloadAssetThumbs::HandleAsync(QUuid assetID) {
    auto& assets = Dbs::Assets();
    const auto asset = assets[assetID];
    const bool replacesPicture = toReplace_.remove(assetID);
    toRetry_.remove(assetID);
    if (!asset)
        co_return;
    const qsizetype remaining = CountQueued() + 1;
    ReportAction(Env::rsc(Phrase::GettingThumbnail, asset->KRTID(), asset->Title()).simplified() + ", "
                 + Env::rsc(Phrase::RemainingCount, asset->KRTID(), asset->Title(), remaining));
    // These two addresses lead to a picture without a watermark.
    QString address = asset->ThumbnailUrl();
    if (address.isEmpty() && !asset->MasterID().isEmpty())
        address = nonWatermarkedUrls_.value(asset->MasterID());
    const bool isWithoutWatermark = !address.isEmpty();
    if (!isWithoutWatermark)
        address = SitePages::GetWatermarkedThumbnailURL(*asset);
    try {
        co_await FetchAsync(assetID, address,
                            [=](const QString& file) { MakePictures(file, assetID, replacesPicture); });
    } catch (const TaskCancelled&) {
        throw;
    } catch (const std::exception&) {
        // The agency's web site has no picture of an asset that isn't on sale. The portal has one, but its address
        // isn't saved and is unknown after a restart. So let the next sync get the address again.
        if (!isWithoutWatermark && !asset->KRTID().isEmpty())
            MarkNeedsPull(asset->BatchID());
        // If the address is known, but its server has a temporary problem, let a timer start another attempt. The next
        // sync wouldn't do that, because it skips batches that haven't changed.
        if (isWithoutWatermark && IsTemporaryFailure(std::current_exception())) {
            toRetry_.insert(assetID);
            if (replacesPicture)
                toReplace_.insert(assetID);
            retryTimer_.Start(RetryMs);
        }
        // By default, don't report this failure: it happens after each start for every asset that was taken off sale.
        if (Dbs::Options().Is(Switch::LogThumbDownloadErrors))
            VL::ReportAppEvent(AppEvent::AssetThumbNotDownloaded, std::current_exception(),
                               QStringLiteral("File: %1, stored address: %2, asked: %3")
                                   .arg(asset->LargeThumbFilePath(), asset->ThumbnailUrl(), address));
        co_return;
    }
    if (!assets.ContainsKey(assetID))
        co_return;
    const auto copy = std::make_shared<Asset>(*assets[assetID]);
    copy->SetUpdatedAt(DateTime::Now());
    copy->SetHasThumbWithoutWatermark(isWithoutWatermark);
    assets.AddOrUpdate(copy, true, Assets::BackgroundChangeID);
}

void Macro_DownloadAssetThumbs::MakePictures(const QString& file, const QUuid& assetID, bool replacesPicture) {
    // Unless this download is to replace a picture, it was requested because the asset had none. If the asset has one
    // now, the user has chosen a new file for it meanwhile. Keep the picture of that file.
    if (!replacesPicture && Img::ImageExists(ImgSize::Large, assetID, ImgType::jpg)
        && Img::ImageExists(ImgSize::Small, assetID, ImgType::jpg))
        throw TaskCancelled();
    MakePreviews(file, assetID, false);
    const QFile large(Img::GetFilePathForImage(ImgSize::Large, assetID, ImgType::jpg));
    std::filesystem::rename(QFile(file).filesystemFileName(), large.filesystemFileName());
}

} // namespace Velmora
