#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class UtilTextTest : public TestWorld {};

TEST_F(UtilTextTest, ValuesReplacePlaceholdersWithTheirWidthAndFormat) {
    struct Case {
        const char* format;
        std::vector<FormatValue> values;
        const char* text;
    };

    const DateTime moment(2021, 7, 3, 16, 5);
    const Case cases[] = {
        {"{0} of {1}", {3, "many"}, "3 of many"},
        {"{1}{0}{1}", {QStringView(u"a"), QString("b")}, "bab"},
        {"{{{0}}}", {1}, "{1}"},
        {"[{0,4}|{1,-4}]", {7, "ab"}, "[   7|ab  ]"},
        {"{0} {0:D3} {1:D3}", {7, -7}, "7 007 -007"},
        {"{0} {0:F1} {0:N2}", {Decimal::FromLiteral("1234.50")}, "1234.50 1234.5 1,234.50"},
        {"{0} {0:F0}", {1234567}, "1234567 1234567"},
        {"{0} {0:N1}", {0.26}, "0.26 0.3"},
        {"{0:d}, {0:t}, {0:yyyy/MM}", {moment}, "7/3/2021, 4:05 PM, 2021/07"},
        {"{0}", {moment}, "7/3/2021 4:05 PM"},
        {"{a lone brace", {}, "{a lone brace"},
    };
    QLocale::setDefault(QLocale("en_US"));
    for (const auto& [format, values, text] : cases)
        // Later versions of Qt put a narrow space before "PM".
        EXPECT_EQ(Util::SafeFormat(format, values).replace(QChar(0x202F), ' ').toStdString(), text) << format;
    EXPECT_TRUE(Events().empty());

    QLocale::setDefault(QLocale("de_DE"));
    EXPECT_EQ(Util::SafeFormat("{0:N2} {1:d}", {1234.5, moment}), "1.234,50 03.07.2021");
    QLocale::setDefault(QLocale::c());
}

TEST_F(UtilTextTest, ATextWithAnInvalidPlaceholderStaysUnchangedAndIsReported) {
    const char* const formats[] = {"{1}", "{0", "0}", "{}", "{x}", "{-1}", "{0,x}", "{0:Q}", "{0,99999999}"};
    for (const char* const format : formats)
        EXPECT_EQ(Util::SafeFormat(format, {5}), format) << format;
    EXPECT_EQ(CountEvents(AppEvent::TextNotFormatted), int(std::size(formats)));
}

TEST_F(UtilTextTest, ASearchTextIsSplitIntoWordsAndQuotedPhrases) {
    struct Case {
        const char* text;
        QStringList words;
    };

    const Case cases[] = {
        {"  red   car ", {"red", "car"}},
        {"a \"red car\" b “blue sky”", {"a", "red car", "b", "blue sky"}},
        {"sea \"never closed", {"sea", "never closed"}},
        {" \" \" ", {}},
    };
    for (const auto& [text, words] : cases)
        EXPECT_EQ(Util::ParseFindString(text), words) << text;
}

TEST_F(UtilTextTest, FindsWholeWordsOnly) {
    struct Case {
        const char* text;
        const char* word;
        bool found;
    };

    const Case cases[] = {
        {.text = "Cat on a mat", .word = "cat", .found = true},
        {.text = "on a mat, cat", .word = "CAT", .found = true},
        {.text = "concatenate", .word = "cat", .found = false},
        {.text = "concatenate the cat", .word = "cat", .found = true},
        {.text = "a.b", .word = "a.b", .found = true},
        {.text = "axb", .word = "a.b", .found = false},
        {.text = "Über-Öl", .word = "öl", .found = true},
        {.text = "cat_5", .word = "cat", .found = false},
        {.text = "cat", .word = "", .found = true},
    };
    for (const auto& [text, word, found] : cases)
        EXPECT_EQ(Util::StringContainsWholeWord(text, word), found) << text << ": " << word;
}

TEST_F(UtilTextTest, TypedAndPastedTextIsSplitIntoKeywords) {
    struct Case {
        const char* text;
        QStringList keywords;
    };

    const Case cases[] = {
        {"Sun, Moon\r\nSTAR\nsun", {"sun", "moon", "star"}},
        {"one two three four five", {"one two three four five"}},
        {"one two three four five six", {"one", "two", "three", "four", "five", "six"}},
        {"a;b;c", {"a", "b", "c"}},
        {"a;b, c", {"ab", "c"}},
        {"\"red car\"\t海、空", {"red car", "海", "空"}},
        {"red car\tblue sky\tgreen tree\tsandy beach\twet dog;cat",
         {"red car", "blue sky", "green tree", "sandy beach", "wet dog", "cat"}},
        {" , \n ,, ", {}},
        // Text from web pages contains invisible characters.
        {"\u200Bchild\uFEFF, child, sea\u00ADside", {"child", "seaside"}},
        {"Cafe\u0301, u\u0308ber, café", {"café", "über"}},
        {"•\tbeach\n• old man of the sea\n·\u00A0sand\n•", {"beach", "old man of the sea", "sand"}},
        // E-mails and chat assistants mark lists and words.
        {"- beach\n– old dog\n* 24/7\n- -40 degrees", {"beach", "old dog", "24/7", "-40 degrees"}},
        {"Here you are:\n\n1. Beach\n2. Old dog\n\n10. 3D", {"here you are:", "beach", "old dog", "3d"}},
        {"1) **Beach**\r\n2) **Old dog**", {"beach", "old dog"}},
        {"- 1.\tbeach, sea\n- 2.\t“dune”", {"beach", "sea", "dune"}},
        {"**beach,** old dog, *sea*", {"beach", "old dog", "sea"}},
        {"“beach,” “old dog,” „Meer“, « mer »", {"beach", "old dog", "meer", "mer"}},
        {"#beach #4thofjuly #sea", {"beach", "4thofjuly", "sea"}},
        {"#beach", {"beach"}},
        {"Tags:\n#beach #sea", {"tags:", "beach", "sea"}},
        {"the #metoo movement", {"the #metoo movement"}},
        {"beach | old dog | sea", {"beach", "old dog", "sea"}},
        {"| beach |\n| old dog |", {"beach", "old dog"}},
        {"beach · old dog\u00A0/ sea; sun", {"beach", "old dog", "sea", "sun"}},
        {"beach; old dog;\nsea; sun\n", {"beach", "old dog", "sea", "sun"}},
        {"red car\nblue sky\ngreen tree\nold dog\nwet cat",
         {"red car", "blue sky", "green tree", "old dog", "wet cat"}},
        {"women’s health, rock ‘n’ roll", {"women's health", "rock 'n' roll"}},
    };
    for (const auto& [text, keywords] : cases)
        EXPECT_EQ(Util::ConditionKeywordString(text, true, QLocale("en")), keywords) << text;
    EXPECT_EQ(Util::ConditionKeywordString("IRMAK", true, QLocale("tr")), QStringList("ırmak"))
        << "The lower-case letters aren't Turkish";

    // These signs belong to the keywords. They stay in a single keyword, in a line and in a list.
    const QStringList withSigns = {"1. bundesliga", "2. bundesliga", "c#",     "24/7",  "3d",       "rock 'n' roll",
                                   "o'hare",        "50's",          "f*ck",   "f**k",  "and/or",   "-40 degrees",
                                   "m*a*s*h",       "#1 dad",        "apt #5", "1.5 l", "5* hotel", "_people_"};
    for (const QString& keyword : withSigns)
        EXPECT_EQ(Util::ConditionKeywordString(keyword, true, QLocale("en")), QStringList(keyword));
    EXPECT_EQ(Util::ConditionKeywordString(withSigns.join(u','), true, QLocale("en")), withSigns);
    EXPECT_EQ(Util::ConditionKeywordString(withSigns.sliced(1).join(u'\n'), true, QLocale("en")), withSigns.sliced(1));
}

TEST_F(UtilTextTest, ChineseJapaneseAndKoreanTextsAreRecognised) {
    for (const char* const text : {"abcカ", "漢", "한", "𠀀"})
        EXPECT_TRUE(Util::IsCJKText(text)) << text;
    for (const char* const text : {"", "ひらがな", "Ελλάδα Россия"})
        EXPECT_FALSE(Util::IsCJKText(text)) << text;
}

TEST_F(UtilTextTest, TheNextNameInASeriesGetsTheNextNumber) {
    const std::pair<const char*, const char*> cases[] = {
        {"Sea", "Sea 2"},
        {"Sea 9", "Sea 10"},
        {"Deep  sea 1", "Deep  sea 2"},
        {"2021", "2021 2"},
        {"Sea ", "Sea 2"},
        {"Abisko, December 2027", "Abisko, December 2027 2"},
        {"Abisko, December 2027 2", "Abisko, December 2027 3"},
    };
    for (const auto& [name, next] : cases)
        EXPECT_EQ(Util::AppendStringSuffix(name), next) << name;
}

TEST_F(UtilTextTest, PhraseNumbersInPagesAreReplacedWithTheirTexts) {
    EXPECT_EQ(Util::ReplaceTokens("<b>{{8}}</b> {{x}} {{{0}}} { }"), "<b>Privacy Policy</b> ? {?} { }");
    EXPECT_EQ(Util::ReplaceTokens("function f() { return {}; }"), "function f() { return {}; }");
    EXPECT_EQ(Util::PlurifyLabel(1, Phrase::PrivacyPolicy, Phrase::OtherTrademarks, true), "privacy policy");
}

} // namespace

} // namespace Velmora
