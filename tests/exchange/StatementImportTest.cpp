/*
 * These tests import tab-separated sales statements through Macros::AddStatements() and check what
 * is left in the global databases afterwards. A typical test builds its text with SampleStatement,
 * writes it to a temporary path, and has the macro read it. Then it looks at Dbs::Statements(),
 * Dbs::Sales() and Dbs::History(), at the alerts, and at the reported events. The databases keep
 * their content between two imports of one test, and the tests about replaced statements depend on
 * this. The last tests need no file or database: they call the parsers in SaleTexts directly.
 */
#include "StandIn/SampleStatement.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/GZip.h"
#include "exchange/SaleTexts.h"
#include "media/Img.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/History.h"
#include "support/FullDisk.h"
#include "support/TestWorld.h"

#include <QDir>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Alerts belong to the last import only, because Import() clears them. The history and the
// reported events add up over all imports of a test, so their expected counts cover the whole
// test.
class StatementImportTest : public TestWorld {
protected:
    // The months that FindStatement() takes as its argument. It adds the year 2021 itself.
    static constexpr int July = 7, August = 8;

    // The databases are loaded, and the loading is waited for, before the macros start. Otherwise,
    // a test could begin an import while the catalogue is still being filled.
    StatementImportTest() {
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        Macros::Init();
    }

    // This runs before the destructor of TestWorld, so the macros are closed while the test's
    // environment still exists.
    ~StatementImportTest() override { Macros::Close(); }

    // Returns when the import has ended, whether the files were imported or refused. The caller
    // has to check the outcome in the databases, the alerts or the history.
    void Import(const QStringList& paths) {
        Platform().alerts.clear();
        WaitFor(Macros::AddStatements().ImportAsync(paths));
        // The macro must be idle now. If it were still running, the next Import() of the same test
        // would only add its files to this run.
        EXPECT_FALSE(Macros::AddStatements().Running());
    }

    // Writes exactly these bytes, for files that SampleStatement wouldn't produce. The file isn't
    // opened in text mode, so line breaks stay as they are. It is closed at the return, before the
    // caller can import it.
    QString WriteFile(const QString& name, const QByteArray& text) {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
        return file.fileName();
    }

    // Needs at least one entry in the history, as back() must not be called on an empty list. An
    // import adds one entry for each file, even for a refused one, so this is the result of the
    // last file.
    static QString GetLastResult() { return Dbs::History().AsList().back()->Result; }

    /// Imports a file that should be refused. Returns the reason in the history.
    QString ImportBadFile(const QString& path) {
        Import({path});
        // This counts the statements in the whole catalogue, and not only those of this file. So a
        // test can't use this method after an import that has succeeded.
        EXPECT_EQ(Dbs::Statements().Count(), 0) << "a part of the file was imported";
        return GetLastResult();
    }

    /// Returns the statement for a month of 2021, of the contract that SampleStatement uses by default.
    static std::shared_ptr<Statement> FindStatement(int month) {
        // The result is null if there is no such statement, so tests check it or the count of
        // statements before they use it. The type is part of the search: a Connect statement for
        // the same month isn't found here.
        return Dbs::Statements().GetForPeriod("4711", DateTime(2021, month, 1), StatementType::Regular);
    }

    // A sale knows its statement only by the ID, so this searches all sales. The IDs come in the
    // order of Dbs::Sales(), and the tests compare them with ElementsAre, which is sensitive to
    // the order.
    static QStringList GetSoldAssets(const Statement& statement) {
        QStringList ids;
        for (const auto& sale : Dbs::Sales())
            if (sale->Data().StatementID == statement.ID())
                ids << sale->AssetMasterID();
        return ids;
    }

    // The path depends on the statement's ID. So a statement and the one that replaces it have
    // different files, and a test can check each of them. The path alone doesn't tell whether the
    // file exists.
    static QString GetLinesPath(const Statement& statement) {
        return Img::GetFilePathForImage(ImgSize::Statement, statement.ID(), ImgType::dat);
    }

    // Returns a copy, which stays valid when the sale is deleted later. There must be at least one
    // sale.
    static SaleFields GetFirstSale() { return Dbs::Sales().AsList().at(0)->Data(); }

    /// Deletes all statements, and then imports one with only this sale. Returns the imported sale.
    SaleFields ImportSale(const SampleStatement::Cells& cells, StatementType type = StatementType::Regular) {
        // A refused import leaves the earlier statement in place. Without this loop, the sale of
        // the previous call would still be there, and would be mistaken for the result of this
        // one.
        for (const auto& statement : Dbs::Statements().AsList())
            WaitFor(statement->Delete());
        SampleStatement file(type);
        file.AddSale(cells);
        Import({file.WriteTo(GetTempPath("statement.txt"))});
        EXPECT_EQ(Dbs::Sales().Count(), 1) << "the sale wasn't imported: " << GetLastResult().toStdString();
        // ASSERT_EQ can't be used in a function that returns a value. So after a failed check,
        // this returns empty fields instead of reading the first sale of an empty list. The
        // caller's comparison then fails, too, but the test goes on.
        return Dbs::Sales().Count() == 1 ? GetFirstSale() : SaleFields();
    }
};

TEST_F(StatementImportTest, AFileWithTwoContractsIsImportedAsTwoStatements) {
    SampleStatement july;
    july.AddSale({{"AssetNumber", "1"}, {"ContractID", "First"}});
    // The lines of the two contracts alternate. This shows that the import collects the sales of a
    // contract from the whole file, and doesn't begin a new statement whenever the contract
    // changes.
    july.AddSale({{"AssetNumber", "2"}, {"ContractID", "Second"}});
    july.AddSale({{"AssetNumber", "3"}, {"ContractID", "First"}});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    ASSERT_EQ(Dbs::Statements().Count(), 2);
    // If the statement is missing, the text "no statement" appears in the failure message, and no
    // null pointer is dereferenced.
    const auto getSoldAssets = [](const char* contract) {
        const auto statement = Dbs::Statements().GetForPeriod(contract, DateTime(2021, 7, 1), StatementType::Regular);
        return statement ? GetSoldAssets(*statement) : QStringList("no statement");
    };
    EXPECT_THAT(getSoldAssets("First"), ElementsAre("1", "3"));
    EXPECT_THAT(getSoldAssets("Second"), ElementsAre("2"));
}

TEST_F(StatementImportTest, AStatementHasTheValuesOfItsContractAndTheSumsOfItsSales) {
    SampleStatement july;
    july.AddSale({{"GrossRoyalty", "1.25"}, {"LicenseFee", "10.00"}});
    // In accounting, a minus sign may follow the number.
    july.AddSale({{"GrossRoyalty", "0.25-"}, {"LicenseFee", "10.00"}});
    // This line has no tabs, and the import skips it: the file is accepted and the count of items
    // stays 2. A line that has some cells but no month is refused, as another test shows.
    july.AddLine("this line is no sale");
    const QString path = july.WriteTo(GetTempPath("july.txt"));
    Import({path});
    const auto statement = FindStatement(July);
    ASSERT_TRUE(statement);
    const StatementFields& fields = statement->Data();
    EXPECT_EQ(fields.ItemCount, 2);
    // 1.25 - 0.25 = 1. If the minus sign after the number were ignored, the sum would be 1.5. The
    // license fees add up to 10 + 10 = 20.
    EXPECT_EQ(fields.Actual_GrossRoyalty, Decimal(1));
    EXPECT_EQ(fields.Actual_LicenseFee, Decimal(20));

    // SampleStatement writes these values for the whole contract.
    EXPECT_EQ(fields.ContractName, "Ada Veldkamp");
    EXPECT_EQ(fields.ContactID, "C-77");
    EXPECT_EQ(fields.RoyaltyPayDate, DateTime(2021, 8, 25));
    EXPECT_EQ(fields.ContributorsNetPayment, Decimal::FromLiteral("1234.5"));
    EXPECT_EQ(fields.Totals_Deductions, Decimal(-12));

    EXPECT_EQ(fields.Status, StatementStatus::Imported);
    EXPECT_EQ(fields.FileOrigPath, path);
    // This field is only set when a statement replaces an earlier one. The test for replaced
    // statements checks the opposite.
    EXPECT_FALSE(fields.UpdatedAt) << "a new statement counts as an update of an earlier one";
}

TEST_F(StatementImportTest, ASaleHasTheValuesOfItsLine) {
    SampleStatement july;
    july.AddSale({{"SalesDate", "5-Jul-21"},
                  {"InvoiceNumber", "I-1"},
                  {"Collection", "TalliskPlus"},
                  {"Site", "quarrin.example"},
                  {"RoyaltyRate", "0.2"},
                  {"Country", "Netherlands"},
                  {"RightsTerritoryDuration", "World, one year"},
                  {"Exclusive", "Exclusive"}});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    ASSERT_EQ(Dbs::Sales().Count(), 1);
    const auto sale = Dbs::Sales().AsList().at(0);
    EXPECT_EQ(sale->Data().SalesDate, DateTime(2021, 7, 5));
    EXPECT_EQ(sale->Data().InvoiceNumber, "I-1");
    EXPECT_EQ(sale->Data().Collection, SaleCollection::TalliskPlus);
    EXPECT_EQ(sale->Data().Site, SaleSite::Quarrin);
    // The file has the rate as a fraction, and the sale shows it as a percentage: 0.2 becomes
    // "20%".
    EXPECT_EQ(sale->RoyaltyRateStr(), "20%");
    // The sale's data contains the territory as a number. Territory() turns it back into the name
    // of the place, so this checks both directions.
    EXPECT_EQ(sale->Territory(), "Netherlands");
    EXPECT_EQ(sale->RightsTerritoryDuration(), "World, one year");
    EXPECT_TRUE(sale->Data().Exclusive);
}

TEST_F(StatementImportTest, ASuccessfulImportIsReportedInAnAlertAndInTheHistory) {
    SampleStatement july;
    july.AddSale({{"GrossRoyalty", "1.25"}, {"ContractID", "First"}});
    july.AddSale({{"GrossRoyalty", "7.5"}, {"ContractID", "Second"}});
    const QString path = july.WriteTo(GetTempPath("july.txt"));
    Import({path});
    // The alert counts files, but the account counts statements. One file with two contracts gives
    // 1 here and 2 below.
    EXPECT_EQ(Platform().alerts, QStringList("Statement files imported: 1"));
    EXPECT_TRUE(Dbs::Admin().Data().StatementsImportedOn) << "the account has no date of the last import";
    EXPECT_EQ(Dbs::Admin().Data().StatementCount, 2) << "each contract in the file should count as a statement";

    // The history has one entry for each file. If the file has several contracts, the entry shows the sums of the last
    // one.
    const auto& history = Dbs::History().AsList();
    ASSERT_EQ(history.size(), 1u);
    EXPECT_EQ(history[0]->Action, "Importing july.txt");
    EXPECT_EQ(history[0]->FileSize, QFileInfo(path).size());
    // Only the contract "Second" is shown: one sale with 7.5, written with five decimals. The 1.25
    // of the contract "First" isn't included.
    EXPECT_EQ(history[0]->Result, "OK, Sales: 1, Gross royalty: 7.50000");
    EXPECT_THAT(Events(), IsEmpty()) << "a failure was reported";
}

TEST_F(StatementImportTest, AnImportUpdatesTheTotalSalesOfTheSoldAssets) {
    SampleStatement july;
    july.AddSale({{"AssetNumber", "2"}, {"GrossRoyalty", "7.5"}});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    EXPECT_EQ(Dbs::Sales().AssetSaleAggregate("2").Royalty.ToDecimal(), Decimal::FromLiteral("7.5"));
}

TEST_F(StatementImportTest, ANewStatementForTheSameMonthReplacesTheOldOneAndItsSales) {
    SampleStatement first;
    first.AddSale({{"AssetNumber", "1"}});
    Import({first.WriteTo(GetTempPath("first.txt"))});
    // This pointer keeps the old statement alive after it has left the catalogue. Its ID is needed
    // at the end, to find out whether its stored lines are gone.
    const auto old = FindStatement(July);
    // The file must exist now. Otherwise, the last check of this test would succeed even if the
    // import never deleted anything.
    ASSERT_TRUE(old && QFile::exists(GetLinesPath(*old)));

    SampleStatement second;
    second.AddSale({{"AssetNumber", "3"}});
    second.AddSale({{"AssetNumber", "4"}});
    Import({second.WriteTo(GetTempPath("second.txt"))});
    ASSERT_EQ(Dbs::Statements().Count(), 1);
    const auto current = FindStatement(July);
    ASSERT_TRUE(current);
    EXPECT_THAT(GetSoldAssets(*current), ElementsAre("3", "4"));
    EXPECT_EQ(Dbs::Sales().Count(), 2) << "the sales of the old statement are still in the catalogue";
    EXPECT_TRUE(current->Data().UpdatedAt);
    EXPECT_TRUE(QFile::exists(GetLinesPath(*current)));
    EXPECT_FALSE(QFile::exists(GetLinesPath(*old))) << "the stored lines of the old statement weren't deleted";
}

TEST_F(StatementImportTest, AStatementDoesNotReplaceOneOfAnotherType) {
    // A new statement replaces the old one of the same contract and month. But there are two types of statements, and a
    // contract may have one of each for the same month.
    SampleStatement regular(StatementType::Regular), connect(StatementType::Connect);
    // With an empty list of cells, the sale has the default values of SampleStatement. The tests
    // use this where a sale only has to exist.
    regular.AddSale({});
    connect.AddSale({});
    Import({regular.WriteTo(GetTempPath("regular.txt")), connect.WriteTo(GetTempPath("connect.txt"))});
    EXPECT_EQ(Dbs::Statements().Count(), 2);
    EXPECT_EQ(Dbs::Sales().Count(), 2);
}

TEST_F(StatementImportTest, IfTheLinesOfANewStatementCannotBeStoredTheOldOneStays) {
    SampleStatement first, second;
    first.AddSale({{"AssetNumber", "1"}});
    second.AddSale({{"AssetNumber", "2"}});
    Import({first.WriteTo(GetTempPath("first.txt"))});
    // The program stores the lines of each statement in this folder.
    ASSERT_TRUE(QDir(Img::GetFilePathForImgSize(ImgSize::Statement)).removeRecursively());
    // Without the folder, the new lines can't be written. The import must notice this before it
    // gives up the old statement, or else the user would lose both.
    Import({second.WriteTo(GetTempPath("second.txt"))});
    EXPECT_TRUE(GetLastResult().startsWith("Error: ")) << GetLastResult().toStdString();
    ASSERT_EQ(Dbs::Statements().Count(), 1);
    EXPECT_THAT(GetSoldAssets(*FindStatement(July)), ElementsAre("1"));
    EXPECT_EQ(Dbs::Sales().Count(), 1);
}

TEST_F(StatementImportTest, ANewStatementReplacesBothIfAnOlderVersionHasStoredTheSameOneTwice) {
    // Older versions of the program took "004711" for another contract than "4711".
    SampleStatement july;
    july.AddSale({});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    // An import can't create this duplicate, because it takes both spellings of the ID for the
    // same contract. So the test copies the fields and puts the second statement into the
    // catalogue itself.
    auto duplicate = std::make_shared<StatementFields>(FindStatement(July)->Data());
    // The copy needs its own ID to be a second entry beside the original.
    duplicate->ID = QUuid::createUuid();
    duplicate->ContractID = "004711";
    Dbs::Statements().AddOrUpdate(std::make_shared<Statement>(std::move(duplicate)));
    ASSERT_EQ(Dbs::Statements().Count(), 2);

    Import({july.WriteTo(GetTempPath("july.txt"))});
    EXPECT_EQ(Dbs::Statements().Count(), 1);
}

TEST_F(StatementImportTest, AnAlertSaysIfAFileHasNoSales) {
    SampleStatement july;
    july.AddSale({});
    // SampleStatement() without a sale has only the line with the column names. Such a file counts
    // as imported, so the alert says 2 and adds a remark. A file without any text is refused
    // instead.
    Import({july.WriteTo(GetTempPath("july.txt")), SampleStatement().WriteTo(GetTempPath("empty.txt"))});
    EXPECT_EQ(Platform().alerts,
              QStringList("Statement files imported: 2\n\n• empty.txt: There are no sales in this file."));
}

TEST_F(StatementImportTest, AnAlertSaysIfAStatementHasFewerSalesThanBefore) {
    SampleStatement threeSales, oneSale;
    for (int i = 0; i < 3; ++i)
        threeSales.AddSale({});
    oneSale.AddSale({});
    Import({threeSales.WriteTo(GetTempPath("july.txt"))});
    // Both files are for the same contract and month, so this one replaces the statement with
    // three sales. The remark compares the count before, 3, with the new one, 1. The import still
    // succeeds.
    Import({oneSale.WriteTo(GetTempPath("part.txt"))});
    EXPECT_EQ(Platform().alerts,
              QStringList("Statement files imported: 1\n\n• part.txt: 2021-07 (Contract 4711) has fewer sales "
                          "than before: 1 instead of 3."));
    Import({threeSales.WriteTo(GetTempPath("july.txt"))});
    EXPECT_EQ(Platform().alerts, QStringList("Statement files imported: 1")) << "more sales need no remark";
}

TEST_F(StatementImportTest, OneAlertContainsTheFailuresAndTheRemarksOfAnImport) {
    SampleStatement noSales;
    // The first file has only one of the required columns and is refused. The second one is
    // imported, but gets a remark because it has no sales.
    Import({WriteFile("cut.txt", "ContractID"), noSales.WriteTo(GetTempPath("empty.txt"))});
    ASSERT_EQ(Platform().alerts.size(), 1);
    const QString& alert = Platform().alerts[0];
    EXPECT_TRUE(alert.contains("• cut.txt: ")) << alert.toStdString();
    // The two line breaks at the beginning show that the failures come first, and the imported
    // files follow in a paragraph of their own.
    EXPECT_TRUE(alert.contains("\n\nStatement files imported: 1\n\n• empty.txt: ")) << alert.toStdString();
}

TEST_F(StatementImportTest, TheLinesOfEachContractAreStoredInACompressedFileOfTheirOwn) {
    // Each contract in a file becomes a statement of its own. This test checks only the first one.
    SampleStatement july;
    // The ø shows whether letters outside ASCII survive reading and storing.
    july.AddSale({{"Agent", "Søren"}});
    july.AddSale({{"ContractID", "other"}});
    // The lines of this file end with CR. Stored lines always end with CR LF.
    Import({july.WriteTo(GetTempPath("july.txt"), "\r")});
    const auto statement = FindStatement(July);
    ASSERT_TRUE(statement);
    QFile storedFile(GetLinesPath(*statement));
    ASSERT_TRUE(storedFile.open(QFile::ReadOnly));

    // The stored file is like a statement with only this contract, but without the last line break.
    SampleStatement alone;
    alone.AddSale({{"Agent", "Søren"}});
    // Text() ends with CR LF, which are the two bytes that chopped(2) removes. The compressed
    // bytes are compared, so this also fails if the import compresses the lines in another way
    // than GZip() does here.
    EXPECT_EQ(storedFile.readAll(), GZip(alone.Text("\r\n").chopped(2)));
}

TEST_F(StatementImportTest, IfTheDiskIsFullTheStatementIsNotImported) {
    SampleStatement july;
    july.AddSale({});
    // The statement has to be written before the disk is full. Otherwise, the test would fail to
    // create its own file.
    const QString path = july.WriteTo(GetTempPath("july.txt"));
    {
        // This must be less than the import needs for storing its results. The shortage lasts only
        // for this block, so the checks after it run with a normal disk again.
        constexpr int FreeBytes = 100;
        const FullDisk disk(FreeBytes);
        Import({path});
    }
    EXPECT_TRUE(Platform().alerts.value(0).startsWith("Not everything could be imported."));
    EXPECT_EQ(Dbs::Statements().Count(), 0);
}

TEST_F(StatementImportTest, TheDayOfASaleIsReadInAllFormatsThatTheAgencyUses) {
    EXPECT_EQ(ImportSale({{"SalesDate", "28-feb-2020"}}).SalesDate, DateTime(2020, 2, 28));
    // Spaces, a day with one digit and the French name of a month are accepted. A year with two
    // digits is in this century: 99 means 2099, not 1999.
    EXPECT_EQ(ImportSale({{"SalesDate", " 1 - Déc - 99 "}}).SalesDate, DateTime(2099, 12, 1));
    // In this format the year comes first, so 21 is the year 2021 and 31 is the day. The time is
    // dropped.
    EXPECT_EQ(ImportSale({{"SalesDate", "21-10-31T10:15:00"}}).SalesDate, DateTime(2021, 10, 31));
}

TEST_F(StatementImportTest, ASaleWithoutADayGetsTheFirstDayOfItsMonth) {
    // The date comes from the month of the royalty: "MARCH-2019" gives March 1, 2019. Capitals,
    // the full name of the month and a year with four digits are accepted here.
    EXPECT_EQ(ImportSale({{"SalesDate", ""}, {"RoyaltyMonth", "MARCH-2019"}}).SalesDate, DateTime(2019, 3, 1));
}

TEST_F(StatementImportTest, ASaleInAConnectStatementHasTheDateOfItsInvoice) {
    // These statements have no column for the day of the sale.
    EXPECT_EQ(ImportSale({{"InvoiceDate", "6-Okt-21"}}, StatementType::Connect).SalesDate, DateTime(2021, 10, 6));
}

TEST_F(StatementImportTest, ARoyaltyIsReadInAllFormatsThatTheAgencyUses) {
    // Commas are accepted between groups of three digits, and quotes and spaces around the number
    // are dropped: "1,234,567 " becomes 1234567. This royalty has no decimals, so it needs a high
    // license fee to be accepted. -3.00 is twelve times its fee of -0.25, but is accepted because
    // it is written with decimals.
    const struct {
        const char* royalty;
        const char* licenseFee = "10.00";
        const char* expected;
    } cases[] = {
        {.royalty = " ", .expected = "0"},
        {.royalty = "-1,234.56789", .expected = "-1234.56789"},
        {.royalty = "\"1,234,567 \"", .licenseFee = "6,000,000", .expected = "1234567"},
        // A royalty without decimals that is far higher than its license fee is refused, because a spreadsheet may have
        // removed the decimal point. These royalties have decimals, or no license fee to compare with.
        {.royalty = "0.01", .licenseFee = "0.001", .expected = "0.01"},
        {.royalty = "-3.00", .licenseFee = "-0.25", .expected = "-3"},
        {.royalty = "2852", .licenseFee = "", .expected = "2852"},
    };

    for (const auto& [royalty, licenseFee, expected] : cases)
        EXPECT_EQ(ImportSale({{"GrossRoyalty", royalty}, {"LicenseFee", licenseFee}}).GrossRoyalty.ToDecimal(),
                  Decimal::FromLiteral(expected))
            << royalty;
}

TEST_F(StatementImportTest, AFileThatIsNoStatementIsRefused) {
    EXPECT_TRUE(ImportBadFile(GetTempPath("missing.txt")).contains("No such file"));
    // There isn't even a line with column names, so the message gives no further reason. In the
    // next file, "Buy milk" is taken for this line, and the column "ContractID" is missed.
    EXPECT_EQ(ImportBadFile(WriteFile("empty.txt", "")), "Error: Line 1 of the file could not be read.");
    EXPECT_EQ(ImportBadFile(WriteFile("notes.txt", "Buy milk\nCall Otto")),
              "Error: Line 1 of the file could not be read. ContractID is required.");
    EXPECT_EQ(CountEvents(AppEvent::StatementRefused), 3) << "not every refused file was reported to our backend";
}

TEST_F(StatementImportTest, AStatementThatLacksAColumnIsRefused) {
    SampleStatement statement;
    statement.RemoveColumn("Site");
    statement.AddSale({});
    EXPECT_EQ(ImportBadFile(statement.WriteTo(GetTempPath("site.txt"))),
              "Error: Line 1 of the file could not be read. Site is required.");
    EXPECT_EQ(CountEvents(AppEvent::StatementColumnMissing), 1);
}

TEST_F(StatementImportTest, AStatementWithAnIncompleteLineIsRefused) {
    SampleStatement shortLine;
    shortLine.AddLine("C-77\t4711");
    EXPECT_EQ(ImportBadFile(shortLine.WriteTo(GetTempPath("short line.txt"))),
              "Error: Line 2 of the file could not be read. RoyaltyMonth is required.");

    // In a spreadsheet, somebody has added an empty row and a row with the totals.
    SampleStatement totals;
    totals.AddSale({});
    totals.AddLine("\t\t\t\t");
    totals.AddLine("Total\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t10.00\t\t2.00");
    EXPECT_EQ(ImportBadFile(totals.WriteTo(GetTempPath("totals.txt"))),
              "Error: Line 4 of the file could not be read. RoyaltyMonth is required.");
    EXPECT_EQ(CountEvents(AppEvent::SaleUnreadable), 2) << "not every incomplete line was reported to our backend";
}

TEST_F(StatementImportTest, AStatementThatLostAPartOfItsFileIsRefused) {
    // After the computer lost its power, a part of the file may consist of null characters.
    SampleStatement zeros;
    zeros.AddSale({});
    zeros.AddLine(QString(500, QChar::Null));
    EXPECT_EQ(ImportBadFile(zeros.WriteTo(GetTempPath("zeros.txt"))),
              "Error: Line 3 of the file could not be read. Part of the file is missing. Download the statement "
              "again.");

    SampleStatement threeSales;
    for (int i = 0; i < 3; ++i)
        threeSales.AddSale({});
    // After an interrupted copy, the file ends in the middle of a sale.
    EXPECT_EQ(ImportBadFile(WriteFile("cut off.txt", threeSales.Text().chopped(80))),
              "Error: Line 4 of the file could not be read. Part of the file is missing. Download the statement "
              "again.");

    // After an interrupted download was continued at a wrong position, the end of one line and the beginning of the
    // next are missing.
    QByteArray joinedLines = threeSales.Text();
    joinedLines.remove(joinedLines.lastIndexOf("\r\n", joinedLines.size() - 3) - 10, 30);
    EXPECT_EQ(ImportBadFile(WriteFile("joined lines.txt", joinedLines)),
              "Error: Line 3 of the file could not be read. The file is damaged. Download the statement again.");
    EXPECT_EQ(CountEvents(AppEvent::SaleUnreadable), 3) << "not every damaged line was reported to our backend";
}

TEST_F(StatementImportTest, AStatementWithAnInvalidValueIsRefused) {
    // In "12,5", the comma isn't followed by three digits, so it can't separate thousands. In
    // "-0,811" it is, but no number with thousands begins with 0. With a rate of 0.2, a license
    // fee of -14.26 gives a royalty of -2.852, which becomes -2852 without its decimal point.
    const struct {
        const char* column;
        const char* value;
        const char* licenseFee = "10.00";
    } cases[] = {
        {.column = "SalesDate", .value = "31-Jun-21"},
        {.column = "SalesDate", .value = "3-Foo-21"},
        // The rate must be a fraction, such as 0.2 for 20 %.
        {.column = "RoyaltyRate", .value = "20"},
        // The agency writes a decimal point. A German spreadsheet has changed it to a comma.
        {.column = "GrossRoyalty", .value = "12,5"},
        {.column = "GrossRoyalty", .value = "-0,811"},
        // Or it has removed the decimal point. So the royalty is much higher than the license fee.
        {.column = "GrossRoyalty", .value = "-2852", .licenseFee = "-14.26"},
        {.column = "LicenseFee", .value = "$5", .licenseFee = "$5"},
    };

    for (const auto& [column, value, licenseFee] : cases) {
        SampleStatement statement;
        statement.AddSale({});
        // If the column is "LicenseFee", this list names it twice. That is why the case with "$5"
        // has the same text in both members: it doesn't matter which one counts.
        statement.AddSale({{"LicenseFee", licenseFee}, {column, value}});
        EXPECT_EQ(
            ImportBadFile(statement.WriteTo(GetTempPath("bad.txt"))),
            QStringLiteral("Error: Line 3 of the file could not be read. Invalid value for %1: %2. ").arg(column, value)
                + Env::rsc(Phrase::ImportOriginalStatement));
    }
    // The count follows the list of cases, so a new case needs no change here. std::size() is
    // unsigned, hence the cast.
    EXPECT_EQ(CountEvents(AppEvent::SaleUnreadable), int(std::size(cases)))
        << "not every invalid value was reported to our backend";
}

TEST_F(StatementImportTest, IfSomeFilesAreRefusedTheOthersAreStillImported) {
    SampleStatement good;
    good.AddSale({});
    // The good file is between two bad ones. So the test notices if a failure stops the import of
    // the files after it, or undoes that of the files before it.
    Import({WriteFile("notes.txt", "Buy milk"), good.WriteTo(GetTempPath("good.txt")), GetTempPath("missing.txt")});
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    EXPECT_EQ(Dbs::Sales().Count(), 1);
    EXPECT_EQ(Dbs::History().AsList().size(), 3u) << "the history doesn't have an entry for each file";
    EXPECT_FALSE(Dbs::Admin().Data().StatementsImportedOn) << "this date is only for imports without a failure";

    constexpr int RefusedCount = 2;
    ASSERT_EQ(Platform().alerts.size(), 1);
    const QString& alert = Platform().alerts[0];
    EXPECT_TRUE(alert.startsWith(Env::rsc(Phrase::ImportPartlyFailed, RefusedCount))) << alert.toStdString();
    EXPECT_TRUE(alert.contains("notes.txt: Line 1 of the file could not be read. ContractID is required."))
        << alert.toStdString();
}

TEST_F(StatementImportTest, AStatementMayHaveUnknownColumns) {
    SampleStatement july;
    july.AddSale({});
    QByteArray text = july.Text();
    const qsizetype endOfHeader = text.indexOf("\r\n");
    // This adds two columns, "Notes" and one without a name, but only to the first line. So the
    // lines of the sales are shorter than the line with the column names, and must be accepted all
    // the same.
    text.insert(endOfHeader, "\tNotes\t");
    Import({WriteFile("july.txt", text)});
    EXPECT_EQ(Dbs::Sales().Count(), 1) << GetLastResult().toStdString();
}

TEST_F(StatementImportTest, AStatementSavedByASpreadsheetIsReadCorrectlyOrRefused) {
    // LibreOffice Calc has saved the same statement in four languages. In German and Dutch, it changed numbers or dates
    // to a form that could mean something else.
    const struct {
        const char* language;
        // A part of the expected message, or null if the file should be imported. "1234,5" was
        // 1234.5 in the statement. "01-07-2021" could be July 1 or January 7.
        const char* refusal = nullptr;
    } files[] = {
        {.language = "en"},
        {.language = "it"},
        {.language = "de", .refusal = "Invalid value for ContributorsNetPayment: 1234,5"},
        {.language = "nl", .refusal = "Invalid value for RoyaltyMonth: 01-07-2021"},
    };

    // Calc has also removed the leading zeros from the contract's ID. The files must replace this statement all the
    // same.
    SampleStatement original;
    // This statement has only one sale, but each file below is expected to leave three. So a file
    // that is imported must come first in the list: if the first one were refused, this statement
    // would remain and the checks would fail.
    original.AddSale({{"ContractID", "004711"}});
    Import({original.WriteTo(GetTempPath("july.txt"))});
    for (const auto& [language, refusal] : files) {
        SCOPED_TRACE(language);
        const QString name = QStringLiteral("statement-%1.txt").arg(language);
        // These files are read from the source folder, relative to the program's resources. So the
        // test needs both in their usual places.
        Import({Env::GetResourcePath("../../tests/exchange/sheets/" + name)});
        const QString alert = Platform().alerts.value(0);
        if (refusal)
            EXPECT_TRUE(alert.contains(name + ": ") && alert.contains(refusal)
                        && alert.endsWith(Env::rsc(Phrase::ImportOriginalStatement)))
                << alert.toStdString();
        else
            EXPECT_EQ(alert, "Statement files imported: 1");
        // After a refusal, the statement of the file before is still there.
        ASSERT_EQ(Dbs::Statements().Count(), 1);
        // For "de" and "nl", these are the values of the Italian file, which was imported before
        // them. So the checks also show that a refused file changes nothing.
        EXPECT_EQ(Dbs::Statements().AsList()[0]->Data().Actual_GrossRoyalty, Decimal::FromLiteral("302.81"));
        EXPECT_EQ(Dbs::Sales().Count(), 3);
    }
}

TEST_F(StatementImportTest, AFileWithTwoMonthsIsImportedAsTwoStatements) {
    SampleStatement summer;
    summer.AddSale({{"AssetNumber", "1"}, {"RoyaltyMonth", "Jul-21"}});
    summer.AddSale({{"AssetNumber", "2"}, {"RoyaltyMonth", "Aug-21"}});
    // The same contract and month as in the first line, but spelled in another way.
    summer.AddSale({{"AssetNumber", "3"}, {"RoyaltyMonth", "July-2021"}, {"ContractID", "04711"}});
    Import({summer.WriteTo(GetTempPath("summer.txt"))});
    // The import compares contracts and months by their meaning: "04711" is the contract 4711, and
    // "July-2021" is the same month as "Jul-21". If it compared the texts, there would be three
    // statements.
    ASSERT_EQ(Dbs::Statements().Count(), 2);
    EXPECT_THAT(GetSoldAssets(*FindStatement(July)), ElementsAre("1", "3"));
    EXPECT_THAT(GetSoldAssets(*FindStatement(August)), ElementsAre("2"));

    // A file with only one of these months replaces only that statement.
    SampleStatement august;
    august.AddSale({{"AssetNumber", "4"}, {"RoyaltyMonth", "Aug-21"}});
    Import({august.WriteTo(GetTempPath("august.txt"))});
    ASSERT_EQ(Dbs::Statements().Count(), 2);
    EXPECT_THAT(GetSoldAssets(*FindStatement(July)), ElementsAre("1", "3"));
    EXPECT_THAT(GetSoldAssets(*FindStatement(August)), ElementsAre("4"));
}

TEST_F(StatementImportTest, QuittingTheProgramStopsTheImportWithoutAnAlert) {
    SampleStatement july;
    july.AddSale({});
    // Import() can't be used here, because it waits for the end. The import has to be still
    // running when it is cancelled.
    auto running = Macros::AddStatements().ImportAsync({july.WriteTo(GetTempPath("july.txt"))});
    // The program calls this function when it quits.
    Macros::CancelAll();
    // A cancelled import must also be waited for. Only then are the checks about its final state,
    // and nothing of it is left running when the fixture closes the macros.
    WaitFor(std::move(running));
    EXPECT_EQ(Dbs::Sales().Count(), 0);
    EXPECT_THAT(Platform().alerts, IsEmpty());
}

TEST_F(StatementImportTest, ARunningImportAlsoImportsTheFilesOfTheNextOneAndShowsOneAlertForBoth) {
    SampleStatement july, august;
    july.AddSale({{"RoyaltyMonth", "Jul-21"}});
    august.AddSale({{"RoyaltyMonth", "Aug-21"}});
    // This import isn't waited for yet, so the next call meets a running one. Import() would wait,
    // and would also clear the alerts in between.
    auto firstImport = Macros::AddStatements().ImportAsync({july.WriteTo(GetTempPath("july.txt"))});
    WaitFor(Macros::AddStatements().ImportAsync({august.WriteTo(GetTempPath("august.txt"))}));
    WaitFor(std::move(firstImport));
    EXPECT_EQ(Dbs::Statements().Count(), 2);
    EXPECT_EQ(Platform().alerts, QStringList("Statement files imported: 2"));
}

TEST_F(StatementImportTest, SalesWithUnknownTextsAreImportedAndEachTextIsReportedOnce) {
    // The program knows the collection "Cobalt Lane", but not with this no-break space in its name.
    SampleStatement july;
    for (int i = 0; i < 5; ++i)
        july.AddSale({{"Collection", "Cobalt\u00A0Lane"}, {"Country", "Atlantis"}});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    // Unlike an invalid number or date, an unknown text doesn't lead to a refusal. The sales are
    // kept and marked as unknown.
    ASSERT_EQ(Dbs::Sales().Count(), 5);
    constexpr int UnknownPlace = -1;
    EXPECT_EQ(GetFirstSale().Collection, SaleCollection::Unknown);
    EXPECT_EQ(GetFirstSale().Territory, UnknownPlace);
    // There are five sales with two unknown texts each, the collection and the country. This gives
    // 2 events and not 10.
    EXPECT_EQ(CountEvents(AppEvent::UnknownSaleText), 2);
}

TEST_F(StatementImportTest, AStatementMayLackTheColumnsForTheAssetTypeAndExclusiveness) {
    SampleStatement july;
    // These two columns are optional, and have defaults: a sale is of a photo and isn't exclusive.
    // Without the column "Site", a statement is refused.
    july.RemoveColumn("AssetType");
    july.RemoveColumn("Exclusive");
    july.AddSale({});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    ASSERT_EQ(Dbs::Sales().Count(), 1);
    EXPECT_EQ(GetFirstSale().AssetType, AssetType::Photo);
    EXPECT_FALSE(GetFirstSale().Exclusive);
}

TEST(SaleTextsTest, TheAgencysTextsAreRecognisedInUpperAndLowerCase) {
    EXPECT_EQ(SaleTexts::ParseCollection(u"LUMBRE"), SaleCollection::Lumbre);
    EXPECT_EQ(SaleTexts::ParseCollection(u"fernhill"), SaleCollection::Fernhill);
    EXPECT_EQ(SaleTexts::ParseProductType(u"DACS payment"), SaleProductType::DACSPayment);
    EXPECT_EQ(SaleTexts::ParseSite(u"partner portal"), SaleSite::PartnerPortal);
    EXPECT_EQ(SaleTexts::ParseRegion(u"us"), SaleRegion::US);
    EXPECT_EQ(SaleTexts::ParseAssetType(u"video"), AssetType::Video);
}

TEST(SaleTextsTest, SomeValuesHaveASecondName) {
    // The usual spelling without the space is in the test above. Both give the same value.
    EXPECT_EQ(SaleTexts::ParseCollection(u"Fern Hill"), SaleCollection::Fernhill);
    EXPECT_EQ(SaleTexts::ParseSite(u"Lumbre.example"), SaleSite::Lumbre);
}

TEST(SaleTextsTest, AnEmptyTextIsValidAndAnUnknownOneIsNot) {
    // An empty cell has a result of its own, None. Only a text that isn't known gives
    // std::nullopt, and the import then stores SaleCollection::Unknown for it.
    EXPECT_EQ(SaleTexts::ParseCollection(u""), SaleCollection::None);
    EXPECT_EQ(SaleTexts::ParseProductType(u""), SaleProductType::None);
    EXPECT_EQ(SaleTexts::ParseCollection(u"?"), std::nullopt);
    // In statements, the type of an asset is only "Photo", "Video" or "Illustration".
    EXPECT_EQ(SaleTexts::ParseAssetType(u"EditorialVideo"), std::nullopt);
}

TEST(SaleTextsTest, ATerritoryIsACountryOrAStateOfTheUSA) {
    const auto parsePlace = [](QStringView text) {
        // ParseTerritory() gives one number for the country and the state, which is split up here.
        // If the text is unknown, value() throws an exception, so the test fails instead of going
        // on with a wrong place.
        return Refs::GetCountryAndState(SaleTexts::ParseTerritory(text).value());
    };
    // Any state would do, because the expected place contains the same pointer. The list only has
    // to have at least five states.
    const Country* state = Refs::USStates()[4];
    // The code of a state is enough: the United States are added as its country. The name of the
    // country alone, below, leaves the state null.
    EXPECT_EQ(parsePlace(state->QuarrinCode.toUpper()), (Country::Place{Refs::UnitedStates(), state}));
    EXPECT_EQ(parsePlace(u"United States of America"), (Country::Place{Refs::UnitedStates(), nullptr}));
    EXPECT_EQ(parsePlace(u""), Country::Place());
    EXPECT_EQ(SaleTexts::ParseTerritory(u"Atlantis"), std::nullopt);
}

} // namespace

} // namespace Velmora
