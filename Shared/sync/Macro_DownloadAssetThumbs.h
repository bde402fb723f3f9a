#pragma once

#include "base/Clock.h"
#include "runtime/AppEvent.h"
#include "sync/ThumbMacro.h"

#include <QHash>

namespace Velmora {

/// Fetches the pictures of assets that were not added on this computer. Those whose own address gave none, for a reason
/// that may pass, are asked for again after a while.
class Macro_DownloadAssetThumbs final : public ThumbMacro {
public:
    Macro_DownloadAssetThumbs()
        : ThumbMacro(AppEvent::AssetThumbNotDownloaded), retryTimer_([this] { OnRetryTimer(); }) {}

    /// Requests all of the catalogue that lack a picture.
    void RequestIfNeeded() { Forget(RequestMissingAsync()); }

    /// Fetches one in the place of the picture that the asset has.
    void RequestReplacement(const QUuid& assetID) {
        toReplace_.insert(assetID);
        Request(assetID);
    }

    /// Where a published asset's picture is to be had without a watermark. An empty address changes nothing.
    void SupplyNonWatermarkedUrl(const QString& masterID, const QString& url);

    void Cancel() override;

protected:
    Task<> HandleAsync(QUuid assetID) override;

    void OnFinished() override { ReportAction({}); }

private:
    Task<> RequestMissingAsync();
    void OnRetryTimer();
    static void MakePictures(const QString& file, const QUuid& assetID, bool replacesPicture);

    QSet<QUuid> toReplace_;
    /// By master ID.
    QHash<QString, QString> nonWatermarkedUrls_;
    QSet<QUuid> toRetry_;
    Timer retryTimer_;
};

} // namespace Velmora
