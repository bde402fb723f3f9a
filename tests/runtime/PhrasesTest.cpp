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
    PhrasesTest() { Env::Current().ResourcePath = GetTempPath(); }

    void WritePhraseFile(const QString& language, const QByteArray& texts) {
        QFile file(GetTempPath("text" + language + ".txt"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(texts);
    }
};

TEST_F(PhrasesTest, FallsBackToEnglishAndReportsAMissingTextOnce) {
    WritePhraseFile("en", "zero\none\n\nthree\n");
    // This file begins with a byte order mark, and has the line ends of Windows and of old Macs.
    WritePhraseFile("de", "\xEF\xBB\xBFnull\r\n\r\n{0}\r");
    Phrases phrases;
    phrases.Load("de");
    EXPECT_EQ(phrases[Phrase(0)], "null");
    EXPECT_EQ(phrases[Phrase(1)], "one");
    EXPECT_EQ(phrases[Phrase(2)], "{0}");
    EXPECT_EQ(phrases[Phrase(3)], "three");
    EXPECT_TRUE(Events().empty());

    // No language has a text with these numbers.
    for (const int missing : {-1, 4, 4, 4})
        EXPECT_EQ(phrases[Phrase(missing)], "?");
    EXPECT_EQ(CountEvents(AppEvent::PhraseMissing), 2) << "A missing text was reported repeatedly or not at all";
}

TEST_F(PhrasesTest, ALanguageWithoutAFileUsesTheEnglishTexts) {
    WritePhraseFile("en", "zero\n");
    Phrases phrases;
    int languageChanges = 0;
    const Connection onChanged = phrases.LanguageChanged.connect([&] { ++languageChanges; });
    phrases.Reset("nl");
    EXPECT_EQ(phrases[Phrase(0)], "zero");
    EXPECT_EQ(Events(), std::vector{AppEvent::PhrasesNotLoaded});
    EXPECT_EQ(languageChanges, 1);
}

TEST_F(PhrasesTest, FrenchLabelsHaveASpaceBeforeTheColon) {
    WritePhraseFile("en", "Name\n");
    WritePhraseFile("fr", "Nom\n");
    Phrases phrases;
    phrases.Load("fr");
    EXPECT_EQ(Literals::LabelSeparator, QStringView(u"\u00a0: "));
    EXPECT_EQ(Literals::LabelColon, QStringView(u"\u00a0:"));
    phrases.Load("en");
    EXPECT_EQ(Literals::LabelSeparator, QStringView(u": "));
    EXPECT_EQ(Literals::LabelColon, QStringView(u":"));
}

TEST_F(PhrasesTest, DownloadedTextsReplaceThoseOfTheProgramUnlessTheyAreMissing) {
    WritePhraseFile("en", "old\nempty in the download\nnot in the download\n");
    QDir().mkpath(Env::DataPathRuntime());
    QFile file(Env::DataPathRuntime() + "/texten-2.txt");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("new\n\n");
    file.close();
    Singleton<RuntimeItems>::Instance().ScanFolder();
    const Phrases phrases;
    EXPECT_EQ(phrases[Phrase(0)], "new");
    EXPECT_EQ(phrases[Phrase(1)], "empty in the download");
    EXPECT_EQ(phrases[Phrase(2)], "not in the download");

    // Some editors save texts as UTF-16.
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("\xFF\xFEN\0e\0w\0\n\0", 10);
    file.close();
    EXPECT_EQ(Phrases()[Phrase(0)], "New");
}

TEST_F(PhrasesTest, ArgumentsReplaceThePlaceholdersOfAPhrase) {
    EXPECT_EQ(Env::rsc(Phrase::PrivacyPolicy), "Privacy Policy");
    EXPECT_EQ(Env::rsc(Phrase::TitleLengthError, 5, "250"), "Enter a title of 5 to 250 characters.");
    EXPECT_TRUE(Events().empty());
}

} // namespace

} // namespace Velmora
