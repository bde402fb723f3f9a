/*
 * Checks the text helpers of Util: filling placeholders, splitting searches and keywords, finding
 * whole words, numbering names and inserting phrases into pages. Larger tests keep inputs and
 * expected results in a table, loop over it and add the input to the failure message where it
 * helps. The keyword tests go through one helper of the fixture, which fixes the guessing of
 * separators and picks the language. The format tests also depend on the default locale, which the
 * fixture resets, and on the events it records: an invalid placeholder must leave one, a valid
 * text none.
 */
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class UtilTextTest : public TestWorld {
protected:
    // The default locale belongs to the whole process, so a German or US locale set by one test
    // would change the numbers and dates of the next. The destructor also runs after a failed
    // expectation.
    ~UtilTextTest() override { QLocale::setDefault(QLocale::c()); }

    /// Returns the keywords that an asset gets if the user types or pastes this text.
    static QStringList SplitIntoKeywords(const QString& text, const char* language = "en") {
        // The expectations for semicolons, tabs, bars and spaces below hold with guessing switched
        // on.
        constexpr bool GuessSeparators = true;
        return Util::ConditionKeywordString(text, GuessSeparators, QLocale(language));
    }
};

// The loops unpack this struct by position, so the order of the fields must match the names in
// their structured bindings.
struct TextWithKeywords {
    const char* text;
    QStringList keywords;
};

TEST_F(UtilTextTest, ValuesReplaceThePlaceholdersOfAText) {
    // Indexes start at 0, and one list can mix numbers and texts.
    EXPECT_EQ(Util::SafeFormat("{0} of {1}", {3, "many"}), "3 of many");
    // Values can be used in any order and more than once: value 1 is "b" and value 0 is "a", which
    // gives b, a, b.
    EXPECT_EQ(Util::SafeFormat("{1}{0}{1}", {QStringView(u"a"), QString("b")}), "bab");
    // The text is read as "{{", "{0}" and "}}", which become "{", "1" and "}".
    EXPECT_EQ(Util::SafeFormat("{{{0}}}", {1}), "{1}") << "two braces stand for one in the text";
    EXPECT_TRUE(Events().empty());
}

TEST_F(UtilTextTest, WithoutValuesATextStaysUnchanged) {
    // With an empty list of values, even a brace that is never closed is no error. The test of
    // invalid placeholders below passes a value, and there "{0" is reported.
    EXPECT_EQ(Util::SafeFormat("{a lone brace", {}), "{a lone brace");
    EXPECT_TRUE(Events().empty());
}

TEST_F(UtilTextTest, APlaceholderCanHaveAWidth) {
    // With a positive width, the value is aligned to the right, and with a negative one to the left.
    EXPECT_EQ(Util::SafeFormat("[{0,4}|{1,-4}]", {7, "ab"}), "[   7|ab  ]");
}

TEST_F(UtilTextTest, APlaceholderCanHaveTheFormatOfANumber) {
    QLocale::setDefault(QLocale("en_US"));
    const Decimal amount = Decimal::FromLiteral("1234.50");
    // The minus sign doesn't count as a digit, so -7 gets two zeros like 7 does.
    EXPECT_EQ(Util::SafeFormat("{0} {0:D3} {1:D3}", {7, -7}), "7 007 -007") << "D: at least this many digits";
    // Without a format, the decimal keeps its final zero and gets no group separators, even in the
    // US locale.
    EXPECT_EQ(Util::SafeFormat("{0} {0:F1}", {amount}), "1234.50 1234.5") << "F: this many decimal places";
    EXPECT_EQ(Util::SafeFormat("{0:N2}", {amount}), "1,234.50") << "N: like F, with group separators";
    EXPECT_EQ(Util::SafeFormat("{0} {0:F0}", {1234567}), "1234567 1234567");
    // The value is rounded and not cut off: 0.26 becomes 0.3, not 0.2.
    EXPECT_EQ(Util::SafeFormat("{0} {0:N1}", {0.26}), "0.26 0.3");
}

TEST_F(UtilTextTest, APlaceholderCanHaveTheFormatOfADate) {
    QLocale::setDefault(QLocale("en_US"));
    const DateTime moment(2021, 7, 3, 16, 5);
    const auto format = [&](const char* text) {
        // Later versions of Qt put a narrow space before "PM".
        constexpr QChar NarrowSpace = u'\u202F';
        return Util::SafeFormat(text, {moment}).replace(NarrowSpace, ' ');
    };
    // Without a format, a date comes with its time; "d" and "t" select one of the two. 16:05 is
    // 4:05 PM in the US locale.
    EXPECT_EQ(format("{0}"), "7/3/2021 4:05 PM");
    EXPECT_EQ(format("{0:d}"), "7/3/2021");
    EXPECT_EQ(format("{0:t}"), "4:05 PM");
    // Longer formats are patterns, in which "MM" is the month with two digits.
    EXPECT_EQ(format("{0:yyyy/MM}"), "2021/07");
    EXPECT_TRUE(Events().empty());
}

TEST_F(UtilTextTest, NumbersAndDatesInATextHaveTheFormatOfTheUsersLocale) {
    QLocale::setDefault(QLocale("de_DE"));
    // In German, the point separates groups and the comma the decimals. N2 also fills up the
    // second decimal place, so 1234.5 ends in ",50".
    EXPECT_EQ(Util::SafeFormat("{0:N2} {1:d}", {1234.5, DateTime(2021, 7, 3)}), "1.234,50 03.07.2021");
}

TEST_F(UtilTextTest, ATextWithAnInvalidPlaceholderStaysUnchangedAndIsReported) {
    // The last format is well formed, but its width is too large to be accepted, so the text isn't
    // padded to that length.
    const char* const formats[] = {"{1}", "{0", "0}", "{}", "{x}", "{-1}", "{0,x}", "{0:Q}", "{0,99999999}"};
    // There is only one value, so the placeholder {1} is invalid, too.
    for (const char* const format : formats)
        EXPECT_EQ(Util::SafeFormat(format, {5}), format);
    // Each of the nine formats has to leave exactly one event. A missing or a doubled report
    // changes the sum.
    EXPECT_EQ(CountEvents(AppEvent::TextNotFormatted), int(std::size(formats)));
}

TEST_F(UtilTextTest, ASearchTextIsSplitIntoWordsAndQuotedPhrases) {
    // Spaces at the ends or in a row don't produce empty words.
    EXPECT_EQ(Util::ParseFindString("  red   car "), QStringList({"red", "car"}));
    EXPECT_EQ(Util::ParseFindString("a \"red car\" b “blue sky”"), QStringList({"a", "red car", "b", "blue sky"}));
    // Without a closing quote, the phrase reaches to the end of the text.
    EXPECT_EQ(Util::ParseFindString("sea \"never closed"), QStringList({"sea", "never closed"}));
    // A quoted phrase of nothing but a space is dropped, too.
    EXPECT_EQ(Util::ParseFindString(" \" \" "), QStringList());
}

TEST_F(UtilTextTest, AWholeWordIsFoundInAnyCaseButNotInsideAnotherWord) {
    const struct {
        const char* text;
        const char* word;
        bool isFound;
    } cases[] = {
        {.text = "Cat on a mat", .word = "cat", .isFound = true},
        {.text = "on a mat, cat", .word = "CAT", .isFound = true},
        {.text = "concatenate", .word = "cat", .isFound = false},
        {.text = "concatenate the cat", .word = "cat", .isFound = true},
        {.text = "Über-Öl", .word = "öl", .isFound = true},
        {.text = "cat_5", .word = "cat", .isFound = false},
        // The point is no placeholder for any character.
        {.text = "a.b", .word = "a.b", .isFound = true},
        {.text = "axb", .word = "a.b", .isFound = false},
        // An empty search finds everything.
        {.text = "cat", .word = "", .isFound = true},
    };

    // An underscore belongs to a word, so "cat" isn't found in "cat_5", but a hyphen ends one, so
    // "öl" is found in "Über-Öl". In "concatenate the cat", the search has to go on after the
    // first match, which lies inside a word.
    for (const auto& [text, word, isFound] : cases)
        EXPECT_EQ(Util::StringContainsWholeWord(text, word), isFound) << text << ": " << word;
}

TEST_F(UtilTextTest, CommasAndLineBreaksSeparateKeywords) {
    // Keywords come out in small letters and in the order of their first appearance, and "sun" is
    // dropped as a duplicate of "Sun". The third text has ten words, but its line breaks already
    // separate it, so the spaces inside "red car" stay.
    const TextWithKeywords cases[] = {
        {.text = "Sun, Moon\r\nSTAR\nsun", .keywords = {"sun", "moon", "star"}},
        {.text = "\"red car\"\t海、空", .keywords = {"red car", "海", "空"}},
        {.text = "red car\nblue sky\ngreen tree\nold dog\nwet cat",
         .keywords = {"red car", "blue sky", "green tree", "old dog", "wet cat"}},
        {.text = " , \n ,, ", .keywords = {}},
    };
    for (const auto& [text, keywords] : cases)
        EXPECT_EQ(SplitIntoKeywords(text), keywords) << text;
}

TEST_F(UtilTextTest, SpacesSeparateKeywordsOnlyInATextOfMoreThanFiveWords) {
    // A QStringList made from one string has that single element: five words remain one phrase,
    // and the sixth word in the next check makes the spaces separators.
    EXPECT_EQ(SplitIntoKeywords("one two three four five"), QStringList("one two three four five"));
    EXPECT_EQ(SplitIntoKeywords("one two three four five six"),
              QStringList({"one", "two", "three", "four", "five", "six"}));
}

TEST_F(UtilTextTest, OtherSignsSeparateKeywordsIfTheTextHasNoCommas) {
    // The slash separates here because it has spaces around it, one of them a no-break space. In
    // "24/7" and "and/or" further below, it stays. Bars at the start and end of a line leave no
    // empty keywords.
    const TextWithKeywords cases[] = {
        {.text = "a;b;c", .keywords = {"a", "b", "c"}},
        // Beside a comma, a semicolon is only removed.
        {.text = "a;b, c", .keywords = {"ab", "c"}},
        {.text = "beach | old dog | sea", .keywords = {"beach", "old dog", "sea"}},
        {.text = "| beach |\n| old dog |", .keywords = {"beach", "old dog"}},
        {.text = "beach · old dog\u00A0/ sea; sun", .keywords = {"beach", "old dog", "sea", "sun"}},
        {.text = "beach; old dog;\nsea; sun\n", .keywords = {"beach", "old dog", "sea", "sun"}},
        {.text = "red car\tblue sky\tgreen tree\tsandy beach\twet dog;cat",
         .keywords = {"red car", "blue sky", "green tree", "sandy beach", "wet dog", "cat"}},
    };
    for (const auto& [text, keywords] : cases)
        EXPECT_EQ(SplitIntoKeywords(text), keywords) << text;
}

TEST_F(UtilTextTest, InvisibleCharactersFromWebPagesAreRemovedFromKeywords) {
    // The invisible characters must be gone before duplicates are compared, or "child" would
    // appear twice. Removing the soft hyphen joins "sea" and "side".
    EXPECT_EQ(SplitIntoKeywords("\u200Bchild\uFEFF, child, sea\u00ADside"), QStringList({"child", "seaside"}));
}

// A letter followed by a combining accent has to become the single character, so that both
// spellings of "café" compare as equal.
TEST_F(UtilTextTest, AKeywordIsAddedOnceHoweverItsAccentsAreStored) {
    // The first two accents are characters of their own.
    EXPECT_EQ(SplitIntoKeywords("Cafe\u0301, u\u0308ber, café"), QStringList({"café", "über"}));
}

TEST_F(UtilTextTest, BulletsAndNumbersOfAListAreRemovedFromKeywords) {
    // Only the mark of the list goes: "- -40 degrees" keeps its second dash, and "10. 3D" keeps
    // its 3. A mark can be a bullet and a number together, as in "- 1.", and a bullet with nothing
    // behind it gives no keyword.
    const TextWithKeywords cases[] = {
        {.text = "•\tbeach\n• old man of the sea\n·\u00A0sand\n•", .keywords = {"beach", "old man of the sea", "sand"}},
        {.text = "- beach\n– old dog\n* 24/7\n- -40 degrees", .keywords = {"beach", "old dog", "24/7", "-40 degrees"}},
        {.text = "Here you are:\n\n1. Beach\n2. Old dog\n\n10. 3D",
         .keywords = {"here you are:", "beach", "old dog", "3d"}},
        {.text = "- 1.\tbeach, sea\n- 2.\t“dune”", .keywords = {"beach", "sea", "dune"}},
    };
    for (const auto& [text, keywords] : cases)
        EXPECT_EQ(SplitIntoKeywords(text), keywords) << text;
}

// A comma inside the marks still separates, so a keyword can have marks on one side only, like
// "**beach".
TEST_F(UtilTextTest, StarsAndQuotesAroundAKeywordAreRemoved) {
    // E-mails and chat assistants mark words with stars.
    const TextWithKeywords cases[] = {
        {.text = "1) **Beach**\r\n2) **Old dog**", .keywords = {"beach", "old dog"}},
        {.text = "**beach,** old dog, *sea*", .keywords = {"beach", "old dog", "sea"}},
        {.text = "“beach,” “old dog,” „Meer“, « mer »", .keywords = {"beach", "old dog", "meer", "mer"}},
    };
    for (const auto& [text, keywords] : cases)
        EXPECT_EQ(SplitIntoKeywords(text), keywords) << text;
}

TEST_F(UtilTextTest, CurvedApostrophesInKeywordsBecomeStraightOnes) {
    // The quotes around the n stay because they are inside the keyword.
    EXPECT_EQ(SplitIntoKeywords("women’s health, rock ‘n’ roll"), QStringList({"women's health", "rock 'n' roll"}));
}

TEST_F(UtilTextTest, HashtagsBecomeKeywordsUnlessTheyAreInTheMiddleOfAPhrase) {
    // Three hashtags are split at their spaces although the text has fewer than six words.
    const TextWithKeywords cases[] = {
        {.text = "#beach", .keywords = {"beach"}},
        {.text = "#beach #4thofjuly #sea", .keywords = {"beach", "4thofjuly", "sea"}},
        {.text = "Tags:\n#beach #sea", .keywords = {"tags:", "beach", "sea"}},
        {.text = "the #metoo movement", .keywords = {"the #metoo movement"}},
    };
    for (const auto& [text, keywords] : cases)
        EXPECT_EQ(SplitIntoKeywords(text), keywords) << text;
}

TEST_F(UtilTextTest, SignsThatBelongToAKeywordAreNotRemoved) {
    // Each of these resembles something that other tests expect to be removed: a list number, a
    // bullet, a star, a hashtag or a quote. They are in small letters already and all different,
    // so the result must equal the input.
    const QStringList keywords = {"1. bundesliga", "2. bundesliga", "c#",     "24/7",  "3d",       "rock 'n' roll",
                                  "o'hare",        "50's",          "f*ck",   "f**k",  "and/or",   "-40 degrees",
                                  "m*a*s*h",       "#1 dad",        "apt #5", "1.5 l", "5* hotel", "_people_"};
    for (const QString& keyword : keywords)
        EXPECT_EQ(SplitIntoKeywords(keyword), QStringList(keyword));
    // Here "1. bundesliga" and "2. bundesliga" share one line, so they don't look like a list.
    EXPECT_EQ(SplitIntoKeywords(keywords.join(u',')), keywords);
    // Two lines with the numbers 1 and 2 would look like a numbered list. So leave out the first keyword.
    const QStringList list = keywords.sliced(1);
    EXPECT_EQ(SplitIntoKeywords(list.join(u'\n')), list);
}

TEST_F(UtilTextTest, KeywordsGetTheSmallLettersOfTheirLanguage) {
    // With the default language of the helper, the result would be "irmak".
    EXPECT_EQ(SplitIntoKeywords("IRMAK", "tr"), QStringList("ırmak"))
        << "in Turkish, \"ı\" is the small letter of \"I\"";
}

TEST_F(UtilTextTest, ATextWithChineseKoreanOrJapaneseSignsIsRecognized) {
    // One such sign among Latin letters is enough. The last text is a single character that takes
    // two UTF-16 units in a QString, so looking at single units wouldn't recognize it.
    for (const char* const text : {"abcカ", "漢", "한", "𠀀"})
        EXPECT_TRUE(Util::IsCJKText(text)) << text;
    // The Japanese script Hiragana doesn't count.
    for (const char* const text : {"", "ひらがな", "Ελλάδα Россия"})
        EXPECT_FALSE(Util::IsCJKText(text)) << text;
}

TEST_F(UtilTextTest, TheNextNameInASeriesGetsTheNextNumber) {
    const struct {
        const char* name;
        const char* next;
    } cases[] = {
        {.name = "Sea", .next = "Sea 2"},
        {.name = "Sea ", .next = "Sea 2"},
        {.name = "Sea 9", .next = "Sea 10"},
        {.name = "Deep  sea 1", .next = "Deep  sea 2"},
        // A year is part of the name.
        {.name = "2021", .next = "2021 2"},
        {.name = "Abisko, December 2027", .next = "Abisko, December 2027 2"},
        {.name = "Abisko, December 2027 2", .next = "Abisko, December 2027 3"},
    };

    // A name without a number counts as the first, so the next one gets a 2. A space at the end
    // isn't doubled, but double spaces inside the name stay.
    for (const auto& [name, next] : cases)
        EXPECT_EQ(Util::AppendStringSuffix(name), next);
}

TEST_F(UtilTextTest, ThePhraseWithTheNumberInDoubleBracesIsInsertedIntoAPage) {
    // The page text below contains the number itself. If the order of the phrases changes, the
    // build stops here.
    static_assert(int(Phrase::PrivacyPolicy) == 8);
    EXPECT_EQ(Util::ReplaceTokens("<b>{{8}}</b>"), "<b>Privacy Policy</b>");
    // An unknown phrase becomes a question mark. Of three braces, the inner two belong to the
    // placeholder and the outer one stays.
    EXPECT_EQ(Util::ReplaceTokens("{{x}} {{{0}}}"), "? {?}") << "there are no such phrases";
    EXPECT_EQ(Util::ReplaceTokens("function f() { return {}; }"), "function f() { return {}; }")
        << "single braces belong to the scripts of the page";
}

TEST_F(UtilTextTest, ALabelForOneItemIsInTheSingular) {
    constexpr bool InLowerCase = true;
    EXPECT_EQ(Util::PlurifyLabel(1, Phrase::Asset, Phrase::Assets, InLowerCase), "asset");
    EXPECT_EQ(Util::PlurifyLabel(2, Phrase::Asset, Phrase::Assets, InLowerCase), "assets");
}

} // namespace

} // namespace Velmora
