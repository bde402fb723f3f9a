#include "editing/AssetReleasePane.h"

#include "appkit/NSButton.h"
#include "appkit/NSVLImageView.h"
#include "appkit/NSVLTableView.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "desktop/Menus.h"
#include "lists/GridModel.h"
#include "operations/Macro_AddReleases.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Throttles.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "undo/UndoHandler.h"

#include <QCheckBox>
#include <QLineEdit>

namespace Velmora {

namespace {

/// Shows the pane of the editor window for the assets of a batch. Two of them are new. The third has been sold, so it
/// can't be edited any more.
class AssetReleasePaneTest : public DesktopTest {
protected:
    /// The index of the sold asset in assets_.
    static constexpr size_t Sold = 2;

    AssetReleasePaneTest() {
        batch_->Change([](BatchFields& f) { f.Name = "Beach"; });
        Dbs::Batches().AddOrUpdate(batch_);
        for (const AssetStatus status : {AssetStatus::New, AssetStatus::New, AssetStatus::Active})
            assets_.push_back(AddAsset(status));
        pane_.resize(500, 400);
        pane_.show();
        pane_.ViewModel().Load();
    }

    std::shared_ptr<Asset> AddAsset(AssetStatus status) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.Status = status;
            f.BatchID = batch_->ID();
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// The list begins with the releases that were added last. During its first hour, a release is listed for all
    /// batches.
    static std::shared_ptr<Release> AddRelease(const QString& name, double hoursAgo) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) {
            f.Name = name;
            f.AddedAt = DateTime::Now().AddHours(-hoursAgo);
        });
        return Dbs::Releases().AddOrUpdate(release);
    }

    static void LinkRelease(const std::shared_ptr<Asset>& asset, const std::shared_ptr<Release>& release) {
        asset->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release->ID()); });
    }

    /// Adds a release of the first asset, a new one and an old one. Their names say which is which.
    void AddThreeReleases() {
        LinkRelease(assets_[0], AddRelease("Ada of the batch", /*hoursAgo*/ 30));
        AddRelease("Ben, new", /*hoursAgo*/ 0.9);
        AddRelease("Cleo, old", /*hoursAgo*/ 1.1);
    }

    /// Returns how many assets have the release.
    static int CountAssets(const std::shared_ptr<Release>& release) { return int(release->LiveUseCount()); }

    /// Writes a white page as an image file. Returns its path.
    QString MakeDocument(const QString& name) const {
        QImage page(800, 1100, QImage::Format_RGB32);
        page.fill(Qt::white);
        EXPECT_TRUE(page.save(GetTempPath(name)));
        return GetTempPath(name);
    }

    /// Shows these assets, as if the user had just selected them.
    void ShowAssets(const AssetDigest::AssetList& assets) { UpdatePane(assets, ThrottleReason::OtherItems); }

    /// Shows the same assets again. The program does this after they have changed.
    void RefreshPane(const AssetDigest::AssetList& assets) { UpdatePane(assets, ThrottleReason::DataChanged); }

    void UpdatePane(const AssetDigest::AssetList& assets, ThrottleReason reason) {
        pane_.ViewModel().ModelToView(reason, std::make_shared<AssetDigest>(assets));
        ProcessChanges();
    }

    void ProcessChanges() {
        clock_.Advance(200);
        ProcessDueEvents();
    }

    NSVLTableView& List() { return Find<NSVLTableView>(pane_, "releaseGrid"); }

    /// Returns the names of the listed releases, each with the state of its check box. A check box is "partly checked"
    /// if only some of the selected assets have the release.
    QStringList GetRows() {
        const QString states[] = {"unchecked", "partly checked", "checked"};
        QStringList rows;
        for (int row = 0; row < List().model()->rowCount(); ++row) {
            const int state = List().model()->index(row, 0).data(Qt::CheckStateRole).toInt();
            rows << List().model()->index(row, 3).data().toString() + ", " + states[state];
        }
        return rows;
    }

    QPoint GetCheckBoxCenter(int row) { return List().visualRect(List().model()->index(row, 0)).center(); }

    void ClickCheckBox(int row) { QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, GetCheckBoxCenter(row)); }

    /// Sorts the list by its check boxes, or reverses this order.
    void ClickHeaderOfCheckBoxes() {
        auto& header = List().Header();
        QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, QPoint(header.sectionPosition(0) + 3, 5));
        ProcessChanges();
    }

    QCheckBox& ShowAllBox() { return Find<QCheckBox>(pane_, "showAllReleases"); }

    QLineEdit& SearchField() { return Find<QLineEdit>(pane_, "searchRelease"); }

    ManualClock clock_{DateTime::UtcNow().Ticks()};
    std::shared_ptr<Batch> batch_ = std::make_shared<Batch>();
    AssetDigest::AssetList assets_;
    AssetReleasePane pane_{ViewSectionID::AssetsWindowReleases};
};

TEST_F(AssetReleasePaneTest, AClickAddsAReleaseToAllEditableAssetsAndTheNextClickRemovesIt) {
    // Three assets are selected. One of them has been sold, so it can't be edited any more.
    const auto ada = AddRelease("Ada", /*hoursAgo*/ 2), ben = AddRelease("Ben", /*hoursAgo*/ 3);
    LinkRelease(assets_[0], ada);
    LinkRelease(assets_[Sold], ben);
    ShowAssets(assets_);
    EXPECT_EQ(GetRows(), QStringList({"Ada, partly checked", "Ben, unchecked"}));

    ClickCheckBox(0);
    EXPECT_EQ(GetRows(), QStringList({"Ada, checked", "Ben, unchecked"}));
    EXPECT_EQ(CountAssets(ada), 2) << "only the two assets that can be edited should have the release";
    ClickCheckBox(0);
    EXPECT_EQ(CountAssets(ada), 0) << "a second click right after the first one had no effect";
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 2) << "not each click can be undone separately";
    EXPECT_EQ(Platform().openedDialogs, QStringList()) << "a click opened the release";
}

TEST_F(AssetReleasePaneTest, ADoubleClickOnACheckBoxCountsAsTwoClicks) {
    const auto ada = AddRelease("Ada", /*hoursAgo*/ 2);
    LinkRelease(assets_[0], ada);
    ShowAssets(assets_);
    DoubleClick(*List().viewport(), GetCheckBoxCenter(0));
    EXPECT_EQ(CountAssets(ada), 0) << "the second click has not removed what the first one has added";
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 2);
    EXPECT_EQ(Platform().openedDialogs, QStringList()) << "the double click opened the release";
}

TEST_F(AssetReleasePaneTest, AClickCountsEvenIfTheListIsReloadedBeforeTheButtonIsReleased) {
    const auto ada = AddRelease("Ada", /*hoursAgo*/ 2);
    LinkRelease(assets_[0], ada);
    ShowAssets(assets_);
    QTest::mousePress(List().viewport(), Qt::LeftButton, {}, GetCheckBoxCenter(0));
    ShowAssets(assets_);
    QTest::mouseRelease(List().viewport(), Qt::LeftButton, {}, GetCheckBoxCenter(0));
    EXPECT_EQ(CountAssets(ada), 2) << "the release wasn't added to both assets that can be edited";
}

TEST_F(AssetReleasePaneTest, SpaceAddsTheReleaseThatWasClickedLast) {
    const auto ada = AddRelease("Ada", /*hoursAgo*/ 2);
    LinkRelease(assets_[0], ada);
    ShowAssets(assets_);
    // The first click adds the release to all assets, and the second one removes it.
    ClickCheckBox(0);
    ClickCheckBox(0);
    ASSERT_EQ(CountAssets(ada), 0);
    QTest::keyClick(&List(), Qt::Key_Space);
    EXPECT_EQ(CountAssets(ada), 2) << "not the two assets that can be edited have the release";
    QKeyEvent repeat(QEvent::KeyPress, Qt::Key_Space, {}, {}, /*autorep*/ true);
    QApplication::sendEvent(&List(), &repeat);
    EXPECT_EQ(CountAssets(ada), 2) << "a held key has removed the release again";
}

TEST_F(AssetReleasePaneTest, ScreenReadersReadWhetherAReleaseIsChecked) {
    LinkRelease(assets_[0], AddRelease("Ada", /*hoursAgo*/ 2));
    ShowAssets({assets_[0]});
    const auto getSpokenState = [&] { return List().model()->index(0, 0).data(Qt::AccessibleTextRole); };
    EXPECT_EQ(getSpokenState(), "Selected: Yes");
    ClickCheckBox(0);
    EXPECT_EQ(getSpokenState(), "Selected: No");
}

TEST_F(AssetReleasePaneTest, TheMarkOfAReleaseWithErrorsIsInView) {
    // A long name must not push the mark out of the visible part of the list.
    AddRelease("Maximiliane Wolkenstein-Trostburg, Innsbruck", /*hoursAgo*/ 0);
    pane_.resize(350, 400);
    ShowAssets({assets_[0]});
    const auto& model = static_cast<const GridModel&>(*List().model());
    int column = 0;
    while (model.Column(column).ID != ColumnID::ReleaseErrorCountImg)
        ++column;
    EXPECT_LE(List().columnViewportPosition(column) + List().columnWidth(column), List().viewport()->width());
}

TEST_F(AssetReleasePaneTest, TheReleasesOfASoldAssetAreListedButCannotBeChanged) {
    // The list has the releases of all assets in the batch. "Ada" belongs to another asset, and "Ben" to the sold one.
    LinkRelease(assets_[0], AddRelease("Ada", /*hoursAgo*/ 2));
    LinkRelease(assets_[Sold], AddRelease("Ben", /*hoursAgo*/ 3));
    ShowAssets({assets_[Sold]});
    EXPECT_EQ(GetRows(), QStringList({"Ada, unchecked", "Ben, checked"}));
    ClickCheckBox(0);
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 0) << "the sold asset was edited";
    EXPECT_FALSE(ShowAllBox().isVisible()) << "the pane offers to list more releases, which can't be added";

    const auto soldWithoutReleases = AddAsset(AssetStatus::Active);
    ShowAssets({soldWithoutReleases});
    EXPECT_EQ(List().EmptyText(), "") << "the text mentions the check box \"Show All\", which is hidden";
}

TEST_F(AssetReleasePaneTest, AnUncheckedReleaseStaysListedUntilTheAssetIsSelectedAgain) {
    // The list has the releases that the assets of the batch have. So a release should disappear when the user unchecks
    // it in its only asset. But then the next release would move under the mouse, and a second click would hit it.
    for (const char* name : {"Ada", "Ben", "Cleo"})
        LinkRelease(assets_[0], AddRelease(name, /*hoursAgo*/ 30));
    ShowAssets({assets_[0]});
    const QStringList before = GetRows();
    ClickCheckBox(1);
    RefreshPane({assets_[0]});
    EXPECT_EQ(GetRows().size(), 3) << "the release left the list as soon as it was unchecked";
    ClickCheckBox(1);
    RefreshPane({assets_[0]});
    EXPECT_EQ(GetRows(), before) << "the second click hit another release";

    ClickCheckBox(int(GetRows().indexOf("Cleo, checked")));
    ShowAssets({assets_[0]});
    EXPECT_TRUE(GetRows().filter("Cleo").isEmpty())
        << "an unused release is still listed after the asset was selected again";
}

TEST_F(AssetReleasePaneTest, AReleaseThatAnotherAssetGetsIsNotListedBeforeTheNextSelection) {
    // The list has the releases of all assets of the batch, and begins with the latest one. But as long as the same
    // asset is selected, no new row may appear above the others and move them under the mouse.
    for (const char* name : {"Ada", "Ben"})
        LinkRelease(assets_[0], AddRelease(name, /*hoursAgo*/ 30));
    const auto eve = AddRelease("Eve", /*hoursAgo*/ 29);
    ShowAssets({assets_[0]});
    const QStringList before = GetRows();
    const auto& otherAsset = assets_[1];
    LinkRelease(otherAsset, eve);
    RefreshPane({assets_[0]});
    EXPECT_EQ(GetRows(), before);
    ShowAssets({assets_[0]});
    EXPECT_EQ(GetRows(), QStringList("Eve, unchecked") + before) << "the release isn't listed after the next selection";
}

TEST_F(AssetReleasePaneTest, AReleaseThatTheSelectedAssetGetsIsListedAtOnce) {
    for (const char* name : {"Ada", "Ben"})
        LinkRelease(assets_[0], AddRelease(name, /*hoursAgo*/ 30));
    const auto eve = AddRelease("Eve", /*hoursAgo*/ 29);
    ShowAssets({assets_[0]});
    const QStringList before = GetRows();
    LinkRelease(assets_[0], eve);
    RefreshPane({assets_[0]});
    EXPECT_EQ(GetRows(), QStringList("Eve, checked") + before);
}

TEST_F(AssetReleasePaneTest, TheSecondClickOfADoubleClickDoesNothingIfTheRowsHaveMovedMeanwhile) {
    LinkRelease(assets_[0], AddRelease("Ada", /*hoursAgo*/ 30));
    ShowAssets({assets_[0]});
    QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, GetCheckBoxCenter(0));
    // A release that has just been added is listed for all batches, above the others.
    AddRelease("Dan", /*hoursAgo*/ 0);
    ProcessChanges();
    ASSERT_EQ(GetRows()[0], "Dan, unchecked");
    QTest::mouseDClick(List().viewport(), Qt::LeftButton, {}, GetCheckBoxCenter(0));
    EXPECT_EQ(GetRows()[0], "Dan, unchecked") << "the second click hit another release";
    EXPECT_EQ(Platform().openedDialogs, QStringList()) << "the second click opened the release";
}

TEST_F(AssetReleasePaneTest, RowsStayInPlaceWhenAListThatIsSortedByItsCheckBoxesIsClicked) {
    // If a click sorted the list again, the next click could hit another release.
    for (const char* name : {"Ada", "Ben", "Cleo"})
        LinkRelease(assets_[0], AddRelease(name, /*hoursAgo*/ 30));
    AddRelease("Dan", /*hoursAgo*/ 0);
    ShowAssets({assets_[0]});
    const auto getNames = [&] {
        QStringList names;
        for (const QString& row : GetRows())
            names << row.section(',', 0, 0);
        return names;
    };
    for (const char* order : {"ascending", "descending"}) {
        ClickHeaderOfCheckBoxes();
        const QStringList before = GetRows(), namesBefore = getNames();
        // Change two check boxes, and change them back.
        for (const int row : {0, 2, 0, 2}) {
            ClickCheckBox(row);
            RefreshPane({assets_[0]});
            EXPECT_EQ(getNames(), namesBefore) << order;
        }
        EXPECT_EQ(GetRows(), before) << order;
    }
}

TEST_F(AssetReleasePaneTest, DeletingAReleaseDoesNotSelectTheNextOne) {
    AddRelease("Ada", /*hoursAgo*/ 0.1);
    LinkRelease(assets_[0], AddRelease("Ben", /*hoursAgo*/ 0.2));
    ShowAssets({assets_[0]});
    ASSERT_EQ(GetRows(), QStringList({"Ada, unchecked", "Ben, checked"}));
    List().SelectRow(0);
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    QTest::keyClick(&List(), Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(GetRows(), QStringList({"Ben, checked"}));
    // Space checks or unchecks the selected release.
    QTest::keyClick(&List(), Qt::Key_Space);
    EXPECT_EQ(GetRows(), QStringList({"Ben, checked"})) << "Space removed a release that the user had not selected";
}

TEST_F(AssetReleasePaneTest, TheListHasTheReleasesOfTheBatchAndThoseAddedInTheLastHour) {
    AddThreeReleases();
    ShowAssets({assets_[1]});
    EXPECT_EQ(GetRows(), QStringList({"Ben, new, unchecked", "Ada of the batch, unchecked"}));
    ShowAllBox().click();
    EXPECT_EQ(GetRows().size(), 3) << "the list doesn't show all releases, although the user has asked for them";
}

TEST_F(AssetReleasePaneTest, ASearchAmongAllReleasesNeverHidesThoseOfTheSelectedAssets) {
    // Usually, the pane lists only the releases of the batch and the newest ones. If the user checks "Show All", it
    // lists all releases, and the user can search them.
    const auto &withRelease = assets_[0], &withoutRelease = assets_[1];
    LinkRelease(withRelease, AddRelease("Ada", /*hoursAgo*/ 30));
    for (const char* name : {"Ben", "Cleo"})
        AddRelease(name, /*hoursAgo*/ 20);
    ShowAssets({withoutRelease});
    EXPECT_FALSE(SearchField().isVisible()) << "the search is offered for the short list, too";
    ShowAllBox().click();
    QTest::keyClicks(&SearchField(), "cle");
    EXPECT_EQ(GetRows(), QStringList({"Cleo, unchecked"}));

    // Now one of the selected assets has the release "Ada".
    ShowAssets(assets_);
    EXPECT_EQ(GetRows(), QStringList({"Cleo, unchecked", "Ada, partly checked"}));
    QTest::keyClick(&SearchField(), Qt::Key_Escape);
    EXPECT_EQ(GetRows().size(), 3) << "Escape has not ended the search";
}

TEST_F(AssetReleasePaneTest, ReturningToTheShortListEndsTheSearch) {
    AddThreeReleases();
    ShowAssets({assets_[1]});
    ShowAllBox().click();
    QTest::keyClicks(&SearchField(), "ben");
    ShowAllBox().click();
    EXPECT_FALSE(SearchField().isVisible());
    EXPECT_EQ(GetRows().size(), 2);
    ShowAllBox().click();
    EXPECT_EQ(SearchField().text(), "") << "the old search is still in the field";
    EXPECT_EQ(GetRows().size(), 3);
}

TEST_F(AssetReleasePaneTest, ThePaneInTheMainWindowHasItsOwnSettingAndFewerButtonsThanTheEditorWindow) {
    // By default, these tests use the pane of the editor window.
    ShowAssets(assets_);
    ShowAllBox().click();
    AssetReleasePane mainWindowPane(ViewSectionID::AssetListReleases);
    mainWindowPane.show();
    mainWindowPane.ViewModel().Load();
    mainWindowPane.ViewModel().ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(assets_));
    EXPECT_FALSE(Find<QCheckBox>(mainWindowPane, "showAllReleases").isChecked())
        << "the pane in the main window has the setting of the editor window";
    EXPECT_FALSE(Find<NSButton>(mainWindowPane, "addModelReleases").isVisible());
}

TEST_F(AssetReleasePaneTest, AfterAMoveTheReleasesOfTheNewBatchAreListedAndStayInPlace) {
    // The list has the releases of all assets in the batch. So it must change when the user moves the selected asset to
    // another batch.
    const auto newBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto neighbor = AddAsset(AssetStatus::New);
    neighbor->SetBatchID(newBatch->ID());
    LinkRelease(neighbor, AddRelease("Ada", /*hoursAgo*/ 30));
    const auto ben = AddRelease("Ben", /*hoursAgo*/ 29);
    ShowAssets({assets_[0]});
    ASSERT_EQ(GetRows(), QStringList());
    WaitFor(MoveAsset(assets_[0]->ID(), newBatch->ID()));
    RefreshPane({assets_[0]});
    EXPECT_EQ(GetRows(), QStringList("Ada, unchecked"));

    // Afterwards, the list stays as it is until the user selects other assets. Here, the other asset of the new batch
    // gets the release "Ben". It is newer than "Ada", so it would be listed above.
    LinkRelease(neighbor, ben);
    RefreshPane({assets_[0]});
    EXPECT_EQ(GetRows(), QStringList("Ada, unchecked"))
        << "the rows have moved, so the next click could hit another release";
}

TEST_F(AssetReleasePaneTest, MovingAnAssetKeepsTheOrderWhileAllReleasesAreListed) {
    // Usually, the list has only the releases of the batch, so it is filled again after the asset has moved to another
    // batch. But while the user lets it show all releases, a move changes nothing, and no row may move.
    const auto newBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    for (const char* name : {"Ada", "Ben", "Cleo"})
        AddRelease(name, /*hoursAgo*/ 30);
    ShowAssets({assets_[0]});
    QTest::mouseClick(&ShowAllBox(), Qt::LeftButton);
    ProcessChanges();
    // The list is sorted by its check boxes, and the user checks the first one. If the list were filled and sorted
    // again, this row would move.
    ClickHeaderOfCheckBoxes();
    ClickCheckBox(0);
    RefreshPane({assets_[0]});
    const QStringList before = GetRows();
    WaitFor(MoveAsset(assets_[0]->ID(), newBatch->ID()));
    RefreshPane({assets_[0]});
    EXPECT_EQ(GetRows(), before) << "the rows have moved, so the next click could hit another release";
}

TEST_F(AssetReleasePaneTest, ANewReleaseIsAddedToTheAssetThatWasSelectedAtTheClick) {
    const auto &assetAtClick = assets_[0], &selectedLater = assets_[1];
    ShowAssets({assetAtClick});
    Find<NSButton>(pane_, "addPropertyReleases").click();
    // The user chooses a file. While the program imports it, the user selects another asset.
    ASSERT_EQ(Platform().openedDialogs, QStringList({"AddReleases"}));
    ShowAssets({selectedLater});
    WaitFor(Macros::AddReleases().ImportAsync({MakeDocument("house.jpg")}, ReleaseType::Property,
                                              Platform().releaseAssets));
    ProcessChanges();
    // During its first hour, a release is listed for all assets.
    EXPECT_EQ(GetRows(), QStringList("house.jpg, unchecked"));
    ShowAssets({assetAtClick});
    EXPECT_EQ(GetRows(), QStringList("house.jpg, checked"));
    EXPECT_EQ(Find<NSVLImageView>(pane_, "releaseStatus").toolTip(), Env::rsc(Phrase::NoErrors));

    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    Dbs::UndoHandler().Undo();
    ShowAssets({assetAtClick});
    EXPECT_EQ(GetRows(), QStringList("house.jpg, unchecked"))
        << "the undo hasn't removed the new release from the asset";
}

TEST_F(AssetReleasePaneTest, AReleaseThatIsAddedWithoutAnAssetIsListedUnchecked) {
    // The main window can add releases without an asset.
    ShowAssets({assets_[0]});
    WaitFor(Macros::AddReleases().ImportAsync({MakeDocument("house.jpg")}, ReleaseType::Property));
    ProcessChanges();
    EXPECT_EQ(GetRows(), QStringList("house.jpg, unchecked"));
}

} // namespace

} // namespace Velmora
