#include "StandIn/SampleVocabulary.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandInTest.h"

namespace Velmora {
namespace {

using SimulatedKeywordsTest = StandInTest;

std::string JoinTexts(const std::vector<Lexicon::Meaning>& meanings) {
    QStringList texts;
    for (const auto& meaning : meanings)
        texts << meaning.text;
    return texts.join(u", ").toStdString();
}

TEST_F(SimulatedKeywordsTest, AKeywordLeadsToAllItsMeanings) {
    // The agency's vocabulary has a term for each meaning of a word.
    const struct {
        const char* label;
        const char* keyword;
        const char* terms;
    } cases[] = {
        {.label = "capital letter", .keyword = "Beach", .terms = "beach"},
        {.label = "plural", .keyword = "dogs", .terms = "dog"},
        {.label = "irregular plural", .keyword = "wolves", .terms = "wolf"},
        {.label = "two words", .keyword = "golden retriever", .terms = "golden retriever"},
        {.label = "adjective", .keyword = "beautiful", .terms = "beautiful"},
        {.label = "place in lower case", .keyword = "paris", .terms = "Paris"},
        {.label = "two meanings", .keyword = "crane", .terms = "crane - lifting device, crane - wading bird"},
        {.label = "one chosen meaning", .keyword = "crane - wading bird", .terms = "crane - wading bird"},
        {.label = "plural with three meanings",
         .keyword = "Jaguars",
         .terms = "jaguar - big cat, jaguar - sports car, jaguar - Aztec warrior"},
        {.label = "unknown word", .keyword = "xqzzy", .terms = ""},
        {.label = "no word", .keyword = "", .terms = ""},
        {.label = "word of another language", .keyword = "灯台", .terms = ""},
    };

    for (const auto& [label, keyword, terms] : cases)
        EXPECT_EQ(JoinTexts(Lexicon::LookUp(keyword, "en")), terms) << label;
}

TEST_F(SimulatedKeywordsTest, ATermHasTheSameIDInAllLanguages) {
    const auto german = Lexicon::LookUp("strand", "de"), english = Lexicon::LookUp("beach", "en");
    EXPECT_EQ(JoinTexts(german), "Strand");
    EXPECT_EQ(german.at(0).id, english.at(0).id);
}

TEST_F(SimulatedKeywordsTest, TheTermForRedHasTheIDThatTheProgramUsesInItsColorSuggestions) {
    constexpr int IDInColorSuggestions = 62184;
    EXPECT_EQ(Lexicon::LookUp("red", "en").at(0).id, IDInColorSuggestions);
}

TEST_F(SimulatedKeywordsTest, EachTermIsFoundByItsOwnText) {
    // Before the program sends a term to the portal, it looks up the term's text. This must lead to the same term.
    const auto isFoundByText = [](int id, const QString& text, const char* language) {
        return std::ranges::count(Lexicon::LookUp(text, language), id, &Lexicon::Meaning::id) == 1;
    };
    for (const auto& entry : SampleVocabulary::Entries()) {
        EXPECT_TRUE(isFoundByText(entry.id, entry.english, "en")) << entry.english.toStdString();
        EXPECT_TRUE(isFoundByText(entry.id, entry.german, "de")) << entry.german.toStdString();
    }
    for (const char* word :
         {"bank", "apple", "jaguar", "t-shirt", "bass", "new york", "turkey", "zoology", "aardvark"}) {
        const auto meanings = Lexicon::LookUp(word, "en");
        EXPECT_FALSE(meanings.empty()) << word;
        for (const auto& meaning : meanings)
            EXPECT_TRUE(isFoundByText(meaning.id, meaning.text, "en")) << meaning.text.toStdString();
    }
}

TEST_F(SimulatedKeywordsTest, TheDownloadedVocabularyContainsTheTermsThatLookupsFind) {
    const auto vocabulary = Lexicon::GetVocabulary();
    EXPECT_GT(vocabulary.size(), 100'000) << "the words of the dictionary are missing";
    for (const char* word : {"crane", "beautiful", "beach", "paris", "skydive"})
        for (const auto& meaning : Lexicon::LookUp(word, "en"))
            EXPECT_EQ(vocabulary[meaning.id].Text, meaning.text);
}

TEST_F(SimulatedKeywordsTest, ThePortalLooksUpSeveralKeywordsAtOnce) {
    // The keywords are separated by commas. Those that contain a comma or a plus sign are encoded.
    const QJsonObject found =
        CallPortal("GET", "keywords/lookup?submission_type=lumbre_photo&keywords=Copy+space,a%2Cb,c%2B%2B")["keywords"]
            .toObject();
    EXPECT_EQ(found.keys(), (QStringList{"Copy space", "a,b", "c++"}));
    EXPECT_EQ(found["Copy space"][0]["term"], "copy space");
    EXPECT_EQ(found["a,b"], QJsonArray()) << "an unknown keyword must have an empty list of terms";
}

TEST_F(SimulatedKeywordsTest, ThePortalSuggestsKeywordsForASentence) {
    QStringList suggested;
    for (const QJsonValue term :
         CallPortal("GET", "keywords/suggestions?submission_type=lumbre_photo&phrase=The+golden+retriever+and+tulips")
             .ToArray())
        suggested << term["term"].toString();
    EXPECT_EQ(suggested.mid(0, 2), (QStringList{"golden retriever", "tulip"}));
    EXPECT_TRUE(suggested.contains("retriever")) << "the broader term is missing";
}

} // namespace
} // namespace Velmora
