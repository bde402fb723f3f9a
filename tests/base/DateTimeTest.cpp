#include "base/DateTime.h"

#include "base/Clock.h"
#include "base/Exception.h"

#include <gtest/gtest.h>

#include <random>

namespace Velmora {

namespace {

using Kind = DateTime::Kind;

// The tests run in Europe/Amsterdam: one hour ahead of UTC, two in summer.
const DateTime LastHourOfWinter(2021, 3, 28, 0, 59, 59, 0, Kind::Utc);
const DateTime RepeatedHourInSummerTime(2021, 10, 31, 0, 30, 0, 0, Kind::Utc);
const DateTime RepeatedHourInWinterTime(2021, 10, 31, 1, 30, 0, 0, Kind::Utc);

std::string ToText(const DateTime& value) {
    return value.ToQDateTime().toString("yyyy-MM-dd HH:mm:ss").toStdString();
}

TEST(DateTime, TheLocalTimeFollowsTheClockChanges) {
    EXPECT_EQ(ToText(LastHourOfWinter.ToLocal()), "2021-03-28 01:59:59");
    EXPECT_EQ(ToText(LastHourOfWinter.AddSeconds(1).ToLocal()), "2021-03-28 03:00:00");
    EXPECT_EQ(RepeatedHourInSummerTime.ToLocal().Hour(), 2);
    EXPECT_EQ(RepeatedHourInWinterTime.ToLocal().Hour(), 2);

    // On October 31, 02:30 occurred twice. On March 28, it never occurred.
    EXPECT_EQ(DateTime(2021, 10, 31, 2, 30, 0, 0, Kind::Local).ToUtc(), RepeatedHourInWinterTime);
    EXPECT_EQ(ToText(DateTime(2021, 3, 28, 2, 30, 0, 0, Kind::Local)), "2021-03-28 03:30:00");
    EXPECT_EQ(RepeatedHourInSummerTime.ToLocal().AddMinutes(5).ToUtc(), RepeatedHourInSummerTime.AddMinutes(5));
}

TEST(DateTime, LocalTimesAgreeWithThoseOfQtAtRandomMoments) {
    std::mt19937_64 random(7);
    for (int i = 0; i < 2000; ++i) {
        // Seconds since 1970: from the year 1906 to the year 2096.
        const qint64 seconds = qint64(random() % 6'000'000'000) - 2'000'000'000;
        const auto expected = QDateTime::fromSecsSinceEpoch(seconds);
        const auto local = DateTime::FromQDateTime(expected.toUTC()).ToLocal();
        ASSERT_EQ(local.Date(), expected.date()) << seconds;
        ASSERT_EQ(QTime(local.Hour(), local.Minute(), local.Second()), expected.time()) << seconds;
        ASSERT_EQ(local.ToQDateTime(), expected);
    }
}

TEST(DateTime, StoredBitsAreReadUnchangedAndInvalidOnesThrow) {
    EXPECT_EQ(DateTime().ToBinary(), 0);
    EXPECT_EQ(DateTime(1, 1, 2).ToBinary(), DateTime::TicksPerDay);
    const DateTime local(2021, 7, 1, 12, 0, 0, 0, Kind::Local);
    EXPECT_EQ(quint64(local.ToBinary()) >> 62, 2U) << "The highest two bits aren't the kind";
    EXPECT_EQ(local.ToBinary() & 0x3FFF'FFFF'FFFF'FFFF, DateTime(2021, 7, 1, 10).Ticks())
        << "The other bits aren't the time in UTC";

    const DateTime edges[] = {DateTime(1, 1, 1, 0, 0, 0, 0, Kind::Local),
                              DateTime(9999, 12, 31, 23, 59, 59, 999, Kind::Local),
                              DateTime(9999, 12, 31, 23, 59, 59, 999, Kind::Utc), local};
    for (const DateTime& edge : edges) {
        const auto back = DateTime::FromBinary(edge.ToBinary());
        EXPECT_EQ(back.ToBinary(), edge.ToBinary());
        EXPECT_EQ(back.Ticks(), edge.Ticks());
    }
    // These ticks are after the year 9999. Each of the three kinds has one of them.
    for (const quint64 binary : {0x3FFF'0000'0000'0000U, 0x7FFF'FFFF'FFFF'FFFFU, 0xAFFF'0000'0000'0000})
        EXPECT_THROW(DateTime::FromBinary(qint64(binary)), Exception);
}

TEST(DateTime, ComparesWallClockTimesWhateverTheirKind) {
    const DateTime utc(2021, 7, 1, 12, 0, 0, 0, Kind::Utc);
    const DateTime local(2021, 7, 1, 12, 0, 0, 0, Kind::Local);
    EXPECT_EQ(utc, local);
    EXPECT_EQ(qHash(utc), qHash(local));
    EXPECT_LT(local, utc.ToLocal());
    EXPECT_EQ(RepeatedHourInSummerTime.ToLocal(), RepeatedHourInWinterTime.ToLocal());
    EXPECT_TRUE(DateTime().WithKind(Kind::Utc).IsEmpty());
}

TEST(DateTime, AddingKeepsToTheCalendarAndThrowsOutsideTheYears1To9999) {
    const DateTime leapDay(2020, 2, 29, 8, 30);
    EXPECT_EQ(leapDay.AddYears(1), DateTime(2021, 2, 28, 8, 30));
    EXPECT_EQ(DateTime(2021, 1, 31).AddMonths(1), DateTime(2021, 2, 28));
    EXPECT_EQ(leapDay.AddMonths(-14), DateTime(2018, 12, 29, 8, 30));
    EXPECT_EQ(leapDay.AddDays(-0.5), DateTime(2020, 2, 28, 20, 30));
    constexpr int DaysFromFirstToLastDate = 3'652'058;
    EXPECT_EQ(DateTime().AddDays(DaysFromFirstToLastDate), DateTime(9999, 12, 31));
    EXPECT_EQ(leapDay.AtMidnight().DaysSince(DateTime(2020, 1, 1)), 59);
    EXPECT_EQ(leapDay.MillisecondsSince(leapDay.AddHours(1)), -3'600'000);

    EXPECT_THROW(DateTime(2021, 2, 29), Exception);
    EXPECT_THROW(DateTime(2021, 1, 1, 24), Exception);
    EXPECT_THROW(DateTime(0, 1, 1), Exception);
    EXPECT_THROW(DateTime().AddTicks(-1), Exception);
    EXPECT_THROW(leapDay.AddYears(9000), Exception);
    EXPECT_THROW(leapDay.AddDays(1e300), Exception);
}

TEST(DateTime, NowAndTodayComeFromTheCurrentClock) {
    ManualClock clock(LastHourOfWinter.Ticks());
    EXPECT_EQ(DateTime::UtcNow(), LastHourOfWinter);
    clock.Advance(1000);
    EXPECT_EQ(DateTime::Now().Hour(), 3) << "The hour that is skipped at the start of summer time has occurred";
    EXPECT_EQ(DateTime::Today().ToUtc(), DateTime(2021, 3, 27, 23));
}

TEST(DateTime, AYearAfter9999Throws) {
    constexpr int MaxYearIn16Bits = 0xFFFF;
    EXPECT_THROW(DateTime(10'000, 1, 1), Exception);
    EXPECT_THROW(DateTime(MaxYearIn16Bits, 1, 1), Exception);
}

} // namespace

} // namespace Velmora
