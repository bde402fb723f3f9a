#include "appkit/NSPopUpButton.h"
#include "appkit/NSToolbar.h"
#include "appkit/StatusStrip.h"
#include "base/Clock.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "desktop/FileDrag.h"
#include "operations/Macro_AddAssets.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/MainWindowController.h"
#include "submission/Batches.h"

#include <QAbstractItemView>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

/// Within this time, the batch selector shows new counts of assets.
constexpr qint64 CountDelayMs = 2000;

class MainToolbarTest : public DesktopTest {
protected:
    MainToolbarTest() {
        controller_.Window().resize(1200, 800);
        controller_.Window().show();
    }

    static std::shared_ptr<Batch> MakeBatch(const QString& name) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) { f.Name = name; });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    QStringList GetBatchEntries() const {
        QStringList texts;
        for (int i = 0; i < batches_.count(); ++i)
            texts << batches_.itemText(i);
        return texts;
    }

    /// Shows or hides all batches, as the user does with the filter of the list of batches.
    static void ShowBatches(bool isShown) {
        Dbs::Options().SetFlag(FlagBank::BatchListType, isShown, ~0);
        Dbs::Batches().NotifyReset(false);
    }

    static void RenameBatch(const Batch& batch, const QString& name) {
        const auto renamed = std::make_shared<Batch>(batch);
        renamed->Change([&](BatchFields& f) { f.Name = name; });
        Dbs::Batches().AddOrUpdate(renamed);
    }

    void Click(const char* item) {
        QTest::mouseClick(&Find<NSToolbarItem>(controller_.Window(), item), Qt::LeftButton);
    }

    MainWindowController controller_;
    NSPopUpButton& batches_ = Find<NSPopUpButton>(controller_.Window(), "batches");
};

TEST_F(MainToolbarTest, ToolbarButtonsAreDisabledUntilTheCatalogueIsLoaded) {
    const auto clickAll = [this] {
        for (const char* item : {"toolAddAssets", "toolAddModelReleases", "toolAddPropertyReleases", "toolCreateBatch"})
            Click(item);
    };
    clickAll();
    EXPECT_EQ(Platform().openedDialogs, QStringList());
    // The program calls this function once the catalogue is loaded.
    controller_.Activate();
    clickAll();
    EXPECT_EQ(Platform().openedDialogs, QStringList({"AddAssets", "AddReleases", "AddReleases", "Batch"}));
}

TEST_F(MainToolbarTest, TheBatchSelectorListsAllBatchesByName) {
    controller_.Activate();
    EXPECT_EQ(GetBatchEntries(), QStringList("All Batches"));
    MakeBatch("Storm");
    const auto harbour = MakeBatch("harbour");
    // Each entry also shows how many assets the batch has.
    EXPECT_TRUE(
        RunUntil([this] { return GetBatchEntries() == QStringList({"All Batches", "harbour (0)", "Storm (0)"}); }));
    harbour->Delete();
    EXPECT_TRUE(RunUntil([this] { return GetBatchEntries() == QStringList({"All Batches", "Storm (0)"}); }));
}

TEST_F(MainToolbarTest, TheArrowKeysChooseTheActiveBatch) {
    controller_.Activate();
    const auto harbour = MakeBatch("Harbour");
    ProcessDueEvents();
    batches_.setFocus();
    QTest::keyClick(&batches_, Qt::Key_Down);
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), harbour);
}

TEST_F(MainToolbarTest, TheBatchSelectorShowsTheNewNameOfTheActiveBatch) {
    controller_.Activate();
    const auto harbour = MakeBatch("Harbour");
    Dbs::Admin().SetActiveBatch(harbour);
    RenameBatch(*harbour, "Tower");
    EXPECT_EQ(batches_.currentText(), "Tower (0)");
}

TEST_F(MainToolbarTest, AButtonShowsAllBatchesInsteadOfTheActiveOne) {
    controller_.Activate();
    Dbs::Admin().SetActiveBatch(MakeBatch("Storm"));
    ProcessDueEvents();
    EXPECT_EQ(batches_.currentText(), "Storm (0)");
    Click("toolShowAllBatches");
    EXPECT_FALSE(Dbs::Admin().ActiveBatch());
    EXPECT_EQ(batches_.currentText(), "All Batches");
    EXPECT_FALSE(Find<NSToolbarItem>(controller_.Window(), "toolShowAllBatches").isEnabled())
        << "the button is enabled although all batches are shown already";
}

TEST_F(MainToolbarTest, TheBatchSelectorNamesTheActiveBatchEvenIfAFilterHidesIt) {
    controller_.Activate();
    Dbs::Admin().SetActiveBatch(MakeBatch("Storm"));
    // The selector has no entry for a hidden batch. So it shows the name as a placeholder.
    ShowBatches(false);
    EXPECT_EQ(batches_.currentText(), "");
    EXPECT_EQ(batches_.placeholderText(), "Storm (0)");
    ShowBatches(true);
    EXPECT_EQ(batches_.currentText(), "Storm (0)");
    EXPECT_EQ(batches_.placeholderText(), "");
}

TEST_F(MainToolbarTest, IfNoBatchMatchesTheTypedLettersTheHiddenBatchBecomesActiveAgain) {
    // While the user types, the selector chooses the first entry that begins with the typed text. If there is none, it
    // returns to the choice from before the typing. Here, that is a batch that a filter hides, so the only entry is
    // "All Batches".
    controller_.Activate();
    const auto storm = MakeBatch("Storm");
    Dbs::Admin().SetActiveBatch(storm);
    ShowBatches(false);
    QTest::keyClicks(&batches_, "a");
    EXPECT_FALSE(Dbs::Admin().ActiveBatch()) << "the letter hasn't chosen “All Batches”";
    // No entry begins with "ax".
    QTest::keyClicks(&batches_, "x");
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), storm);
    EXPECT_EQ(batches_.placeholderText(), "Storm (0)");
}

TEST_F(MainToolbarTest, MovingAnAssetUpdatesTheCountsInTheBatchSelector) {
    ManualClock clock;
    const auto from = MakeBatch("From"), to = MakeBatch("To");
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*from), true);
    // Wait until the batch selector has counted the new asset. Otherwise this might update the counts, and not the
    // move.
    clock.Advance(CountDelayMs);
    controller_.Activate();
    WaitFor(MoveAsset(asset->ID(), to->ID()));
    clock.Advance(CountDelayMs);
    EXPECT_EQ(GetBatchEntries(), QStringList({"All Batches", "From (0)", "To (1)"}));
}

TEST_F(MainToolbarTest, NewAssetsKeepTheSelectedEntryOfTheOpenBatchSelector) {
    ManualClock clock;
    const auto harbour = MakeBatch("Harbour"), storm = MakeBatch("Storm");
    controller_.Activate();
    batches_.showPopup();
    QTest::keyClicks(batches_.view(), "sto");
    // While the user is choosing, an import adds an asset. The selector must then update its entries.
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*harbour), true);
    clock.Advance(CountDelayMs);
    EXPECT_EQ(GetBatchEntries(), QStringList({"All Batches", "Harbour (1)", "Storm (0)"}));
    QTest::keyClick(batches_.view(), Qt::Key_Return);
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), storm);
}

TEST_F(MainToolbarTest, AStatusStripShowsTheProgressOfAnImport) {
    controller_.Activate();
    Dbs::Admin().SetActiveBatch(MakeBatch("Harbour"));
    auto& strip = Find<StatusStrip>(controller_.Window(), "importStatus");
    EXPECT_FALSE(strip.isVisible());

    // Record everything that the strip shows during the import of two photos.
    QStringList shownTexts;
    std::vector<int> shownPercentages;
    const Connection onAction = Macros::AddAssets().ActionChanged.connect([&](const QString&) {
        EXPECT_TRUE(strip.isVisible());
        shownTexts << strip.ActionLabel().text();
    });
    const Connection onProgress =
        Macros::AddAssets().Progressed.connect([&](int) { shownPercentages.push_back(strip.ProgressBar().value()); });
    FileDrag files(controller_.Window(), {PaintPhoto(GetTempPath("a.jpg")), PaintPhoto(GetTempPath("b.jpg"))});
    EXPECT_TRUE(files.Drop());
    EXPECT_TRUE(RunUntil([&] { return shownPercentages.size() == 2 && !Macros::AddAssets().Running(); }));
    EXPECT_EQ(shownTexts, QStringList({"Importing files (2)…", "Importing a.jpg", "Importing b.jpg"}));
    EXPECT_EQ(shownPercentages, std::vector({50, 100}));
    EXPECT_FALSE(strip.isVisible()) << "the strip is still there after the import";
}

} // namespace

} // namespace Velmora
