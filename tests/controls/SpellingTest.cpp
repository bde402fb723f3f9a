/*
 * Types into a text area, locks it and uses its menu, and checks which words are underlined as
 * misspelled and which dictionary a language gets. The fixture joins the area with its adapter and
 * counts the adapter's events, because an underline must not count as an edit, while a correction
 * counts as one. Tests about dictionaries write tiny ones of their own into a temporary folder.
 */
#include "appkit/Dictionary.h"
#include "appkit/NSSpellChecker.h"
#include "controls/SpellingMarks.h"
#include "controls/TextViewVM.h"
#include "desktop/DesktopTest.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDir>
#include <QMenu>
#include <QScopeGuard>

namespace Velmora {

namespace {

class SpellingTest : public DesktopTest {
protected:
    void SetUp() override {
        area_.show();
        area_.activateWindow();
        // Without a dictionary no word would be underlined, and checks for an empty result would
        // pass for the wrong reason. If this wait fails, GoogleTest skips the body of the test.
        ASSERT_TRUE(RunUntil([&] { return area_.hasFocus() && NSSpellChecker::Instance().HasDictionary(); }));
    }

    std::string GetUnderlinedWords() const {
        QStringList words;
        for (const auto& mark : area_.extraSelections())
            words << mark.cursor.selectedText();
        return words.join(' ').toStdString();
    }

    /// Waits until a menu opens, and clicks its item with this title.
    static void ChooseFromMenu(const QString& title) {
        ASSERT_TRUE(RunUntil([] { return QApplication::activePopupWidget() != nullptr; }));
        auto& menu = static_cast<QMenu&>(*QApplication::activePopupWidget());
        const auto items = menu.actions();
        // The title has to equal the whole text of the item, including any "&" in it.
        const auto item = std::ranges::find(items, title, &QAction::text);
        ASSERT_NE(item, items.end());
        QTest::mouseClick(&menu, Qt::LeftButton, {}, menu.actionGeometry(*item).center());
    }

    /// Installs dictionaries with these names, such as "pt_BR", until the returned object is destroyed. They replace
    /// those of the computer. Each of them knows only one word: the code of its country.
    [[nodiscard]] auto InstallDictionaries(const QStringList& names) {
        EXPECT_TRUE(QDir().mkpath(GetTempPath("hunspell")));
        // For "pt_BR", this writes pt_BR.aff with the encoding and pt_BR.dic with the lines "1"
        // and "BR": the number of words and the only word.
        for (const QString& name : names)
            for (const auto& [suffix, text] :
                 {std::pair(".aff", QString("SET UTF-8\n")), {".dic", "1\n" + name.right(2)}}) {
                QFile file(GetTempPath("hunspell") + '/' + name + suffix);
                EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(text.toUtf8() + '\n') > 0);
            }
        // The capture reads the old value right here, before the next line replaces it. Callers
        // must keep the returned object in a variable, or the old value is back at once.
        auto restore = qScopeGuard([before = qgetenv("XDG_DATA_DIRS")] { qputenv("XDG_DATA_DIRS", before); });
        qputenv("XDG_DATA_DIRS", QFileInfo(GetTempPath("hunspell")).path().toUtf8());
        return restore;
    }

    // The order of these members matters: the adapter needs the area, and the connection needs the
    // adapter and the counter. They are destroyed in reverse, so the connection ends first.
    QPlainTextEdit area_;
    TextViewVM view_{area_};
    int reportedEdits_ = 0;
    Connection onEdit_ = view_.Changed.connect([this] { ++reportedEdits_; });
};

TEST_F(SpellingTest, MisspelledWordsAreUnderlinedButNoFileNamesAddressesOrJapaneseWords) {
    view_.SetText("A hrbour isn’t DSC_0815.jpg, https://xqzy.example or 東京.\nSunsett");
    EXPECT_EQ(GetUnderlinedWords(), "hrbour Sunsett");
    EXPECT_EQ(reportedEdits_, 0) << "an underline counts as an edit of the text";
}

TEST_F(SpellingTest, NothingIsUnderlinedWhileCheckingIsOffOrTheTextIsLocked) {
    view_.SetText("A hrbour");
    // This shows that the word is underlined at all. Otherwise the empty results below would mean
    // nothing.
    ASSERT_EQ(GetUnderlinedWords(), "hrbour");
    NSSpellChecker::Instance().SetChecksWhileTyping(false);
    EXPECT_EQ(GetUnderlinedWords(), "") << "a word is underlined, although the user has turned that off";
    // The spell checker is one object for the whole program, so the steps below and later tests
    // need it switched on again.
    NSSpellChecker::Instance().SetChecksWhileTyping(true);
    view_.SetEnabled(false);
    EXPECT_EQ(GetUnderlinedWords(), "") << "a locked text is underlined, although the user can't correct it";
    view_.SetEnabled(true);
    EXPECT_EQ(GetUnderlinedWords(), "hrbour");
    EXPECT_EQ(reportedEdits_, 0) << "an underline counts as an edit of the text";
}

TEST_F(SpellingTest, AMisspelledWordIsUnderlinedOnlyAfterTheCursorHasLeftIt) {
    QTest::keyClicks(&area_, "mountian");
    EXPECT_EQ(GetUnderlinedWords(), "") << "a word is underlined while the user is still typing it";
    QTest::keyClicks(&area_, " lakke");
    EXPECT_EQ(GetUnderlinedWords(), "mountian");
    // Home puts the cursor directly before "mountian", which keeps its underline nevertheless.
    QTest::keyClick(&area_, Qt::Key_Home);
    EXPECT_EQ(GetUnderlinedWords(), "mountian lakke") << "the last word isn't underlined after the cursor has left it";
}

TEST_F(SpellingTest, AShortcutSelectsOneMisspelledWordAfterTheOther) {
    view_.SetText("mountian near Zermattix");
    // There are two misspelled words but three rounds, so the last one has to start again at the
    // beginning of the text.
    for (const char* expected : {"mountian", "Zermattix", "mountian"}) {
        QTest::keySequence(&area_, SpellingMarks::SelectNextKeys);
        EXPECT_EQ(area_.textCursor().selectedText(), expected);
    }
}

TEST_F(SpellingTest, ARightClickOnAMisspelledWordOffersItsCorrection) {
    view_.SetText("mountian near Zermattix");
    const QPoint onFirstWord(15, 10);
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, onFirstWord, {});
    // sendEvent returns only when the event has been handled. So the menu has to open without
    // blocking, or the next line couldn't click on it.
    QApplication::sendEvent(area_.viewport(), &rightClick);
    ChooseFromMenu("mountain");
    EXPECT_EQ(view_.Text(), "mountain near Zermattix");
    EXPECT_EQ(reportedEdits_, 1) << "the correction doesn't count as one edit";
}

TEST_F(SpellingTest, AnIgnoredWordIsNoLongerUnderlined) {
    // Use a word that no other test uses: the program ignores it until it ends.
    view_.SetText("A mountain near Lucernix");
    ASSERT_EQ(GetUnderlinedWords(), "Lucernix");
    // The cursor is still at the start of the text and not at "Lucernix", so the shortcut has to
    // find the word itself.
    QTest::keySequence(&area_, SpellingMarks::ShowGuessesKeys);
    ChooseFromMenu("Ignore Spelling");
    EXPECT_EQ(GetUnderlinedWords(), "");
}

TEST_F(SpellingTest, ALanguageUsesTheDictionaryOfItsMainCountryIfItIsInstalled) {
    const auto dictionaries = InstallDictionaries({"pt_BR", "pt_PT", "sv_FI", "sv_SE", "de_CH"});

    // For "sv", the dictionary of Finland comes first in the list and in the alphabet, so neither
    // order may decide. The hyphen in "pt-BR" has to match the underscore in the file name.
    const struct {
        const char* language;
        const char* expectedCountry;
    } cases[] = {
        {"pt", "PT"},
        {"pt-BR", "BR"},
        {"sv", "SE"},
        // There is no dictionary for Germany, so the one for Switzerland is better than none.
        {"de", "CH"},
    };

    for (const auto& [language, expectedCountry] : cases) {
        const auto dictionary = Dictionary::Load(language);
        // Each of these dictionaries knows only one word: the code of its country.
        EXPECT_TRUE(dictionary && dictionary->Knows(expectedCountry)) << language;
    }
}

TEST_F(SpellingTest, AKoreanDictionaryIsNotLoaded) {
    // The program checks only words in Latin letters.
    const auto dictionaries = InstallDictionaries({"ko_KR"});
    // The dictionary is installed and has a word, so only its language can be the reason for the
    // refusal.
    EXPECT_FALSE(Dictionary::Load("ko"));
}

TEST_F(SpellingTest, ADictionaryInLatin1EncodingIsRead) {
    // In Latin-1, the letter ä is the byte E4.
    for (const auto& [name, text] : {std::pair{"xx.aff", "SET ISO8859-1\nTRY \xE4\n"}, {"xx.dic", "1\nB\xE4r\n"}}) {
        QFile file(GetTempPath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text) > 0);
    }
    // The path has no suffix, because it stands for both files, xx.aff and xx.dic.
    const Dictionary words(GetTempPath("xx"));
    EXPECT_TRUE(words.Knows("Bär")) << "the only word of the dictionary counts as misspelled";
    // The TRY line of the .aff file lists letters that Hunspell tries in its guesses. Replacing
    // the "a" in "Bar" with its "ä" gives "Bär".
    EXPECT_EQ(words.GetGuesses("Bar"), QStringList("Bär"));
}

} // namespace

} // namespace Velmora
