#include "StandIn/portal/Portal.h"
#include "appkit/NSSegmentedControl.h"
#include "appkit/NSToolbar.h"
#include "base/Pool.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "desktop/DesktopTest.h"
#include "desktop/FileDrag.h"
#include "desktop/User.h"
#include "dialogs/AssetsWindowController.h"
#include "grids/AssetGrid.h"
#include "lists/CatalogueGrids.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/SampleVideo.h"
#include "support/SignedIn.h"
#include "undo/UndoHandler.h"

#include <QAbstractItemView>
#include <QClipboard>
#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSlider>
#include <QSplitter>

namespace Velmora {

namespace {

class AssetsWindowTest : public DesktopTest {
protected:
    /// Typing after this pause is a separate undo step.
    static constexpr int LongPause = 20'000;

    AssetsWindowTest() {
        batch_ = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
        for (const char* title : {"Ash", "Elm", "Oak"})
            Add(title);
        table_.resize(600, 400);
        table_.show();
        list_.UpdateContent();
    }

    std::shared_ptr<Asset> Add(const QString& title) {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->SetTitle(title);
        asset->SetFileOrigPath("/photos/" + title + ".jpg");
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Selects these rows of the list, and edits their assets in the window.
    void EditRows(const std::vector<int>& rows) {
        table_.SelectRows(rows);
        editor_.EditAssets(list_.SelectedItems(), list_.GetWeakPointer());
    }

    QComboBox& Title() { return Find<QComboBox>(editor_.Window(), "title"); }

    /// Shows a text that an input method is composing in the field. The text isn't entered yet.
    void Compose(const char* field, const QString& text) {
        QInputMethodEvent event(text, {});
        QApplication::sendEvent(&Find<QWidget>(editor_.Window(), field), &event);
    }

    /// Opens the field's list, and chooses its first item with Qt::Key_Home or its last one with Qt::Key_End.
    void ChooseFromList(QComboBox& field, Qt::Key homeOrEnd) {
        field.setFocus();
        field.showPopup();
        for (const auto key : {homeOrEnd, Qt::Key_Return})
            QTest::keyClick(field.view(), key);
        WaitForSave();
    }

    void Click(const char* item) { QTest::mouseClick(&Find<QAbstractButton>(editor_.Window(), item), Qt::LeftButton); }

    /// Lets the window show changes of the catalogue. This takes less time than the pause after which text is stored.
    void WaitForRefresh() {
        clock_.Advance(500);
        ProcessDueEvents();
    }

    /// Lets the pause pass after which fields store what the user has typed.
    void WaitForSave() {
        clock_.Advance(1000);
        ProcessDueEvents();
    }

    /// Returns the titles of all assets in alphabetical order.
    static QStringList GetTitles() {
        QStringList titles;
        for (const auto& asset : Dbs::Assets().AsList())
            titles << asset->Title();
        titles.sort();
        return titles;
    }

    ManualClock clock_;
    std::shared_ptr<Batch> batch_;
    NSVLTableView table_;
    AssetGridVM list_{table_, ViewSectionID::Assets, nullptr};
    AssetsWindowController editor_;
};

TEST_F(AssetsWindowTest, TestsOfTheWholeProgramFindTheWindow) {
    EditRows({0});
    EXPECT_EQ(User::GetFrontWindow(), &editor_.Window()) << "these tests don't use the window, and pass nevertheless";
}

TEST_F(AssetsWindowTest, AMessageExplainsWhyFieldsAreMissingUntilASignInAllowsThem) {
    AgencyServer agency;
    agency.RedirectClients();
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    EditRows({0});
    const auto& message = Find<QLabel>(editor_.Window(), "whyNoFields");
    const auto& copyright = Find<QComboBox>(editor_.Window(), "copyright");
    EXPECT_TRUE(message.isVisible() && !Title().isVisible());
    EXPECT_EQ(message.text(), Env::rsc(Phrase::SignInToCreateBatch));

    agency.SetAnswer("portal/api/accounts/", AgencyAnswer::Nonsense(), 1);
    EXPECT_ANY_THROW(SignIn(agency, AgencySite::Quarrin));
    EditRows({1});
    EXPECT_EQ(message.text(), Env::rsc(Phrase::AccountDetailsNotRead));

    SignIn(agency, AgencySite::Quarrin);
    WaitForRefresh();
    EXPECT_TRUE(!message.isVisible() && Title().isVisible() && copyright.isVisible());
    EXPECT_EQ(Title().currentText(), list_.SelectedItems().front()->Title());

    agency.GetService<Portal>()->Account(AgencySite::Quarrin).roles = {"quarrin_video"};
    SignIn(agency, AgencySite::Quarrin);
    WaitForRefresh();
    EXPECT_TRUE(message.isVisible() && !Title().isVisible() && !copyright.isVisible());
    EXPECT_EQ(message.text(), Env::rsc(Phrase::CannotUploadType));
}

TEST_F(AssetsWindowTest, AMessageExplainsWhyAssetsAreNotEditable) {
    const auto submitted = Dbs::Assets().AsList().front();
    submitted->SetCoreStatus(AssetStatus::Submitted);
    EditRows({0, 1, 2});
    const auto& count = Find<QAbstractButton>(editor_.Window(), "notShownCount");
    EXPECT_EQ(count.text(), "1 not editable");
    const auto* underPointer = editor_.Window().childAt(count.mapTo(&editor_.Window(), count.rect().center()));
    EXPECT_EQ(underPointer ? underPointer->toolTip() : QString(), Env::rsc(Phrase::EditableStatuses));
    const auto& reason = Find<QLabel>(editor_.Window(), "whyLocked");
    EXPECT_FALSE(reason.isVisible()) << "the message is visible, although the other assets can be edited";
    editor_.EditAssets({submitted}, {});
    EXPECT_TRUE(reason.isVisible());
    EXPECT_EQ(reason.text(), Env::rsc(Phrase::EditableStatuses));
    ProcessDueEvents();
    EXPECT_EQ(editor_.Window().accessibleName(), submitted->Title() + ". " + reason.text())
        << "screen readers don't read the message";
    submitted->SetCoreStatus(AssetStatus::Revise);
    WaitForRefresh();
    EXPECT_EQ(editor_.Window().accessibleName(), submitted->Title());
}

TEST_F(AssetsWindowTest, ATypedTitleIsStoredInAllSelectedAssetsAndCanBeUndone) {
    EditRows({0, 1});
    EXPECT_EQ(Title().currentText(), "") << "the field shows one title for assets with different titles";
    Title().setFocus();
    QTest::keyClicks(Title().lineEdit(), "Tree");
    EXPECT_EQ(GetTitles(), QStringList({"Ash", "Elm", "Oak"})) << "the title is stored while the user is still typing";
    WaitForSave();
    EXPECT_EQ(GetTitles(), QStringList({"Oak", "Tree", "Tree"}));
    QTest::keyClicks(Title().lineEdit(), "s");
    WaitForSave();
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    Dbs::UndoHandler().Undo();
    WaitForSave();
    EXPECT_EQ(GetTitles(), QStringList({"Ash", "Elm", "Oak"}));
    EXPECT_EQ(Title().currentText(), "");
}

TEST_F(AssetsWindowTest, DeletingATypoRestoresAllTitlesExceptThatOfASubmittedAsset) {
    auto& undo = Dbs::UndoHandler();
    const auto press = [&](Qt::Key key) { QTest::keyClick(Title().lineEdit(), key); };
    for (const bool isStored : {false, true})
        for (const bool continuesTyping : {false, true}) {
            SCOPED_TRACE(testing::Message() << (isStored ? "typo stored before the submission" : "typo not stored yet")
                                            << (continuesTyping ? ", typing continues afterwards" : ""));
            EditRows({0, 1, 2});
            const auto assets = list_.SelectedItems();
            const auto& submitted = assets[1];
            // The user types a letter by mistake, which replaces the titles of all three assets.
            press(Qt::Key_W);
            if (isStored)
                WaitForSave();
            // The upload makes the same calls before it submits an asset.
            if (undo.IsBeingEdited(submitted->ID()))
                undo.FinalCommitRequested(submitted->ID());
            submitted->SetCoreStatus(AssetStatus::Submitted);
            WaitForSave();
            if (continuesTyping) {
                press(Qt::Key_O);
                WaitForSave();
                EXPECT_EQ(assets[0]->Title(), "wo");
                press(Qt::Key_Backspace);
            }
            press(Qt::Key_Backspace);
            WaitForSave();
            EXPECT_EQ(assets[0]->Title(), "Ash");
            EXPECT_EQ(assets[2]->Title(), "Oak");
            EXPECT_EQ(submitted->Title(), "w") << "the submitted asset has changed";
            while (undo.UndoIsPossible())
                undo.Undo();
            EXPECT_EQ(GetTitles(), QStringList({"Ash", "Oak", "w"}));
            submitted->SetCoreStatus(AssetStatus::New);
            submitted->SetTitle("Elm");
        }
}

TEST_F(AssetsWindowTest, TypingAfterLeavingAFieldIsASeparateUndoStep) {
    const auto type = [&](const QString& title) {
        Title().setFocus();
        Title().lineEdit()->selectAll();
        QTest::keyClicks(Title().lineEdit(), title);
    };
    EditRows({0});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    const auto first = list_.SelectedItem();
    EXPECT_EQ(Title().lineEdit()->cursorPosition(), first->Title().size()) << "the user can't continue the title";
    type("A good title");
    Find<QWidget>(editor_.Window(), "keywordField").setFocus();
    EXPECT_EQ(first->Title(), "A good title") << "the title isn't stored when the focus leaves the field";
    type("A better title");
    Click("selectNext");
    Click("selectPrevious");
    EXPECT_EQ(Title().lineEdit()->cursorPosition(), 0) << "the beginning of a long title would be hidden";
    type("The best title");
    clock_.Advance(LongPause);
    type("Oops");
    for (const char* before : {"The best title", "A better title", "A good title", "Ash"}) {
        Dbs::UndoHandler().Undo();
        EXPECT_EQ(first->Title(), before);
        WaitForRefresh();
        EXPECT_EQ(Title().lineEdit()->cursorPosition(), first->Title().size())
            << "the user can't continue the restored title";
    }
}

TEST_F(AssetsWindowTest, SteppingToTheNextAssetStoresTypedText) {
    EditRows({0});
    EXPECT_EQ(editor_.Window().windowTitle(), list_.SelectedItem()->FileOrRasterOrigName());
    EXPECT_FALSE(Find<NSToolbarItem>(editor_.Window(), "selectPrevious").isEnabled());
    const auto first = list_.SelectedItem();
    Title().setFocus();
    Title().lineEdit()->selectAll();
    QTest::keyClicks(Title().lineEdit(), "Larch");
    Click("selectNext");
    EXPECT_EQ(first->Title(), "Larch") << "the text that was typed last is lost";
    EXPECT_EQ(list_.SelectedIndex(), 1);
    EXPECT_EQ(Title().currentText(), list_.SelectedItem()->Title());
    ProcessDueEvents();
    EXPECT_EQ(editor_.Window().accessibleName(), list_.SelectedItem()->Title())
        << "screen readers don't read the title of the next asset";
    Click("selectNext");
    EXPECT_FALSE(Find<NSToolbarItem>(editor_.Window(), "selectNext").isEnabled());
    EXPECT_EQ(Find<NSToolbarItem>(editor_.Window(), "selectNext").toolTip(), "Next asset (Alt+Right)");
}

TEST_F(AssetsWindowTest, TheNextButtonWorksAgainAfterTheListIsReopened) {
    const auto& next = Find<NSToolbarItem>(editor_.Window(), "selectNext");
    std::optional<AssetGridVM> pane;
    const auto open = [&](ViewSectionID section) {
        pane.emplace(table_, section, nullptr);
        pane->UpdateContent();
    };
    open(ViewSectionID::UploadQueue);
    table_.SelectRows({1});
    editor_.EditAssets(pane->SelectedItems(), pane->GetWeakPointer());
    const auto shown = pane->SelectedItem();
    pane.reset();
    open(ViewSectionID::Assets);
    EXPECT_EQ(pane->SelectedItemCount(), 0)
        << "the window has selected its asset in a list from which it wasn't opened";
    pane.reset();
    open(ViewSectionID::UploadQueue);
    EXPECT_EQ(pane->SelectedItem(), shown);
    EXPECT_TRUE(next.isEnabled());
    Click("selectNext");
    EXPECT_EQ(pane->SelectedIndex(), 2);
}

TEST_F(AssetsWindowTest, TheNextButtonWorksAlthoughFiltersHideTheEditedAsset) {
    constexpr qint32 New = 1, All = 0x1f;
    Dbs::Options().SetFlag(FlagBank::AssetListStatus, false, All);
    Dbs::Options().SetFlag(FlagBank::AssetListStatus, true, New);
    list_.UpdateContent();
    EditRows({1});
    const auto& next = Find<NSToolbarItem>(editor_.Window(), "selectNext");
    // The filter hides an asset as soon as it is no longer new.
    const auto finish = [&](Asset& asset) {
        asset.SetStatus(AssetStatus::Ready);
        asset.NotifyCoreItemChanged();
        WaitForSave();
    };
    const auto first = list_.SelectedItem();
    finish(*first);
    EXPECT_EQ(list_.ItemCount(), 3) << "the asset disappears from the list while it is being edited";
    Click("selectNext");
    EXPECT_EQ(list_.SelectedIndex(), 2);
    EXPECT_NE(list_.SelectedItem(), first);
    EXPECT_EQ(Title().currentText(), list_.SelectedItem()->Title());
    WaitForSave();
    EXPECT_EQ(list_.ItemCount(), 2) << "the filter still doesn't hide the finished asset";
    EXPECT_EQ(list_.SelectedIndex(), 1);

    EXPECT_FALSE(next.isEnabled());
    Add("Yew");
    Add("Ash");
    WaitForSave();
    EXPECT_TRUE(next.isEnabled() || list_.SelectedIndex() == list_.ItemCount() - 1);
    list_.SelectItem(Dbs::Assets().AsList().front());
    list_.UpdateContent();
    finish(*list_.SelectedItem());
    list_.UpdateContent();
    EXPECT_EQ(list_.SelectedItemCount(), 0)
        << "an asset that the filter hides is selected after the list was filtered again";
}

TEST_F(AssetsWindowTest, AChosenPosterFrameIsSavedAlthoughTheAssetChangesMeanwhile) {
    UseVideoTools();
    MakeVideo(GetTempPath("film.mp4"), 10, "red", "blue");
    const auto film = Add("Film");
    film->Change([&](AssetFields& f) {
        f.Type = AssetType::Video;
        f.FileOrigPath = GetTempPath("film.mp4");
        f.Video.Edit().ClipLength = 10 * DateTime::TicksPerSecond;
        f.Video.Edit().VideoFramerate = 25;
    });
    editor_.EditAssets({film}, list_.GetWeakPointer());
    EXPECT_FALSE(Find<QSlider>(editor_.Window(), "thumbnailSlider").isEnabled())
        << "the slider is enabled, although the account has no such field";
    Dbs::Admin().Change(
        [&](AdminFields& f) { f.FieldRestrictions.ByType[film->APIType()].Fields[FieldDef::PosterTimecode] = {}; });
    editor_.EditAssets({film}, list_.GetWeakPointer());
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    Find<QWidget>(editor_.Window(), "close").setFocus();
    for (const char* next : {"thumbnailSlider", "title"}) {
        QTest::keyClick(editor_.Window().focusWidget(), Qt::Key_Tab);
        EXPECT_EQ(editor_.Window().focusWidget()->objectName(), next);
    }
    QTest::keyClick(&Find<QSlider>(editor_.Window(), "thumbnailSlider"), Qt::Key_End);
    const auto changed = std::make_shared<Asset>(*film);
    changed->SetTitle("Film from the portal");
    Dbs::Assets().AddOrUpdate(changed, true);
    // Let the window refresh several times before the frame is saved.
    for (int i = 0; i < 10; ++i) {
        clock_.Advance(100);
        ProcessDueEvents();
    }
    constexpr int LastFrameMs = 9'800;
    EXPECT_EQ(film->PosterTimecodeAsSpan(), LastFrameMs);
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "thumbnailTimecode").text(), "00:00:09:20");
    Dbs::UndoHandler().Undo();
    WaitForSave();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "thumbnailTimecode").text(), "00:00:00:00");
}

TEST_F(AssetsWindowTest, DeletedAssetsDisappearFromTheWindow) {
    EditRows({0, 1, 2});
    Dbs::Assets().Remove(list_.SelectedItems()[0]);
    WaitForRefresh();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "selectedFileCount").text(), "2 selected");
    for (const auto& asset : Dbs::Assets().AsList())
        Dbs::Assets().Remove(asset);
    WaitForRefresh();
    EXPECT_TRUE(Find<QLabel>(editor_.Window(), "noSelectHelpText").isVisible());
}

TEST_F(AssetsWindowTest, TypingContinuesWhenOneOfTheEditedAssetsIsDeleted) {
    EditRows({0, 1});
    const auto assets = list_.SelectedItems();
    auto& description = Find<QPlainTextEdit>(editor_.Window(), "description");
    QTest::keyClicks(&description, "Bark");
    Dbs::Assets().Remove(assets[0]);
    WaitForRefresh();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "selectedFileCount").text(), "1 selected");
    QTest::keyClicks(&description, "s");
    EXPECT_EQ(description.toPlainText(), "Barks");
    WaitForSave();
    EXPECT_EQ(assets[1]->Description(), "Barks");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
}

TEST_F(AssetsWindowTest, KeysAreIgnoredUntilHundredsOfSelectedAssetsAreShown) {
    EditRows({0});
    const auto before = list_.SelectedItem();
    std::vector<std::shared_ptr<Asset>> assets;
    while (assets.size() < 600)
        assets.push_back(Add("Fir"));
    editor_.EditAssets(assets, {});
    QTest::keyClicks(Title().lineEdit(), "x");
    QTest::keyClick(Title().lineEdit(), Qt::Key_Backspace);
    Click("deleteAllTags");
    EXPECT_TRUE(RunUntil([&] { return clock_.Advance(100), Title().currentText() == "Fir"; }));
    EXPECT_EQ(before->Title(), "Ash");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 0);
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), "s");
    EXPECT_TRUE(RunUntil([&] { return clock_.Advance(100), assets.back()->Title() == "Firs"; }));
}

TEST_F(AssetsWindowTest, FilesThatAreDroppedOnAFieldDoNotChangeItsText) {
    EditRows({0});
    auto& line = *Title().lineEdit();
    const QPoint position = line.mapTo(&editor_.Window(), line.rect().center());
    FileDrag files(editor_.Window(), {"/photos/Ash.jpg"});
    EXPECT_FALSE(files.Enter(position));
    EXPECT_FALSE(files.Drop(position));
    EXPECT_EQ(line.text(), "Ash");
}

TEST_F(AssetsWindowTest, TheErrorsOfThousandsOfAssetsAreCounted) {
    constexpr size_t CorrectAssetCount = 2099;
    std::vector<std::shared_ptr<Asset>> assets{Add("")};
    while (assets.size() <= CorrectAssetCount)
        assets.push_back(Add("Fir"));
    Dbs::Admin().Change([&](AdminFields& f) {
        f.FieldRestrictions.ByType[assets.front()->APIType()].Fields[FieldDef::Title].Flags =
            FieldRestriction::Required;
    });
    editor_.EditAssets(assets, {});
    const auto& status = Find<QWidget>(editor_.Window(), "titleStatus");
    EXPECT_TRUE(RunUntil([&] { return status.toolTip().contains(QString::number(CorrectAssetCount)); }))
        << status.toolTip().toStdString();
}

TEST_F(AssetsWindowTest, ATitleForThousandsOfAssetsIsStoredAndUndoneInTimeSlices) {
    std::vector<std::shared_ptr<Asset>> assets;
    while (assets.size() < 2100)
        assets.push_back(Add("Fir"));
    const auto waitForTitle = [&](const QString& title) {
        return RunUntil([&] {
            clock_.Advance(100);
            return Title().currentText() == title && assets.back()->Title() == title;
        });
    };
    editor_.EditAssets(assets, {});
    ASSERT_TRUE(waitForTitle("Fir"));
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), "s");
    EXPECT_TRUE(waitForTitle("Firs"));
    Dbs::UndoHandler().Undo();
    EXPECT_TRUE(waitForTitle("Fir"));

    // One of the assets changes, so the form reads all titles again. Meanwhile the typed title is being stored, so the
    // titles that the form has read are outdated.
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), " tre");
    clock_.Advance(800);
    const auto changed = std::make_shared<Asset>(*assets.front());
    changed->SetFileOrigPath("/elsewhere/Fir.jpg");
    Dbs::Assets().AddOrUpdate(changed, true);
    clock_.Advance(100);
    Pool::WaitForDone();
    clock_.Advance(100);
    ASSERT_TRUE(Dbs::UndoHandler().IsBusy());
    QTest::keyClicks(Title().lineEdit(), "e");
    EXPECT_TRUE(waitForTitle("Fir tree")) << "the title is " << Title().currentText().toStdString();
}

TEST_F(AssetsWindowTest, TheKeywordPaneCanBeUsedWithTheKeyboard) {
    EditRows({0});
    QWidget& window = editor_.Window();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    // Presses a key, and returns the name of the widget that has the focus afterwards.
    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers keys = {}) {
        QTest::keyClick(window.focusWidget(), key, keys);
        return window.focusWidget()->objectName();
    };
    EXPECT_EQ(press(Qt::Key_K, Qt::AltModifier), "keywordField");
    QStringList stops;
    while (stops.size() < 4)
        stops << press(Qt::Key_Tab);
    EXPECT_EQ(stops, QStringList({"termPanel", "keywordRefineType", "tagPanel", "suggestionPrefs"}));
    press(Qt::Key_K, Qt::AltModifier);
    press(Qt::Key_K, Qt::ControlModifier);
    constexpr int SuggestionsSegment = 1;
    EXPECT_EQ(Find<NSSegmentedControl>(window, "keywordRefineType").SelectedSegment(), SuggestionsSegment);
    press(Qt::Key_Right, Qt::AltModifier);
    EXPECT_EQ(list_.SelectedIndex(), 1);
    EXPECT_EQ(window.focusWidget()->objectName(), "keywordField");
}

TEST_F(AssetsWindowTest, TheFocusReturnsToTheSameFieldAfterALockedAsset) {
    table_.SelectRows({1});
    list_.SelectedItem()->SetCoreStatus(AssetStatus::Submitted);
    for (const char* field : {"title", "description", "keywordField"}) {
        EditRows({0});
        QWidget& window = editor_.Window();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        Find<QWidget>(window, field).setFocus();
        QTest::keyClick(window.focusWidget(), Qt::Key_Right, Qt::AltModifier);
        ASSERT_FALSE(Title().isEnabled());
        QTest::keyClick(window.focusWidget(), Qt::Key_Right, Qt::AltModifier);
        EXPECT_EQ(list_.SelectedIndex(), 2);
        EXPECT_EQ(window.focusWidget()->objectName(), QString(field));
    }
    EditRows({1});
    QTest::keyClick(editor_.Window().focusWidget(), Qt::Key_Right, Qt::AltModifier);
    EXPECT_EQ(editor_.Window().focusWidget()->objectName(), "title");

    EditRows({1});
    auto& description = Find<QPlainTextEdit>(editor_.Window(), "description");
    ASSERT_TRUE(description.hasFocus());
    QTest::mouseClick(description.viewport(), Qt::LeftButton);
    QTest::keyClick(&description, Qt::Key_Right, Qt::AltModifier);
    EXPECT_TRUE(description.hasFocus()) << "the focus has left the text that the user clicked";
}

TEST_F(AssetsWindowTest, TabReachesAllVisibleWidgetsOfALockedAssetAndNoOthers) {
    table_.SelectRows({1});
    list_.SelectedItem()->SetCoreStatus(AssetStatus::Submitted);
    EditRows({1});
    QWidget& window = editor_.Window();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QStringList stops;
    while (!stops.contains(window.focusWidget()->objectName())) {
        EXPECT_TRUE(window.focusWidget()->isVisible());
        stops << window.focusWidget()->objectName();
        QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
    }
    EXPECT_EQ(stops, QStringList({"description", "descriptionStatus", "shootDateStatus", "shootCountryStatus",
                                  "briefOrEventIDStatus", "termPanel", "releaseGrid", "selectPrevious", "selectNext",
                                  "sizeSlider", "toggleReleases", "close", "titleStatus"}));
    EXPECT_EQ(window.focusWidget()->objectName(), "description") << "Tab doesn't return to the first widget";
    QTest::keyClick(window.focusWidget(), Qt::Key_K, Qt::AltModifier);
    EXPECT_EQ(window.focusWidget()->objectName(), "termPanel");
}

TEST_F(AssetsWindowTest, ChangingTheLanguageKeepsTypedText) {
    EditRows({0});
    Title().lineEdit()->selectAll();
    QTest::keyClicks(Title().lineEdit(), "Larch");
    Find<QLabel>(editor_.Window(), "titleLabel").setText("Titel");
    Refs::Phrases().LanguageChanged();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "titleLabel").text(), "Title");
    EXPECT_EQ(list_.SelectedItem()->Title(), "Larch");
    EXPECT_EQ(Title().currentText(), "Larch");
}

TEST_F(AssetsWindowTest, ComposedTextIsStoredInItsAssetWhenTheNextOneIsShown) {
    EditRows({0});
    const auto ash = list_.SelectedItem();
    for (const char* field : {"title", "description", "shootDate", "keywordField"})
        Compose(field, "2021-05-04");
    Click("selectNext");
    const auto elm = list_.SelectedItem();
    EXPECT_EQ(ash->Title(), "Ash2021-05-04");
    EXPECT_EQ(ash->Description(), "2021-05-04");
    EXPECT_EQ(ash->ShootDate(), DateTime(2021, 5, 4));
    EXPECT_EQ(ash->Keywords().Texts, QStringList("2021-05-04"));
    EXPECT_EQ(Title().currentText(), "Elm");
    Compose("title", {});
    WaitForSave();
    EXPECT_FALSE(elm->StockDirty());
}

TEST_F(AssetsWindowTest, ATextIsReplacedOnlyWhenTheComposedTextIsEntered) {
    EditRows({0});
    const auto ash = list_.SelectedItem();
    const auto isHeldBack = [&] { return Dbs::UndoHandler().IsBeingEdited(ash->ID()); };
    Title().lineEdit()->selectAll();
    for (const char* typed : {"と", "とね", "とねり"}) {
        Compose("title", typed);
        clock_.Advance(LongPause);
        EXPECT_EQ(ash->Title(), "Ash");
        EXPECT_TRUE(isHeldBack());
    }
    QInputMethodEvent entry;
    entry.setCommitString("トネリコ");
    QApplication::sendEvent(&Title(), &entry);
    WaitForSave();
    EXPECT_EQ(ash->Title(), "トネリコ");
    EXPECT_TRUE(isHeldBack()) << "the asset may be submitted although the user may type more";

    // The user types an accent, but no letter for it. The accent is stored only if somebody asks whether the asset is
    // being edited, for example an upload.
    Compose("title", "´");
    constexpr int TwoMinutes = 120'000;
    clock_.Advance(TwoMinutes);
    EXPECT_EQ(ash->Title(), "トネリコ");
    EXPECT_FALSE(isHeldBack()) << "an upload would wait for the letter forever";
    EXPECT_EQ(ash->Title(), "トネリコ´");

    Title().lineEdit()->selectAll();
    Compose("title", "と");
    Compose("title", {});
    WaitForSave();
    EXPECT_EQ(ash->Title(), "") << "the field is empty, but the asset still has its title";
    Dbs::UndoHandler().Undo();
    EXPECT_EQ(ash->Title(), "トネリコ´");
}

TEST_F(AssetsWindowTest, AnAssetCountsAsBeingEditedUntilTheUserLeavesTheField) {
    EditRows({0});
    const auto ash = list_.SelectedItem();
    ash->SetShootDate(DateTime(2021, 5, 4));
    auto& date = Find<QComboBox>(editor_.Window(), "shootDate");
    auto& description = Find<QPlainTextEdit>(editor_.Window(), "description");
    QWidget other;
    other.setFocusPolicy(Qt::StrongFocus);
    const auto press = [](Qt::Key key) { return [key] { QTest::keyClick(QApplication::focusWidget(), key); }; };
    const auto openOtherWindow = [&] {
        other.show();
        other.activateWindow();
        other.setFocus();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&other));
    };
    const auto leaveProgram = [&] {
        QApplication::setActiveWindow(nullptr);
        EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(ash->ID())) << "switching to another program has ended the edit";
    };
    const auto readAlert = [&] {
        QDialog alert;
        QPushButton ok(&alert);
        alert.open();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&alert));
        EXPECT_TRUE(ok.hasFocus());
        EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(ash->ID()))
            << "an alert has ended the edit in the middle of a word";
    };

    const struct {
        const char* way;
        QWidget& field;
        std::function<void()> leave;
    } cases[] = {
        {"Tab", Title(), press(Qt::Key_Tab)},
        {"Tab in a text with several lines", description, press(Qt::Key_Tab)},
        {"Return", Title(), press(Qt::Key_Return)},
        {"choosing a proposal", Title(), [&] { ChooseFromList(Title(), Qt::Key_Home); }},
        {"choosing a date from the list", date, [&] { ChooseFromList(date, Qt::Key_Home); }},
        {"stepping to another asset", Title(), [&] { Click("selectNext"); }},
        {"adding the asset to the upload queue", Title(),
         [&] { AssetGrid::CommandExec(AssetGridCommand::QueueUpload, {ash}); }},
        {"opening another window", Title(), openOtherWindow},
        {"opening another window after using another program", Title(),
         [&] {
             leaveProgram();
             openOtherWindow();
         }},
        {"opening another window after an alert", Title(),
         [&] {
             readAlert();
             openOtherWindow();
         }},
        {"closing the window", Title(), [&] { editor_.Window().close(); }},
    };

    for (const auto& [way, field, leave] : cases) {
        SCOPED_TRACE(way);
        EditRows({0});
        other.hide();
        QApplication::setActiveWindow(&editor_.Window());
        field.setFocus();
        QTest::keyClick(&field, Qt::Key_1);
        constexpr int ShortPause = 3000;
        clock_.Advance(ShortPause);
        ProcessDueEvents();
        EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(ash->ID()));
        leave();
        EXPECT_FALSE(Dbs::UndoHandler().IsBeingEdited(ash->ID()));
    }
}

TEST_F(AssetsWindowTest, APastedLineBreakBecomesASpaceInAFieldWithOneLine) {
    EditRows({0});
    const auto ash = list_.SelectedItem();
    QApplication::clipboard()->setText("An old\r\nash\n");
    for (QWidget* field : {static_cast<QWidget*>(Title().lineEdit()),
                           static_cast<QWidget*>(&Find<QPlainTextEdit>(editor_.Window(), "description"))}) {
        QTest::keyClick(field, Qt::Key_Home);
        QTest::keySequence(field, QKeySequence::Paste);
    }
    WaitForSave();
    EXPECT_EQ(ash->Title(), "An old ash Ash");
    EXPECT_EQ(ash->Description(), "An old\nash");
}

TEST_F(AssetsWindowTest, ATitleThatIsBeingComposedDoesNotCountAsMissing) {
    Dbs::Admin().Change([&](AdminFields& f) {
        const auto type = Dbs::Assets().AsList().front()->APIType();
        f.FieldRestrictions.ByType[type].Fields[FieldDef::Title].Flags = FieldRestriction::Required;
    });
    EditRows({0});
    const auto& status = Find<QWidget>(editor_.Window(), "titleStatus");
    const QString noErrors = status.toolTip();
    Title().lineEdit()->selectAll();
    Compose("title", "と");
    list_.SelectedItem()->SetCoreStatus(AssetStatus::QueuedSubmit);
    WaitForRefresh();
    EXPECT_EQ(status.toolTip(), noErrors);
    Compose("title", {});
    EXPECT_NE(status.toolTip(), noErrors) << "the title is missing, but this isn't shown as an error";
}

TEST_F(AssetsWindowTest, ReplacingATitleFromItsListKeepsTheAssetInTheUploadQueue) {
    EditRows({0});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    const auto ash = list_.SelectedItem();
    ash->Change([](AssetFields& f) {
        f.ShootCountry = Refs::UnitedStates();
        f.TermRefs.IDs = {1, 2, 3, 4, 5};
        f.Status = AssetStatus::Queued;
    });
    Title().setFocus();
    Title().lineEdit()->selectAll();
    QTest::keyClick(Title().lineEdit(), Qt::Key_Delete);
    ChooseFromList(Title(), Qt::Key_Home);
    EXPECT_EQ(ash->Title(), "Ash");
    EXPECT_TRUE(ash->IsInQueue());
}

TEST_F(AssetsWindowTest, ChoosingNoCountryAfterAWrongOneRestoresTheDifferentCountries) {
    EditRows({0});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    const auto ash = list_.SelectedItem();
    ash->SetShootCountry(Refs::UnitedStates());
    EditRows({0, 1});
    auto& country = Find<QComboBox>(editor_.Window(), "shootCountry");
    ChooseFromList(country, Qt::Key_End);
    EXPECT_NE(ash->ShootCountry(), Refs::UnitedStates());
    // The first item means that no country is chosen.
    ChooseFromList(country, Qt::Key_Home);
    EXPECT_EQ(ash->ShootCountry(), Refs::UnitedStates());
}

TEST_F(AssetsWindowTest, ANarrowWindowShrinksTheReleasesFirst) {
    EditRows({0});
    auto& columns = Find<QSplitter>(editor_.Window(), "mainSplitter");
    const auto getColumnWidths = [&](int windowWidth) {
        editor_.Window().resize(windowWidth, 600);
        ProcessDueEvents();
        return columns.sizes();
    };
    const auto wide = getColumnWidths(1320), narrower = getColumnWidths(1260);
    EXPECT_EQ(narrower, QList({wide[0], wide[1], wide[2] - 60})) << "not only the releases are narrower";
    constexpr int MinFirstWidth = 300;
    EXPECT_GE(getColumnWidths(1000)[0], MinFirstWidth);
    EXPECT_EQ(editor_.Window().size(), QSize(1000, 600));
    EXPECT_LE(Find<QWidget>(editor_.Window(), "fields").width(), columns.sizes()[0]) << "a field is cut off";
    EXPECT_EQ(getColumnWidths(1320), wide);

    QWidget* divider = columns.handle(2);
    // Drag the divider to the edge, which hides the releases.
    QTest::mousePress(divider, Qt::LeftButton, {}, {0, 10});
    QTest::mouseMove(divider, {100, 10});
    QTest::mouseMove(divider, {wide[2], 10});
    QTest::mouseRelease(divider, Qt::LeftButton);
    EXPECT_EQ(getColumnWidths(1300)[2], 0) << "a new window size has made the hidden releases visible";
    auto& toggle = Find<QAbstractButton>(editor_.Window(), "toggleReleases");
    EXPECT_EQ(toggle.text(), "Show Releases");
    toggle.click();
    EXPECT_EQ(getColumnWidths(1320), wide) << "the releases don't have their old width again";
    EXPECT_EQ(toggle.text(), "Hide Releases");
}

TEST_F(AssetsWindowTest, TheSliderChangesTheFontSizeAndCopyCopiesAllSelectedAssets) {
    EditRows({0, 1});
    auto& slider = Find<QSlider>(editor_.Window(), "sizeSlider");
    for (const auto& [key, pixels] : {std::pair(Qt::Key_Home, 12), {Qt::Key_End, 14}}) {
        QTest::keyClick(&slider, key);
        EXPECT_EQ(Find<QWidget>(editor_.Window(), "description").font().pixelSize(), pixels);
    }
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    slider.setFocus();
    QTest::keyClick(&slider, Qt::Key_C, Qt::ControlModifier);
    ASSERT_TRUE(RunUntil([&] { return !Platform().clipboard.isEmpty(); }));
    for (const auto& asset : list_.SelectedItems())
        EXPECT_TRUE(Platform().clipboard.contains(asset->Title()));
}

} // namespace

} // namespace Velmora
