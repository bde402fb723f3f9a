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

class StatementImportTest : public TestWorld {
protected:
    StatementImportTest() {
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        Macros::Init();
    }

    ~StatementImportTest() override { Macros::Close(); }

    void Import(const QStringList& paths) {
        Platform().alerts.clear();
        WaitFor(Macros::AddStatements().ImportAsync(paths));
        EXPECT_FALSE(Macros::AddStatements().Running());
    }

    QString WriteFile(const QString& name, const QByteArray& text) {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
        return file.fileName();
    }

    static QString GetLastResult() { return Dbs::History().AsList().back()->Result; }

    static QStringList GetSoldAssets(const Statement& statement) {
        QStringList ids;
        for (const auto& sale : Dbs::Sales())
            if (sale->Data().StatementID == statement.ID())
                ids << sale->AssetMasterID();
        return ids;
    }

    static QString GetLinesPath(const Statement& statement) {
        return Img::GetFilePathForImage(ImgSize::Statement, statement.ID(), ImgType::dat);
    }

    static SaleFields GetFirstSale() { return Dbs::Sales().AsList().at(0)->Data(); }
};

TEST_F(StatementImportTest, AFileWithTwoContractsIsImportedAsTwoStatements) {
    SampleStatement july;
    july.AddSale({{"AssetNumber", "1"}, {"InvoiceNumber", "I-1"}, {"GrossRoyalty", "1.25"}});
    july.AddLine("no sale");
    july.AddSale({{"AssetNumber", "2"}, {"ContractID", "Second"}, {"GrossRoyalty", "7.5"}});
    july.AddSale({{"AssetNumber", "3"}, {"InvoiceNumber", "I-3"}, {"GrossRoyalty", "0.25-"}});
    const QString path = july.WriteTo(GetTempPath("july.txt"));
    Import({path});
    EXPECT_EQ(Platform().alerts, QStringList("Statement files imported: 1"));
    EXPECT_TRUE(Dbs::Admin().Data().StatementsImportedOn);
    EXPECT_EQ(Dbs::Admin().Data().StatementCount, Dbs::Statements().Count());

    ASSERT_EQ(Dbs::Statements().Count(), 2);
    const auto statement = Dbs::Statements().GetForPeriod("4711", DateTime(2021, 7, 1), StatementType::Regular);
    ASSERT_TRUE(statement);
    const StatementFields& fields = statement->Data();
    EXPECT_EQ(fields.Status, StatementStatus::Imported);
    EXPECT_EQ(fields.ContractName, "Ada Veldkamp");
    EXPECT_EQ(fields.ContactID, "C-77");
    EXPECT_EQ(fields.FileOrigPath, path);
    EXPECT_EQ(fields.RoyaltyPayDate, DateTime(2021, 8, 25));
    EXPECT_EQ(fields.ContributorsNetPayment, Decimal::FromLiteral("1234.5"));
    EXPECT_EQ(fields.Totals_Deductions, Decimal(-12));
    EXPECT_EQ(fields.ItemCount, 2);
    EXPECT_EQ(fields.Actual_GrossRoyalty, Decimal(1));
    EXPECT_EQ(fields.Actual_LicenseFee, Decimal(20));
    EXPECT_FALSE(fields.UpdatedAt);
    EXPECT_THAT(GetSoldAssets(*statement), ElementsAre("1", "3"));

    const auto sale = Dbs::Sales().AsList().at(0);
    EXPECT_EQ(sale->Data().SalesDate, DateTime(2021, 7, 5));
    EXPECT_EQ(sale->Data().InvoiceNumber, "I-1");
    EXPECT_EQ(sale->Data().Collection, SaleCollection::TalliskPlus);
    EXPECT_EQ(sale->Data().Site, SaleSite::Quarrin);
    EXPECT_EQ(sale->RoyaltyRateStr(), "20%");
    EXPECT_EQ(sale->Territory(), "Netherlands");
    EXPECT_EQ(sale->RightsTerritoryDuration(), "World, one year");
    EXPECT_TRUE(sale->Data().Exclusive);
    EXPECT_EQ(Dbs::Sales().AssetSaleAggregate("2").Royalty.ToDecimal(), Decimal::FromLiteral("7.5"));

    const auto& history = Dbs::History().AsList();
    ASSERT_EQ(history.size(), 1u);
    EXPECT_EQ(history[0]->Action, "Importing july.txt");
    EXPECT_EQ(history[0]->FileSize, QFileInfo(path).size());
    EXPECT_EQ(history[0]->Result, "OK, Sales: 1, Gross royalty: 7.50000")
        << "the entry doesn't describe the last contract";
    EXPECT_THAT(Events(), IsEmpty());
}

TEST_F(StatementImportTest, ImportingAStatementAgainReplacesItsSales) {
    SampleStatement first;
    first.AddSale({{"AssetNumber", "1"}});
    SampleStatement transactions(StatementType::Connect);
    transactions.AddSale({{"AssetNumber", "2"}});
    Import({first.WriteTo(GetTempPath("first.txt")), transactions.WriteTo(GetTempPath("transactions.txt"))});
    ASSERT_EQ(Dbs::Statements().Count(), 2) << "a statement replaced one of another type";
    const auto old = Dbs::Statements().AsList().at(0);

    // If the lines can't be stored, the import must change nothing.
    SampleStatement second;
    second.AddSale({{"AssetNumber", "3"}});
    second.AddSale({{"AssetNumber", "4"}});
    const QString path = second.WriteTo(GetTempPath("second.txt"));
    const QString folder = Img::GetFilePathForImgSize(ImgSize::Statement);
    ASSERT_TRUE(QFile::rename(folder, folder + ".away"));
    Import({path});
    EXPECT_TRUE(GetLastResult().startsWith("Error: ")) << GetLastResult().toStdString();
    EXPECT_THAT(GetSoldAssets(*old), ElementsAre("1"));
    EXPECT_EQ(Dbs::Sales().Count(), 2);
    ASSERT_TRUE(QFile::rename(folder + ".away", folder));

    // Older versions of the program took "004711" for another contract. So the catalogue may contain the same statement
    // twice.
    auto duplicate = std::make_shared<StatementFields>(old->Data());
    duplicate->ID = QUuid::createUuid();
    duplicate->ContractID = "004711";
    Dbs::Statements().AddOrUpdate(std::make_shared<Statement>(std::move(duplicate)));

    ASSERT_TRUE(QFile::exists(GetLinesPath(*old)));
    Import({path});
    ASSERT_EQ(Dbs::Statements().Count(), 2);
    const auto now = Dbs::Statements().GetForPeriod("4711", DateTime(2021, 7, 1), StatementType::Regular);
    EXPECT_TRUE(now->Data().UpdatedAt);
    EXPECT_THAT(GetSoldAssets(*now), ElementsAre("3", "4"));
    EXPECT_EQ(Dbs::Sales().Count(), 3);
    EXPECT_TRUE(QFile::exists(GetLinesPath(*now)));
    EXPECT_FALSE(QFile::exists(GetLinesPath(*old)));
}

TEST_F(StatementImportTest, TheUserIsToldIfAFileHasNoSalesOrFewerThanBefore) {
    SampleStatement whole;
    for (int i = 0; i < 3; ++i)
        whole.AddSale({});
    Import({whole.WriteTo(GetTempPath("july.txt")), SampleStatement().WriteTo(GetTempPath("empty.txt"))});
    EXPECT_EQ(Platform().alerts,
              QStringList("Statement files imported: 2\n\n• empty.txt: There are no sales in this file."));
    SampleStatement part;
    part.AddSale({});
    Import({part.WriteTo(GetTempPath("part.txt"))});
    EXPECT_EQ(Platform().alerts,
              QStringList("Statement files imported: 1\n\n• part.txt: 2021-07 (Contract 4711) has fewer sales "
                          "than before: 1 instead of 3."));
    Import({whole.WriteTo(GetTempPath("july.txt"))});
    EXPECT_EQ(Platform().alerts, QStringList("Statement files imported: 1"));
    Import({WriteFile("cut.txt", "ContractID"), part.WriteTo(GetTempPath("part.txt"))});
    ASSERT_EQ(Platform().alerts.size(), 1) << "the user got several alerts";
    EXPECT_TRUE(Platform().alerts[0].contains("• cut.txt: "));
    EXPECT_TRUE(Platform().alerts[0].contains("\n\nStatement files imported: 1\n\n• part.txt: "));
}

TEST_F(StatementImportTest, TheLinesOfEachContractAreStoredInAFileOfTheirOwn) {
    SampleStatement july;
    july.AddSale({{"Agent", "Søren"}});
    july.AddSale({{"ContractID", "other"}});
    // The lines of this file end with CR. Stored lines always end with CR LF.
    Import({july.WriteTo(GetTempPath("july.txt"), "\r")});
    // The stored file is like a statement with only this contract, but without the last line break.
    SampleStatement alone;
    alone.AddSale({{"Agent", "Søren"}});
    QFile expected(alone.WriteTo(GetTempPath("alone.txt")));
    ASSERT_TRUE(expected.open(QFile::ReadOnly));
    QFile kept(GetLinesPath(*Dbs::Statements().GetForPeriod("4711", DateTime(2021, 7, 1), StatementType::Regular)));
    ASSERT_TRUE(kept.open(QFile::ReadOnly));
    EXPECT_EQ(kept.readAll(), GZip(expected.readAll().chopped(2)));
}

TEST_F(StatementImportTest, IfTheDiskIsFullTheStatementIsNotImported) {
    SampleStatement july;
    july.AddSale({});
    const QString path = july.WriteTo(GetTempPath("july.txt"));
    {
        const FullDisk disk(100);
        Import({path});
    }
    EXPECT_TRUE(Platform().alerts.value(0).startsWith("Not everything could be imported."));
    EXPECT_EQ(Dbs::Statements().Count(), 0);
}

TEST_F(StatementImportTest, DatesAndAmountsAreReadInAllFormatsThatTheAgencyUses) {
    // SampleStatement uses this date and a royalty of 2 unless a test sets other values.
    const DateTime July5(2021, 7, 5);

    const struct {
        SampleStatement::Cells cells;
        DateTime date;
        const char* royalty = "2";
        StatementType type = StatementType::Regular;
    } cases[] = {
        {.cells = {{"SalesDate", "28-feb-2020"}}, .date = DateTime(2020, 2, 28)},
        {.cells = {{"SalesDate", " 1 - Déc - 99 "}}, .date = DateTime(2099, 12, 1)},
        {.cells = {{"SalesDate", "21-10-31T10:15:00"}}, .date = DateTime(2021, 10, 31)},
        {.cells = {{"SalesDate", ""}, {"RoyaltyMonth", "MARCH-2019"}}, .date = DateTime(2019, 3, 1)},
        {.cells = {{"InvoiceDate", "6-Okt-21"}}, .date = DateTime(2021, 10, 6), .type = StatementType::Connect},
        {.cells = {{"GrossRoyalty", " "}}, .date = July5, .royalty = "0"},
        {.cells = {{"GrossRoyalty", "-1,234.56789"}}, .date = July5, .royalty = "-1234.56789"},
        {.cells = {{"GrossRoyalty", "\"1,234,567 \""}, {"LicenseFee", "6,000,000"}},
         .date = July5,
         .royalty = "1234567"},
        // Without a license fee, or with decimals, the royalty may have any size.
        {.cells = {{"GrossRoyalty", "2852"}, {"LicenseFee", ""}}, .date = July5, .royalty = "2852"},
        {.cells = {{"GrossRoyalty", "0.01"}, {"LicenseFee", "0.001"}}, .date = July5, .royalty = "0.01"},
        {.cells = {{"GrossRoyalty", "-3.00"}, {"LicenseFee", "-0.25"}}, .date = July5, .royalty = "-3"},
    };

    for (const auto& [cells, date, royalty, type] : cases) {
        SCOPED_TRACE(cells.begin()->second.toStdString());
        SampleStatement file(type);
        file.AddSale(cells);
        Import({file.WriteTo(GetTempPath("statement.txt"))});
        ASSERT_EQ(Dbs::Sales().Count(), 1) << GetLastResult().toStdString();
        EXPECT_EQ(GetFirstSale().SalesDate, date);
        EXPECT_EQ(GetFirstSale().GrossRoyalty.ToDecimal(), Decimal::FromLiteral(royalty));
        for (const auto& statement : Dbs::Statements().AsList())
            WaitFor(statement->Delete());
    }
}

TEST_F(StatementImportTest, UnreadableFilesAreRefusedWithAReasonAndTheOthersAreImported) {
    const auto writeWithSale = [this](const char* name, const SampleStatement::Cells& cells) {
        SampleStatement file;
        file.AddSale({});
        file.AddSale(cells);
        return file.WriteTo(GetTempPath(name));
    };
    SampleStatement incomplete;
    incomplete.RemoveColumn("Site");
    incomplete.AddSale({});
    SampleStatement cut;
    cut.AddLine("C-77\t4711");
    SampleStatement zeros;
    zeros.AddSale({});
    zeros.AddLine(QString(500, QChar::Null));
    SampleStatement three;
    for (int i = 0; i < 3; ++i)
        three.AddSale({});
    // After an interrupted download was continued at a wrong position, the end of one line and the beginning of the
    // next are missing.
    QByteArray halves = three.Text();
    halves.remove(halves.lastIndexOf("\r\n", halves.size() - 3) - 10, 30);
    // After an interrupted copy, the file ends in the middle of a sale.
    const QByteArray cutOff = three.Text().chopped(80);
    SampleStatement total;
    total.AddSale({});
    total.AddLine("\t\t\t\t");
    total.AddLine("Total\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t10.00\t\t2.00");
    const std::pair<QString, const char*> cases[] = {
        {WriteFile("notes.txt", "Buy milk\nCall Otto"),
         "Line 1 of the file could not be read. ContractID is required."},
        {WriteFile("empty.txt", ""), "Line 1 of the file could not be read."},
        {incomplete.WriteTo(GetTempPath("site.txt")), "Line 1 of the file could not be read. Site is required."},
        {cut.WriteTo(GetTempPath("cut.txt")), "Line 2 of the file could not be read. RoyaltyMonth is required."},
        {zeros.WriteTo(GetTempPath("zeros.txt")),
         "Line 3 of the file could not be read. Part of the file is missing. Download the statement again."},
        {WriteFile("halves.txt", halves),
         "Line 3 of the file could not be read. The file is damaged. Download the statement again."},
        {WriteFile("cut-off.txt", cutOff),
         "Line 4 of the file could not be read. Part of the file is missing. Download the statement again."},
        {total.WriteTo(GetTempPath("total.txt")), "Line 4 of the file could not be read. RoyaltyMonth is required."},
        {writeWithSale("dollars.txt", {{"LicenseFee", "$5"}}),
         "Line 3 of the file could not be read. Invalid value for LicenseFee: $5"},
        {writeWithSale("day.txt", {{"SalesDate", "31-Jun-21"}}),
         "Line 3 of the file could not be read. Invalid value for SalesDate: 31-Jun-21"},
        {writeWithSale("month.txt", {{"SalesDate", "3-Foo-21"}}),
         "Line 3 of the file could not be read. Invalid value for SalesDate: 3-Foo-21"},
        {writeWithSale("tenths.txt", {{"GrossRoyalty", "12,5"}}),
         "Line 3 of the file could not be read. Invalid value for GrossRoyalty: 12,5"},
        {writeWithSale("thousandths.txt", {{"GrossRoyalty", "-0,811"}}),
         "Line 3 of the file could not be read. Invalid value for GrossRoyalty: -0,811"},
        {writeWithSale("thousandfold.txt", {{"GrossRoyalty", "-2852"}, {"LicenseFee", "-14.26"}}),
         "Line 3 of the file could not be read. Invalid value for GrossRoyalty: -2852"},
        {writeWithSale("rate.txt", {{"RoyaltyRate", "20"}}),
         "Line 3 of the file could not be read. Invalid value for RoyaltyRate: 20"},
    };
    QStringList paths = {GetTempPath("gone.txt")};
    for (const auto& [path, result] : cases)
        paths << path;
    SampleStatement good;
    good.AddSale({});
    QByteArray wide = good.Text();
    wide.insert(wide.indexOf("\r\n"), "\tNotes\t");
    paths << WriteFile("good.txt", wide);
    Import(paths);

    // The cases, and the missing file.
    const int refusedCount = int(std::size(cases)) + 1;
    const auto& history = Dbs::History().AsList();
    ASSERT_EQ(history.size(), size_t(refusedCount) + 1);
    EXPECT_TRUE(history[0]->Result.contains("No such file"));
    for (size_t i = 0; i < std::size(cases); ++i) {
        const QString& reason = cases[i].second;
        const QString hint = reason.contains("Invalid value") ? ". " + Env::rsc(Phrase::ImportOriginalStatement) : "";
        EXPECT_EQ(history[i + 1]->Result, "Error: " + reason + hint) << cases[i].first.toStdString();
    }
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    EXPECT_EQ(Dbs::Sales().Count(), 1);
    EXPECT_FALSE(Dbs::Admin().Data().StatementsImportedOn);
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith(Env::rsc(Phrase::ImportPartlyFailed, refusedCount)));
    EXPECT_TRUE(Platform().alerts[0].contains("site.txt: Line 1 of the file could not be read. Site is required."));
    EXPECT_EQ(CountEvents(AppEvent::StatementRefused), refusedCount);
    EXPECT_EQ(CountEvents(AppEvent::StatementColumnMissing), 2);
    EXPECT_EQ(CountEvents(AppEvent::SaleUnreadable), 12);
}

TEST_F(StatementImportTest, AStatementSavedByASpreadsheetIsReadCorrectlyOrRefused) {
    // LibreOffice Calc has saved the same statement in four languages. It removes the leading zeros from the contract's
    // ID.
    const std::pair<const char*, const char*> saved[] = {
        {"en", ""},
        {"it", ""},
        {"de", "Invalid value for ContributorsNetPayment: 1234,5"},
        {"nl", "Invalid value for RoyaltyMonth: 01-07-2021"},
    };
    SampleStatement july;
    july.AddSale({{"ContractID", "004711"}});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    for (const auto& [language, refusal] : saved) {
        SCOPED_TRACE(language);
        const QString name = QStringLiteral("statement-%1.txt").arg(language);
        Import({Env::GetResourcePath("../../tests/exchange/sheets/" + name)});
        ASSERT_EQ(Dbs::Statements().Count(), 1);
        EXPECT_EQ(Dbs::Statements().AsList()[0]->Data().Actual_GrossRoyalty, Decimal::FromLiteral("302.81"));
        EXPECT_EQ(Dbs::Sales().Count(), 3);
        if (*refusal)
            EXPECT_TRUE(Platform().alerts.value(0).contains(name + ": ") && Platform().alerts[0].contains(refusal)
                        && Platform().alerts[0].endsWith(Env::rsc(Phrase::ImportOriginalStatement)))
                << Platform().alerts.value(0).toStdString();
        else
            EXPECT_EQ(Platform().alerts, QStringList("Statement files imported: 1"));
    }
}

TEST_F(StatementImportTest, AFileWithTwoMonthsIsImportedAsTwoStatements) {
    SampleStatement summer;
    summer.AddSale({{"AssetNumber", "1"}});
    summer.AddSale({{"AssetNumber", "2"}, {"RoyaltyMonth", "Aug-21"}});
    summer.AddSale({{"AssetNumber", "3"}, {"RoyaltyMonth", "July-2021"}, {"ContractID", "04711"}});
    Import({summer.WriteTo(GetTempPath("summer.txt"))});
    SampleStatement august;
    august.AddSale({{"AssetNumber", "2"}, {"RoyaltyMonth", "Aug-21"}});
    Import({august.WriteTo(GetTempPath("august.txt"))});
    ASSERT_EQ(Dbs::Statements().Count(), 2);
    const auto soldIn = [](int month) {
        return GetSoldAssets(*Dbs::Statements().GetForPeriod("4711", DateTime(2021, month, 1), StatementType::Regular));
    };
    EXPECT_THAT(soldIn(7), ElementsAre("1", "3"));
    EXPECT_THAT(soldIn(8), ElementsAre("2"));
}

TEST_F(StatementImportTest, QuittingTheProgramStopsTheImport) {
    SampleStatement july;
    july.AddSale({});
    auto running = Macros::AddStatements().ImportAsync({july.WriteTo(GetTempPath("july.txt"))});
    Macros::CancelAll();
    WaitFor(std::move(running));
    EXPECT_EQ(Dbs::Sales().Count(), 0);
    EXPECT_THAT(Platform().alerts, IsEmpty());
}

TEST_F(StatementImportTest, FilesThatAreAddedDuringAnImportAreImportedAfterwards) {
    SampleStatement july;
    july.AddSale({});
    SampleStatement august;
    august.AddSale({{"RoyaltyMonth", "Aug-21"}});
    auto running = Macros::AddStatements().ImportAsync({july.WriteTo(GetTempPath("july.txt"))});
    WaitFor(Macros::AddStatements().ImportAsync({august.WriteTo(GetTempPath("august.txt"))}));
    WaitFor(std::move(running));
    EXPECT_EQ(Dbs::Statements().Count(), 2);
    EXPECT_EQ(Platform().alerts, QStringList("Statement files imported: 2"));
}

TEST_F(StatementImportTest, UnknownTextsAreReportedAndTheirSalesAreStillImported) {
    SampleStatement july;
    july.RemoveColumn("AssetType");
    july.RemoveColumn("Exclusive");
    for (int i = 0; i < 5; ++i)
        july.AddSale({{"Collection", "Cobalt\u00A0Lane"}, {"Country", "Atlantis"}});
    Import({july.WriteTo(GetTempPath("july.txt"))});
    ASSERT_EQ(Dbs::Sales().Count(), 5);
    EXPECT_EQ(GetFirstSale().Collection, SaleCollection::Unknown);
    EXPECT_EQ(GetFirstSale().Territory, -1);
    EXPECT_EQ(GetFirstSale().AssetType, AssetType::Photo);
    EXPECT_FALSE(GetFirstSale().Exclusive);
    EXPECT_EQ(CountEvents(AppEvent::UnknownSaleText), 2) << "each unknown text should be reported once";
}

TEST(SaleTextsTest, TextsOfTheAgencyAreConvertedToStoredValues) {
    EXPECT_EQ(SaleTexts::ParseCollection(u"LUMBRE"), SaleCollection::Lumbre);
    EXPECT_EQ(SaleTexts::ParseCollection(u"fernhill"), SaleCollection::Fernhill);
    EXPECT_EQ(SaleTexts::ParseCollection(u"Fern Hill"), SaleCollection::Fernhill);
    EXPECT_EQ(SaleTexts::ParseCollection(u""), SaleCollection::None);
    EXPECT_EQ(SaleTexts::ParseCollection(u"?"), std::nullopt);
    EXPECT_EQ(SaleTexts::ParseProductType(u"DACS payment"), SaleProductType::DACSPayment);
    EXPECT_EQ(SaleTexts::ParseProductType(u""), SaleProductType::None);
    EXPECT_EQ(SaleTexts::ParseSite(u"Lumbre.example"), SaleSite::Lumbre);
    EXPECT_EQ(SaleTexts::ParseSite(u"partner portal"), SaleSite::PartnerPortal);
    EXPECT_EQ(SaleTexts::ParseRegion(u"us"), SaleRegion::US);
    EXPECT_EQ(SaleTexts::ParseAssetType(u"video"), AssetType::Video);
    EXPECT_EQ(SaleTexts::ParseAssetType(u"EditorialVideo"), std::nullopt);

    const auto place = [](QStringView text) {
        return Refs::GetCountryAndState(SaleTexts::ParseTerritory(text).value());
    };
    const Country* state = Refs::USStates()[4];
    EXPECT_EQ(place(state->QuarrinCode.toUpper()), (Country::Place{Refs::UnitedStates(), state}));
    EXPECT_EQ(place(u"United States of America"), (Country::Place{Refs::UnitedStates(), nullptr}));
    EXPECT_EQ(place(u""), Country::Place());
    EXPECT_EQ(SaleTexts::ParseTerritory(u"Atlantis"), std::nullopt);
}

} // namespace

} // namespace Velmora
