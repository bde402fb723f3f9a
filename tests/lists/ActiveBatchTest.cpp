#include "desktop/ListsTest.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "shell/NSVLViewController.h"
#include "submission/Batches.h"

#include <QLineEdit>

namespace Velmora {

namespace {

class ActiveBatchTest : public ListsTest {
protected:
    static std::shared_ptr<Batch> Add(const QString& name) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) { f.Name = name; });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    void Search(const QString& text) {
        Find<QLineEdit>(window_.Window(), "searchField").setText(text);
        window_.Pane()->Refresh();
        Settle();
    }

    static QString Active() { return Dbs::Admin().ActiveBatch()->Name(); }

    const std::shared_ptr<Batch> sea = Add("Sea"), hills = Add("Hills");
    NSVLTableView& list = Open(UISection::Batches);
};

TEST_F(ActiveBatchTest, AClickOutdoesTheBatchThatASearchHides) {
    Search("hil");
    Dbs::Admin().SetActiveBatch(sea);
    ClickRow(list, "Hills");
    Search("");
    EXPECT_EQ(Active(), "Hills");
}

TEST_F(ActiveBatchTest, ASearchDoesNotBringBackTheBatchBefore) {
    Search("hil");
    ClickRow(list, "Hills");
    Dbs::Admin().SetActiveBatch(sea);
    Search("hill");
    EXPECT_EQ(Active(), "Sea");
    Search("");
    EXPECT_EQ(Texts(list, "Name").value(list.SelectedRows().at(0)), "Sea");
}

TEST_F(ActiveBatchTest, ASearchDoesNotChooseAmongTheSelected) {
    list.selectAll();
    const QString before = Active();
    const QString other = before == "Sea" ? "Hills" : "Sea";
    Search(other);
    EXPECT_EQ(Active(), before);
    ClickRow(list, other);
    EXPECT_EQ(Active(), other);
}

} // namespace

} // namespace Velmora
