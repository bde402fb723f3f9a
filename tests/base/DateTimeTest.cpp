/*
 * Checks how DateTime converts between UTC and local time, how it is stored as a number, and how
 * it compares and calculates. The expected local times hold only in the time zone of Amsterdam,
 * one hour ahead of UTC in winter and two in summer. Comparisons look at what the clock shows and
 * ignore the kind, so a test that is about a moment converts to UTC first or compares the stored
 * numbers.
 */
#include "base/DateTime.h"

#include "base/Clock.h"
#include "base/Exception.h"

#include <gtest/gtest.h>

#include <random>

namespace Velmora {

namespace {

using Kind = DateTime::Kind;

// Shows the date and time as a clock would, without the kind or the milliseconds.
std::string ToText(const DateTime& value) {
    return value.ToQDateTime().toString("yyyy-MM-dd HH:mm:ss").toStdString();
}

TEST(DateTime, WhenSummerTimeBeginsTheLocalTimeSkipsAnHour) {
    // The tests run in the time zone of Amsterdam. On 2021-03-28, the clocks there went from 2:00 to 3:00.
    const DateTime lastSecondOfWinterTime(2021, 3, 28, 0, 59, 59, 0, Kind::Utc);
    EXPECT_EQ(ToText(lastSecondOfWinterTime.ToLocal()), "2021-03-28 01:59:59");
    // One second later it is 1:00:00 UTC. Summer time now adds two hours instead of one, which
    // gives 3:00:00.
    EXPECT_EQ(ToText(lastSecondOfWinterTime.AddSeconds(1).ToLocal()), "2021-03-28 03:00:00");
    // A skipped time is read with the offset of winter time: 2:30 is 1:30 UTC, and at that moment
    // the clocks showed 3:30.
    const DateTime neverOccurred(2021, 3, 28, 2, 30, 0, 0, Kind::Local);
    EXPECT_EQ(ToText(neverOccurred), "2021-03-28 03:30:00");
}

TEST(DateTime, WhenSummerTimeEndsAnHourOccursTwice) {
    // The tests run in the time zone of Amsterdam. On 2021-10-31, the clocks there went from 3:00 back to 2:00.
    const DateTime firstHalfPastTwo(2021, 10, 31, 0, 30, 0, 0, Kind::Utc);
    const DateTime secondHalfPastTwo(2021, 10, 31, 1, 30, 0, 0, Kind::Utc);
    // Two moments show the same time: 0:30 UTC plus two hours of summer time, and 1:30 UTC plus
    // one hour of winter time.
    EXPECT_EQ(ToText(firstHalfPastTwo.ToLocal()), "2021-10-31 02:30:00");
    EXPECT_EQ(ToText(secondHalfPastTwo.ToLocal()), "2021-10-31 02:30:00");
    const DateTime ambiguous(2021, 10, 31, 2, 30, 0, 0, Kind::Local);
    EXPECT_EQ(ambiguous.ToUtc(), secondHalfPastTwo) << "a local time that occurred twice must mean the second time";
    // A local time made from UTC remembers which of the two hours it belongs to, also after an
    // addition. So 2:35 becomes 0:35 UTC here. Read as the second occurrence, it would become
    // 1:35.
    EXPECT_EQ(firstHalfPastTwo.ToLocal().AddMinutes(5).ToUtc(), firstHalfPastTwo.AddMinutes(5))
        << "adding five minutes has also added the hour that occurred twice";
}

TEST(DateTime, LocalTimesAgreeWithThoseOfQtAtRandomMoments) {
    constexpr qint64 SecondsFrom1906To1970 = 2'000'000'000, SecondsFrom1906To2096 = 6'000'000'000;
    // The fixed seed gives the same moments in each run, so a failure can be repeated.
    std::mt19937_64 random(7);
    for (int i = 0; i < 2000; ++i) {
        // The remainder is between 0 and 5,999,999,999. Subtracting 2,000,000,000 also gives
        // moments before 1970, which are negative.
        const qint64 secondsSince1970 = qint64(random() % SecondsFrom1906To2096) - SecondsFrom1906To1970;
        const auto expected = QDateTime::fromSecsSinceEpoch(secondsSince1970);
        // Only the UTC value is passed on, so the local time is the result of DateTime's own
        // conversion.
        const auto local = DateTime::FromQDateTime(expected.toUTC()).ToLocal();
        ASSERT_EQ(local.Date(), expected.date()) << secondsSince1970;
        ASSERT_EQ(QTime(local.Hour(), local.Minute(), local.Second()), expected.time()) << secondsSince1970;
        // QDateTime compares moments, so this also notices if the wrong one of two equal clock
        // times is meant.
        ASSERT_EQ(local.ToQDateTime(), expected) << secondsSince1970;
    }
}

TEST(DateTime, ATimeIsStoredAsTheTicksSinceTheYear1) {
    EXPECT_EQ(DateTime(1, 1, 1).ToBinary(), 0);
    EXPECT_EQ(DateTime(1, 1, 2).ToBinary(), DateTime::TicksPerDay);
    // An empty time and the first midnight of the year 1 are stored as the same number, so that
    // midnight can't be told from a missing date.
    EXPECT_EQ(DateTime().ToBinary(), 0) << "this value means that a record has no date";
}

TEST(DateTime, ALocalTimeIsStoredInUtcWithItsKindInTheTwoHighestBits) {
    // In summer, Amsterdam is two hours ahead of UTC.
    const DateTime noonInAmsterdam(2021, 7, 1, 12, 0, 0, 0, Kind::Local);
    constexpr quint64 LocalKind = 2;
    // The kind 2 sets the highest bit, so the stored number is negative. The shift needs an
    // unsigned number, or copies of the sign would fill the upper bits.
    EXPECT_EQ(quint64(noonInAmsterdam.ToBinary()) >> 62, LocalKind);
    constexpr qint64 AllOtherBits = 0x3FFF'FFFF'FFFF'FFFF;
    EXPECT_EQ(noonInAmsterdam.ToBinary() & AllOtherBits, DateTime(2021, 7, 1, 10).Ticks());
}

TEST(DateTime, StoredTimesAreReadUnchangedFromTheYear1To9999) {
    // The first value is the hardest: Amsterdam is ahead of UTC, so its first midnight in the year
    // 1 lies before the earliest UTC time that can be expressed.
    const DateTime times[] = {
        DateTime(1, 1, 1, 0, 0, 0, 0, Kind::Local), DateTime(2021, 7, 1, 12, 0, 0, 0, Kind::Local),
        DateTime(9999, 12, 31, 23, 59, 59, 999, Kind::Local), DateTime(9999, 12, 31, 23, 59, 59, 999, Kind::Utc)};
    for (const DateTime& time : times) {
        const auto read = DateTime::FromBinary(time.ToBinary());
        EXPECT_EQ(read.ToBinary(), time.ToBinary());
        EXPECT_EQ(read.Ticks(), time.Ticks());
    }
}

TEST(DateTime, AStoredTimeAfterTheYear9999Throws) {
    // The two highest bits are the kind of the time. All other bits are the ticks, which are too high here.
    constexpr quint64 Unspecified = 0x3FFF'0000'0000'0000, Utc = 0x7FFF'FFFF'FFFF'FFFF, Local = 0xAFFF'0000'0000'0000;
    // The first hexadecimal digit contains the kind: 3 is binary 0011, so kind 0; 7 is 0111, so
    // kind 1; A is 1010, so kind 2. In the last case, 0x2FFF'0000'0000'0000 remains for the ticks.
    for (const quint64 stored : {Unspecified, Utc, Local})
        EXPECT_THROW(DateTime::FromBinary(qint64(stored)), Exception) << stored;
}

TEST(DateTime, TimesAreComparedByWhatTheClockShowsInWhateverTimeZone) {
    // In Amsterdam, it was noon two hours earlier.
    const DateTime noonUtc(2021, 7, 1, 12, 0, 0, 0, Kind::Utc), noonLocal(2021, 7, 1, 12, 0, 0, 0, Kind::Local);
    EXPECT_EQ(noonUtc, noonLocal);
    // Equal values must have equal hashes, or a QHash or QSet would not find them.
    EXPECT_EQ(qHash(noonUtc), qHash(noonLocal));
    // In Amsterdam, the clocks showed 14:00 at noon UTC.
    EXPECT_LT(noonLocal, noonUtc.ToLocal());
}

TEST(DateTime, TwoLocalTimesAreEqualIfTheirHourOccurredTwice) {
    // On 2021-10-31, it was half past two twice in Amsterdam, because summer time ended.
    const DateTime first(2021, 10, 31, 0, 30, 0, 0, Kind::Utc), second(2021, 10, 31, 1, 30, 0, 0, Kind::Utc);
    // The moments are an hour apart, yet the local times are equal. Whoever needs to tell them
    // apart has to compare them in UTC.
    EXPECT_EQ(first.ToLocal(), second.ToLocal());
}

TEST(DateTime, AnEmptyTimeIsEmptyWhateverItsKind) {
    EXPECT_TRUE(DateTime().IsEmpty());
    // The kind doesn't count here, although it is part of the stored number.
    EXPECT_TRUE(DateTime().RelabelAs(Kind::Utc).IsEmpty());
}

TEST(DateTime, AddingMonthsOrYearsEndsAtTheLastDayOfAShorterMonth) {
    EXPECT_EQ(DateTime(2021, 1, 31).AddMonths(1), DateTime(2021, 2, 28));
    const DateTime leapDay(2020, 2, 29, 8, 30);
    EXPECT_EQ(leapDay.AddYears(1), DateTime(2021, 2, 28, 8, 30));
    // Fourteen months before February 2020 is December 2018. The day stays 29, although December
    // is longer: the last day of a month doesn't become the last day of another.
    EXPECT_EQ(leapDay.AddMonths(-14), DateTime(2018, 12, 29, 8, 30));
}

TEST(DateTime, AddingDaysKeepsToTheCalendar) {
    // Half a day is twelve hours, so 8:30 becomes 20:30 on the day before.
    EXPECT_EQ(DateTime(2020, 2, 29, 8, 30).AddDays(-0.5), DateTime(2020, 2, 28, 20, 30));
    constexpr int DaysFromFirstToLastDate = 3'652'058;
    // The years 1 to 9999 have 3,652,059 days; from the first to the last it is one day less.
    EXPECT_EQ(DateTime(1, 1, 1).AddDays(DaysFromFirstToLastDate), DateTime(9999, 12, 31));
}

TEST(DateTime, TheTimeBetweenTwoDatesIsCountedInDaysOrMilliseconds) {
    const DateTime morning(2020, 2, 29, 8, 30);
    // January has 31 days, and 28 more lead to 29 February.
    EXPECT_EQ(morning.AtMidnight().DaysSince(DateTime(2020, 1, 1)), 59);
    EXPECT_EQ(morning.MillisecondsSince(morning.AddHours(1)), -3'600'000);
}

TEST(DateTime, ADateThatDoesNotExistThrows) {
    EXPECT_THROW(DateTime(2021, 2, 29), Exception) << "2021 was no leap year";
    EXPECT_THROW(DateTime(2021, 1, 1, 24), Exception) << "the last hour of a day is 23";
    EXPECT_THROW(DateTime(0, 1, 1), Exception);
    EXPECT_THROW(DateTime(10'000, 1, 1), Exception);
    constexpr int MaxYearIn16Bits = 0xFFFF;
    EXPECT_THROW(DateTime(MaxYearIn16Bits, 1, 1), Exception);
}

TEST(DateTime, AddingThrowsIfTheResultIsOutsideTheYears1To9999) {
    EXPECT_THROW(DateTime(1, 1, 1).AddTicks(-1), Exception);
    // The year would be 11020.
    EXPECT_THROW(DateTime(2020, 2, 29).AddYears(9000), Exception);
    // In C++, converting a number that is too large for an integer type is undefined, so the range
    // has to be checked before the conversion to ticks.
    EXPECT_THROW(DateTime(2020, 2, 29).AddDays(1e300), Exception);
}

TEST(DateTime, NowAndTodayReturnLocalTimes) {
    // Summer time begins in Amsterdam in a second: the clocks go from 2:00 to 3:00.
    const DateTime lastSecondOfWinterTime(2021, 3, 28, 0, 59, 59, 0, Kind::Utc);
    ManualClock clock(lastSecondOfWinterTime.Ticks());
    EXPECT_EQ(DateTime::UtcNow(), lastSecondOfWinterTime);
    // The clock counts in milliseconds, so this is the second after which summer time applies.
    clock.Advance(1000);
    EXPECT_EQ(DateTime::Now().Hour(), 3);
    // Midnight has to be converted with the offset that applied at midnight. The offset of the
    // current moment, two hours, would give 22:00 UTC.
    EXPECT_EQ(DateTime::Today().ToUtc(), DateTime(2021, 3, 27, 23)) << "the day began in winter time, one hour ahead";
}

} // namespace

} // namespace Velmora
