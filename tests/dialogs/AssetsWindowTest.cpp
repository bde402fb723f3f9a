#include "StandIn/portal/SimulatedPortal.h"
#include "appkit/NSSegmentedControl.h"
#include "appkit/NSToolbar.h"
#include "base/PathCheck.h"
#include "base/ThreadPool.h"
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
#include "submission/Reasons.h"
#include "submission/Reviews.h"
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

/// The list shows three assets, whose titles are the names of these rows.
class AssetsWindowTest : public DesktopTest {
protected:
    static constexpr int Ash = 0, Elm = 1, Oak = 2;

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

    /// Adds assets with the title "Fir".
    std::vector<std::shared_ptr<Asset>> AddFirs(size_t count) {
        std::vector<std::shared_ptr<Asset>> firs;
        while (firs.size() < count)
            firs.push_back(Add("Fir"));
        return firs;
    }

    /// Adds a video of ten seconds.
    std::shared_ptr<Asset> AddVideo() {
        UseVideoTools();
        MakeVideo(GetTempPath("film.mp4"), 10, "red", "blue");
        const auto film = Add("Film");
        film->Change([&](AssetFields& f) {
            f.Type = AssetType::Video;
            f.FileOrigPath = GetTempPath("film.mp4");
            f.Video.Edit().ClipLength = 10 * DateTime::TicksPerSecond;
            f.Video.Edit().VideoFramerate = 25;
        });
        return film;
    }

    /// Opens a video whose poster frame the user may choose, and waits until the slider for this frame is visible.
    void EditWithPosterFrame(const std::shared_ptr<Asset>& video) {
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions.ByType[video->APIType()].Fields[FieldDef::PosterTimecode] = {};
        });
        editor_.EditAssets({video}, list_.GetWeakPointer());
        ASSERT_TRUE(RunUntil([&] { return Find<QSlider>(editor_.Window(), "thumbnailSlider").isVisible(); }));
    }

    /// Selects these rows of the list, such as {Ash, Elm}, and opens their assets in the window.
    void Edit(const std::vector<int>& rows) {
        table_.SelectRows(rows);
        editor_.EditAssets(list_.SelectedItems(), list_.GetWeakPointer());
    }

    /// Submits an asset to the agency's reviewers. It can't be edited any more.
    void Submit(int row) {
        table_.SelectRows({row});
        list_.SelectedItem()->SetStatusAndNotify(AssetStatus::Submitted);
    }

    void SortListByTitle() {
        Dbs::Options().EditViewSettings(ViewSectionID::Assets, [](ViewSection& section) {
            section.Settings.Active().Columns.SetSortProperty(u"Title", /*ascending*/ true);
        });
        list_.InitSorting();
    }

    /// Sets a filter of the list, which then shows only new assets.
    void ShowOnlyNewAssets() {
        constexpr qint32 New = 1, All = 0x1f;
        Dbs::Options().SetFlag(FlagBank::AssetListStatus, false, All);
        Dbs::Options().SetFlag(FlagBank::AssetListStatus, true, New);
        list_.UpdateContent();
    }

    /// Changes the status of a new asset to "ready".
    void MakeReady(Asset& asset) {
        asset.SetStatus(AssetStatus::Ready);
        asset.NotifyCoreItemChanged();
        WaitForSave();
    }

    QComboBox& Title() { return Find<QComboBox>(editor_.Window(), "title"); }

    /// Types this text in place of the old title.
    void ReplaceTitle(const QString& title) {
        Title().setFocus();
        Title().lineEdit()->selectAll();
        QTest::keyClicks(Title().lineEdit(), title);
    }

    /// Shows a text that an input method is composing in the field, for example a Japanese word that the user spells
    /// with Latin letters. The text isn't entered until the user confirms it. An empty text cancels it.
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

    /// Presses a key, and returns the name of the widget that has the focus afterwards.
    QString Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(editor_.Window().focusWidget(), key, modifiers);
        return editor_.Window().focusWidget()->objectName();
    }

    void Click(const char* item) { QTest::mouseClick(&Find<QAbstractButton>(editor_.Window(), item), Qt::LeftButton); }

    /// Returns the widths of the three columns: general fields, keywords and releases.
    QList<int> GetColumnWidths(int windowWidth) {
        editor_.Window().resize(windowWidth, 600);
        ProcessDueEvents();
        return Find<QSplitter>(editor_.Window(), "mainSplitter").sizes();
    }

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

    /// Waits until both the field and this asset have the title.
    bool WaitForTitle(const Asset& asset, const QString& title) {
        return RunUntil([&] {
            clock_.Advance(100);
            return Title().currentText() == title && asset.Title() == title;
        });
    }

    /// While this is true, an upload waits and doesn't submit the asset.
    static bool IsBeingEdited(const Asset& asset) { return Dbs::UndoHandler().IsBeingEdited(asset.ID()); }

    /// Selects the asset, types a character into a field of it, and makes a short pause.
    void TypeAndPause(int row, QWidget& field) {
        Edit({row});
        QApplication::setActiveWindow(&editor_.Window());
        field.setFocus();
        QTest::keyClick(&field, Qt::Key_1);
        constexpr int ShortPause = 3000;
        clock_.Advance(ShortPause);
        ProcessDueEvents();
    }

    /// Activates another window of the program.
    static void SwitchTo(QWidget& otherWindow) {
        otherWindow.setFocusPolicy(Qt::StrongFocus);
        otherWindow.show();
        otherWindow.activateWindow();
        otherWindow.setFocus();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&otherWindow));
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
    // Those tests send the user's clicks and keys to the window that GetFrontWindow returns. If this test fails,
    // correct GetFrontWindow in tests/desktop. It finds the window by its name.
    Edit({Ash});
    EXPECT_EQ(User::GetFrontWindow(), &editor_.Window());
}

TEST_F(AssetsWindowTest, AMessageExplainsWhyFieldsAreMissingUntilASignInAllowsThem) {
    // At each sign-in, the portal tells which fields the user's assets have. Begin without this information.
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    Dbs::Admin().Change([](AdminFields& f) { f.FieldRestrictions = {}; });
    Edit({Ash});
    const auto& message = Find<QLabel>(editor_.Window(), "whyNoFields");
    EXPECT_TRUE(message.isVisible() && !Title().isVisible());
    EXPECT_EQ(message.text(), Env::rsc(Phrase::SignInToCreateBatch));

    // The user signs in, but the portal's answer makes no sense.
    agency.SetAnswer("portal/api/accounts/", AgencyAnswer::Nonsense(), 1);
    EXPECT_ANY_THROW(SignIn(agency, AgencySite::Quarrin));
    Edit({Elm});
    EXPECT_EQ(message.text(), Env::rsc(Phrase::AccountDetailsNotRead));

    // The next sign-in succeeds.
    SignIn(agency, AgencySite::Quarrin);
    WaitForRefresh();
    EXPECT_TRUE(!message.isVisible() && Title().isVisible()) << "the fields are still missing after the sign-in";
    EXPECT_TRUE(Find<QComboBox>(editor_.Window(), "copyright").isVisible());
    EXPECT_EQ(Title().currentText(), "Elm");
}

TEST_F(AssetsWindowTest, AMessageReplacesTheFieldsOfAPhotoIfTheAccountMayUploadOnlyVideos) {
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    SignIn(agency, AgencySite::Quarrin);
    Edit({Ash});
    ASSERT_TRUE(Title().isVisible());

    // The next sign-in says that the account may no longer upload photos.
    agency.GetService<SimulatedPortal>()->Account(AgencySite::Quarrin).roles = {"quarrin_video"};
    SignIn(agency, AgencySite::Quarrin);
    WaitForRefresh();
    EXPECT_FALSE(Title().isVisible());
    EXPECT_FALSE(Find<QComboBox>(editor_.Window(), "copyright").isVisible());
    const auto& message = Find<QLabel>(editor_.Window(), "whyNoFields");
    EXPECT_TRUE(message.isVisible());
    EXPECT_EQ(message.text(), Env::rsc(Phrase::CannotUploadType));
}

TEST_F(AssetsWindowTest, ASubmittedAssetAmongOthersIsCountedAsNotEditable) {
    Submit(Ash);
    Edit({Ash, Elm, Oak});
    const auto& count = Find<QAbstractButton>(editor_.Window(), "notShownCount");
    EXPECT_EQ(count.text(), "1 not editable");
    // The tooltip explains which assets can be edited. Ask the widget under the mouse, since another one may cover the
    // count.
    const QPoint mouse = count.mapTo(&editor_.Window(), count.rect().center());
    const auto* widgetUnderMouse = editor_.Window().childAt(mouse);
    EXPECT_EQ(widgetUnderMouse ? widgetUnderMouse->toolTip() : QString(), Env::rsc(Phrase::EditableStatuses));
    EXPECT_FALSE(Find<QLabel>(editor_.Window(), "message").isVisible())
        << "a message says that nothing can be edited, although the other assets can";
}

TEST_F(AssetsWindowTest, AMessageExplainsWhyASubmittedAssetCannotBeEdited) {
    Submit(Ash);
    const auto ash = list_.SelectedItem();
    Edit({Ash});
    const auto& message = Find<QLabel>(editor_.Window(), "message");
    EXPECT_TRUE(message.isVisible());
    EXPECT_EQ(message.text(), Env::rsc(Phrase::EditableStatuses));
    ProcessDueEvents();
    EXPECT_EQ(editor_.Window().accessibleName(), "Ash. " + message.text()) << "screen readers don't read the message";

    // The reviewers have sent the asset back for a revision, so the user can edit it again.
    ash->SetStatusAndNotify(AssetStatus::Revise);
    WaitForRefresh();
    EXPECT_EQ(editor_.Window().accessibleName(), "Ash") << "screen readers still read the message";
}

TEST_F(AssetsWindowTest, AMessageSaysWhyTheReviewersHaveRejectedAnAsset) {
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    ash->SetStatusAndNotify(AssetStatus::Rejected);
    const auto review = std::make_shared<Review>();
    review->Change([&](ReviewFields& f) {
        f.BatchID = batch_->ID();
        f.AssetIDs = {ash->ID()};
        f.Status = ReviewStatus::Rejected;
        f.Note = "Out of focus.";
    });
    Dbs::Reviews().AddOrUpdate(review);
    WaitForRefresh();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "message").text(), "Out of focus.\n" + Env::rsc(Phrase::EditableStatuses));
}

TEST_F(AssetsWindowTest, WhatTheReviewersWantToHaveChangedStaysVisibleWhileTheUserChangesIt) {
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    // A sync stores the new status first, then the review, and at last the reason.
    ash->SetStatusAndNotify(AssetStatus::Revise);
    WaitForRefresh();
    const auto review = std::make_shared<Review>();
    review->Change([&](ReviewFields& f) {
        f.BatchID = batch_->ID();
        f.AssetIDs = {ash->ID()};
        f.Status = ReviewStatus::ToRevise;
        f.Note = "Nice light.";
    });
    Dbs::Reviews().AddOrUpdate(review);
    WaitForRefresh();
    const auto reason = std::make_shared<Reason>();
    reason->Change([&](ReasonFields& f) {
        f.ReviewID = review->ID();
        f.Title = "Title";
        f.Description = "This is an elm.";
    });
    Dbs::Reasons().AddOrUpdate(reason);
    WaitForRefresh();

    const QString expected = "Title: This is an elm.\nNice light.";
    const auto& message = Find<QLabel>(editor_.Window(), "message");
    EXPECT_TRUE(message.isVisible());
    EXPECT_EQ(message.text(), expected);
    EXPECT_EQ(editor_.Window().accessibleName(), "Ash. " + expected) << "screen readers don't read the message";

    // After the first change, the asset is ready to be submitted again.
    ash->SetStatusAndNotify(AssetStatus::ReadyResubmit);
    WaitForRefresh();
    EXPECT_EQ(message.text(), expected);
    Edit({Ash, Elm});
    EXPECT_FALSE(message.isVisible()) << "the message doesn't say which of the two assets it concerns";
}

TEST_F(AssetsWindowTest, ATypedTitleIsStoredInAllSelectedAssetsWhenTheUserPauses) {
    Edit({Ash, Elm});
    EXPECT_EQ(Title().currentText(), "") << "the field shows the title of one asset, although the other has another";
    Title().setFocus();
    QTest::keyClicks(Title().lineEdit(), "Tree");
    EXPECT_EQ(GetTitles(), QStringList({"Ash", "Elm", "Oak"})) << "the title is stored while the user is still typing";
    WaitForSave();
    EXPECT_EQ(GetTitles(), QStringList({"Oak", "Tree", "Tree"}));
}

TEST_F(AssetsWindowTest, UndoRestoresTheDifferentTitlesThatATypedOneHasReplaced) {
    Edit({Ash, Elm});
    Title().setFocus();
    QTest::keyClicks(Title().lineEdit(), "Tree");
    WaitForSave();
    QTest::keyClicks(Title().lineEdit(), "s");
    WaitForSave();
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1) << "typing after a short pause is a separate undo step";
    Dbs::UndoHandler().Undo();
    WaitForSave();
    EXPECT_EQ(GetTitles(), QStringList({"Ash", "Elm", "Oak"}));
    EXPECT_EQ(Title().currentText(), "") << "the field shows one title for assets with different titles";
}

TEST_F(AssetsWindowTest, DeletingATypoRestoresAllTitlesExceptThatOfASubmittedAsset) {
    // Three assets with different titles are selected, so the title field is empty. The user types a letter there by
    // mistake, which replaces all three titles. When the user deletes the letter, each asset gets its old title back.
    // But one of them has been submitted meanwhile. It can't be edited any more, so it keeps the letter, even if the
    // user undoes everything.
    const struct {
        const char* label;
        bool pausesAfterTypo = false;
        bool typesSecondLetter = false;
    } cases[] = {
        {.label = "the asset is submitted right after the key press"},
        {.label = "the asset is submitted after a pause, in which the letter was stored", .pausesAfterTypo = true},
        {.label = "the user types a second letter after the submission, and deletes both", .typesSecondLetter = true},
        {.label = "both the pause and the second letter", .pausesAfterTypo = true, .typesSecondLetter = true},
    };

    auto& undo = Dbs::UndoHandler();
    const auto pressInTitle = [&](Qt::Key key) { QTest::keyClick(Title().lineEdit(), key); };
    for (const auto& [label, pausesAfterTypo, typesSecondLetter] : cases) {
        SCOPED_TRACE(label);
        Edit({Ash, Elm, Oak});
        const auto assets = list_.SelectedItems();
        const auto &ash = assets[0], &elm = assets[1], &oak = assets[2];
        pressInTitle(Qt::Key_W);
        if (pausesAfterTypo)
            WaitForSave();

        // Submit "Elm". An upload makes the same calls. They store what the user has typed.
        if (undo.IsBeingEdited(elm->ID()))
            undo.FinalCommitRequested(elm->ID());
        elm->SetStatusAndNotify(AssetStatus::Submitted);
        WaitForSave();

        if (typesSecondLetter) {
            pressInTitle(Qt::Key_O);
            WaitForSave();
            EXPECT_EQ(ash->Title(), "wo");
            pressInTitle(Qt::Key_Backspace);
        }
        pressInTitle(Qt::Key_Backspace);
        WaitForSave();
        EXPECT_EQ(ash->Title(), "Ash");
        EXPECT_EQ(oak->Title(), "Oak");
        EXPECT_EQ(elm->Title(), "w") << "the submitted asset has changed";

        while (undo.UndoIsPossible())
            undo.Undo();
        EXPECT_EQ(GetTitles(), QStringList({"Ash", "Oak", "w"})) << "an undo has changed the submitted asset";

        // Restore "Elm" for the next case.
        elm->SetStatusAndNotify(AssetStatus::New);
        elm->SetTitle("Elm");
    }
}

TEST_F(AssetsWindowTest, TypingAfterLeavingTheFieldOrALongPauseIsASeparateUndoStep) {
    Edit({Ash});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    const auto ash = list_.SelectedItem();
    ReplaceTitle("A good title");

    // The user leaves the field.
    Find<QWidget>(editor_.Window(), "keywordField").setFocus();
    EXPECT_EQ(ash->Title(), "A good title") << "the title isn't stored when the focus leaves the field";
    ReplaceTitle("A better title");

    // The user looks at the next asset and comes back.
    Click("selectNext");
    Click("selectPrevious");
    ReplaceTitle("The best title");

    // The user makes a long pause.
    clock_.Advance(LongPause);
    ReplaceTitle("Oops");

    // Each undo restores the previous one of these titles.
    for (const char* expected : {"The best title", "A better title", "A good title", "Ash"}) {
        Dbs::UndoHandler().Undo();
        EXPECT_EQ(ash->Title(), expected);
        WaitForRefresh();
        EXPECT_EQ(Title().lineEdit()->cursorPosition(), ash->Title().size())
            << "the cursor isn't at the end, where the user can continue the restored title";
    }
}

TEST_F(AssetsWindowTest, TheCursorIsAtTheEndOfTheFirstTitleButAtTheStartOfTheNextOnes) {
    // The user opens an asset to continue its title. When the user steps to other assets, the beginnings of their
    // titles must be visible, even if the titles are longer than the field.
    Edit({Ash});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    EXPECT_EQ(Title().lineEdit()->cursorPosition(), QString("Ash").size());
    Click("selectNext");
    Click("selectPrevious");
    EXPECT_EQ(Title().lineEdit()->cursorPosition(), 0);
}

TEST_F(AssetsWindowTest, SteppingToTheNextAssetStoresTypedText) {
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    ReplaceTitle("Larch");
    Click("selectNext");
    EXPECT_EQ(ash->Title(), "Larch") << "the text that was typed last is lost";
    EXPECT_EQ(list_.SelectedIndex(), Elm);
    EXPECT_EQ(Title().currentText(), "Elm");
}

TEST_F(AssetsWindowTest, TheButtonsForThePreviousAndNextAssetAreDisabledAtTheEndsOfTheList) {
    const auto& previous = Find<NSToolbarItem>(editor_.Window(), "selectPrevious");
    const auto& next = Find<NSToolbarItem>(editor_.Window(), "selectNext");
    Edit({Ash});
    EXPECT_FALSE(previous.isEnabled()) << "the button is enabled, although the first asset is shown";
    Click("selectNext");
    Click("selectNext");
    EXPECT_FALSE(next.isEnabled()) << "the button is enabled, although the last asset is shown";
}

TEST_F(AssetsWindowTest, TheToolTipOfTheNextButtonNamesItsShortcut) {
    EXPECT_EQ(Find<NSToolbarItem>(editor_.Window(), "selectNext").toolTip(), "Next asset (Alt+Right)");
}

TEST_F(AssetsWindowTest, TheWindowShowsTheNameOfTheFileAndScreenReadersReadTheTitle) {
    Edit({Ash});
    EXPECT_EQ(editor_.Window().windowTitle(), "Ash.jpg");
    Click("selectNext");
    ProcessDueEvents();
    EXPECT_EQ(editor_.Window().accessibleName(), "Elm") << "screen readers don't read the title of the next asset";
}

TEST_F(AssetsWindowTest, TheNextButtonWorksAgainAfterTheListIsReopened) {
    // The button selects the next asset in the list from which the window was opened. This list is destroyed when the
    // user opens another section of the main window.
    std::optional<AssetGridVM> currentList;
    const auto openSection = [&](ViewSectionID section) {
        currentList.reset();
        currentList.emplace(table_, section, nullptr);
        currentList->UpdateContent();
    };
    openSection(ViewSectionID::UploadQueue);
    table_.SelectRows({1});
    editor_.EditAssets(currentList->SelectedItems(), currentList->GetWeakPointer());
    const auto editedAsset = currentList->SelectedItem();

    openSection(ViewSectionID::Assets);
    EXPECT_EQ(currentList->SelectedItemCount(), 0)
        << "the window has selected its asset in a list from which it wasn't opened";

    openSection(ViewSectionID::UploadQueue);
    EXPECT_EQ(currentList->SelectedItem(), editedAsset) << "the reopened list doesn't select the edited asset";
    EXPECT_TRUE(Find<NSToolbarItem>(editor_.Window(), "selectNext").isEnabled());
    Click("selectNext");
    EXPECT_EQ(currentList->SelectedIndex(), 2);
}

TEST_F(AssetsWindowTest, AnAssetThatNoLongerPassesTheFilterStaysListedUntilTheUserStepsToTheNext) {
    // Without the edited asset, the list wouldn't know which one is the next.
    ShowOnlyNewAssets();
    Edit({Elm});
    const auto elm = list_.SelectedItem();
    MakeReady(*elm);
    EXPECT_EQ(list_.ItemCount(), 3) << "the asset disappears from the list while it is being edited";
    Click("selectNext");
    EXPECT_EQ(list_.SelectedIndex(), Oak);
    EXPECT_NE(list_.SelectedItem(), elm);
    EXPECT_EQ(Title().currentText(), "Oak");
    WaitForSave();
    EXPECT_EQ(list_.ItemCount(), 2) << "the filter still doesn't hide the asset that was edited before";
    EXPECT_EQ(list_.SelectedIndex(), 1) << "the next asset isn't selected any more";
}

TEST_F(AssetsWindowTest, TheNextButtonIsEnabledWhenAnAssetIsAddedBelowTheLastOne) {
    // The button goes to the next asset in the list, which has the assets Ash, Elm and Oak.
    SortListByTitle();
    Edit({Oak});
    const auto& next = Find<NSToolbarItem>(editor_.Window(), "selectNext");
    ASSERT_FALSE(next.isEnabled());
    Add("Alder");
    WaitForRefresh();
    EXPECT_FALSE(next.isEnabled()) << "the button is enabled, although the new asset is above the edited one";
    Add("Yew");
    WaitForRefresh();
    EXPECT_TRUE(next.isEnabled());
}

TEST_F(AssetsWindowTest, AnAssetThatTheFilterHidesIsNotSelectedAfterTheListIsFilteredAgain) {
    // The list shows only new assets. While an asset is selected, it stays in the list although it isn't new any more.
    ShowOnlyNewAssets();
    list_.SelectItem(Dbs::Assets().AsList().front());
    MakeReady(*list_.SelectedItem());
    ASSERT_EQ(list_.SelectedItemCount(), 1) << "the selected asset doesn't stay in the list until it is filtered again";
    list_.UpdateContent();
    EXPECT_EQ(list_.SelectedItemCount(), 0);
}

TEST_F(AssetsWindowTest, ThePosterFrameOfAVideoCanBeChosenOnlyIfTheAccountHasThisField) {
    // The portal tells at each sign-in which fields the user's assets have. At first, the poster frame isn't among
    // them.
    const auto video = AddVideo();
    editor_.EditAssets({video}, list_.GetWeakPointer());
    const auto& slider = Find<QSlider>(editor_.Window(), "thumbnailSlider");
    EXPECT_FALSE(slider.isEnabled());
    // This function adds the field to the account.
    EditWithPosterFrame(video);
    EXPECT_TRUE(RunUntil([&] { return slider.isEnabled(); }));
}

TEST_F(AssetsWindowTest, ThePosterFrameCanBeChosenAsLongAsTheFileHasTheSameClip) {
    const auto video = AddVideo();
    const QString path = video->FileOrigPath();
    video->Change([&](AssetFields& f) { f.File = {FileFingerprint::Read(path)}; });
    EditWithPosterFrame(video);
    const auto& slider = Find<QSlider>(editor_.Window(), "thumbnailSlider");
    const auto isSliderVisible = [&] { return slider.isVisible(); };
    const auto letProgramNoticeNewSize = [&] {
        Forget(CachedPathCheck::RefreshAsync(path));
        ASSERT_TRUE(RunUntil([&] { return CachedPathCheck::GetSize(path) == QFileInfo(path).size(); }));
    };

    // Another program appends a box with a rating. The size of the box is 12 bytes.
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::Append) && file.write("\0\0\0\x0Cuuid****", 12) == 12);
    file.close();
    letProgramNoticeNewSize();
    EXPECT_TRUE(RunUntil(isSliderVisible)) << "the slider has disappeared after a rating";

    // Cameras use the same file names again on the next memory card.
    ASSERT_TRUE(QFile::remove(path));
    MakeVideo(path, 1, "red", "red");
    letProgramNoticeNewSize();
    constexpr int Seconds = 1;
    EXPECT_FALSE(RunUntil(isSliderVisible, Seconds)) << "the slider shows another clip";
}

TEST_F(AssetsWindowTest, TabMovesFromTheCloseButtonToThePosterFrameAndTheTitle) {
    EditWithPosterFrame(AddVideo());
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    Find<QWidget>(editor_.Window(), "close").setFocus();
    EXPECT_EQ(Press(Qt::Key_Tab), "thumbnailSlider");
    EXPECT_EQ(Press(Qt::Key_Tab), "title");
}

TEST_F(AssetsWindowTest, AChosenPosterFrameIsSavedAlthoughTheAssetChangesMeanwhile) {
    // The frame is saved half a second after the user has moved the slider. Before that, a change of the asset must not
    // move the slider back.
    const auto video = AddVideo();
    EditWithPosterFrame(video);
    QTest::keyClick(&Find<QSlider>(editor_.Window(), "thumbnailSlider"), Qt::Key_End);
    const auto changed = std::make_shared<Asset>(*video);
    changed->SetTitle("Film from the portal");
    Dbs::Assets().AddOrUpdate(changed, true);
    // Let the window refresh several times before the frame is saved.
    for (int i = 0; i < 10; ++i) {
        clock_.Advance(100);
        ProcessDueEvents();
    }
    // The video has ten seconds, with 25 frames each. The slider ends 0.2 seconds earlier, because the last frames are
    // often black.
    constexpr int EndOfSliderMs = 9'800;
    EXPECT_EQ(video->PosterTimecodeAsSpan(), EndOfSliderMs);
    const auto& timecode = Find<QLabel>(editor_.Window(), "thumbnailTimecode");
    EXPECT_EQ(timecode.text(), "00:00:09:20") << "not 9 seconds and 20 frames";
    Dbs::UndoHandler().Undo();
    WaitForSave();
    EXPECT_EQ(timecode.text(), "00:00:00:00") << "the slider doesn't show the frame that Undo has restored";
}

TEST_F(AssetsWindowTest, DeletedAssetsDisappearFromTheWindow) {
    Edit({Ash, Elm, Oak});
    Dbs::Assets().Remove(list_.SelectedItems()[0]);
    WaitForRefresh();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "selectedFileCount").text(), "2 selected");
    for (const auto& asset : Dbs::Assets().AsList())
        Dbs::Assets().Remove(asset);
    WaitForRefresh();
    EXPECT_TRUE(Find<QLabel>(editor_.Window(), "noSelectHelpText").isVisible())
        << "the window doesn't say that no asset is selected";
}

TEST_F(AssetsWindowTest, TypingContinuesWhenOneOfTheEditedAssetsIsDeleted) {
    Edit({Ash, Elm});
    const auto assets = list_.SelectedItems();
    auto& description = Find<QPlainTextEdit>(editor_.Window(), "description");
    QTest::keyClicks(&description, "Bark");
    Dbs::Assets().Remove(assets[Ash]);
    WaitForRefresh();
    EXPECT_EQ(Find<QLabel>(editor_.Window(), "selectedFileCount").text(), "1 selected");
    QTest::keyClicks(&description, "s");
    EXPECT_EQ(description.toPlainText(), "Barks") << "the deletion has changed the typed text or moved the cursor";
    WaitForSave();
    EXPECT_EQ(assets[Elm]->Description(), "Barks");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1) << "the deletion has split the typed word into two undo steps";
}

TEST_F(AssetsWindowTest, KeysAndClicksAreIgnoredUntilHundredsOfSelectedAssetsAreShown) {
    // The window needs a moment to show more than 500 assets. Until then it shows the previous asset, which the user
    // doesn't want to edit any more.
    Edit({Ash});
    const auto previous = list_.SelectedItem();
    const auto firs = AddFirs(600);
    editor_.EditAssets(firs, {});
    QTest::keyClicks(Title().lineEdit(), "x");
    QTest::keyClick(Title().lineEdit(), Qt::Key_Backspace);
    Click("deleteAllTags");
    EXPECT_TRUE(WaitForTitle(*firs.back(), "Fir"));
    EXPECT_EQ(previous->Title(), "Ash");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 0) << "a key or the click has edited an asset";

    // Now the keys work again, and edit the new assets.
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), "s");
    EXPECT_TRUE(WaitForTitle(*firs.back(), "Firs"));
}

TEST_F(AssetsWindowTest, FilesThatAreDroppedOnAFieldDoNotChangeItsText) {
    Edit({Ash});
    auto& line = *Title().lineEdit();
    const QPoint onTitle = line.mapTo(&editor_.Window(), line.rect().center());
    FileDrag files(editor_.Window(), {"/photos/Ash.jpg"});
    EXPECT_FALSE(files.Enter(onTitle)) << "the mouse pointer says that the field accepts files";
    EXPECT_FALSE(files.Drop(onTitle));
    EXPECT_EQ(line.text(), "Ash");
}

TEST_F(AssetsWindowTest, AToolTipCountsTheAssetsWithAndWithoutATitle) {
    // So many assets are checked in time slices, which must not lose any of them.
    constexpr size_t CountWithTitle = 2099;
    auto assets = AddFirs(CountWithTitle);
    assets.insert(assets.begin(), Add(""));
    // A missing title is an error only if the portal requires a title.
    Dbs::Admin().Change([&](AdminFields& f) {
        f.FieldRestrictions.ByType[assets.front()->APIType()].Fields[FieldDef::Title].Flags =
            FieldRestriction::Required;
    });
    editor_.EditAssets(assets, {});
    const auto& status = Find<QWidget>(editor_.Window(), "titleStatus");
    EXPECT_TRUE(RunUntil([&] { return status.toolTip().contains("2099 Assets: OK"); }))
        << status.toolTip().toStdString();
    EXPECT_TRUE(status.toolTip().contains("1 Asset: ")) << "the asset without a title isn't counted";
}

TEST_F(AssetsWindowTest, ATitleIsStoredInThousandsOfAssetsAndUndone) {
    // An edit of so many assets runs in time slices.
    const auto firs = AddFirs(2100);
    editor_.EditAssets(firs, {});
    ASSERT_TRUE(WaitForTitle(*firs.back(), "Fir"));
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), "s");
    EXPECT_TRUE(WaitForTitle(*firs.back(), "Firs"));
    Dbs::UndoHandler().Undo();
    EXPECT_TRUE(WaitForTitle(*firs.back(), "Fir"));
}

TEST_F(AssetsWindowTest, TypingContinuesWhileTheTitleIsBeingStoredInThousandsOfAssets) {
    // Two slow things happen at the same time here. One of the edited assets changes, so the window reads the titles of
    // all of them again. Meanwhile, the typed title is being stored, so the titles that the window has read are
    // outdated. They must not replace what the user is typing.
    const auto firs = AddFirs(2100);
    editor_.EditAssets(firs, {});
    ASSERT_TRUE(WaitForTitle(*firs.back(), "Fir"));
    Title().lineEdit()->end(false);
    QTest::keyClicks(Title().lineEdit(), " tre");

    // 0.8 seconds after the last key, an asset changes.
    clock_.Advance(800);
    const auto changed = std::make_shared<Asset>(*firs.front());
    changed->SetFileOrigPath("/elsewhere/Fir.jpg");
    Dbs::Assets().AddOrUpdate(changed, true);
    // After 0.9 seconds, the window reads all titles, but doesn't show them yet.
    clock_.Advance(100);
    ThreadPool::WaitForDone();
    // After one second, the program begins to store the typed title.
    clock_.Advance(100);
    ASSERT_TRUE(Dbs::UndoHandler().IsBusy()) << "the title isn't being stored at this moment";

    // Now the user types the last letter.
    QTest::keyClicks(Title().lineEdit(), "e");
    EXPECT_TRUE(WaitForTitle(*firs.back(), "Fir tree")) << "the title is " << Title().currentText().toStdString();
}

TEST_F(AssetsWindowTest, AltKFocusesTheKeywordFieldAndTabVisitsTheRestOfItsPane) {
    Edit({Ash});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    EXPECT_EQ(Press(Qt::Key_K, Qt::AltModifier), "keywordField");
    for (const char* expected : {"termPanel", "keywordRefineType", "tagPanel", "suggestionPrefs"})
        EXPECT_EQ(Press(Qt::Key_Tab), expected);
}

TEST_F(AssetsWindowTest, AltWithALetterFocusesAPaneAndShowsHiddenReleases) {
    Edit({Ash});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    Click("toggleReleases");
    ASSERT_FALSE(Find<QWidget>(editor_.Window(), "releaseGrid").isVisible());
    EXPECT_EQ(Press(Qt::Key_R, Qt::AltModifier), "releaseGrid");
    EXPECT_EQ(Press(Qt::Key_G, Qt::AltModifier), "title");
    EXPECT_EQ(Press(Qt::Key_R, Qt::AltModifier), "releaseGrid") << "the releases were hidden again";
}

TEST_F(AssetsWindowTest, ControlKShowsSuggestedKeywords) {
    Edit({Ash});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    const auto& panel = Find<NSSegmentedControl>(editor_.Window(), "keywordRefineType");
    constexpr int TypedKeywords = 0, Suggestions = 1;
    ASSERT_EQ(panel.SelectedSegment(), TypedKeywords);
    // Focus the field for keywords. The shortcut must also work while the user is typing there.
    ASSERT_EQ(Press(Qt::Key_K, Qt::AltModifier), "keywordField");
    Press(Qt::Key_K, Qt::ControlModifier);
    EXPECT_EQ(panel.SelectedSegment(), Suggestions);
}

TEST_F(AssetsWindowTest, AltRightStepsToTheNextAssetAndKeepsTheFocusInTheKeywordField) {
    Edit({Ash});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    Press(Qt::Key_K, Qt::AltModifier);
    EXPECT_EQ(Press(Qt::Key_Right, Qt::AltModifier), "keywordField");
    EXPECT_EQ(list_.SelectedIndex(), Elm);
}

TEST_F(AssetsWindowTest, TheFocusReturnsToTheSameFieldAfterALockedAsset) {
    // The user steps from one asset to the next with Alt+Right. The second one is submitted, so its fields are disabled
    // and can't have the focus.
    Submit(Elm);
    for (const char* field : {"title", "description", "keywordField"}) {
        Edit({Ash});
        ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
        Find<QWidget>(editor_.Window(), field).setFocus();
        Press(Qt::Key_Right, Qt::AltModifier);
        ASSERT_FALSE(Title().isEnabled());
        EXPECT_EQ(Press(Qt::Key_Right, Qt::AltModifier), field);
        EXPECT_EQ(list_.SelectedIndex(), Oak);
    }
}

TEST_F(AssetsWindowTest, SteppingFromALockedAssetFocusesTheTitleOfTheNextOne) {
    // The window was opened with a submitted asset, so no field has had the focus yet.
    Submit(Elm);
    Edit({Elm});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    EXPECT_EQ(Press(Qt::Key_Right, Qt::AltModifier), "title");
}

TEST_F(AssetsWindowTest, ADescriptionThatWasClickedInALockedAssetKeepsTheFocusInTheNextOne) {
    // The title of a submitted asset can't have the focus, so the description has it. Usually the title gets it back in
    // the next asset. But here the user has clicked the description.
    Submit(Elm);
    Edit({Elm});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    auto& description = Find<QPlainTextEdit>(editor_.Window(), "description");
    ASSERT_TRUE(description.hasFocus());
    QTest::mouseClick(description.viewport(), Qt::LeftButton);
    QTest::keyClick(&description, Qt::Key_Right, Qt::AltModifier);
    EXPECT_TRUE(description.hasFocus()) << "the focus has moved to the title, as if the user hadn't clicked";
}

TEST_F(AssetsWindowTest, TabReachesAllVisibleWidgetsOfALockedAssetAndNoOthers) {
    Submit(Elm);
    Edit({Elm});
    QWidget& window = editor_.Window();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QStringList visited;
    while (!visited.contains(window.focusWidget()->objectName())) {
        EXPECT_TRUE(window.focusWidget()->isVisible());
        visited << window.focusWidget()->objectName();
        Press(Qt::Key_Tab);
    }
    EXPECT_EQ(visited, QStringList({"description", "descriptionStatus", "shootDateStatus", "shootCountryStatus",
                                    "briefOrEventIDStatus", "termPanel", "releaseGrid", "selectPrevious", "selectNext",
                                    "sizeSlider", "toggleReleases", "close", "titleStatus"}));
    EXPECT_EQ(window.focusWidget()->objectName(), "description") << "Tab doesn't return to the first widget";
}

TEST_F(AssetsWindowTest, AltKFocusesTheKeywordsOfALockedAsset) {
    // A submitted asset can't be edited. So the field in which the user types keywords is disabled, and the panel with
    // the asset's keywords gets the focus instead.
    Submit(Elm);
    Edit({Elm});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    EXPECT_EQ(Press(Qt::Key_K, Qt::AltModifier), "termPanel");
}

TEST_F(AssetsWindowTest, ChangingTheLanguageKeepsTypedText) {
    Edit({Ash});
    ReplaceTitle("Larch");
    // Set a German label, as if the program had been in German until now.
    auto& label = Find<QLabel>(editor_.Window(), "titleLabel");
    label.setText("Titel");
    Refs::Phrases().LanguageChanged();
    EXPECT_EQ(label.text(), "Title") << "the label isn't translated";
    EXPECT_EQ(list_.SelectedItem()->Title(), "Larch");
    EXPECT_EQ(Title().currentText(), "Larch");
}

TEST_F(AssetsWindowTest, ComposedTextIsStoredInItsAssetWhenTheNextOneIsShown) {
    // The user steps to the next asset without confirming the texts that an input method has composed.
    Edit({Ash});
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

    // The input method reports now that its text is gone from the field.
    Compose("title", {});
    WaitForSave();
    EXPECT_FALSE(elm->StockDirty()) << "this counts as an edit of the next asset";
}

TEST_F(AssetsWindowTest, AComposedTitleIsStoredOnlyAfterTheUserHasConfirmedIt) {
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    Title().lineEdit()->selectAll();
    for (const char* composed : {"と", "とね", "とねり"}) {
        Compose("title", composed);
        clock_.Advance(LongPause);
        EXPECT_EQ(ash->Title(), "Ash");
        EXPECT_TRUE(IsBeingEdited(*ash)) << "the asset may be submitted before the user has confirmed the title";
    }
    QInputMethodEvent confirmation;
    confirmation.setCommitString("トネリコ");
    QApplication::sendEvent(&Title(), &confirmation);
    WaitForSave();
    EXPECT_EQ(ash->Title(), "トネリコ");
    EXPECT_TRUE(IsBeingEdited(*ash)) << "the asset may be submitted although the user may type more";
}

TEST_F(AssetsWindowTest, AComposedTextIsStoredAfterTwoMinutesIfAnUploadWaitsForIt) {
    // The user has typed an accent, but no letter for it.
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    Compose("title", "´");
    constexpr int TwoMinutes = 120'000;
    clock_.Advance(TwoMinutes);
    EXPECT_EQ(ash->Title(), "Ash") << "the accent is stored, although no upload has asked for the asset";
    // Before an upload submits an asset, it asks whether the user is still editing it. After such a long pause, the
    // program then stores the text and answers no.
    const bool mustUploadWait = IsBeingEdited(*ash);
    EXPECT_FALSE(mustUploadWait) << "the upload would wait for the letter forever";
    EXPECT_EQ(ash->Title(), "Ash´");
}

TEST_F(AssetsWindowTest, CancellingAComposedTextThatReplacedTheTitleDeletesTheTitle) {
    // An input method composes a text in place of the selected title, and the user cancels it. Then the field is empty.
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    Title().lineEdit()->selectAll();
    Compose("title", "と");
    Compose("title", {});
    WaitForSave();
    EXPECT_EQ(ash->Title(), "") << "the field is empty, but the asset still has its title";
    Dbs::UndoHandler().Undo();
    EXPECT_EQ(ash->Title(), "Ash");
}

TEST_F(AssetsWindowTest, AnAssetCountsAsBeingEditedUntilTheUserLeavesTheField) {
    // An upload doesn't submit an asset while the user may still be typing a text for it.
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    auto& date = Find<QComboBox>(editor_.Window(), "shootDate");
    auto& description = Find<QPlainTextEdit>(editor_.Window(), "description");
    // The list of the date field offers the dates that the asset already has.
    ash->SetShootDate(DateTime(2021, 5, 4));
    QWidget otherWindow;
    const auto press = [](Qt::Key key) { return [key] { QTest::keyClick(QApplication::focusWidget(), key); }; };

    const struct {
        const char* wayToLeave;
        QWidget& field;
        std::function<void()> leave;
    } cases[] = {
        {"Tab", Title(), press(Qt::Key_Tab)},
        {"Tab in a text with several lines", description, press(Qt::Key_Tab)},
        {"Return", Title(), press(Qt::Key_Return)},
        {"choosing a title from the field's list", Title(), [&] { ChooseFromList(Title(), Qt::Key_Home); }},
        {"choosing a date from the field's list", date, [&] { ChooseFromList(date, Qt::Key_Home); }},
        {"stepping to another asset", Title(), [&] { Click("selectNext"); }},
        {"adding the asset to the upload queue", Title(),
         [&] { AssetGrid::CommandExec(AssetGridCommand::QueueUpload, {ash}); }},
        {"switching to another window of the program", Title(), [&] { SwitchTo(otherWindow); }},
        {"closing the window", Title(), [&] { editor_.Window().close(); }},
    };

    for (const auto& [wayToLeave, field, leave] : cases) {
        SCOPED_TRACE(wayToLeave);
        otherWindow.hide();
        TypeAndPause(Ash, field);
        EXPECT_TRUE(IsBeingEdited(*ash)) << "a short pause has ended the edit";
        leave();
        EXPECT_FALSE(IsBeingEdited(*ash)) << "an upload would still wait, although the user has left the field";
    }
}

TEST_F(AssetsWindowTest, AnAlertDoesNotEndAnEdit) {
    // An upload doesn't submit an asset while the user may still be typing a text for it. An alert may appear in the
    // middle of a word.
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    TypeAndPause(Ash, Title());
    {
        QDialog alert;
        QPushButton ok(&alert);
        alert.open();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&alert));
        EXPECT_TRUE(ok.hasFocus());
        EXPECT_TRUE(IsBeingEdited(*ash));
    }
    QWidget otherWindow;
    SwitchTo(otherWindow);
    EXPECT_FALSE(IsBeingEdited(*ash)) << "the user has left the field after the alert, but an upload would still wait";
}

TEST_F(AssetsWindowTest, UsingAnotherProgramDoesNotEndAnEdit) {
    // An upload doesn't submit an asset while the user may still be typing a text for it. The user may look something
    // up in another program and then continue the text.
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    TypeAndPause(Ash, Title());
    QApplication::setActiveWindow(nullptr);
    EXPECT_TRUE(IsBeingEdited(*ash));
    QWidget otherWindow;
    SwitchTo(otherWindow);
    EXPECT_FALSE(IsBeingEdited(*ash)) << "the user has come back and left the field, but an upload would still wait";
}

TEST_F(AssetsWindowTest, APastedLineBreakBecomesASpaceInTheTitleButStaysInTheDescription) {
    Edit({Ash});
    const auto ash = list_.SelectedItem();
    QApplication::clipboard()->setText("An old\r\nash\n");
    for (QWidget* field : {static_cast<QWidget*>(Title().lineEdit()),
                           static_cast<QWidget*>(&Find<QPlainTextEdit>(editor_.Window(), "description"))}) {
        QTest::keyClick(field, Qt::Key_Home);
        QTest::keySequence(field, QKeySequence::Paste);
    }
    WaitForSave();
    // The text is pasted before the old title, "Ash".
    EXPECT_EQ(ash->Title(), "An old ash Ash");
    EXPECT_EQ(ash->Description(), "An old\nash");
}

TEST_F(AssetsWindowTest, ATitleThatIsBeingComposedDoesNotCountAsMissing) {
    // While an input method composes a title, the field doesn't contain it yet and seems to be empty.
    Dbs::Admin().Change([&](AdminFields& f) {
        const auto type = Dbs::Assets().AsList().front()->APIType();
        f.FieldRestrictions.ByType[type].Fields[FieldDef::Title].Flags = FieldRestriction::Required;
    });
    Edit({Ash});
    const auto& status = Find<QWidget>(editor_.Window(), "titleStatus");
    const QString noErrors = status.toolTip();
    Title().lineEdit()->selectAll();
    Compose("title", "と");
    // Change the asset, so that the window checks its fields again.
    list_.SelectedItem()->SetStatusAndNotify(AssetStatus::QueuedSubmit);
    WaitForRefresh();
    EXPECT_EQ(status.toolTip(), noErrors);
    Compose("title", {});
    EXPECT_NE(status.toolTip(), noErrors) << "the title is missing, but this isn't shown as an error";
}

TEST_F(AssetsWindowTest, DeletingATitleAndChoosingAnotherKeepsTheAssetInTheUploadQueue) {
    // An asset without a title can't be uploaded and leaves the queue. But here the title is missing only for a moment.
    Edit({Ash});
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
    // The field's list offers the title that the asset has had so far.
    ChooseFromList(Title(), Qt::Key_Home);
    EXPECT_EQ(ash->Title(), "Ash");
    EXPECT_TRUE(ash->IsInQueue());
}

TEST_F(AssetsWindowTest, ChoosingNoCountryAfterAWrongOneRestoresTheDifferentCountries) {
    // Two assets are selected, of which only one has a country. The user chooses a country for both by mistake, and
    // then the first item of the list, which means that no country is chosen.
    Edit({Ash});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    const auto ash = list_.SelectedItem();
    ash->SetShootCountry(Refs::UnitedStates());
    Edit({Ash, Elm});
    auto& country = Find<QComboBox>(editor_.Window(), "shootCountry");
    ChooseFromList(country, Qt::Key_End);
    EXPECT_NE(ash->ShootCountry(), Refs::UnitedStates());
    ChooseFromList(country, Qt::Key_Home);
    EXPECT_EQ(ash->ShootCountry(), Refs::UnitedStates());
}

TEST_F(AssetsWindowTest, ANarrowWindowShrinksTheReleasesFirst) {
    Edit({Ash});
    const auto wide = GetColumnWidths(1320), narrower = GetColumnWidths(1260);
    EXPECT_EQ(narrower, QList({wide[0], wide[1], wide[2] - 60})) << "not only the releases are narrower";

    constexpr int MinFirstWidth = 300;
    const auto narrowest = GetColumnWidths(1000);
    EXPECT_GE(narrowest[0], MinFirstWidth);
    EXPECT_EQ(editor_.Window().size(), QSize(1000, 600)) << "the window can't be so narrow";
    EXPECT_LE(Find<QWidget>(editor_.Window(), "fields").width(), narrowest[0]) << "a field is cut off";

    EXPECT_EQ(GetColumnWidths(1320), wide) << "the columns don't have their old widths again";
}

TEST_F(AssetsWindowTest, ReleasesThatWereDraggedOutOfTheWindowStayHiddenUntilAButtonShowsThem) {
    Edit({Ash});
    const auto widths = GetColumnWidths(1320);
    // Drag the divider between keywords and releases to the edge of the window.
    QWidget* divider = Find<QSplitter>(editor_.Window(), "mainSplitter").handle(2);
    QTest::mousePress(divider, Qt::LeftButton, {}, {0, 10});
    QTest::mouseMove(divider, {100, 10});
    QTest::mouseMove(divider, {widths[2], 10});
    QTest::mouseRelease(divider, Qt::LeftButton);
    EXPECT_EQ(GetColumnWidths(1300)[2], 0) << "a new window size has made the hidden releases visible";

    auto& button = Find<QAbstractButton>(editor_.Window(), "toggleReleases");
    EXPECT_EQ(button.text(), "Show Releases");
    button.click();
    EXPECT_EQ(GetColumnWidths(1320), widths) << "the releases don't have their old width again";
    EXPECT_EQ(button.text(), "Hide Releases");
}

TEST_F(AssetsWindowTest, TheSizeSliderChangesTheFontSizeOfTheDescription) {
    Edit({Ash, Elm});
    auto& slider = Find<QSlider>(editor_.Window(), "sizeSlider");
    for (const auto& [key, expectedPixels] : {std::pair(Qt::Key_Home, 12), {Qt::Key_End, 14}}) {
        QTest::keyClick(&slider, key);
        EXPECT_EQ(Find<QWidget>(editor_.Window(), "description").font().pixelSize(), expectedPixels);
    }
}

TEST_F(AssetsWindowTest, CopyCopiesAllSelectedAssetsIfNoTextFieldHasTheFocus) {
    // In a text field, Ctrl+C copies only the selected text. So focus a slider.
    Edit({Ash, Elm});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor_.Window()));
    auto& slider = Find<QSlider>(editor_.Window(), "sizeSlider");
    slider.setFocus();
    QTest::keyClick(&slider, Qt::Key_C, Qt::ControlModifier);
    ASSERT_TRUE(RunUntil([&] { return !Platform().clipboard.isEmpty(); }));
    for (const char* title : {"Ash", "Elm"})
        EXPECT_TRUE(Platform().clipboard.contains(title));
}

} // namespace

} // namespace Velmora
