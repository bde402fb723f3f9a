#include "agency/Sales.h"
#include "agency/Statements.h"
#include "appkit/NSSearchField.h"
#include "appkit/NSVLTableView.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "shell/MainWindowController.h"
#include "shell/NSVLViewController.h"

#include <QAbstractButton>
#include <QLabel>

namespace Velmora {

namespace {

/// The panes of statements and of sales, in the main window.
class RoyaltyListsTest : public DesktopTest {
protected:
    RoyaltyListsTest() {
        window_.Window().resize(1200, 800);
        window_.Window().show();
        window_.Activate();
    }

    static std::shared_ptr<Statement> AddStatement(int month, StatementType type = StatementType::Regular) {
        const auto statement = std::make_shared<Statement>();
        statement->Change([&](StatementFields& f) {
            f.Type = type;
            f.Status = StatementStatus::Imported;
            f.Period = DateTime(2021, month, 1);
        });
        return Dbs::Statements().AddOrUpdate(statement);
    }

    static void AddSale(const std::shared_ptr<Statement>& statement, const QString& invoice, AssetType type) {
        const auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.StatementID = statement->ID();
            f.InvoiceNumber = invoice;
            f.AssetType = type;
        });
        Dbs::Sales().AddOrUpdate(sale);
    }

    NSVLTableView& Open(UISection section) {
        window_.GoToUISection(section);
        PassChanges();
        return Find<NSVLTableView>(Pane(), "grid");
    }

    QWidget& Pane() { return *window_.Pane()->View(); }

    static int Count(const NSVLTableView& list) { return list.model()->rowCount(); }

    void Click(const char* control, int segment) {
        const auto segments = Find<QWidget>(Pane(), control).findChildren<QAbstractButton*>();
        QTest::mouseClick(segments.at(segment), Qt::LeftButton);
        PassChanges();
    }

    /// Lets the lists hear of what changed.
    void PassChanges() {
        clock_.Advance(200);
        RunDue();
    }

    ManualClock clock_;
    MainWindowController window_;
};

TEST_F(RoyaltyListsTest, StatementsAreShownByTheirTypeAndDeletedByKey) {
    AddStatement(7);
    AddStatement(8);
    AddStatement(9, StatementType::Connect);
    auto& list = Open(UISection::Statements);
    EXPECT_EQ(Count(list), 3);
    EXPECT_EQ(Find<QLabel>(Pane(), "itemCount").text(), "3 statements");
    Click("type", 1);
    EXPECT_EQ(Count(list), 2);

    Open(UISection::Sales);
    auto& again = Open(UISection::Statements);
    EXPECT_EQ(Count(again), 2) << "The choice is kept";
    again.selectAll();
    Platform().answers = {true};
    QTest::keyClick(&again, Qt::Key_Backspace);
    PassChanges();
    EXPECT_EQ(Count(again), 0);
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    Click("type", 1);
    EXPECT_EQ(Count(again), 1);
}

TEST_F(RoyaltyListsTest, SalesAreShownByTypeKindAndSearchAndCopiedFromTheMenu) {
    const auto regular = AddStatement(7);
    const auto connect = AddStatement(8, StatementType::Connect);
    AddSale(regular, "photo", AssetType::Photo);
    AddSale(regular, "video", AssetType::Video);
    AddSale(connect, "connected", AssetType::Photo);
    auto& list = Open(UISection::Sales);
    EXPECT_EQ(Count(list), 3);
    Click("status", 1);
    EXPECT_EQ(Count(list), 2);
    Click("type", 2);
    EXPECT_EQ(Count(list), 1);
    Click("status", 1);
    Click("type", 2);

    auto& search = Find<NSSearchField>(window_.Window(), "searchField");
    search.setFocus();
    QTest::keyClicks(&search, "conn");
    QTest::keyClick(&search, Qt::Key_Return);
    EXPECT_EQ(Count(list), 1);
    list.setFocus();
    list.selectAll();
    window_.Menu().Item(MenuCommand::Copy).trigger();
    EXPECT_TRUE(Platform().clipboard.contains("connected")) << Platform().clipboard.toStdString();
}

TEST_F(RoyaltyListsTest, SalesOfADeletedStatementLeaveTheirList) {
    const auto statement = AddStatement(7);
    const auto other = AddStatement(8);
    for (int i = 0; i < 300; ++i)
        AddSale(i % 3 == 0 ? other : statement, QString::number(i), AssetType::Photo);
    auto& list = Open(UISection::Sales);
    ASSERT_EQ(Count(list), 300);
    Await(statement->Delete());
    PassChanges();
    EXPECT_EQ(Count(list), 100);
}

} // namespace

} // namespace Velmora
