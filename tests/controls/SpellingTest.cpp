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
        const auto item = std::ranges::find(items, title, &QAction::text);
        ASSERT_NE(item, items.end());
        QTest::mouseClick(&menu, Qt::LeftButton, {}, menu.actionGeometry(*item).center());
    }

    QPlainTextEdit area_;
    TextViewVM view_{area_};
    int edits_ = 0;
    Connection onEdit_ = view_.Changed.connect([this] { ++edits_; });
};

TEST_F(SpellingTest, MisspelledWordsAreUnderlinedAfterTypingWithoutCountingAsEdits) {
    view_.SetText("A hrbour isn’t DSC_0815.jpg, https://xqzy.example or 東京.\nSunsett");
    EXPECT_EQ(GetUnderlinedWords(), "hrbour Sunsett") << "a file name, an address or a Japanese word is underlined";
    NSSpellChecker::Instance().SetChecksWhileTyping(false);
    EXPECT_EQ(GetUnderlinedWords(), "");
    NSSpellChecker::Instance().SetChecksWhileTyping(true);
    view_.SetEnabled(false);
    EXPECT_EQ(GetUnderlinedWords(), "") << "a locked text is underlined, although the user can't correct it";
    view_.SetEnabled(true);
    EXPECT_EQ(GetUnderlinedWords(), "hrbour Sunsett");
    EXPECT_EQ(edits_, 0) << "an underline counts as an edit";

    view_.SetText({});
    QTest::keyClicks(&area_, "mountian");
    EXPECT_EQ(GetUnderlinedWords(), "") << "a word is underlined before it is finished";
    QTest::keyClicks(&area_, " lakke");
    EXPECT_EQ(GetUnderlinedWords(), "mountian");
    QTest::keyClick(&area_, Qt::Key_Home);
    EXPECT_EQ(GetUnderlinedWords(), "mountian lakke")
        << "the last word isn't underlined, although the cursor has left it";
}

TEST_F(SpellingTest, MisspelledWordsCanBeCorrectedOrIgnoredByMouseAndKeyboard) {
    view_.SetText("mountian near Zermattix");
    for (const char* word : {"mountian", "Zermattix", "mountian"}) {
        QTest::keySequence(&area_, SpellingMarks::SelectNextKeys);
        EXPECT_EQ(area_.textCursor().selectedText(), word);
    }
    const QPoint firstWord(15, 10);
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, firstWord, {});
    QApplication::sendEvent(area_.viewport(), &rightClick);
    ChooseFromMenu("mountain");
    EXPECT_EQ(view_.Text(), "mountain near Zermattix");
    EXPECT_EQ(edits_, 1);

    QTest::keySequence(&area_, SpellingMarks::ShowGuessesKeys);
    ChooseFromMenu("Ignore Spelling");
    EXPECT_EQ(GetUnderlinedWords(), "");
}

TEST_F(SpellingTest, TheDictionaryOfTheLanguagesMainCountryIsPreferred) {
    ASSERT_TRUE(QDir().mkpath(GetTempPath("hunspell")));
    const QStringList names = {"pt_BR", "pt_PT", "sv_FI", "sv_SE", "de_CH", "ko_KR"};
    // The only word of each dictionary is its country's code.
    for (const QString& name : names)
        for (const auto& [suffix, text] :
             {std::pair(".aff", QString("SET UTF-8\n")), {".dic", "1\n" + name.right(2)}}) {
            QFile file(GetTempPath("hunspell") + '/' + name + suffix);
            ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text.toUtf8() + '\n') > 0);
        }
    const auto restore = qScopeGuard([before = qgetenv("XDG_DATA_DIRS")] { qputenv("XDG_DATA_DIRS", before); });
    qputenv("XDG_DATA_DIRS", QFileInfo(GetTempPath("hunspell")).path().toUtf8());
    for (const auto& [language, country] : {std::pair{"pt", "PT"}, {"pt-BR", "BR"}, {"sv", "SE"}, {"de", "CH"}}) {
        const auto dictionary = Dictionary::Load(language);
        EXPECT_TRUE(dictionary && dictionary->Knows(country)) << language;
    }
    EXPECT_FALSE(Dictionary::Load("ko")) << "a dictionary is loaded whose words can't be checked";
}

TEST_F(SpellingTest, ADictionaryInLatin1EncodingIsRead) {
    for (const auto& [name, text] : {std::pair{"xx.aff", "SET ISO8859-1\nTRY \xE4\n"}, {"xx.dic", "1\nB\xE4r\n"}}) {
        QFile file(GetTempPath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text) > 0);
    }
    const Dictionary words(GetTempPath("xx"));
    EXPECT_TRUE(words.Knows("Bär"));
    EXPECT_EQ(words.GetGuesses("Bar"), QStringList("Bär"));
}

} // namespace

} // namespace Velmora
