#include "catalogue/Dateline.h"

#include <gtest/gtest.h>

namespace Velmora {

TEST(DatelineTest, ReadsDatesAsEditorsWriteThem) {
    const std::pair<const char*, std::optional<DateTime>> cases[] = {
        {"Austin, Texas - Sept. 3, 2019: A rally", DateTime(2019, 9, 3)},
        {"Rome, Italy - June 2019: A rally", DateTime(2019, 6, 1)},
        {"Rome, Italy - circa June 2019: A rally", DateTime(2019, 6, 1)},
        {"PARIS, FRANCE - -2021-7-31: A rally", std::nullopt}, // A negative year.
    };
    for (const auto& [text, date] : cases)
        EXPECT_EQ(Dateline::Parse(text).value().Date, date) << text;
}

} // namespace Velmora
