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
};

TEST_F(RoyaltyListsTest, StatementsAreFilteredByTypeAndDeletedWithBackspace) {
    AddStatement(7);
    AddStatement(8);
    AddStatement(9, StatementType::Connect);
    auto& list = Open(UISection::Statements);
    EXPECT_EQ(CountRows(list), 3);
    EXPECT_EQ(Find<QLabel>(Pane(), "itemCount").text(), "3 statements");
    Click("type", Connect);
    EXPECT_EQ(CountRows(list), 2);

    Open(UISection::Sales);
    auto& reopenedList = Open(UISection::Statements);
    EXPECT_EQ(CountRows(reopenedList), 2) << "the list has forgotten its filter";
    reopenedList.selectAll();
    Platform().answers = {true};
    QTest::keyClick(&reopenedList, Qt::Key_Backspace);
    ProcessChanges();
    EXPECT_EQ(CountRows(reopenedList), 0);
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    Click("type", Connect);
    EXPECT_EQ(CountRows(reopenedList), 1);
}

TEST_F(RoyaltyListsTest, TheButtonsForImportAndHelpWorkWithAndWithoutStatements) {
    Open(UISection::Statements);
    const auto clickAllButtons = [&] {
        for (auto* button : Pane().findChildren<QPushButton*>())
            if (button->isVisible())
                QTest::mouseClick(button, Qt::LeftButton);
    };
    clickAllButtons();
    EXPECT_EQ(Platform().openedDialogs, QStringList{"AddStatements"});
    EXPECT_EQ(Platform().openedAddresses.size(), 1) << "the help wasn't opened";
    AddStatement(7);
    ProcessChanges();
    clickAllButtons();
    EXPECT_EQ(Platform().openedDialogs.size(), 2);
    EXPECT_EQ(Platform().openedAddresses.size(), 2);
}

TEST_F(RoyaltyListsTest, TheFocusMovesToANamedControlWhenTheListAppearsOrDisappears) {
    auto& list = Open(UISection::Statements);
    // The buttons of the empty section disappear when the list appears.
    for (auto* button : Pane().findChildren<QPushButton*>())
        if (button->isVisible())
            button->setFocus();
    const auto statement = AddStatement(7);
    ProcessChanges();
    EXPECT_EQ(window_.Window().focusWidget(), &list);
    Forget(Dbs::Statements().Delete({statement->ID()}));
    ProcessChanges();
    EXPECT_EQ(window_.Window().focusWidget(), &Find<QWidget>(window_.Window(), "sourceList"));
}

TEST_F(RoyaltyListsTest, SalesAreFilteredByTypeMediaAndSearchAndCopiedThroughTheMenu) {
    const auto regular = AddStatement(7);
    const auto connect = AddStatement(8, StatementType::Connect);
    AddSale(regular, "photo", AssetType::Photo);
    AddSale(regular, "video", AssetType::Video);
    AddSale(connect, "connected", AssetType::Photo);
    auto& list = Open(UISection::Sales);
    EXPECT_EQ(CountRows(list), 3);
    constexpr int Videos = 2;
    Click("status", Connect);
    EXPECT_EQ(CountRows(list), 2);
    Click("type", Videos);
    EXPECT_EQ(CountRows(list), 1);
    Click("status", Connect);
    Click("type", Videos);

    auto& search = Find<NSSearchField>(window_.Window(), "searchField");
    search.setFocus();
    QTest::keyClicks(&search, "conn");
    QTest::keyClick(&search, Qt::Key_Return);
    EXPECT_EQ(CountRows(list), 1);
    list.setFocus();
    list.selectAll();
    window_.Menu().Item(MenuCommand::Copy).trigger();
    EXPECT_TRUE(Platform().clipboard.contains("connected")) << Platform().clipboard.toStdString();
}

TEST_F(RoyaltyListsTest, DeletingAStatementRemovesItsSalesFromTheList) {
    const auto statement = AddStatement(7);
    const auto other = AddStatement(8);
    constexpr int SaleCount = 300;
    for (int i = 0; i < SaleCount; ++i)
        AddSale(i % 3 == 0 ? other : statement, QString::number(i), AssetType::Photo);
    auto& list = Open(UISection::Sales);
    ASSERT_EQ(CountRows(list), SaleCount);
    WaitFor(statement->Delete());
    ProcessChanges();
    EXPECT_EQ(CountRows(list), SaleCount / 3);
}

} // namespace

} // namespace Velmora
