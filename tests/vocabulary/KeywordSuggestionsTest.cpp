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

TEST(KeywordSuggestions, EachCueCardHasAllItsKeywords) {
    // A cue card is a fixed list of keywords that the program suggests, such as those for the age of people. Some cards
    // show a part of their keywords only after a click on "More". The numbers include the gaps between groups of
    // keywords.
    const struct {
        KeywordSuggestionType card;
        size_t shownAtOnce;
        size_t shownAfterClick = 0;
    } cases[] = {
        {.card = Age, .shownAtOnce = 19, .shownAfterClick = 34},
        {.card = Women, .shownAtOnce = 33},
        {.card = Men, .shownAtOnce = 33},
        {.card = NumberOfPeople, .shownAtOnce = 20, .shownAfterClick = 4},
        {.card = Composition, .shownAtOnce = 33, .shownAfterClick = 14},
        {.card = Viewpoint, .shownAtOnce = 35, .shownAfterClick = 43},
        {.card = Pandemic, .shownAtOnce = 48, .shownAfterClick = 24},
        {.card = VideoTechnique, .shownAtOnce = 17},
        {.card = ImageTechnique, .shownAtOnce = 36, .shownAfterClick = 37},
        {.card = PositiveEmotions, .shownAtOnce = 26},
        {.card = NegativeEmotions, .shownAtOnce = 25},
    };

    EXPECT_EQ(KeywordSuggestions::CueCardTypes().size(), std::size(cases));
    for (const auto& [card, shownAtOnce, shownAfterClick] : cases) {
        EXPECT_EQ(KeywordSuggestions::TermIDsForType(card).size(), shownAtOnce) << "card " << int(card);
        EXPECT_EQ(KeywordSuggestions::MoreTermIDsForType(card).size(), shownAfterClick) << "card " << int(card);
    }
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
