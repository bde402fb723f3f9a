#pragma once

#include <QDate>
#include <QDateTime>

#include <compare>

namespace Velmora {

/// A date and time in 64 bits, exactly as records store it: a number of ticks and a kind. A tick is 100 ns, counted
/// from 0001-01-01.
///
/// A local time is stored in UTC, and converted to this computer's time zone whenever it is read. UTC and unspecified
/// times are read as they are stored. The comments of this class call the time that is read the wall-clock time.
/// Comparisons use only this time and ignore the kind, so 12:00 local time equals 12:00 UTC. The year is always between
/// 1 and 9999.
class DateTime {
public:
    enum class Kind { Unspecified = 0, Utc = 1, Local = 2 };

    static constexpr qint64 TicksPerMillisecond = 10'000;
    static constexpr qint64 TicksPerSecond = 10'000'000;
    static constexpr qint64 TicksPerDay = 864'000'000'000;

    /// Creates 0001-01-01 00:00 of unspecified kind, which means "no date" in records.
    constexpr DateTime() = default;

    /// Throws Exception if this date or time doesn't exist.
    DateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int millisecond = 0,
             Kind kind = Kind::Unspecified);

    /// Creates a date and time from its wall-clock time, given in ticks of 100 ns since 0001-01-01.
    static DateTime FromTicks(qint64 wallClockTicks, Kind kind = Kind::Unspecified);

    static DateTime FromDate(QDate date);

    /// Returns a local time if the QDateTime is local, and else a time in UTC.
    static DateTime FromQDateTime(const QDateTime& value);

    /// These functions use Clock::Current(). Now and Today return a local time, UtcNow returns UTC.
    static DateTime Now();
    static DateTime UtcNow();
    static DateTime Today();

    /// Converts from and to the 64 bits that records store. FromBinary throws Exception if the ticks are out of range.
    static DateTime FromBinary(qint64 binary);

    constexpr qint64 ToBinary() const { return binary_; }

    Kind GetKind() const;

    /// Returns the wall-clock time in ticks of 100 ns since 0001-01-01. For a local time, this is the time in this
    /// computer's time zone, and not the stored one in UTC.
    qint64 Ticks() const { return binary_ < 0 ? LocalTicks() : binary_ & 0x3FFF'FFFF'FFFF'FFFF; }

    /// True if the stored ticks are 0, whatever the kind. Records store this value for "no date".
    bool IsEmpty() const { return (quint64(binary_) << 2) == 0; }

    int Year() const { return Date().year(); }

    int Month() const { return Date().month(); }

    int Day() const { return Date().day(); }

    int Hour() const;
    int Minute() const;
    int Second() const;
    int Millisecond() const;

    QDate Date() const;

    /// Returns 00:00 of the same day, with the same kind.
    DateTime AtMidnight() const;

    /// Returns a QDateTime with the same wall-clock time. An unspecified time becomes UTC. If it became local, it could
    /// fall into an hour that a clock change skips, and QDateTime would change it.
    QDateTime ToQDateTime() const;

    /// ToLocal treats an unspecified time as UTC. ToUtc treats it as local.
    DateTime ToLocal() const;
    DateTime ToUtc() const;

    /// Changes the kind, but not the wall-clock time: 12:00 UTC becomes 12:00 local time, which may be another moment.
    DateTime RelabelAs(Kind kind) const;

    DateTime AddTicks(qint64 ticks) const;

    DateTime AddMilliseconds(double milliseconds) const { return AddUnits(milliseconds, TicksPerMillisecond); }

    DateTime AddSeconds(double seconds) const { return AddUnits(seconds, TicksPerSecond); }

    DateTime AddMinutes(double minutes) const { return AddUnits(minutes, 60 * TicksPerSecond); }

    DateTime AddHours(double hours) const { return AddUnits(hours, 3600 * TicksPerSecond); }

    DateTime AddDays(double days) const { return AddUnits(days, TicksPerDay); }

    /// If the target month is too short for the day, the result is the last day of that month: January 31 plus one
    /// month is February 28.
    DateTime AddMonths(int months) const;
    DateTime AddYears(int years) const;

    /// Returns the milliseconds from the other time to this one. Like DaysSince, it compares the wall-clock times.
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
