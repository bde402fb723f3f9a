#pragma once

#include "base/Clock.h"
#include "runtime/AppEvent.h"
#include "sync/ThumbMacro.h"

#include <QHash>

namespace Velmora {

/// Downloads the pictures of assets that were not added on this computer. The sync requests them for new assets. Soon
/// after the start, the program requests all that are still missing.
///
/// The agency's web site shows pictures with a watermark. The operation uses them only for assets without a better
/// address. If the download of a picture without a watermark fails for a temporary reason, it tries again ten minutes
/// later.
class Macro_DownloadAssetThumbs final : public ThumbMacro {
public:
    Macro_DownloadAssetThumbs()
        : ThumbMacro(AppEvent::AssetThumbNotDownloaded), retryTimer_([this] { OnRetryTimer(); }) {}

    /// Requests the pictures of all assets that have none. Skips assets that only this computer has.
    void RequestIfNeeded() { Forget(RequestMissingAsync()); }

    /// Downloads a picture again, and replaces the one that the asset has.
    void RequestReplacement(const QUuid& assetID) {
        toReplace_.insert(assetID);
        Request(assetID);
    }

    /// Stores the address of a published asset's picture without a watermark. Ignores an empty address.
    void SupplyNonWatermarkedUrl(const QString& masterID, const QString& url);

    void Cancel() override;

protected:
    Task<> HandleAsync(QUuid assetID) override;

    void OnFinished() override { ReportAction({}); }

private:
    Task<> RequestMissingAsync();
    void OnRetryTimer();
    static void MakePictures(const QString& file, const QUuid& assetID, bool replacesPicture);

    /// The assets whose existing picture is to be replaced.
    QSet<QUuid> toReplace_;
    /// Addresses of pictures without a watermark, by master ID.
    QHash<QString, QString> nonWatermarkedUrls_;
    /// The assets whose picture is requested again when retryTimer_ fires.
    QSet<QUuid> toRetry_;
    Timer retryTimer_;
};

} // namespace Velmora
