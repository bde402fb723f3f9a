#include "agency/Sales.h"
#include "agency/Statements.h"
#include "appkit/NSSearchField.h"
#include "catalogue/Assets.h"
#include "desktop/ListsTest.h"

#include <QLabel>
#include <QPushButton>

namespace Velmora {

namespace {

class RoyaltyListsTest : public ListsTest {
protected:
    /// A segment of the filters by type, in the lists of statements and of sales.
    static constexpr int Connect = 1;

    enum Month { July = 7, August = 8, September = 9 };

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

    static QStringList GetSortedInvoices(const NSVLTableView& sales) {
        auto invoices = GetColumnTexts(sales, "Invoice");
        invoices.sort();
        return invoices;
    }
};

TEST_F(RoyaltyListsTest, TheListOfStatementsRemembersThatConnectStatementsAreHidden) {
    AddStatement(July);
    AddStatement(August);
    AddStatement(September, StatementType::Connect);
    auto& list = Open(UISection::Statements);
    EXPECT_EQ(CountRows(list), 3);
    EXPECT_EQ(Find<QLabel>(Pane(), "itemCount").text(), "3 statements");
    // At first, the filter shows both types. This click turns off one of them.
    Click("type", Connect);
    EXPECT_EQ(CountRows(list), 2);
    // Opening another section destroys the list.
    Open(UISection::Sales);
    EXPECT_EQ(CountRows(Open(UISection::Statements)), 2) << "the list has forgotten its filter";
}

TEST_F(RoyaltyListsTest, BackspaceDeletesAllSelectedStatementsButNoHiddenOnes) {
    AddStatement(July);
    AddStatement(August);
    AddStatement(September, StatementType::Connect);
    auto& list = Open(UISection::Statements);
    // At first, the filter shows both types. This click hides Connect statements.
    Click("type", Connect);
    list.selectAll();
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    QTest::keyClick(&list, Qt::Key_Backspace);
    ProcessChanges();
    EXPECT_EQ(CountRows(list), 0);
    EXPECT_EQ(Dbs::Statements().Count(), 1) << "the statement that the filter hides is gone, too";
    Click("type", Connect);
    EXPECT_EQ(CountRows(list), 1) << "the list doesn't show the remaining statement when the filter allows it again";
}

TEST_F(RoyaltyListsTest, TheButtonsForImportAndHelpWorkWithAndWithoutStatements) {
    // Without statements, the section shows other buttons than beside the list.
    Open(UISection::Statements);
    const auto clickAllButtons = [&] {
        for (auto* button : Pane().findChildren<QPushButton*>())
            if (button->isVisible())
                QTest::mouseClick(button, Qt::LeftButton);
    };
    clickAllButtons();
    EXPECT_EQ(Platform().openedDialogs, QStringList{"AddStatements"});
    EXPECT_EQ(Platform().openedAddresses.size(), 1) << "the help wasn't opened";

    AddStatement(July);
    ProcessChanges();
    clickAllButtons();
    EXPECT_EQ(Platform().openedDialogs.size(), 2) << "the dialog for importing wasn't opened again";
    EXPECT_EQ(Platform().openedAddresses.size(), 2) << "the help wasn't opened again";
}

TEST_F(RoyaltyListsTest, TheFocusMovesToTheListWhenItAppearsAndToTheSectionsWhenItDisappears) {
    // Otherwise Qt would focus a widget without a name, and screen readers would say nothing.
    auto& list = Open(UISection::Statements);
    // Without statements, there is no list. Focus one of the buttons that the section shows instead.
    for (auto* button : Pane().findChildren<QPushButton*>())
        if (button->isVisible())
            button->setFocus();
    const auto statement = AddStatement(July);
    ProcessChanges();
    EXPECT_EQ(window_.Window().focusWidget(), &list);
    Forget(Dbs::Statements().Delete({statement->ID()}));
    ProcessChanges();
    const auto& sections = Find<QWidget>(window_.Window(), "sourceList");
    EXPECT_EQ(window_.Window().focusWidget(), &sections);
}

TEST_F(RoyaltyListsTest, SalesAreFilteredByTypeAndByMedia) {
    // Each sale is of one of two types, regular or Connect. The type is that of its statement. In this test, the
    // invoice numbers say which sale is which.
    const auto regular = AddStatement(July), connect = AddStatement(August, StatementType::Connect);
    AddSale(regular, "photo", AssetType::Photo);
    AddSale(regular, "video", AssetType::Video);
    AddSale(connect, "connected", AssetType::Photo);
    auto& list = Open(UISection::Sales);
    EXPECT_EQ(GetSortedInvoices(list), QStringList({"connected", "photo", "video"}));
    // At first, the filters show everything. Each click turns off one kind of sales.
    constexpr int Videos = 2;
    Click("status", Connect);
    EXPECT_EQ(GetSortedInvoices(list), QStringList({"photo", "video"}));
    Click("type", Videos);
    EXPECT_EQ(GetSortedInvoices(list), QStringList("photo"));
}

TEST_F(RoyaltyListsTest, SalesAreFoundByTheirInvoiceNumberAndCopiedThroughTheMenu) {
    const auto statement = AddStatement(July);
    for (const char* invoice : {"480001", "480002", "715003"})
        AddSale(statement, invoice, AssetType::Photo);
    auto& list = Open(UISection::Sales);
    auto& search = Find<NSSearchField>(window_.Window(), "searchField");
    search.setFocus();
    QTest::keyClicks(&search, "715");
    QTest::keyClick(&search, Qt::Key_Return);
    EXPECT_EQ(GetSortedInvoices(list), QStringList("715003"));
    list.setFocus();
    list.selectAll();
    window_.Menu().Item(MenuCommand::Copy).trigger();
    EXPECT_TRUE(Platform().clipboard.contains("715003")) << Platform().clipboard.toStdString();
}

TEST_F(RoyaltyListsTest, DeletingAStatementRemovesItsSalesFromTheList) {
    const auto statement = AddStatement(July), other = AddStatement(August);
    constexpr int SaleCount = 300, OtherSaleCount = SaleCount / 3;
    for (int i = 0; i < SaleCount; ++i)
        AddSale(i % 3 == 0 ? other : statement, QString::number(i), AssetType::Photo);
    auto& list = Open(UISection::Sales);
    ASSERT_EQ(CountRows(list), SaleCount);
    WaitFor(statement->Delete());
    ProcessChanges();
    EXPECT_EQ(CountRows(list), OtherSaleCount);
}

} // namespace

} // namespace Velmora
