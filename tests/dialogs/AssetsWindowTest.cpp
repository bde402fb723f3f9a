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

    void EditRows(const std::vector<int>& rows) {
        table_.SelectRows(rows);
        editor_.EditAssets(list_.SelectedItems(), list_.GetWeakPointer());
    }

    QComboBox& Title() { return Find<QComboBox>(editor_.Window(), "title"); }

    /// As an input method does: the text stands in the field, but isn't entered.
    void Compose(const char* field, const QString& text) {
        QInputMethodEvent event(text, {});
        QApplication::sendEvent(&Find<QWidget>(editor_.Window(), field), &event);
    }

    /// From the list that it opens: the first item, or the last.
    void ChooseFromList(QComboBox& field, Qt::Key item) {
        field.setFocus();
        field.showPopup();
        for (const auto key : {item, Qt::Key_Return})
            QTest::keyClick(field.view(), key);
        clock_.Advance(1000);
        ProcessDueEvents();
    }

    void Click(const char* item) { QTest::mouseClick(&Find<QAbstractButton>(editor_.Window(), item), Qt::LeftButton); }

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
    EXPECT_EQ(User::GetFrontWindow(), &editor_.Window()) << "else they leave the editor out, and pass";
}

TEST_F(AssetsWindowTest, AMessageExplainsWhyFieldsAreMissingUntilASignInAllowsThem) {
    AgencyServer agency;
    agency.RedirectClients();
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    EditRows({0});
    const auto& why = Find<QLabel>(editor_.Window(), "whyNoFields");
    const auto& copyright = Find<QComboBox>(editor_.Window(), "copyright");
    EXPECT_TRUE(why.isVisible() && !Title().isVisible());
    EXPECT_EQ(why.text(), Env::rsc(Phrase::SignInToCreateBatch));

    agency.SetAnswer("portal/api/accounts/", AgencyAnswer::Nonsense(), 1);
    EXPECT_ANY_THROW(SignIn(agency, AgencySite::Quarrin));
    EditRows({1});
    EXPECT_EQ(why.text(), Env::rsc(Phrase::AccountDetailsNotRead));

    SignIn(agency, AgencySite::Quarrin);
    clock_.Advance(100);
    EXPECT_TRUE(!why.isVisible() && Title().isVisible() && copyright.isVisible());
    EXPECT_EQ(Title().currentText(), list_.SelectedItems().front()->Title());

    agency.GetService<Portal>()->Account(AgencySite::Quarrin).roles = {"quarrin_video"};
    SignIn(agency, AgencySite::Quarrin);
    clock_.Advance(100);
    EXPECT_TRUE(why.isVisible() && !Title().isVisible() && !copyright.isVisible());
    EXPECT_EQ(why.text(), Env::rsc(Phrase::CannotUploadType));
}

TEST_F(AssetsWindowTest, AMessageExplainsWhyAssetsAreNotEditable) {
    const auto sent = Dbs::Assets().AsList().front();
    sent->SetCoreStatus(AssetStatus::Submitted);
    EditRows({0, 1, 2});
    const auto& count = Find<QAbstractButton>(editor_.Window(), "notShownCount");
    EXPECT_EQ(count.text(), "1 not editable");
    const auto* pointedAt = editor_.Window().childAt(count.mapTo(&editor_.Window(), count.rect().center()));
    EXPECT_EQ(pointedAt ? pointedAt->toolTip() : QString(), Env::rsc(Phrase::EditableStatuses));
    const auto& reason = Find<QLabel>(editor_.Window(), "whyLocked");
    EXPECT_FALSE(reason.isVisible()) << "the others can be edited";
    editor_.EditAssets({sent}, {});
    EXPECT_TRUE(reason.isVisible());
    EXPECT_EQ(reason.text(), Env::rsc(Phrase::EditableStatuses));
    ProcessDueEvents();
    EXPECT_EQ(editor_.Window().accessibleName(), sent->Title() + ". " + reason.text()) << "for screen readers";
    sent->SetCoreStatus(AssetStatus::Revise);
    clock_.Advance(100);
    ProcessDueEvents();
    EXPECT_EQ(editor_.Window().accessibleName(), sent->Title());
}

TEST_F(AssetsWindowTest, ATypedTitleIsStoredInAllSelectedAssetsAndCanBeUndone) {
    EditRows({0, 1});
    EXPECT_EQ(Title().currentText(), "") << "they differ";
    Title().setFocus();
    QTest::keyClicks(Title().lineEdit(), "Tree");
    EXPECT_EQ(GetTitles(), QStringList({"Ash", "Elm", "Oak"})) << "not with every letter";
    clock_.Advance(1000);
    EXPECT_EQ(GetTitles(), QStringList({"Oak", "Tree", "Tree"}));
    QTest::keyClicks(Title().lineEdit(), "s");
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    Dbs::UndoHandler().Undo();
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_EQ(GetTitles(), QStringList({"Ash", "Elm", "Oak"}));
    EXPECT_EQ(Title().currentText(), "");
}

TEST_F(AssetsWindowTest, DeletingATypoRestoresAllTitlesExceptThatOfASubmittedAsset) {
    auto& undo = Dbs::UndoHandler();
    const auto press = [&](Qt::Key key) { QTest::keyClick(Title().lineEdit(), key); };
    const auto pause = [&] {
        clock_.Advance(1000);
        ProcessDueEvents();
    };
    for (const bool isStored : {false, true})
        for (const bool goesOn : {false, true}) {
            SCOPED_TRACE(testing::Message() << "stored: " << isStored << ", goes on: " << goesOn);
            EditRows({0, 1, 2});
            const auto assets = list_.SelectedItems();
            const auto& sent = assets[1];
            press(Qt::Key_W);
            if (isStored)
                pause();
            // As the upload does.
            if (undo.IsBeingEdited(sent->ID()))
                undo.FinalCommitRequested(sent->ID());
            sent->SetCoreStatus(AssetStatus::Submitted);
            pause();
            if (goesOn) {
                press(Qt::Key_O);
                pause();
                EXPECT_EQ(assets[0]->Title(), "wo");
                press(Qt::Key_Backspace);
            }
            press(Qt::Key_Backspace);
            pause();
            EXPECT_EQ(assets[0]->Title(), "Ash");
            EXPECT_EQ(assets[2]->Title(), "Oak");
            EXPECT_EQ(sent->Title(), "w") << "as it was submitted";
            while (undo.UndoIsPossible())
                undo.Undo();
            EXPECT_EQ(GetTitles(), QStringList({"Ash", "Oak", "w"}));
            sent->SetCoreStatus(AssetStatus::New);
            sent->SetTitle("Elm");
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
    EXPECT_EQ(Title().lineEdit()->cursorPosition(), first->Title().size()) << "it is typed on at its end";
    type("A good title");
    Find<QWidget>(editor_.Window(), "keywordField").setFocus();
    EXPECT_EQ(first->Title(), "A good title") << "it is stored as the keyboard leaves";
    type("A better title");
    Click("selectNext");
    Click("selectPrevious");
    EXPECT_EQ(Title().lineEdit()->cursorPosition(), 0) << "a long title is read from its beginning";
    type("The best title");
    clock_.Advance(20'000);
    type("Oops");
    for (const char* before : {"The best title", "A better title", "A good title", "Ash"}) {
        Dbs::UndoHandler().Undo();
        EXPECT_EQ(first->Title(), before);
        clock_.Advance(100);
        ProcessDueEvents();
        EXPECT_EQ(Title().lineEdit()->cursorPosition(), first->Title().size()) << "and typed on at its end";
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
    EXPECT_EQ(first->Title(), "Larch") << "typed a moment ago";
    EXPECT_EQ(list_.SelectedIndex(), 1);
    EXPECT_EQ(Title().currentText(), list_.SelectedItem()->Title());
    ProcessDueEvents();
    EXPECT_EQ(editor_.Window().accessibleName(), list_.SelectedItem()->Title()) << "for screen readers";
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
    EXPECT_EQ(pane->SelectedItemCount(), 0) << "it is another one";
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
    const auto all = [&] { return list_.ItemCount(); };
    const auto finish = [&](Asset& asset) {
        asset.SetStatus(AssetStatus::Ready);
        asset.NotifyCoreItemChanged();
        clock_.Advance(1000);
        ProcessDueEvents();
    };
    const auto first = list_.SelectedItem();
    finish(*first);
    EXPECT_EQ(all(), 3);
    Click("selectNext");
    EXPECT_EQ(list_.SelectedIndex(), 2);
    EXPECT_NE(list_.SelectedItem(), first);
    EXPECT_EQ(Title().currentText(), list_.SelectedItem()->Title());
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_EQ(all(), 2) << "the finished one has left";
    EXPECT_EQ(list_.SelectedIndex(), 1);

    EXPECT_FALSE(next.isEnabled());
    Add("Yew");
    Add("Ash");
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_TRUE(next.isEnabled() || list_.SelectedIndex() == all() - 1);
    list_.SelectItem(Dbs::Assets().AsList().front());
    list_.UpdateContent();
    finish(*list_.SelectedItem());
    list_.UpdateContent();
    EXPECT_EQ(list_.SelectedItemCount(), 0) << "the user has filtered anew";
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
    EXPECT_FALSE(Find<QSlider>(editor_.Window(), "thumbnailSlider").isEnabled()) << "the account has no such field yet";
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
    const auto copy = std::make_shared<Asset>(*film);
    copy->SetTitle("Film from the portal");
    Dbs::Assets().AddOrUpdate(copy, true);
    for (int i = 0; i < 10; ++i) {
        clock_.Advance(100);
        ProcessDueEvents();
    }
    EXPECT_EQ(film->PosterTimecodeAsSpan(), 9'800);
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "thumbnailTimecode").text(), "00:00:09:20");
    Dbs::UndoHandler().Undo();
    clock_.Advance(1000);
    ProcessDueEvents();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "thumbnailTimecode").text(), "00:00:00:00");
}

TEST_F(AssetsWindowTest, DeletedAssetsDisappearFromTheWindow) {
    EditRows({0, 1, 2});
    Dbs::Assets().Remove(list_.SelectedItems()[0]);
    clock_.Advance(500);
    ProcessDueEvents();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "selectedFileCount").text(), "2 selected");
    for (const auto& asset : Dbs::Assets().AsList())
        Dbs::Assets().Remove(asset);
    clock_.Advance(500);
    ProcessDueEvents();
    EXPECT_TRUE(Find<QLabel>(editor_.Window(), "noSelectHelpText").isVisible());
}

TEST_F(AssetsWindowTest, TypingContinuesWhenOneOfTheEditedAssetsIsDeleted) {
    EditRows({0, 1});
    const auto assets = list_.SelectedItems();
    auto& description = Find<QPlainTextEdit>(editor_.Window(), "description");
    QTest::keyClicks(&description, "Bark");
    Dbs::Assets().Remove(assets[0]);
    clock_.Advance(500);
    ProcessDueEvents();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "selectedFileCount").text(), "1 selected");
    QTest::keyClicks(&description, "s");
    EXPECT_EQ(description.toPlainText(), "Barks");
    clock_.Advance(1000);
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
    const QPoint place = line.mapTo(&editor_.Window(), line.rect().center());
    FileDrag files(editor_.Window(), {"/photos/Ash.jpg"});
    EXPECT_FALSE(files.Enter(place));
    EXPECT_FALSE(files.Drop(place));
    EXPECT_EQ(line.text(), "Ash");
}

TEST_F(AssetsWindowTest, TheErrorsOfThousandsOfAssetsAreCounted) {
    std::vector<std::shared_ptr<Asset>> assets{Add("")};
    while (assets.size() < 2100)
        assets.push_back(Add("Fir"));
    Dbs::Admin().Change([&](AdminFields& f) {
        f.FieldRestrictions.ByType[assets.front()->APIType()].Fields[FieldDef::Title].Flags =
            FieldRestriction::Required;
    });
    editor_.EditAssets(assets, {});
    const auto& status = Find<QWidget>(editor_.Window(), "titleStatus");
    EXPECT_TRUE(RunUntil([&] { return status.toolTip().contains("2099"); })) << status.toolTip().toStdString();
}

TEST_F(AssetsWindowTest, ATitleForThousandsOfAssetsIsStoredAndUndoneInTimeSlices) {
    std::vector<std::shared_ptr<Asset>> assets;
    while (assets.size() < 2100)
        assets.push_back(Add("Fir"));
    const auto comesTo = [&](const QString& title) {
        return RunUntil([&] {
            clock_.Advance(100);
            return Title().currentText() == title && assets.back()->Title() == title;
        });
    };
    editor_.EditAssets(assets, {});
    ASSERT_TRUE(comesTo("Fir"));
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), "s");
    EXPECT_TRUE(comesTo("Firs"));
    Dbs::UndoHandler().Undo();
    EXPECT_TRUE(comesTo("Fir"));

    // Something else changes, and the form has taken its look at the assets just as the next edit sets out.
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), " tre");
    clock_.Advance(800);
    const auto other = std::make_shared<Asset>(*assets.front());
    other->SetFileOrigPath("/elsewhere/Fir.jpg");
    Dbs::Assets().AddOrUpdate(other, true);
    clock_.Advance(100);
    Pool::WaitForDone();
    clock_.Advance(100);
    ASSERT_TRUE(Dbs::UndoHandler().IsBusy());
    QTest::keyClicks(Title().lineEdit(), "e");
    EXPECT_TRUE(comesTo("Fir tree")) << "but " << Title().currentText().toStdString();
}

TEST_F(AssetsWindowTest, TheKeywordPaneCanBeUsedWithTheKeyboard) {
    EditRows({0});
    QWidget& window = editor_.Window();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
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
    EXPECT_EQ(Find<NSSegmentedControl>(window, "keywordRefineType").SelectedSegment(), 1);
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
    EXPECT_TRUE(description.hasFocus()) << "where the user has clicked";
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
    EXPECT_EQ(window.focusWidget()->objectName(), "description") << "it has gone round";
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
    clock_.Advance(1000);
    EXPECT_FALSE(elm->StockDirty());
}

TEST_F(AssetsWindowTest, ATextIsReplacedOnlyWhenTheComposedTextIsEntered) {
    EditRows({0});
    const auto ash = list_.SelectedItem();
    const auto isHeldBack = [&] { return Dbs::UndoHandler().IsBeingEdited(ash->ID()); };
    Title().lineEdit()->selectAll();
    for (const char* typed : {"と", "とね", "とねり"}) {
        Compose("title", typed);
        clock_.Advance(20'000);
        EXPECT_EQ(ash->Title(), "Ash");
        EXPECT_TRUE(isHeldBack());
    }
    QInputMethodEvent entry;
    entry.setCommitString("トネリコ");
    QApplication::sendEvent(&Title(), &entry);
    clock_.Advance(1000);
    EXPECT_EQ(ash->Title(), "トネリコ");
    EXPECT_TRUE(isHeldBack()) << "more may follow";

    // An accent whose letter never comes.
    Compose("title", "´");
    clock_.Advance(120'000);
    EXPECT_EQ(ash->Title(), "トネリコ") << "nobody waits for it";
    EXPECT_FALSE(isHeldBack());
    EXPECT_EQ(ash->Title(), "トネリコ´");

    Title().lineEdit()->selectAll();
    Compose("title", "と");
    Compose("title", {});
    clock_.Advance(1000);
    EXPECT_EQ(ash->Title(), "") << "it is what the field shows";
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
    const auto goOn = [&] {
        other.show();
        other.activateWindow();
        other.setFocus();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&other));
    };
    const auto leaveProgram = [&] {
        QApplication::setActiveWindow(nullptr);
        EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(ash->ID())) << "it comes back";
    };
    const auto readAlert = [&] {
        QDialog alert;
        QPushButton ok(&alert);
        alert.open();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&alert));
        EXPECT_TRUE(ok.hasFocus());
        EXPECT_TRUE(Dbs::UndoHandler().IsBeingEdited(ash->ID())) << "it has come up in the midst of a word";
    };

    const struct {
        const char* way;
        QWidget& field;
        std::function<void()> leave;
    } cases[] = {
        {"Tab", Title(), press(Qt::Key_Tab)},
        {"Tab from a longer text", description, press(Qt::Key_Tab)},
        {"Return", Title(), press(Qt::Key_Return)},
        {"a proposal", Title(), [&] { ChooseFromList(Title(), Qt::Key_Home); }},
        {"a date of the list", date, [&] { ChooseFromList(date, Qt::Key_Home); }},
        {"another asset", Title(), [&] { Click("selectNext"); }},
        {"the upload's queue", Title(), [&] { AssetGrid::CommandExec(AssetGridCommand::QueueUpload, {ash}); }},
        {"another window", Title(), goOn},
        {"another window after another program", Title(),
         [&] {
             leaveProgram();
             goOn();
         }},
        {"another window after an alert", Title(),
         [&] {
             readAlert();
             goOn();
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
        clock_.Advance(3000);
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
    clock_.Advance(1000);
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
    const QString fine = status.toolTip();
    Title().lineEdit()->selectAll();
    Compose("title", "と");
    list_.SelectedItem()->SetCoreStatus(AssetStatus::QueuedSubmit);
    clock_.Advance(500);
    ProcessDueEvents();
    EXPECT_EQ(status.toolTip(), fine);
    Compose("title", {});
    EXPECT_NE(status.toolTip(), fine);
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
    ChooseFromList(country, Qt::Key_Home);
    EXPECT_EQ(ash->ShootCountry(), Refs::UnitedStates());
}

TEST_F(AssetsWindowTest, ANarrowWindowShrinksTheReleasesFirst) {
    EditRows({0});
    auto& columns = Find<QSplitter>(editor_.Window(), "mainSplitter");
    const auto widthsAt = [&](int width) {
        editor_.Window().resize(width, 600);
        ProcessDueEvents();
        return columns.sizes();
    };
    const auto wide = widthsAt(1320), narrower = widthsAt(1260);
    EXPECT_EQ(narrower, QList({wide[0], wide[1], wide[2] - 60}));
    EXPECT_GE(widthsAt(1000)[0], 300);
    EXPECT_EQ(editor_.Window().size(), QSize(1000, 600));
    EXPECT_LE(Find<QWidget>(editor_.Window(), "fields").width(), columns.sizes()[0]) << "no field is cut off";
    EXPECT_EQ(widthsAt(1320), wide);

    QWidget* divider = columns.handle(2);
    QTest::mousePress(divider, Qt::LeftButton, {}, {0, 10});
    QTest::mouseMove(divider, {100, 10});
    QTest::mouseMove(divider, {wide[2], 10});
    QTest::mouseRelease(divider, Qt::LeftButton);
    EXPECT_EQ(widthsAt(1300)[2], 0) << "pushed shut, they stay so";
    auto& toggle = Find<QAbstractButton>(editor_.Window(), "toggleReleases");
    EXPECT_EQ(toggle.text(), "Show Releases");
    toggle.click();
    EXPECT_EQ(widthsAt(1320), wide) << "one click brings them back as they were";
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
