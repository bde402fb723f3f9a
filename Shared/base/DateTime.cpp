#include "base/DateTime.h"

#include "base/Clock.h"
#include "base/Exception.h"

#include <QTimeZone>

#include <cmath>
#include <vector>

namespace Velmora {

namespace {

constexpr qint64 TicksMask = 0x3FFF'FFFF'FFFF'FFFF;
constexpr int KindShift = 62;
constexpr qint64 FirstJulianDay = 1'721'426; // the Julian day of 0001-01-01
constexpr qint64 UnixEpochTicks = 621'355'968'000'000'000;
constexpr qint64 MaxTicks = 3'155'378'975'999'999'999; // the last tick of the year 9999

[[noreturn]] void ThrowInvalidDate() {
    throw Exception(QStringLiteral("There is no such date or time."));
}

/// The clock changes of this computer's time zone, and the offset from UTC after each of them. They are read only once,
/// because asking QTimeZone for each date would make sorting a million sales far too slow.
class LocalZone {
public:
    static const LocalZone& Get() {
        static const LocalZone zone;
        return zone;
    }

    qint64 OffsetAtUtc(qint64 utcTicks) const { return OffsetAt(utcTicks, &Transition::utc); }

    /// A clock change skips or repeats an hour. A time in this hour counts as standard time.
    qint64 OffsetAtLocal(qint64 wallClockTicks) const { return OffsetAt(wallClockTicks, &Transition::local); }

private:
    /// A clock change: its time in UTC and in the new local time, and the new offset from UTC. All three are in ticks.
    struct Transition {
        qint64 utc;
        qint64 local;
        qint64 offset;
    };

    LocalZone() {
        const auto zone = QTimeZone::systemTimeZone();
        const auto first = QDateTime(QDate(1800, 1, 1), QTime(0, 0), Qt::UTC);
        const auto last = QDateTime(QDate(2200, 1, 1), QTime(0, 0), Qt::UTC);
        const auto add = [&](const QDateTime& start, int seconds) {
            const qint64 utc = start.toMSecsSinceEpoch() * DateTime::TicksPerMillisecond + UnixEpochTicks;
            const qint64 offset = seconds * DateTime::TicksPerSecond;
            transitions_.push_back({utc, utc + offset, offset});
        };
        add(first, zone.offsetFromUtc(first));
        // Search from each transition for the next one. In one search from the start, Qt doesn't find the transitions
        // after 2037.
        for (auto transition = zone.nextTransition(first); transition.atUtc.isValid() && transition.atUtc < last;
             transition = zone.nextTransition(transition.atUtc.addMSecs(1)))
            add(transition.atUtc, transition.offsetFromUtc);
    }

    qint64 OffsetAt(qint64 ticks, qint64 Transition::* field) const {
        const auto next = std::ranges::upper_bound(transitions_, ticks, {}, field);
        return next == transitions_.begin() ? next->offset : std::prev(next)->offset;
    }

    std::vector<Transition> transitions_;
};

/// Returns the UTC time that a DateTime of kind Local stores, in ticks. It may be negative: east of Greenwich,
/// 0001-01-01 00:00 is still the previous day in UTC. Only 62 bits are stored, so a negative number looks like a very
/// large one there.
constexpr qint64 SignedTicks(qint64 binary) {
    const qint64 ticks = binary & TicksMask;
    return ticks > TicksMask - DateTime::TicksPerDay ? ticks - TicksMask - 1 : ticks;
}

constexpr qint64 Pack(qint64 ticks, DateTime::Kind kind) {
    return qint64(quint64(ticks & TicksMask) | quint64(kind) << KindShift);
}

qint64 DateToTicks(QDate date) {
    if (!date.isValid() || date.year() < 1 || date.year() > 9999)
        ThrowInvalidDate();
    return (date.toJulianDay() - FirstJulianDay) * DateTime::TicksPerDay;
}

} // namespace

DateTime::DateTime(int year, int month, int day, int hour, int minute, int second, int millisecond, Kind kind) {
    const QTime time(hour, minute, second, millisecond);
    if (!time.isValid())
        ThrowInvalidDate();
    *this = FromTicks(DateToTicks(QDate(year, month, day)) + time.msecsSinceStartOfDay() * TicksPerMillisecond, kind);
}

DateTime DateTime::FromTicks(qint64 wallClockTicks, Kind kind) {
    if (wallClockTicks < 0 || wallClockTicks > MaxTicks)
        ThrowInvalidDate();
    const qint64 offset = kind == Kind::Local ? LocalZone::Get().OffsetAtLocal(wallClockTicks) : 0;
    return DateTime(Pack(wallClockTicks - offset, kind));
}

DateTime DateTime::FromDate(QDate date) {
    return FromTicks(DateToTicks(date));
}

DateTime DateTime::FromQDateTime(const QDateTime& value) {
    if (!value.isValid())
        ThrowInvalidDate();
    const auto utc = FromTicks(value.toMSecsSinceEpoch() * TicksPerMillisecond + UnixEpochTicks, Kind::Utc);
    return value.timeSpec() == Qt::LocalTime ? utc.ToLocal() : utc;
}

DateTime DateTime::Now() {
    return UtcNow().ToLocal();
}

DateTime DateTime::UtcNow() {
    return FromTicks(Clock::Current().UtcTicks(), Kind::Utc);
}

DateTime DateTime::Today() {
    return Now().AtMidnight();
}

DateTime DateTime::FromBinary(qint64 binary) {
    // Negative numbers are local times, which are stored in UTC. Allow them one more day: when it is 23:00 on December
    // 31, 9999 in New York, the next day has already begun in UTC.
    if (binary < 0 ? SignedTicks(binary) > MaxTicks + TicksPerDay : (binary & TicksMask) > MaxTicks)
        ThrowInvalidDate();
    return DateTime(binary);
}

DateTime::Kind DateTime::GetKind() const {
    return binary_ < 0 ? Kind::Local : Kind(binary_ >> KindShift);
}

qint64 DateTime::LocalTicks() const {
    const qint64 utc = SignedTicks(binary_);
    return std::clamp<qint64>(utc + LocalZone::Get().OffsetAtUtc(utc), 0, MaxTicks);
}

int DateTime::Hour() const {
    return int(Ticks() / (3600 * TicksPerSecond) % 24);
}

int DateTime::Minute() const {
    return int(Ticks() / (60 * TicksPerSecond) % 60);
}

int DateTime::Second() const {
    return int(Ticks() / TicksPerSecond % 60);
}

int DateTime::Millisecond() const {
    return int(Ticks() / TicksPerMillisecond % 1000);
}

QDate DateTime::Date() const {
    return QDate::fromJulianDay(Ticks() / TicksPerDay + FirstJulianDay);
}

DateTime DateTime::AtMidnight() const {
    const qint64 ticks = Ticks();
    return FromTicks(ticks - ticks % TicksPerDay, GetKind());
}

QDateTime DateTime::ToQDateTime() const {
    const bool isLocal = GetKind() == Kind::Local;
    const qint64 ticks = isLocal ? SignedTicks(binary_) : Ticks();
    return QDateTime::fromMSecsSinceEpoch((ticks - UnixEpochTicks) / TicksPerMillisecond,
                                          isLocal ? Qt::LocalTime : Qt::UTC);
}

DateTime DateTime::ToLocal() const {
    return GetKind() == Kind::Local ? *this : DateTime(Pack(Ticks(), Kind::Local));
}

DateTime DateTime::ToUtc() const {
    if (GetKind() == Kind::Utc)
        return *this;
    const qint64 utc = SignedTicks(RelabelAs(Kind::Local).binary_);
    return FromTicks(std::clamp<qint64>(utc, 0, MaxTicks), Kind::Utc);
}

DateTime DateTime::RelabelAs(Kind kind) const {
    return kind == GetKind() ? *this : FromTicks(Ticks(), kind);
}

DateTime DateTime::AddTicks(qint64 ticks) const {
    const Kind kind = GetKind();
    const qint64 wallClockTicks = Ticks();
    if (ticks > MaxTicks - wallClockTicks || ticks < -wallClockTicks)
        ThrowInvalidDate();
    if (kind == Kind::Local)
        // The result must be exactly `ticks` later on the wall clock. When the clocks are set back, an hour occurs
        // twice, and adding in UTC finds the right one: the first 2:30 plus ten minutes is the first 2:40. But if the
        // clocks change in between, adding in UTC gives a wrong wall-clock time, so don't use it.
        if (const DateTime moved(Pack(SignedTicks(binary_) + ticks, kind)); moved.Ticks() == wallClockTicks + ticks)
            return moved;
    return FromTicks(wallClockTicks + ticks, kind);
}

DateTime DateTime::AddUnits(double count, qint64 ticksEach) const {
    const double ticks = std::round(count * double(ticksEach));
    if (!(std::abs(ticks) <= double(MaxTicks)))
        ThrowInvalidDate();
    return AddTicks(qint64(ticks));
}

DateTime DateTime::AddMonths(int months) const {
    const qint64 ticks = Ticks();
    return FromTicks(DateToTicks(Date().addMonths(months)) + ticks % TicksPerDay, GetKind());
}

DateTime DateTime::AddYears(int years) const {
    const qint64 ticks = Ticks();
    return FromTicks(DateToTicks(Date().addYears(years)) + ticks % TicksPerDay, GetKind());
}

size_t qHash(const DateTime& value, size_t seed) {
    return ::qHash(value.Ticks(), seed);
}

} // namespace Velmora
