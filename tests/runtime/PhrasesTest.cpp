/*
 * Checks how the program finds its texts: in the chosen language, else in English, else as a
 * question mark with a report. Each line of a phrase file is one text, and the number of the line
 * is that of the phrase. The tests write small files into a temporary folder, create Phrases,
 * which starts with the English texts, and may then switch the language with Load or Reset. Files
 * must be in place before the object reads them.
 */
#include "runtime/Phrases.h"

#include "backend/RuntimeItems.h"
#include "runtime/AppEvent.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "support/TestWorld.h"

#include <QDir>

namespace Velmora {

namespace {

class PhrasesTest : public TestWorld {
protected:
    // From here on, phrase files are looked up in the temporary folder of the test.
    PhrasesTest() { Env::Current().ResourcePath = GetTempPath(); }

    static void WriteFile(const QString& path, const QByteArray& content) {
        QFile file(path);
        // ASSERT_TRUE leaves only this function if it fails, which is why the function must return
        // void. The test itself goes on.
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }

    /// Writes the file with the program's texts in this language. Its first line is the phrase with the number 0.
    void WritePhraseFile(const QString& language, const QByteArray& texts) {
        WriteFile(GetTempPath("text" + language + ".txt"), texts);
    }

    /// Installs a newer file with the English texts, as if the program had downloaded it.
    static void InstallDownloadedEnglishTexts(const QByteArray& texts) {
        // The folder must exist before the file can be written, and the scan comes last so that it
        // finds the file.
        QDir().mkpath(Env::DataPathRuntime());
        WriteFile(Env::DataPathRuntime() + "/texten-2.txt", texts);
        Singleton<RuntimeItems>::Instance().ScanFolder();
    }
};

TEST_F(PhrasesTest, ATextThatALanguageLacksIsShownInEnglish) {
    WritePhraseFile("en", "zero\none\n\nthree\n");
    // The second line is empty, and there is no fourth one.
    WritePhraseFile("de", "null\n\nzwei\n");
    Phrases phrases;
    phrases.Load("de");
    // The lookup falls back for each phrase by itself: 1 has an empty German line and 3 has none,
    // but 0 and 2 stay German.
    EXPECT_EQ(phrases[Phrase(0)], "null");
    EXPECT_EQ(phrases[Phrase(1)], "one");
    EXPECT_EQ(phrases[Phrase(2)], "zwei");
    EXPECT_EQ(phrases[Phrase(3)], "three");
    EXPECT_TRUE(Events().empty()) << "a missing translation isn't an error";
}

TEST_F(PhrasesTest, ATextThatNoLanguageHasIsAQuestionMarkAndReportedOnce) {
    WritePhraseFile("en", "zero\n");
    const Phrases phrases;
    constexpr auto BeforeTheFirst = Phrase(-1), AfterTheLast = Phrase(1);
    for (const auto missing : {BeforeTheFirst, AfterTheLast, AfterTheLast, AfterTheLast})
        EXPECT_EQ(phrases[missing], "?");
    // Of the four lookups, three ask for the same phrase.
    EXPECT_EQ(CountEvents(AppEvent::PhraseMissing), 2) << "there must be one report for each of the two phrases";
}

TEST_F(PhrasesTest, FilesMayHaveAByteOrderMarkAndTheLineEndsOfWindowsAndOldMacs) {
    constexpr auto ByteOrderMark = "\xEF\xBB\xBF";
    // The pair \r\n must count as one line end. If it counted as two, an empty line would move
    // "one" to number 2.
    WritePhraseFile("en", ByteOrderMark + QByteArray("zero\r\none\rtwo\n"));
    const Phrases phrases;
    EXPECT_EQ(phrases[Phrase(0)], "zero");
    EXPECT_EQ(phrases[Phrase(1)], "one");
    EXPECT_EQ(phrases[Phrase(2)], "two");
}

TEST_F(PhrasesTest, ALanguageWithoutAFileUsesTheEnglishTextsAndIsReported) {
    WritePhraseFile("en", "zero\n");
    Phrases phrases;
    int languageChanges = 0;
    const Connection onChanged = phrases.LanguageChanged.connect([&] { ++languageChanges; });
    // The event is expected even though the texts stay English.
    phrases.Reset("nl");
    EXPECT_EQ(phrases[Phrase(0)], "zero");
    EXPECT_EQ(Events(), std::vector{AppEvent::PhrasesNotLoaded});
    EXPECT_EQ(languageChanges, 1) << "the windows must show their texts again";
}

TEST_F(PhrasesTest, FrenchLabelsHaveASpaceBeforeTheColon) {
    WritePhraseFile("en", "Name\n");
    WritePhraseFile("fr", "Nom\n");
    Phrases phrases;
    phrases.Load("fr");
    // No line break is allowed at this space.
    EXPECT_EQ(Literals::LabelSeparator, QStringView(u"\u00a0: "));
    EXPECT_EQ(Literals::LabelColon, QStringView(u"\u00a0:"));
    // Load changes these separators outside of the object, so going back to English must restore
    // them.
    phrases.Load("en");
    EXPECT_EQ(Literals::LabelSeparator, QStringView(u": "));
    EXPECT_EQ(Literals::LabelColon, QStringView(u":"));
}

TEST_F(PhrasesTest, DownloadedTextsReplaceThoseOfTheProgramUnlessTheyAreMissing) {
    WritePhraseFile("en", "old\nempty in the download\nnot in the download\n");
    // This download has a text for phrase 0, an empty line for 1 and no line for 2.
    InstallDownloadedEnglishTexts("new\n\n");
    const Phrases phrases;
    EXPECT_EQ(phrases[Phrase(0)], "new");
    EXPECT_EQ(phrases[Phrase(1)], "empty in the download");
    EXPECT_EQ(phrases[Phrase(2)], "not in the download");
}

// The size 10 is given because the bytes contain zeros, at which QByteArray would otherwise stop:
// 2 for the mark and 2 for each of 4 characters.
TEST_F(PhrasesTest, DownloadedTextsMayBeInUtf16BecauseSomeEditorsSaveThemSo) {
    WritePhraseFile("en", "old\n");
    // The byte order mark of UTF-16, and then two bytes for each character.
    InstallDownloadedEnglishTexts(QByteArray("\xFF\xFEN\0e\0w\0\n\0", 10));
    EXPECT_EQ(Phrases()[Phrase(0)], "New");
}

TEST_F(PhrasesTest, ValuesReplaceThePlaceholdersOfAPhrase) {
    EXPECT_EQ(Env::rsc(Phrase::PrivacyPolicy), "Privacy Policy") << "this phrase has no placeholders";
    EXPECT_EQ(Env::rsc(Phrase::TitleLengthError, 5, "250"), "Enter a title of 5 to 250 characters.");
    EXPECT_TRUE(Events().empty());
}

} // namespace

} // namespace Velmora
