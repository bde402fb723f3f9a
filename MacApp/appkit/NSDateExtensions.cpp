/*
 * Converts dates through local time in both directions, and carries nothing finer than a
 * millisecond across.
 */
#include "appkit/NSDateExtensions.h"

#include "runtime/AppEvent.h"
#include "runtime/VL.h"

namespace Velmora {

std::optional<DateTime> NSDateExtensions::ToDateTime(const QDateTime& date) {
    if (!date.isValid())
        return {};
    const QDateTime local = date.toLocalTime();
    const QDate day = local.date();
    const QTime time = local.time();
    // The year limit applies to the local date: 23:30 UTC on 31 December 9999 is already year
    // 10000 at UTC+1.
    try {
        return DateTime(day.year(), day.month(), day.day(), time.hour(), time.minute(), time.second(), time.msec(),
                        DateTime::Kind::Local);
    } catch (const Exception&) {
        VL::ReportAppEvent(AppEvent::DateNotConverted, std::current_exception(), "Date: " + date.toString());
        return {};
    }
}

QDateTime NSDateExtensions::ToNSDate(const DateTime& value) {
    if (value.GetKind() == DateTime::Kind::Utc)
        return value.ToQDateTime().toLocalTime();
    // The remainder drops whole days, so the result fits an int: 01:30 gives 5,400,000.
    const qint64 sinceMidnight = value.Ticks() % DateTime::TicksPerDay / DateTime::TicksPerMillisecond;
    return {value.Date(), QTime::fromMSecsSinceStartOfDay(int(sinceMidnight))};
}

} // namespace Velmora
