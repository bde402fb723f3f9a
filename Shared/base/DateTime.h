#pragma once

#include <QDate>
#include <QDateTime>

#include <compare>

namespace Velmora {

/// A moment in 64 bits: ticks of 100 ns since 0001-01-01 and a kind, exactly as records store it.
///
/// A local time holds its instant in UTC and is shown in the time zone of this machine. The other two kinds hold what
/// is shown. Comparing, adding and the parts (Year, Hour …) go by the time that is shown, whatever the kind. Values
/// outside the years 1 to 9999 cannot be made.
class DateTime {
public:
    enum class Kind { Unspecified = 0, Utc = 1, Local = 2 };

    static constexpr qint64 TicksPerMillisecond = 10'000;
    static constexpr qint64 TicksPerSecond = 10'000'000;
    static constexpr qint64 TicksPerDay = 864'000'000'000;

    /// The first moment there is: 0001-01-01 00:00, of unspecified kind. Records use it for "none".
    constexpr DateTime() = default;

    /// Throws Exception when there is no such day or time.
    DateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int millisecond = 0,
             Kind kind = Kind::Unspecified);

    /// The ticks are those that are shown.
    static DateTime FromTicks(qint64 shownTicks, Kind kind = Kind::Unspecified);

    static DateTime FromDate(QDate date);

    /// Of kind local for a local time, else of kind UTC.
    static DateTime FromQDateTime(const QDateTime& value);

    /// By the clock in force (see Clock), of kind local and UTC.
    static DateTime Now();
    static DateTime UtcNow();
    static DateTime Today();

    /// The 64 bits as records store them. Reading throws Exception when the ticks are out of range.
    static DateTime FromBinary(qint64 binary);

    constexpr qint64 ToBinary() const { return binary_; }

    Kind GetKind() const;

    /// The ticks that are shown.
    qint64 Ticks() const { return binary_ < 0 ? LocalTicks() : binary_ & 0x3FFF'FFFF'FFFF'FFFF; }

    bool IsEmpty() const { return (quint64(binary_) << 2) == 0; }

    int Year() const { return Date().year(); }

    int Month() const { return Date().month(); }

    int Day() const { return Date().day(); }

    int Hour() const;
    int Minute() const;
    int Second() const;
    int Millisecond() const;

    QDate Date() const;

    /// The same day at 00:00, of the same kind.
    DateTime AtMidnight() const;

    /// Shows the same date and time. One of unspecified kind says UTC, which has no clock changes to trip over.
    QDateTime ToQDateTime() const;

    /// An unspecified time counts as UTC in ToLocal and as local in ToUtc.
    DateTime ToLocal() const;
    DateTime ToUtc() const;

    /// Shows the same, whatever instant that is then.
    DateTime WithKind(Kind kind) const;

    DateTime AddTicks(qint64 ticks) const;

    DateTime AddMilliseconds(double milliseconds) const { return AddUnits(milliseconds, TicksPerMillisecond); }

    DateTime AddSeconds(double seconds) const { return AddUnits(seconds, TicksPerSecond); }

    DateTime AddMinutes(double minutes) const { return AddUnits(minutes, 60 * TicksPerSecond); }

    DateTime AddHours(double hours) const { return AddUnits(hours, 3600 * TicksPerSecond); }

    DateTime AddDays(double days) const { return AddUnits(days, TicksPerDay); }

    /// The day is cut to the target month's last one.
    DateTime AddMonths(int months) const;
    DateTime AddYears(int years) const;

    /// Milliseconds from the other time to this one, by what both show.
    qint64 MillisecondsSince(const DateTime& other) const { return (Ticks() - other.Ticks()) / TicksPerMillisecond; }

    double DaysSince(const DateTime& other) const { return double(Ticks() - other.Ticks()) / double(TicksPerDay); }

    friend bool operator==(const DateTime& a, const DateTime& b) {
        return a.binary_ == b.binary_ || a.Ticks() == b.Ticks();
    }

    friend std::strong_ordering operator<=>(const DateTime& a, const DateTime& b) { return a.Ticks() <=> b.Ticks(); }

private:
    explicit constexpr DateTime(qint64 binary) : binary_(binary) {}

    qint64 LocalTicks() const;
    DateTime AddUnits(double count, qint64 ticksEach) const;

    qint64 binary_ = 0;
};

size_t qHash(const DateTime& value, size_t seed = 0);

} // namespace Velmora
