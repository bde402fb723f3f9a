#include "vocabulary/KeywordSuggestions.h"

#include "base/Exception.h"

#include <gtest/gtest.h>

#include <set>

namespace Velmora {

namespace {

using enum KeywordSuggestionType;

TEST(KeywordSuggestions, ANewAccountSeesTheMostCommonSuggestions) {
    KeywordSuggestions wanted;
    for (const auto type : KeywordSuggestions::AllTypes)
        EXPECT_EQ(wanted.IsTypeSet(type), int(type) <= int(Pandemic)) << int(type);
    wanted.SetType(Age, false);
    wanted.SetType(VideoTechnique, true);
    EXPECT_EQ(wanted.TypeBank, 0x1FFFB) << "the stored bits have changed";
    wanted.SetOption(KeywordSuggestionOption::ShowMore, false);
    EXPECT_TRUE(wanted.IsOptionSet(KeywordSuggestionOption::Popularity));
    EXPECT_FALSE(wanted.IsOptionSet(KeywordSuggestionOption::ShowMore));
}

TEST(KeywordSuggestions, ACueCardContainsEachTermOnlyOnce) {
    size_t entries = 0;
    size_t furtherEntries = 0;
    const auto cards = KeywordSuggestions::CueCardTypes();
    EXPECT_EQ(cards.size(), 11u);
    for (const auto type : cards) {
        const auto& terms = KeywordSuggestions::TermIDsForType(type);
        const auto& more = KeywordSuggestions::MoreTermIDsForType(type);
        entries += terms.size();
        furtherEntries += more.size();
        if (!more.empty())
            EXPECT_EQ(more.front(), KeywordSuggestions::SeparatorID)
                << "nothing separates the further terms from the main terms";
        std::set<qint32> seen;
        for (const auto* list : {&terms, &more})
            for (const qint32 id : *list)
                EXPECT_TRUE(id == KeywordSuggestions::SeparatorID || seen.insert(id).second) << id;
    }
    EXPECT_EQ(entries, 325u);
    EXPECT_EQ(furtherEntries, 156u);
    EXPECT_TRUE(KeywordSuggestions::TermIDsForType(Visual).empty());
    EXPECT_THROW(KeywordSuggestions::TermIDsForType(KeywordSuggestionType(3)), Exception);
}

} // namespace

} // namespace Velmora
