#include "catalogue/DateMap.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

TEST(DateMap, FindsTheUploadDayOfALumbreID) {
    const auto& ids = DateMap::FirstIDs();
    ASSERT_EQ(ids.size(), 6268u) << "there must be an ID for each day from 2000-01-01 to 2017-02-27";
    ASSERT_TRUE(std::ranges::is_sorted(ids));

    // The first and last IDs of some days, and IDs that belong to none.
    const std::pair<qint64, std::optional<DateTime>> cases[] = {
        {-1, {}},
        {1, DateTime(2002, 7, 9)},
        {41793, DateTime(2002, 7, 9)},
        {41794, DateTime(2002, 7, 10)},
        {67449, DateTime(2003, 1, 1)},
        {67450, DateTime(2003, 1, 1)},
        {132048615, DateTime(2017, 2, 25)},
        {133864103, DateTime(2017, 2, 26)},
        {133864104, {}},
        {5'000'000'000, {}},
    };
    for (const auto& [id, day] : cases)
        EXPECT_EQ(DateMap::GetUploadDay(id), day) << id;
}

} // namespace

} // namespace Velmora
