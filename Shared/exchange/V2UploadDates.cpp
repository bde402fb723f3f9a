/*
 * Reads all asset files of version 2 on the pool, turns each asset that is for sale into a short
 * JSON list, and sends these lists as app events in groups. Stopping is possible before each file
 * and during the pauses between reports; reports that were already sent aren't taken back.
 */
#include "exchange/V2Import.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"

#include <cmath>

namespace Velmora {

namespace {

// A missing date gives -1. Others are rounded to the nearest day: 2.75 days become 3.
int DaysSince2K(const std::optional<DateTime>& date) {
    return date ? int(std::nearbyint(date->DaysSince(DateTime(2000, 1, 1)))) : -1;
}

/// Returns the dates and statistics of an asset as a JSON list. The text is empty if the asset wasn't for sale on the
/// site Lumbre.
QString FormatLine(const V2Asset& old) {
    constexpr qint32 Active = 80;
    if (old.LumbreID() == -1 || old.Status != Active)
        return {};
    return QStringLiteral("[%1,%2,%3,%4,%5,%6,%7]")
        .arg(old.ID)
        .arg(old.FileType)
        .arg(DaysSince2K(old.UploadedAt))
        .arg(DaysSince2K(old.UpdatedAt))
        .arg(DaysSince2K(old.LastDownloadAt))
        .arg(old.Downloads)
        .arg(old.Royalty.ToString(0));
}

QStringList ReadLines(const std::stop_token& stop) {
    QStringList lines;
    for (const QString& path : V2Files::ListAssetFiles()) {
        // Outside the try block, so that the handler for damaged files doesn't swallow the
        // cancellation.
        ThrowIfStopped(stop);
        try {
            if (const QString line = FormatLine(V2Files::Read<V2Asset>(path)); !line.isEmpty())
                lines << line;
        } catch (const std::exception&) {
            VL::ReportAppEvent(AppEvent::OldAssetUnreadable, std::current_exception(), path);
        }
    }
    return lines;
}

} // namespace

Task<> ReportV2UploadDatesToBackend(std::stop_token stop) {
    constexpr qsizetype LinesPerReport = 500;
    const QStringList lines = co_await OnPool([stop] { return ReadLines(stop); });
    // With 1,200 lines, the reports have 500, 500 and 200. Without lines, nothing is sent.
    for (qsizetype first = 0; first < lines.size(); first += LinesPerReport) {
        VL::ReportAppEvent(AppEvent::OldUploadDates, nullptr, '[' + lines.mid(first, LinesPerReport).join(',') + ']');
        co_await Delay(500, stop);
    }
}

} // namespace Velmora
