#include "desktop/ListsTest.h"
#include "previews/WebViewHost.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "shell/NSVLViewController.h"
#include "submission/Batches.h"

#include <QLineEdit>

namespace Velmora {

namespace {

/// Opens the list of batches, with the batches "Sea" and "Hills". Neither search nor filter may change the active
/// batch, because new files are added to it.
class ActiveBatchTest : public ListsTest {
protected:
    static std::shared_ptr<Batch> AddBatch(const QString& name) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) { f.Name = name; });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    void Search(const QString& text) {
        Find<QLineEdit>(window_.Window(), "searchField").setText(text);
        window_.CurrentPane()->Refresh();
        ProcessChanges();
    }

    static QString GetActiveBatchName() { return Dbs::Admin().ActiveBatch()->Name(); }

    const std::shared_ptr<Batch> sea = AddBatch("Sea"), hills = AddBatch("Hills");
    NSVLTableView& list = Open(UISection::Batches);
};

TEST_F(ActiveBatchTest, ABatchThatIsClickedDuringASearchStaysActiveAfterwards) {
    Search("hil");
    Dbs::Admin().SetActiveBatch(sea);
    ClickRow(list, "Hills");
    Search("");
    EXPECT_EQ(GetActiveBatchName(), "Hills");
}

TEST_F(ActiveBatchTest, AnActiveBatchThatTheSearchHidesStaysActiveWhenTheSearchChanges) {
    Search("hil");
    ClickRow(list, "Hills");
    Dbs::Admin().SetActiveBatch(sea);
    Search("hill");
    EXPECT_EQ(GetActiveBatchName(), "Sea");
    Search("");
    EXPECT_EQ(GetColumnTexts(list, "Name").value(list.SelectedRows().at(0)), "Sea");
}

TEST_F(ActiveBatchTest, ASelectedBatchThatTheSearchHidesIsSelectedAgainWhenItReturns) {
    const auto rename = [&](const QString& name) {
        const auto copy = std::make_shared<Batch>(*sea);
        copy->Change([&](BatchFields& f) { f.Name = name; });
        Dbs::Batches().AddOrUpdate(copy);
        ProcessChanges();
    };
    Search("s");
    ClickRow(list, "Sea");
    rename("Lake");
    EXPECT_EQ(list.SelectedRowCount(), 0) << "a batch that the search no longer finds is still selected";
    EXPECT_TRUE(
        static_cast<WebViewHost&>(Find<QWidget>(Pane(), "previewPage")).GetPageHTML().contains("Nothing is selected"));
    rename("Shore");
    ASSERT_EQ(list.SelectedRowCount(), 1);
    EXPECT_EQ(GetColumnTexts(list, "Name").value(list.SelectedRows().front()), "Shore");
}

TEST_F(ActiveBatchTest, ASearchThatLeavesOneOfSeveralSelectedBatchesDoesNotActivateIt) {
    list.selectAll();
    const QString activeName = GetActiveBatchName();
    const QString otherName = activeName == "Sea" ? "Hills" : "Sea";
    Search(otherName);
    EXPECT_EQ(GetActiveBatchName(), activeName);
    ClickRow(list, otherName);
    EXPECT_EQ(GetActiveBatchName(), otherName);
}

} // namespace

} // namespace Velmora
