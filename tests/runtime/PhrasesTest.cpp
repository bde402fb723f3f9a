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

    void Write(const QString& language, const QByteArray& texts) {
        QFile file(GetTempPath("text" + language + ".txt"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(texts);
    }
};

TEST_F(PhrasesTest, FallsBackToEnglishAndReportsAMissingTextOnce) {
    Write("en", "zero\none\n\nthree\n");
    Write("de", "\xEF\xBB\xBFnull\r\n\r\n{0}\r");
    Phrases phrases;
    phrases.Load("de");
    EXPECT_EQ(phrases[Phrase(0)], "null");
    EXPECT_EQ(phrases[Phrase(1)], "one");
    EXPECT_EQ(phrases[Phrase(2)], "{0}");
    EXPECT_EQ(phrases[Phrase(3)], "three");
    EXPECT_TRUE(Events().empty());

    for (const int missing : {-1, 4, 4, 4})
        EXPECT_EQ(phrases[Phrase(missing)], "?");
    EXPECT_EQ(CountEvents(AppEvent::PhraseMissing), 2);
}

TEST_F(PhrasesTest, ALanguageWithoutAFileUsesTheEnglishTexts) {
    Write("en", "zero\n");
    Phrases phrases;
    int raised = 0;
    const Connection onChanged = phrases.LanguageChanged.connect([&] { ++raised; });
    phrases.Reset("nl");
    EXPECT_EQ(phrases[Phrase(0)], "zero");
    EXPECT_EQ(Events(), std::vector{AppEvent::PhrasesNotLoaded});
    EXPECT_EQ(raised, 1);
}

TEST_F(PhrasesTest, FrenchLabelsHaveASpaceBeforeTheColon) {
    Write("en", "Name\n");
    Write("fr", "Nom\n");
    Phrases phrases;
    phrases.Load("fr");
    EXPECT_EQ(Literals::LabelSeparator, QStringView(u"\u00a0: "));
    EXPECT_EQ(Literals::LabelColon, QStringView(u"\u00a0:"));
    phrases.Load("en");
    EXPECT_EQ(Literals::LabelSeparator, QStringView(u": "));
    EXPECT_EQ(Literals::LabelColon, QStringView(u":"));
}

TEST_F(PhrasesTest, DownloadedTextsReplaceThoseOfTheProgramUnlessTheyAreMissing) {
    Write("en", "old\nfilled\nadded\n");
    QDir().mkpath(Env::DataPathRuntime());
    QFile file(Env::DataPathRuntime() + "/texten-2.txt");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("new\n\n");
    file.close();
    Singleton<RuntimeItems>::Instance().ScanFolder();
    const Phrases phrases;
    EXPECT_EQ(phrases[Phrase(0)], "new");
    EXPECT_EQ(phrases[Phrase(1)], "filled");
    EXPECT_EQ(phrases[Phrase(2)], "added");

    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("\xFF\xFEN\0e\0w\0\n\0", 10);
    file.close();
    EXPECT_EQ(Phrases()[Phrase(0)], "New") << "as some editors save it";
}

TEST_F(PhrasesTest, ArgumentsReplaceThePlaceholdersOfAPhrase) {
    EXPECT_EQ(Env::rsc(Phrase::PrivacyPolicy), "Privacy Policy");
    EXPECT_EQ(Env::rsc(Phrase::TitleLengthError, 5, "250"), "Enter a title of 5 to 250 characters.");
    EXPECT_TRUE(Events().empty());
}

} // namespace

} // namespace Velmora
