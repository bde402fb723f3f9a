#include "catalogue/DateMap.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

TEST(DateMap, KnowsTheFirstAssetNumberOfEachDayFrom2000ToFebruary2017) {
    // Until then, the site Lumbre numbered its assets in the order of their upload. So this list tells on which day an
    // asset was uploaded.
    const auto& firstIDs = DateMap::FirstIDs();
    const qint64 days = DateTime(2017, 2, 28).DaysSince(DateTime(2000, 1, 1));
    EXPECT_EQ(qint64(firstIDs.size()), days);
    EXPECT_TRUE(std::ranges::is_sorted(firstIDs)) << "an asset got a lower number than one of the day before";
}

TEST(DateMap, FindsTheDayOnWhichTheSiteLumbreGaveAnAssetItsNumber) {
    // This is the day on which the asset was uploaded.
    const struct {
        const char* description;
        qint64 number;
        std::optional<DateTime> day;
    } cases[] = {
        {.description = "no number", .number = -1, .day = {}},
        {.description = "one of the first numbers", .number = 1, .day = DateTime(2002, 7, 9)},
        {.description = "last number of this day", .number = 41793, .day = DateTime(2002, 7, 9)},
        {.description = "first number of the next day", .number = 41794, .day = DateTime(2002, 7, 10)},
        {.description = "first number of a year", .number = 67449, .day = DateTime(2003, 1, 1)},
        {.description = "second number of a year", .number = 67450, .day = DateTime(2003, 1, 1)},
        {.description = "last number of a day in 2017", .number = 132'048'615, .day = DateTime(2017, 2, 25)},
        {.description = "last number of all", .number = 133'864'103, .day = DateTime(2017, 2, 26)},
        {.description = "later than the list", .number = 133'864'104, .day = {}},
        {.description = "more than 32 bits", .number = 5'000'000'000, .day = {}},
    };

    for (const auto& [description, number, day] : cases)
        EXPECT_EQ(DateMap::GetUploadDay(number), day) << description << ": " << number;
}

} // namespace

} // namespace Velmora
