#include "catalogue/Dateline.h"

#include <gtest/gtest.h>

namespace Velmora {

TEST(DatelineTest, TheDateInAPressCaptionIsReadAsEditorsWriteIt) {
    const struct {
        const char* caption;
        std::optional<DateTime> date;
    } cases[] = {
        {.caption = "Austin, Texas - Sept. 3, 2019: A rally", .date = DateTime(2019, 9, 3)},
        // Without a day, the first of the month counts.
        {.caption = "Rome, Italy - June 2019: A rally", .date = DateTime(2019, 6, 1)},
        {.caption = "Rome, Italy - circa June 2019: A rally", .date = DateTime(2019, 6, 1)},
        // A year can't be negative.
        {.caption = "PARIS, FRANCE - -2021-7-31: A rally", .date = std::nullopt},
    };

    for (const auto& [caption, date] : cases)
        EXPECT_EQ(Dateline::Parse(caption).value().Date, date) << caption;
}

} // namespace Velmora
