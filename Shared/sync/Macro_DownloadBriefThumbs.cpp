/*
 * Downloads a brief's picture and makes previews from it, then notifies listeners; a failed
 * download is reported and ends the task without a notification.
 */
#include "sync/Macro_DownloadBriefThumbs.h"

#include "agency/Briefs.h"
#include "base/HttpClient.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"

namespace Velmora {

Task<> Macro_DownloadBriefThumbs::HandleAsync(QUuid briefID) {
    const auto brief = Dbs::Briefs()[briefID];
    if (!brief)
        co_return;
    // The feeds still list pictures with http addresses. Use https, except for a test server on this computer.
    QString address = brief->Data().ThumbUrl;
    if (!IsLoopback(QUrl(address)))
        address.replace("http://", "https://");
    try {
        co_await FetchAsync(briefID, address, [briefID](const QString& file) { MakePreviews(file, briefID, true); });
    } catch (const TaskCancelled&) {
        // A cancellation goes on to the caller and isn't reported as a failed download.
        throw;
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::BriefThumbNotDownloaded, std::current_exception(),
                           QStringLiteral("File: %1, stored address: %2, asked: %3")
                               .arg(brief->LargeThumbFilePath(), brief->Data().ThumbUrl, address));
        co_return;
    }
    // The brief may have been removed during the download, so check again. ThumbsChanged is raised
    // in either case.
    if (brief->IsStored())
        Dbs::Briefs().NotifyItemChanged(brief, false);
    ThumbsChanged();
}

} // namespace Velmora
