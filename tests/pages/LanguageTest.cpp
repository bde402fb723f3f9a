#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "desktop/Menus.h"
#include "dialogs/AssetsWindowController.h"
#include "pages/PagesTest.h"
#include "runtime/InterfaceLanguages.h"
#include "runtime/Phrase.h"
#include "runtime/Phrases.h"
#include "runtime/Util.h"
#include "settings/Options.h"
#include "shell/QtTranslation.h"
#include "shell/Sections.h"
#include "support/SampleCatalogue.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QRegularExpression>
#include <QTabBar>
#include <QTextDocumentFragment>
#include <QTreeView>

namespace Velmora {

namespace {

const QChar Mark = u'§';
/// The tests replace the phrases of this language by English ones with a mark.
constexpr char ArtificialLanguage[] = "de";

void AddTitles(QStringList& texts, const QAbstractItemModel& model, const QModelIndex& parent = {}) {
    for (int row = 0; row < model.rowCount(parent); ++row) {
        texts << model.index(row, 0, parent).data().toString();
        AddTitles(texts, model, model.index(row, 0, parent));
    }
}

/// True if the widget is a hidden web view or part of one. A hidden web view still has the title of its last page.
bool BelongsToHiddenPage(const QWidget& widget) {
    const auto isHiddenPage = [](const QWidget* view) {
        return qobject_cast<const WebView*>(view) && !view->isVisible();
    };
    return isHiddenPage(&widget) || isHiddenPage(widget.parentWidget());
}

/// Returns all texts of a widget, including those that it doesn't show now, such as tooltips.
QStringList GetTexts(const QWidget& widget) {
    QStringList texts;
    if (BelongsToHiddenPage(widget))
        return texts;
    for (const char* name : {"text", "title", "windowTitle", "placeholderText", "toolTip", "accessibleName"})
        if (!qobject_cast<const QLineEdit*>(&widget) || name != QByteArrayView("text"))
            texts << widget.property(name).toString();
    for (const auto* action : widget.actions())
        texts << action->text();
    if (const auto* combo = qobject_cast<const QComboBox*>(&widget))
        AddTitles(texts, *combo->model());
    if (const auto* tree = qobject_cast<const QTreeView*>(&widget); tree && tree->isHeaderHidden() && tree->model())
        AddTitles(texts, *tree->model());
    if (const auto* tabs = qobject_cast<const QTabBar*>(&widget))
        for (int i = 0; i < tabs->count(); ++i)
            texts << tabs->tabText(i);
    if (const auto* header = qobject_cast<const QHeaderView*>(&widget); header && header->isVisible())
        for (int i = 0; i < header->count(); ++i)
            for (const int role : {Qt::DisplayRole, Qt::ToolTipRole})
                texts << header->model()->headerData(i, header->orientation(), role).toString();
    return texts;
}

/// Tests translations with an artificial language. Each of its phrases is the English one with a mark in front.
class LanguageTest : public PagesTest {
protected:
    LanguageTest() {
        QFile file(GetTempPath("marked.txt"));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        for (const QString& line : Util::FileReadAllText(Env::GetResourcePath("texten.txt")).split('\n'))
            file.write(((line.isEmpty() ? line : Mark + line) + '\n').toUtf8());
        Env::Current().FindDownloadedPhrases = [path = file.fileName()](const QString& language) {
            return language == "en" ? QString() : path;
        };
    }

    ~LanguageTest() override { SetLanguage("en"); }

    static void SetLanguage(const QString& language) {
        Dbs::Options().Change([&](OptionsFields& f) { f.UILanguage = language; });
        Phrases::Current().Reset(language);
    }

    void OpenSectionWithRows(UISection section) {
        OpenSection(section);
        EXPECT_TRUE(RunUntil([&] { return List().model()->rowCount() > 0; }));
    }

    /// Returns the texts that have the mark. After a change from the artificial language to English, there must be
    /// none.
    static std::string FindMarkedTexts(const QWidget& window) {
        return FindTexts(window, [](const QString& text) { return text.contains(Mark); });
    }

    /// Returns the texts without a mark. They are not phrases, so nobody can translate them.
    static std::string FindUnmarkedTexts(const QWidget& window) {
        static const QRegularExpression word("[A-Za-z]{3}");
        // Names and paths are never translated, and Qt itself supplies some texts for screen readers.
        static const QRegularExpression name("^(Velmora|velmora://|Quarrin Portal|/|Scroll (Left|Right))");
        return FindTexts(window, [](const QString& text) {
            return text.contains(word) && !text.contains(Mark) && !text.contains(name);
        });
    }

    /// Waits until all visible web pages are in the artificial language.
    bool WaitForMarkedPages() { return WaitForPages("document.body?.innerText.includes('§') === true"); }

    /// Waits until no visible web page is in the artificial language any more.
    bool WaitForUnmarkedPages() { return WaitForPages("document.body?.innerText.includes('§') === false"); }

    /// Makes the program use the real translations instead of the artificial language.
    static void UseRealTranslations() { Env::Current().FindDownloadedPhrases = {}; }

private:
    bool WaitForPages(const QString& condition) {
        return std::ranges::all_of(std::array{WebViews::Pages, WebViews::Charts}, [&](WebViews::Kind kind) {
            return !View(kind).isVisible() || WaitForCondition(condition, kind);
        });
    }

    static std::string FindTexts(const QWidget& window, const std::function<bool(const QString&)>& matches) {
        ProcessDueEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QStringList found;
        auto widgets = window.findChildren<const QWidget*>();
        for (const QWidget* widget : widgets << &window)
            for (const QString& text : GetTexts(*widget))
                if (matches(Qt::mightBeRichText(text) ? QTextDocumentFragment::fromHtml(text).toPlainText() : text))
                    found << widget->objectName() + " (" + widget->metaObject()->className() + "): " + text;
        return found.join('\n').toStdString();
    }
};

TEST_F(LanguageTest, EveryTextInEveryPaneIsTranslatedWhenTheLanguageChanges) {
    // In the artificial language, each translated text has a mark.
    for (const Section& section : Sections()) {
        SetLanguage("en");
        OpenSection(section.id);
        SetLanguage(ArtificialLanguage);
        // Web pages need a moment to load, and the titles of their views follow.
        RunUntil([&] { return FindUnmarkedTexts(window_.Window()).empty(); }, 10);
        EXPECT_EQ(FindUnmarkedTexts(window_.Window()), "")
            << "these texts of section " << int(section.id) << " are English";
    }
}

TEST_F(LanguageTest, PanesWithRecordsKeepNoTextOfTheOldLanguage) {
    SampleCatalogue({.assets = 200, .sales = 200}).Fill();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    for (const Section& section : Sections()) {
        SCOPED_TRACE("section " + std::to_string(int(section.id)));
        // In the artificial language, each translated text has a mark.
        SetLanguage(ArtificialLanguage);
        OpenSection(section.id);
        EXPECT_TRUE(WaitForMarkedPages());
        SetLanguage("en");
        EXPECT_TRUE(WaitForUnmarkedPages());
        EXPECT_EQ(FindMarkedTexts(window_.Window()), "") << "these texts are still in the old language";
    }
}

TEST_F(LanguageTest, EveryEntryInTheContextMenusOfListsIsTranslated) {
    SampleCatalogue({.assets = 200, .sales = 200}).Fill();
    // In the artificial language, each translated text has a mark.
    SetLanguage(ArtificialLanguage);
    using enum UISection;
    // Batches come last: the click selects a batch, and then the other lists show only its records.
    for (const UISection section : {Assets, Releases, Reviews, Briefs, Terms, Boards, Statements, Sales, Batches}) {
        SCOPED_TRACE("section " + std::to_string(int(section)));
        OpenSectionWithRows(section);
        QWidget* const rows = List().viewport();
        QWidget* const columnHeaders = List().horizontalHeader()->viewport();
        for (QWidget* clicked : {rows, columnHeaders}) {
            RightClick(*clicked, {10, 10});
            QWidget* menu = QApplication::activePopupWidget();
            ASSERT_TRUE(menu);
            EXPECT_EQ(FindUnmarkedTexts(*menu), "") << "these entries are not translated";
            menu->close();
        }
    }
}

TEST_F(LanguageTest, TheAssetFormBesideTheListChangesItsLanguageAtOnce) {
    SampleCatalogue({.assets = 200}).Fill();
    // In the artificial language, each translated text has a mark.
    SetLanguage(ArtificialLanguage);
    OpenSectionWithRows(UISection::Assets);
    List().selectRow(0);
    ChooseMode(EditSegment);
    // The form loads some of its contents on the thread pool.
    WaitForPoolWork();
    ASSERT_NE(FindMarkedTexts(Find<QWidget>(Pane(), "keywordPane")), "")
        << "the form isn't open, so this tests nothing";
    SetLanguage("en");
    WaitForPoolWork();
    EXPECT_EQ(FindMarkedTexts(window_.Window()), "") << "these texts are still in the old language";
}

TEST_F(LanguageTest, TheWindowForEditingAssetsChangesItsLanguageAtOnce) {
    SampleCatalogue({.assets = 200}).Fill();
    AssetDigest::AssetList editable;
    std::ranges::copy_if(Dbs::Assets().AsList(), std::back_inserter(editable), &Asset::AllowEdit);
    // The window has other texts for several assets than for one.
    const AssetDigest::AssetList oneAsset = {editable.at(0)};
    for (const auto& assets : {oneAsset, editable}) {
        // In the artificial language, each translated text has a mark.
        SetLanguage(ArtificialLanguage);
        AssetsWindowController editor;
        editor.EditAssets(assets, {});
        WaitForPoolWork();
        EXPECT_NE(FindMarkedTexts(editor.Window()), "") << "the window has no texts, so this tests nothing";
        SetLanguage("en");
        WaitForPoolWork();
        EXPECT_EQ(FindMarkedTexts(editor.Window()), "") << "these texts are still in the old language";
    }
}

TEST_F(LanguageTest, EveryTextInEveryDialogIsTranslated) {
    // In the artificial language, each translated text has a mark. The language can't change while a dialog is open, so
    // it's enough to open each dialog in this language.
    SetLanguage(ArtificialLanguage);
    OpenEachDialog([](QWidget& window) {
        // Lists of countries, ethnicities and languages aren't translated. Only these have ten or more entries.
        for (auto* list : window.findChildren<QComboBox*>())
            if (const QSignalBlocker quiet(list); list->count() >= 10)
                list->clear();
        EXPECT_EQ(FindUnmarkedTexts(window), "") << "these texts are not translated";
    });
}

TEST_F(LanguageTest, OnlyGermanNounsKeepTheirCapitalLetterAfterANumber) {
    UseRealTranslations();
    // The phrase begins with a capital letter in all three languages. In a text such as "2 assets", it's in the middle
    // of a sentence.
    for (const auto& [language, noun] : {std::pair{"de", "Assets"}, {"tr", "içerik"}, {"en", "assets"}}) {
        SetLanguage(language);
        EXPECT_EQ(Util::PlurifyLabel(2, Phrase::Asset, Phrase::Assets, /*lowerCase*/ true), noun);
    }
}

TEST_F(LanguageTest, ZeroCountsAsOneInFrenchAndPortuguese) {
    UseRealTranslations();
    for (const auto& [language, noun] : {std::pair{"fr", "média"}, {"pt", "mídia"}, {"es", "recursos"}}) {
        SetLanguage(language);
        EXPECT_EQ(Util::PlurifyLabel(0, Phrase::Asset, Phrase::Assets, /*lowerCase*/ true), noun);
    }
}

TEST_F(LanguageTest, TheNumberOfRecordsBelowAListFollowsTheGrammarOfTheLanguage) {
    UseRealTranslations();
    SampleCatalogue({.assets = 200}).Fill();
    OpenSectionWithRows(UISection::Batches);
    // In Russian, the form of a noun depends on the last digit of its number, so the noun comes first. In Turkish, a
    // noun after a number has no plural. In Japanese, the number needs the counter 件.
    for (const auto& [language, count] :
         {std::pair{"ru", "Пакетов: 2"}, {"tr", "2 paket"}, {"ja", "2件のバッチ"}, {"en", "2 batches"}}) {
        SetLanguage(language);
        WaitForPoolWork();
        EXPECT_EQ(Find<QLabel>(Pane(), "itemCount").text().toStdString(), count);
    }
}

TEST_F(LanguageTest, TheAssetFormFitsIntoTheSmallestWindowInEveryLanguage) {
    UseRealTranslations();
    SampleCatalogue({.assets = 200}).Fill();
    window_.Window().resize(window_.Window().minimumSize());
    OpenSectionWithRows(UISection::Assets);
    List().selectRow(0);
    for (const InterfaceLanguage& language : InterfaceLanguages) {
        SCOPED_TRACE(language.name.toString().toStdString());
        SetLanguage(language.code.toString());
        ChooseMode(EditSegment);
        WaitForPoolWork();
        const auto& form = Find<QWidget>(Pane(), "tabPanel");
        const int rightEdgeOfForm = form.mapTo(&window_.Window(), QPoint(form.width(), 0)).x();
        EXPECT_LE(rightEdgeOfForm, window_.Window().width()) << "the labels are too long";
    }
}

TEST_F(LanguageTest, TheTextsOfQtAreTranslatedIntoEveryLanguage) {
    const QtTranslation texts;
    QLineEdit field;
    // Qt itself supplies the context menu of a text field. Its first entry is "Undo".
    const auto getUndoText = [&] {
        return std::unique_ptr<QMenu>(field.createStandardContextMenu())->actions().first()->text().section('\t', 0, 0);
    };
    for (const InterfaceLanguage& language : InterfaceLanguages) {
        SetLanguage(language.code.toString());
        const bool isEnglish = language.code == u"en";
        EXPECT_EQ(getUndoText() == "&Undo", isEnglish) << language.name.toString().toStdString();
    }
    SetLanguage("en");
    EXPECT_EQ(getUndoText(), "&Undo");
}

} // namespace

} // namespace Velmora
