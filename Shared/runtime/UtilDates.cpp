/*
 * Turns dates into texts, day and month counts, and back, and handles positions in videos. Texts
 * for the user pass through UtcToLocal and then FormatDate, so they show the local day, whereas
 * DateToEpochDays counts the day as it is stored. Both parsers share ParseDate and differ only in
 * the order of the pieces. Missing or early dates mostly become an empty result or 0 instead of an
 * error.
 */
#include "base/Exception.h"
#include "runtime/AppEvent.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

#include <QRegularExpression>

#include <cmath>

namespace Velmora {

namespace {

constexpr double DaysPerMonth = 365.25 / 12;

bool HasDayMonthAndYear(const QString& datePattern) {
    return datePattern.contains(u'y') && datePattern.contains(u'M') && datePattern.contains(u'd');
}

/// Converts a time in UTC to the user's time zone. A time of unspecified kind may be just a day, so it doesn't change.
DateTime UtcToLocal(const DateTime& value) {
    return value.GetKind() == DateTime::Kind::Utc ? value.ToLocal() : value;
}

QString FormatDate(const DateTime& value) {
    // Matches exactly two y, so "M/d/yy" becomes "M/d/yyyy", while a pattern that already has
    // "yyyy" stays as it is.
    static const QRegularExpression shortYear(QStringLiteral("(?<!y)yy(?!y)"));
    const QLocale locale;
    return locale.toString(value.Date(), locale.dateFormat(QLocale::ShortFormat).replace(shortYear, "yyyy"));
}

DateTime ParseDate(const QString& text, QChar separator, int year, int month, int day) {
    const QStringList pieces = text.split(separator);
    const auto number = [&](int piece) {
        bool isNumber = false;
        // A missing piece is read as an empty text, which is no number, so "2021-07" throws, too.
        // Pieces after the third are ignored.
        const int value = pieces.value(piece).toInt(&isNumber);
        if (!isNumber)
            throw Exception(QStringLiteral("\"%1\" is no date.").arg(text));
        return value;
    };
    return DateTime(number(year), number(month), number(day));
}

} // namespace

QString Util::GetDatePatternWithoutWeekday(const QLocale& locale) {
    static const QRegularExpression weekday(QStringLiteral("dddd?"));
    // Strips what the weekday leaves behind: "dddd, MMMM d, yyyy" is split into an empty part and
    // ", MMMM d, yyyy", which becomes "MMMM d, yyyy".
    static const QRegularExpression outerText(QStringLiteral("^('[^']*'|[^yMd'])+|[\\s,،、]+$"));
    const QString fullPattern = locale.dateFormat(QLocale::LongFormat);
    for (QString part : fullPattern.split(weekday))
        if (HasDayMonthAndYear(part))
            return part.remove(outerText);
    VL::ReportAppEvent(AppEvent::DatePatternUnknown, nullptr, locale.name() + ": " + fullPattern);
    return fullPattern;
}

QString Util::GetSmartDateString(const std::optional<DateTime>& value) {
    return value && !value->IsEmpty() ? FormatDate(UtcToLocal(*value)) : QString();
}

QString Util::GetSmartDateTimeString(const std::optional<DateTime>& value) {
    if (!value || value->IsEmpty())
        return {};
    const DateTime shown = UtcToLocal(*value);
    const QTime time(shown.Hour(), shown.Minute(), shown.Second());
    return FormatDate(shown) + ' ' + QLocale().toString(time, QLocale::ShortFormat);
}

quint16 Util::DateToEpochDays(const std::optional<DateTime>& value) {
    const qint64 days = value ? QDate(1970, 1, 1).daysTo(value->Date()) : 0;
    // The limit is what 16 bits can hold. January 1, 1970 itself gives 0, so EpochDaysToDate
    // returns it as no date.
    return days > 0 && days <= 0xFFFF ? quint16(days) : quint16(0);
}

std::optional<DateTime> Util::EpochDaysToDate(quint16 days) {
    return days == 0 ? std::nullopt : std::optional(DateTime(1970, 1, 1).AddDays(days));
}

int Util::MonthsSince2000(const DateTime& value) {
    const QDate date = UtcToLocal(value).Date();
    // January 2000 is month 0, and March 2021 gives 21 * 12 + 3 - 1 = 254.
    return std::max((date.year() - 2000) * 12 + date.month() - 1, 0);
}

DateTime Util::DateSince2000(int months) {
    return DateTime(2000, 1, 1).AddMonths(std::max(months, 0));
}

std::optional<DateTime> Util::DateSinceKRT(const std::optional<DateTime>& value) {
    return value ? std::optional(std::max(*value, DateTime(2016, 11, 1))) : std::nullopt;
}

Decimal Util::ValuePerMonth(const Decimal& value, const std::optional<DateTime>& since) {
    // Only whole days count. This also keeps the divisor below from being zero or tiny on the
    // first day.
    const double days = since ? std::trunc(DateTime::UtcNow().DaysSince(*since)) : 0;
    return days > 0 ? value / Decimal::FromDouble(days / DaysPerMonth) : Decimal();
}

DateTime Util::ParseDateType_YYYY_MM_DD(const QString& text, QChar separator) {
    return ParseDate(text, separator, 0, 1, 2);
}

DateTime Util::ParseDateType_MM_DD_YYYY(const QString& text, QChar separator) {
    return ParseDate(text, separator, 2, 0, 1);
}

QString Util::TimeSpanWithFrames(qint64 milliseconds, double frameRate) {
    const qint64 seconds = milliseconds / 1000;
    const qint64 lastFrame = std::max(std::lrint(frameRate) - 1, 0L);
    // Rounding may reach the next second: at 29.97 frames, 999 ms gives 29.94, hence 30, which is
    // limited to 29.
    const qint64 frames = std::min<qint64>(std::lrint(frameRate * double(milliseconds % 1000) / 1000), lastFrame);
    QStringList parts;
    for (const qint64 part : {seconds / 3600 % 24, seconds / 60 % 60, seconds % 60, frames})
        parts += QString::number(part).rightJustified(2, u'0');
    return parts.join(u':');
}

qint64 Util::BringTimecodeWithinBounds(qint64 timecode, qint64 duration) {
    constexpr qint64 MarginMs = 200;
    // With a duration of 5000, 0 becomes 200 and 4900 becomes 4800. Very short videos are left
    // out, also because std::clamp needs a lower bound that isn't above the upper one.
    return duration < 1000 ? timecode : std::clamp(timecode, MarginMs, duration - MarginMs);
}

} // namespace Velmora
