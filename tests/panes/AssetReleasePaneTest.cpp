#include "editing/AssetReleasePane.h"

#include "appkit/NSButton.h"
#include "appkit/NSVLImageView.h"
#include "appkit/NSVLTableView.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "desktop/Menus.h"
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

    void ShowAssets(const AssetDigest::AssetList& assets, ThrottleReason reason = ThrottleReason::OtherItems) {
        pane_.ViewModel().ModelToView(reason, std::make_shared<AssetDigest>(assets));
        ProcessChanges();
    }

    void ProcessChanges() {
        clock_.Advance(200);
        ProcessDueEvents();
    }

    NSVLTableView& List() { return Find<NSVLTableView>(pane_, "releaseGrid"); }

    /// Returns the names of the listed releases. The first character shows the check box: "x" is checked, " " is
    /// unchecked, and "-" is checked for some of the assets only.
    QStringList GetRows() {
        QStringList rows;
        for (int row = 0; row < List().model()->rowCount(); ++row) {
            const int state = List().model()->index(row, 0).data(Qt::CheckStateRole).toInt();
            rows << QString(u" -x"[state]) + List().model()->index(row, 3).data().toString();
        }
        return rows;
    }

    void ClickCheckBox(int row) {
        QTest::mouseClick(List().viewport(), Qt::LeftButton, {},
                          List().visualRect(List().model()->index(row, 0)).center());
    }

    QCheckBox& ShowAllBox() { return Find<QCheckBox>(pane_, "showAllReleases"); }

    QLineEdit& SearchField() { return Find<QLineEdit>(pane_, "searchRelease"); }

    ManualClock clock_{DateTime::UtcNow().Ticks()};
    std::shared_ptr<Batch> batch_ = std::make_shared<Batch>();
    AssetDigest::AssetList assets_;
    AssetReleasePane pane_{ViewSectionID::AssetsWindowReleases};
};

TEST_F(AssetReleasePaneTest, AClickAddsAReleaseToAllEditableAssetsAndTheNextClickRemovesIt) {
    const auto ada = AddRelease("Ada", 2);
    const auto ben = AddRelease("Ben", 3);
    LinkRelease(assets_[0], ada);
    LinkRelease(assets_[Sold], ben);
    ShowAssets(assets_);
    EXPECT_EQ(GetRows(), QStringList({"-Ada", " Ben"}));

    const auto countAssets = [](const std::shared_ptr<Release>& release) { return release->LiveUseCount(); };
    ClickCheckBox(0);
    EXPECT_EQ(GetRows(), QStringList({"xAda", " Ben"}));
    EXPECT_EQ(countAssets(ada), 2) << "only the two new assets should have the release";
    ClickCheckBox(0);
    EXPECT_EQ(countAssets(ada), 0) << "a second click right after the first one had no effect";
    const QPoint box = List().visualRect(List().model()->index(0, 0)).center();
    DoubleClick(*List().viewport(), box);
    EXPECT_EQ(countAssets(ada), 0) << "a double click did not count as two clicks";
    QTest::mousePress(List().viewport(), Qt::LeftButton, {}, box);
    ShowAssets(assets_);
    QTest::mouseRelease(List().viewport(), Qt::LeftButton, {}, box);
    EXPECT_EQ(countAssets(ada), 2)
        << "the click was lost, because the list was reloaded before the button was released";
    ClickCheckBox(0);
    EXPECT_EQ(Platform().openedDialogs, QStringList()) << "a click opened the release";
    const auto getSpokenState = [&] { return List().model()->index(0, 0).data(Qt::AccessibleTextRole); };
    EXPECT_EQ(getSpokenState(), "Selected: No");
    QTest::keyClick(&List(), Qt::Key_Space);
    EXPECT_EQ(countAssets(ada), 2);
    EXPECT_EQ(getSpokenState(), "Selected: Yes");
    // The double click made two edits.
    constexpr int EditCount = 7;
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), EditCount);

    ShowAssets({assets_[Sold]});
    EXPECT_EQ(GetRows(), QStringList({" Ada", "xBen"}));
    ClickCheckBox(0);
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), EditCount) << "the sold asset was edited";
    EXPECT_FALSE(ShowAllBox().isVisible());
    ShowAssets({AddAsset(AssetStatus::Active)});
    EXPECT_EQ(List().EmptyText(), "") << "the text mentions the check box \"Show All\", which is hidden";
}

TEST_F(AssetReleasePaneTest, ASecondClickNeverHitsAReleaseThatHasMovedUnderTheMouse) {
    for (const char* name : {"Ada", "Ben", "Cleo"})
        LinkRelease(assets_[0], AddRelease(name, 30));
    const auto eve = AddRelease("Eve", 29);
    const auto showChanges = [this] { ShowAssets({assets_[0]}, ThrottleReason::DataChanged); };
    ShowAssets({assets_[0]});
    const QStringList before = GetRows();
    ClickCheckBox(1);
    showChanges();
    EXPECT_EQ(GetRows().size(), 3) << "a release left the list as soon as it was unchecked";
    // Another asset of the batch gets a release, for example in another window. This doesn't move the rows.
    LinkRelease(assets_[1], eve);
    ClickCheckBox(1);
    showChanges();
    EXPECT_EQ(GetRows(), before);
    LinkRelease(assets_[0], eve);
    showChanges();
    EXPECT_EQ(GetRows(), QStringList("xEve") + before) << "a new release of the selected asset is missing";

    // The rows move between the two clicks of a double click, because a release is added. The second click must do
    // nothing.
    const QPoint box = List().visualRect(List().model()->index(0, 0)).center();
    QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, box);
    AddRelease("Dan", 0);
    ProcessChanges();
    ASSERT_EQ(GetRows()[0], " Dan");
    QTest::mouseDClick(List().viewport(), Qt::LeftButton, {}, box);
    EXPECT_EQ(GetRows()[0], " Dan") << "the second click hit another release";
    EXPECT_EQ(Platform().openedDialogs, QStringList());
    ClickCheckBox(1);
    showChanges();

    // The rows also stay where they are if the list is sorted by its check boxes, in both directions.
    auto& header = List().Header();
    for (int i = 0; i < 2; ++i) {
        QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, QPoint(header.sectionPosition(0) + 3, 5));
        ProcessChanges();
        const QStringList sorted = GetRows();
        for (const int row : {0, 2, 0, 2}) {
            ClickCheckBox(row);
            showChanges();
        }
        EXPECT_EQ(GetRows(), sorted);
    }

    ClickCheckBox(int(GetRows().indexOf("xCleo")));
    ShowAssets({assets_[0]});
    EXPECT_TRUE(GetRows().filter("Cleo").isEmpty())
        << "an unused release is still listed after the asset was selected again";
}

TEST_F(AssetReleasePaneTest, DeletingAReleaseDoesNotSelectTheNextOne) {
    AddRelease("Ada", 0.1);
    LinkRelease(assets_[0], AddRelease("Ben", 0.2));
    ShowAssets({assets_[0]});
    ASSERT_EQ(GetRows(), QStringList({" Ada", "xBen"}));
    List().SelectRow(0);
    Platform().answers = {true};
    QTest::keyClick(&List(), Qt::Key_Delete);
    ProcessChanges();
    EXPECT_EQ(GetRows(), QStringList({"xBen"}));
    QTest::keyClick(&List(), Qt::Key_Space);
    EXPECT_EQ(GetRows(), QStringList({"xBen"})) << "Space removed a release that the user had not selected";
}

TEST_F(AssetReleasePaneTest, TheListHasNewReleasesAndThoseOfTheBatchOrAllOnRequest) {
    // During its first hour, a release is listed for all batches.
    const auto used = AddRelease("Ada of the batch", 30);
    AddRelease("Ben, new", 0.9);
    AddRelease("Cleo, old", 1.1);
    LinkRelease(assets_[0], used);
    ShowAssets({assets_[1]});
    EXPECT_EQ(GetRows(), QStringList({" Ben, new", " Ada of the batch"}));
    EXPECT_FALSE(SearchField().isVisible());

    ShowAllBox().click();
    EXPECT_EQ(GetRows().size(), 3);
    QTest::keyClicks(&SearchField(), "cle");
    EXPECT_EQ(GetRows(), QStringList({" Cleo, old"}));
    ShowAssets(assets_);
    EXPECT_EQ(GetRows(), QStringList({" Cleo, old", "-Ada of the batch"}))
        << "the search hid a release that the assets use";
    QTest::keyClick(&SearchField(), Qt::Key_Escape);
    EXPECT_EQ(GetRows().size(), 3);

    QTest::keyClicks(&SearchField(), "ben");
    ShowAllBox().click();
    EXPECT_FALSE(SearchField().isVisible());
    EXPECT_EQ(GetRows().size(), 2);
    ShowAllBox().click();
    EXPECT_EQ(SearchField().text(), "");
    EXPECT_EQ(GetRows().size(), 3);

    AssetReleasePane other(ViewSectionID::AssetListReleases);
    other.show();
    other.ViewModel().Load();
    other.ViewModel().ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(assets_));
    EXPECT_FALSE(Find<QCheckBox>(other, "showAllReleases").isChecked())
        << "the pane in the main window has the setting of the editor window";
    EXPECT_FALSE(Find<NSButton>(other, "addModelReleases").isVisible()) << "only the editor window has this button";
}

TEST_F(AssetReleasePaneTest, MovingAnAssetListsTheReleasesOfItsNewBatch) {
    const auto port = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto other = AddAsset(AssetStatus::New);
    other->SetBatchID(port->ID());
    const auto ben = AddRelease("Ben", 29);
    LinkRelease(other, AddRelease("Ada", 30));
    ShowAssets({assets_[0]});
    ASSERT_EQ(GetRows(), QStringList());
    WaitFor(MoveAsset(assets_[0]->ID(), port->ID()));
    ShowAssets({assets_[0]}, ThrottleReason::DataChanged);
    EXPECT_EQ(GetRows(), QStringList(" Ada"));
    LinkRelease(other, ben);
    ShowAssets({assets_[0]}, ThrottleReason::DataChanged);
    EXPECT_EQ(GetRows(), QStringList(" Ada")) << "the rows have moved, so the next click could hit another release";
}

TEST_F(AssetReleasePaneTest, MovingAnAssetKeepsTheOrderWhileAllReleasesAreListed) {
    const auto port = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    for (const char* name : {"Ada", "Ben", "Cleo"})
        AddRelease(name, 30);
    ShowAssets({assets_[0]});
    QTest::mouseClick(&ShowAllBox(), Qt::LeftButton);
    ProcessChanges();
    auto& header = List().Header();
    QTest::mouseClick(header.viewport(), Qt::LeftButton, {}, QPoint(header.sectionPosition(0) + 3, 5));
    ProcessChanges();
    ClickCheckBox(0);
    ShowAssets({assets_[0]}, ThrottleReason::DataChanged);
    const QStringList before = GetRows();
    WaitFor(MoveAsset(assets_[0]->ID(), port->ID()));
    ShowAssets({assets_[0]}, ThrottleReason::DataChanged);
    EXPECT_EQ(GetRows(), before) << "the rows have moved, so the next click could hit another release";
}

TEST_F(AssetReleasePaneTest, NewReleasesAreAddedToTheAssetsThatWereSelectedAtTheClick) {
    ShowAssets({assets_[1]});
    Find<NSButton>(pane_, "addPropertyReleases").click();
    ASSERT_EQ(Platform().openedDialogs, QStringList({"AddReleases"}));
    QImage page(800, 1100, QImage::Format_RGB32);
    page.fill(Qt::white);
    for (const char* name : {"house.jpg", "elsewhere.jpg"})
        ASSERT_TRUE(page.save(GetTempPath(name)));
    // The user selects another asset while the files are imported.
    ShowAssets({assets_[0]});
    WaitFor(
        Macros::AddReleases().ImportAsync({GetTempPath("house.jpg")}, ReleaseType::Property, Platform().releaseAssets));
    clock_.Advance(1000);
    WaitFor(Macros::AddReleases().ImportAsync({GetTempPath("elsewhere.jpg")}, ReleaseType::Property));
    ProcessChanges();
    EXPECT_EQ(GetRows(), QStringList({" elsewhere.jpg", " house.jpg"}));
    ShowAssets({assets_[1]});
    EXPECT_EQ(GetRows(), QStringList({" elsewhere.jpg", "xhouse.jpg"}));
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    EXPECT_EQ(Find<NSVLImageView>(pane_, "releaseStatus").toolTip(), Env::rsc(Phrase::NoErrors));

    Dbs::UndoHandler().Undo();
    ShowAssets({assets_[1]});
    EXPECT_EQ(GetRows(), QStringList({" elsewhere.jpg", " house.jpg"}));
}

} // namespace

} // namespace Velmora
