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
    // The list has the batches "Sea" and "Hills". A click on a batch makes it the active one, to which the program adds
    // new files.
    Search("hil");
    Dbs::Admin().SetActiveBatch(sea);
    ClickRow(list, "Hills");
    Search("");
    EXPECT_EQ(GetActiveBatchName(), "Hills");
}

TEST_F(ActiveBatchTest, AnActiveBatchThatTheSearchHidesStaysActiveWhenTheSearchChanges) {
    // The list has the batches "Sea" and "Hills". Another part of the program activates "Sea", which the list hides.
    Search("hil");
    ClickRow(list, "Hills");
    Dbs::Admin().SetActiveBatch(sea);
    Search("hill");
    EXPECT_EQ(GetActiveBatchName(), "Sea") << "the search has activated the batch that it has found";
    Search("");
    EXPECT_EQ(GetColumnTexts(list, "Name").value(list.SelectedRows().at(0)), "Sea")
        << "the active batch isn't selected when the list shows it again";
}

TEST_F(ActiveBatchTest, ASelectedBatchThatTheSearchHidesIsSelectedAgainWhenItReturns) {
    // The search finds all names with an "s". The selected batch gets other names, for example from the portal.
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
    const auto& preview = static_cast<WebViewHost&>(Find<QWidget>(Pane(), "previewPage"));
    EXPECT_TRUE(preview.GetPageHTML().contains("Nothing is selected")) << "the preview still shows the hidden batch";
    rename("Shore");
    ASSERT_EQ(list.SelectedRowCount(), 1);
    EXPECT_EQ(GetColumnTexts(list, "Name").value(list.SelectedRows().front()), "Shore");
}

TEST_F(ActiveBatchTest, ASearchThatLeavesOneOfSeveralSelectedBatchesDoesNotActivateIt) {
    // The list has the batches "Sea" and "Hills". If only one batch is selected, it is usually the active one. But here
    // it wasn't the user who selected only one.
    list.selectAll();
    const QString activeName = GetActiveBatchName();
    const QString otherName = activeName == "Sea" ? "Hills" : "Sea";
    Search(otherName);
    EXPECT_EQ(GetActiveBatchName(), activeName);
    ClickRow(list, otherName);
    EXPECT_EQ(GetActiveBatchName(), otherName) << "a click on the batch doesn't activate it either";
}

TEST_F(ActiveBatchTest, ReturningToTheBatchesDoesNotActivateTheOneThatWasSelectedThere) {
    ClickRow(list, "Sea");
    Open(UISection::Assets);
    Dbs::Admin().SetActiveBatch(hills);
    auto& reopenedList = Open(UISection::Batches);
    EXPECT_EQ(GetActiveBatchName(), "Hills");
    EXPECT_EQ(GetColumnTexts(reopenedList, "Name").value(reopenedList.SelectedRows().at(0)), "Hills");
}

} // namespace

} // namespace Velmora
