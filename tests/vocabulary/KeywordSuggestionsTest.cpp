#include "vocabulary/KeywordSuggestions.h"

#include "base/Exception.h"

#include <gtest/gtest.h>

#include <set>

namespace Velmora {

namespace {

using enum KeywordSuggestionType;

TEST(KeywordSuggestions, ANewAccountSeesAllSuggestionsExceptThoseForTechniquesAndEmotions) {
    const KeywordSuggestions wanted;
    for (const auto type : KeywordSuggestions::AllTypes) {
        const bool isHidden =
            type == VideoTechnique || type == ImageTechnique || type == PositiveEmotions || type == NegativeEmotions;
        EXPECT_EQ(wanted.IsTypeSet(type), !isHidden) << int(type);
    }
}

TEST(KeywordSuggestions, TheChosenSuggestionsAreStoredAsBitsThatNeverChange) {
    // The settings contain a bit for each type of suggestions. The bit of Age is 0x4, and that of VideoTechnique
    // 0x10000.
    KeywordSuggestions wanted;
    EXPECT_EQ(wanted.TypeBank, 0x0FFFF);
    wanted.SetType(Age, false);
    EXPECT_EQ(wanted.TypeBank, 0x0FFFB);
    wanted.SetType(VideoTechnique, true);
    EXPECT_EQ(wanted.TypeBank, 0x1FFFB);
}

TEST(KeywordSuggestions, SwitchingOneOptionOffLeavesTheOtherOn) {
    KeywordSuggestions wanted;
    wanted.SetOption(KeywordSuggestionOption::ShowMore, false);
    EXPECT_FALSE(wanted.IsOptionSet(KeywordSuggestionOption::ShowMore));
    EXPECT_TRUE(wanted.IsOptionSet(KeywordSuggestionOption::Popularity));
}

// A cue card is a fixed list of keywords that the program suggests, such as those for the number of people.

TEST(KeywordSuggestions, NoCueCardSuggestsTheSameKeywordTwice) {
    for (const auto type : KeywordSuggestions::CueCardTypes()) {
        std::set<qint32> termIDs;
        for (const auto* list :
             {&KeywordSuggestions::TermIDsForType(type), &KeywordSuggestions::MoreTermIDsForType(type)})
            for (const qint32 id : *list)
                EXPECT_TRUE(id == KeywordSuggestions::SeparatorID || termIDs.insert(id).second)
                    << "card " << int(type) << ", term " << id;
    }
}

TEST(KeywordSuggestions, ASeparatorIsBetweenTheMainAndTheFurtherKeywordsOfACueCard) {
    for (const auto type : KeywordSuggestions::CueCardTypes())
        if (const auto& further = KeywordSuggestions::MoreTermIDsForType(type); !further.empty())
            EXPECT_EQ(further.front(), KeywordSuggestions::SeparatorID) << int(type);
}

TEST(KeywordSuggestions, TheCueCardsHaveAllTheirKeywords) {
    // These numbers include the separators.
    constexpr size_t CardCount = 11, MainKeywords = 325, FurtherKeywords = 156;
    const auto cards = KeywordSuggestions::CueCardTypes();
    size_t main = 0, further = 0;
    for (const auto type : cards) {
        main += KeywordSuggestions::TermIDsForType(type).size();
        further += KeywordSuggestions::MoreTermIDsForType(type).size();
    }
    EXPECT_EQ(cards.size(), CardCount);
    EXPECT_EQ(main, MainKeywords);
    EXPECT_EQ(further, FurtherKeywords);
}

TEST(KeywordSuggestions, OnlyCueCardsHaveFixedKeywords) {
    // A cue card, such as that for the age of people, always suggests the same keywords. The program makes all other
    // suggestions for the selected pictures.
    EXPECT_FALSE(KeywordSuggestions::TermIDsForType(Age).empty());
    EXPECT_TRUE(KeywordSuggestions::TermIDsForType(Visual).empty());
}

TEST(KeywordSuggestions, AnUnknownTypeOfSuggestionsThrows) {
    constexpr auto UnknownType = KeywordSuggestionType(3);
    EXPECT_THROW(KeywordSuggestions::TermIDsForType(UnknownType), Exception);
}

} // namespace

} // namespace Velmora
