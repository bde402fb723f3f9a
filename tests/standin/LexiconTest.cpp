#include "StandIn/keywords/Lexicon.h"

#include "StandIn/SampleVocabulary.h"
#include "StandInTest.h"

namespace Velmora {
namespace {

using StandInLexicon = StandInTest;

// Joins in the order of the meanings, so the tests that compare the result also check that order.
// No meanings give an empty text.
std::string JoinTexts(const std::vector<Lexicon::Meaning>& meanings) {
    QStringList texts;
    for (const auto& meaning : meanings)
        texts << meaning.text;
    return texts.join(u", ").toStdString();
}

TEST_F(StandInLexicon, AKeywordLeadsToAllItsMeanings) {
    // An ambiguous word leads to all its terms, and the full text with its qualifier to just one:
    // "crane" gives two, "crane - wading bird" one. Plural and case don't matter, and an unknown
    // or empty word gives nothing.
    const struct {
        const char* keyword;
        const char* terms;
    } cases[] = {
        {.keyword = "Beach", .terms = "beach"},
        {.keyword = "dogs", .terms = "dog"},
        {.keyword = "wolves", .terms = "wolf"},
        {.keyword = "golden retriever", .terms = "golden retriever"},
        {.keyword = "beautiful", .terms = "beautiful"},
        {.keyword = "paris", .terms = "Paris"},
        {.keyword = "crane", .terms = "crane - lifting device, crane - wading bird"},
        {.keyword = "crane - wading bird", .terms = "crane - wading bird"},
        {.keyword = "Jaguars", .terms = "jaguar - big cat, jaguar - sports car, jaguar - Aztec warrior"},
        {.keyword = "xqzzy", .terms = ""},
        {.keyword = "", .terms = ""},
        {.keyword = "灯台", .terms = ""},
    };

    for (const auto& [keyword, terms] : cases)
        EXPECT_EQ(JoinTexts(Lexicon::LookUp(keyword, "en")), terms) << keyword;
    EXPECT_EQ(JoinTexts(Lexicon::LookUp("strand", "de")), "Strand");
    EXPECT_EQ(Lexicon::LookUp("strand", "de").at(0).id, Lexicon::LookUp("beach", "en").at(0).id)
        << "the German and the English word are different terms";
    constexpr int IDInColorSuggestions = 62184;
    EXPECT_EQ(Lexicon::LookUp("red", "en").at(0).id, IDInColorSuggestions);
}

// Before the program sends a term to the portal, it looks up the term's text. This must lead to the same term.
TEST_F(StandInLexicon, EachTermIsFoundByItsOwnText) {
    // The count must be exactly 1, so a term that is found twice fails as well as one that is
    // missing.
    for (const auto& entry : SampleVocabulary::Entries())
        for (const auto& [text, locale] : {std::pair{entry.english, "en"}, {entry.german, "de"}})
            EXPECT_EQ(std::ranges::count(Lexicon::LookUp(text, locale), entry.id, &Lexicon::Meaning::id), 1)
                << text.toStdString();
    for (const char* word :
         {"bank", "apple", "jaguar", "t-shirt", "bass", "new york", "turkey", "zoology", "aardvark"}) {
        // These words are looked up first, and then the text of each meaning is looked up again.
        // The ID must be among the results once.
        const auto meanings = Lexicon::LookUp(word, "en");
        EXPECT_FALSE(meanings.empty()) << word;
        for (const auto& meaning : meanings)
            EXPECT_EQ(std::ranges::count(Lexicon::LookUp(meaning.text, "en"), meaning.id, &Lexicon::Meaning::id), 1)
                << word;
    }
}

TEST_F(StandInLexicon, TheDownloadedVocabularyContainsTheTermsThatLookupsFind) {
    const auto vocabulary = Lexicon::GetVocabulary();
    EXPECT_GT(vocabulary.size(), 100'000) << "the words of the dictionary are missing";
    for (const char* word : {"crane", "beautiful", "beach", "paris", "skydive"})
        for (const auto& meaning : Lexicon::LookUp(word, "en"))
            EXPECT_EQ(vocabulary[meaning.id].Text, meaning.text);
}

TEST_F(StandInLexicon, ThePortalLooksUpAndSuggestsKeywords) {
    const QJsonObject found =
        CallPortal("GET", "keywords/lookup?submission_type=lumbre_photo&keywords=Copy+space,a%2Cb,c%2B%2B")["keywords"]
            .toObject();
    // The list must be split at its plain commas before it is decoded. "a%2Cb" then stays one
    // keyword, "a,b", a plus sign becomes a space, and "%2B" becomes a plus sign.
    EXPECT_EQ(found.keys(), (QStringList{"Copy space", "a,b", "c++"})) << "the list of keywords was decoded wrongly";
    EXPECT_EQ(found["Copy space"][0]["term"], "copy space");
    EXPECT_EQ(found["a,b"], QJsonArray());

    QStringList suggested;
    for (const QJsonValue term :
         CallPortal("GET", "keywords/suggestions?submission_type=lumbre_photo&phrase=The+golden+retriever+and+tulips")
             .ToArray())
        suggested << term["term"].toString();
    // The phrase's own terms come first, in the order of the phrase and in their basic form:
    // "tulips" gives "tulip". Broader terms may follow anywhere after them.
    EXPECT_EQ(suggested.mid(0, 2), (QStringList{"golden retriever", "tulip"}));
    EXPECT_TRUE(suggested.contains("retriever")) << "the broader term is missing";
}

} // namespace
} // namespace Velmora
