#include "agency/Activities.h"
#include "agency/Boards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "export/ExportFile.h"
#include "export/ExportKinds.h"
#include "export/ExportText.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "submission/Batches.h"
#include "submission/HistoryItem.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "support/FullDisk.h"
#include "support/TestWorld.h"

#include <QFile>

namespace Velmora {

namespace {

class ExportTest : public TestWorld {
protected:
    ExportTest() {
        QLocale::setDefault(QLocale("en_US"));
        SetDomain("lumbre.example");
    }

    ~ExportTest() override { QLocale::setDefault(QLocale::c()); }

    static void SetDomain(const QString& domain) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Domain = domain; });
    }

    static void SetExport(ExportFormat format, qint64 groups = ~0LL) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Export = {format, groups}; });
    }

    /// Sets the portal's rules: all fields of this type of asset are visible or hidden.
    static void ShowFields(AssetAPIType type, bool hidden = false) {
        Dbs::Admin().Change([&](AdminFields& f) {
            for (const auto& [field, name] : EnumMembers<FieldDef>)
                f.FieldRestrictions.ByType[type].Fields[field].Flags = hidden ? FieldRestriction::Hidden : 0;
        });
    }

    static void ShowColumns(ViewSectionID list, std::initializer_list<ColumnID> columns) {
        Dbs::Options().EditViewSettings(list, [&](ViewSection& section) {
            auto& shown = section.Settings.Active().Columns.Columns;
            shown.clear();
            for (const ColumnID column : columns)
                shown.emplace_back(column);
        });
    }

    template <typename Collection, typename Edit>
    static auto Add(Collection& collection, Edit edit) {
        auto record = std::make_shared<std::remove_cvref_t<decltype(*collection.AsList().front())>>();
        record->Change(edit);
        return collection.AddOrUpdate(record);
    }

    static std::shared_ptr<Asset> AddAsset(const char* masterID, bool isDeleted = false) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.MasterID = masterID;
            f.Set(AssetFlag::IsDeleted, isDeleted);
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// A record of each kind.
    struct SampleRecords {
        std::shared_ptr<Asset> asset;
        std::shared_ptr<Batch> batch;
        std::shared_ptr<Release> release;
        std::shared_ptr<Statement> statement;
        std::shared_ptr<Sale> sale;
        std::shared_ptr<Review> review;
        std::shared_ptr<Board> board;
        Activity activity;
        HistoryItem historyItem{HistoryItemType::Upload};
    };

    /// Adds records that refer to each other. All their names and notes are `text`.
    static SampleRecords AddSampleRecords(const QString& text) {
        SampleRecords records;
        const DateTime day(2021, 7, 3);
        records.batch = Add(Dbs::Batches(), [&](BatchFields& f) {
            f.KRTID = "77";
            f.Name = f.Note = text;
        });
        records.release = Add(Dbs::Releases(), [&](ReleaseFields& f) {
            f.Name = text;
            f.BirthDate = day;
        });
        records.asset = std::make_shared<Asset>();
        records.asset->Change([&](AssetFields& f) {
            f.BatchID = records.batch->ID();
            f.MasterID = "12";
            f.Title = f.Description = f.FileOrigPath = text;
            f.File.Size = 5'000'000'000;
            f.ShootDate = day;
            f.Flags = ~0U & ~quint32(AssetFlag::IsDeleted);
            auto& details = f.Details.Edit();
            details.City = details.ArtistName = details.SpecialInstructions = text;
            details.Source = details.VisualColor = details.Rank = 1;
            details.SiteDestination = {2, 1};
            f.Video.Edit().VideoFramerate = 29.97003;
            f.Video.Edit().FrameRate = 1;
            f.ReleaseRefs.Edit().Add(records.release->ID());
            f.Statistics.Edit().ViewChanges = -3;
        });
        Dbs::Assets().AddOrUpdate(records.asset, true);
        records.statement = Add(Dbs::Statements(), [&](StatementFields& f) {
            f.ContractName = text;
            f.US_Gross = Decimal::FromLiteral("-1234.56789");
            f.FileOrigPath = "/home/ann/" + text + ".txt";
        });
        records.sale = Add(Dbs::Sales(), [&](SaleFields& f) {
            f.StatementID = records.statement->ID();
            f.AssetMasterID = "12";
            f.InvoiceNumber = text;
            f.RoyaltyRate = 1'500;
            f.SalesDate = day;
        });
        records.review = Add(Dbs::Reviews(), [&](ReviewFields& f) {
            f.BatchID = records.batch->ID();
            f.AssetIDs = {records.asset->ID()};
            f.Note = text;
        });
        records.board = Add(Dbs::Boards(), [&](BoardFields& f) {
            f.Name = f.Description = text;
            f.AssetMasterIDs = QStringList{"12", "13"};
        });
        records.activity.Change([&](ActivityFields& f) { f.Date = day; });
        records.historyItem.Action = text;
        records.historyItem.EndedAt = records.historyItem.StartedAt;
        return records;
    }

    /// Exports these assets, or all if there is no list. Returns the first value of each line.
    QStringList ExportFirstColumn(SharedList<Asset> assets = {}) const {
        WaitFor(WriteExportFile<Asset>(GetTempPath("export.csv"), assets));
        QStringList values;
        for (const QString& line : ReadExport().trimmed().split('\n'))
            values << line.section(',', 0, 0);
        return values;
    }

    /// Returns the text that the command "Copy" puts on the clipboard for these batches.
    static std::string CopyBatches(std::vector<std::shared_ptr<Batch>> batches) {
        return WaitFor(ExportColumns(ViewSectionID::Batches, MakeSharedList(std::move(batches)))).toStdString();
    }

    QString ReadExport(const QString& name = "export.csv") const {
        QFile file(GetTempPath(name));
        return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QStringLiteral("no file");
    }
};

/// A value, and the text that an exported line should contain.
struct ExportedValue {
    const char* label;
    ShownValue value;
    ExportQuoting quoting;
    const char* expected;
    /// The expected text if tabs separate the values of a line, and not commas. Null if it is the same.
    const char* expectedWithTabs = nullptr;
};

void CheckExportedValues(const std::vector<ExportedValue>& values) {
    for (const auto& [label, value, quoting, expected, expectedWithTabs] : values) {
        EXPECT_EQ(FormatExportValue(value, quoting, ',').toStdString(), expected) << label << ", separated by commas";
        EXPECT_EQ(FormatExportValue(value, quoting, '\t').toStdString(), expectedWithTabs ? expectedWithTabs : expected)
            << label << ", separated by tabs";
    }
}

/// Splits a line into its values, as spreadsheets do.
QStringList SplitLine(const QString& line, QChar delimiter) {
    QStringList cells{QString()};
    bool isQuoted = false;
    for (const QChar character : line)
        if (character == '"')
            isQuoted = !isQuoted;
        else if (character == delimiter && !isQuoted)
            cells << QString();
        else
            cells.back() += character;
    return cells;
}

TEST_F(ExportTest, NoTextBreaksItsLineInAnExportedFile) {
    // Some fields are always quoted, and others only if their text contains the separator, a quote, a tab or a line
    // break. Some programs can't read special characters inside quotes, so quoted texts get a comma for a semicolon, an
    // apostrophe for a quote, and a space for a tab or a line break.
    using enum ExportQuoting;
    CheckExportedValues({
        {.label = "special characters in a field that is always quoted",
         .value = QString("a;b\tc\r\nd\ne\rf \"g\" h"),
         .quoting = Quoted,
         .expected = "\"a,b c d e f 'g' h\""},
        {.label = "quotes around the text are removed",
         .value = QString("\"\"a\""),
         .quoting = Quoted,
         .expected = "\"a\""},
        {.label = "only quotes", .value = QString("\"\""), .quoting = Quoted, .expected = "\"\""},
        {.label = "an empty text", .value = QString(), .quoting = Quoted, .expected = "\"\""},
        {.label = "an empty text that needs no quotes", .value = QString(), .quoting = Plain, .expected = ""},
        {.label = "a semicolon needs no quotes",
         .value = QString("Oslo; Bergen"),
         .quoting = Plain,
         .expected = "Oslo; Bergen"},
        {.label = "a comma needs quotes if it's the separator",
         .value = QString("Ann, Bo"),
         .quoting = Plain,
         .expected = "\"Ann, Bo\"",
         .expectedWithTabs = "Ann, Bo"},
        {.label = "a tab", .value = QString("Ann\tBo"), .quoting = Plain, .expected = "\"Ann Bo\""},
        {.label = "a line break", .value = QString("Ann\rBo"), .quoting = Plain, .expected = "\"Ann Bo\""},
    });
}

TEST_F(ExportTest, ASpreadsheetDoesNotRunAnExportedTextAsAFormula) {
    // Some texts come from other people, and a formula could do harm. An apostrophe before it prevents this. A text
    // with a formula is always in quotes. They replace the quotes that the text itself begins or ends with.
    using enum ExportQuoting;
    CheckExportedValues({
        {.label = "a formula", .value = QString("=A1"), .quoting = Plain, .expected = "\"'=A1\""},
        {.label = "a formula behind a quote", .value = QString("\"=1+2"), .quoting = Quoted, .expected = "\"'=1+2\""},
        {.label = "a formula that begins with @",
         .value = QString("@SUM(A1)"),
         .quoting = Quoted,
         .expected = "\"'@SUM(A1)\""},
        {.label = "a user name isn't a formula", .value = QString("@ada"), .quoting = Quoted, .expected = "\"@ada\""},
        {.label = "a negative number isn't a formula",
         .value = QString("-12.50"),
         .quoting = Plain,
         .expected = "-12.50"},
    });
}

TEST_F(ExportTest, NumbersAndDatesAreExportedWithoutQuotes) {
    using enum ExportQuoting;
    CheckExportedValues({
        {.label = "a whole number", .value = -12'000, .quoting = Plain, .expected = "-12000"},
        {.label = "an amount", .value = Decimal::FromLiteral("1234.5"), .quoting = Plain, .expected = "1234.50"},
        {.label = "a date", .value = DateTime(2021, 7, 3, 23, 59), .quoting = Plain, .expected = "7/3/2021"},
        {.label = "no date", .value = std::optional<DateTime>(), .quoting = Plain, .expected = ""},
    });
}

/// Exports a record to a line, splits the line as spreadsheets do, and compares each value with the record's.
template <typename T>
void CheckExportedLine(const T& record, size_t fieldCount) {
    const auto& fields = ExportFields<T>::All();
    EXPECT_EQ(fields.size(), fieldCount);
    const QChar delimiter = GetExportDelimiter();
    const ExportLines<T> lines;
    const QStringList headers = SplitLine(lines.Header(), delimiter);
    const QStringList cells = SplitLine(lines.Line(record), delimiter);
    ASSERT_EQ(headers.size(), qsizetype(fieldCount));
    ASSERT_EQ(cells.size(), headers.size());
    EXPECT_EQ(QSet<QString>(headers.begin(), headers.end()).size(), headers.size()) << "two fields have the same name";
    for (size_t i = 0; i < fieldCount; ++i) {
        SCOPED_TRACE(headers[int(i)].toStdString());
        EXPECT_EQ(headers[int(i)], fields[i].Header);
        const QString& cell = cells[int(i)];
        const CellValue value = fields[i].Value(record).ToCellValue();
        if (const auto* text = std::get_if<QString>(&value))
            EXPECT_EQ(cell, *text);
        else if (const auto* number = std::get_if<qint32>(&value))
            EXPECT_EQ(cell.toInt(), *number);
        else if (const auto* date = std::get_if<DateTime>(&value))
            EXPECT_EQ(QDate::fromString(cell, "M/d/yyyy"), date->Date());
        else
            EXPECT_TRUE(std::holds_alternative<std::monostate>(value) && cell.isEmpty());
    }
}

TEST_F(ExportTest, EveryExportedFieldCanBeReadBack) {
    // Each record is exported to a line. A program that reads the line, such as a spreadsheet, must find the record's
    // values in it, although the texts contain a comma, which also separates the values.
    ShowFields(AssetAPIType::LumbrePhoto);
    const SampleRecords records = AddSampleRecords("Sea, sand");
    for (const auto format : {ExportFormat::Comma, ExportFormat::Tab}) {
        SetExport(format);
        // The number behind each record says how many fields the line must have.
        CheckExportedLine(*records.asset, 123);
        CheckExportedLine(*records.release, 8);
        CheckExportedLine(*records.batch, 52);
        CheckExportedLine(Term(5, "Sea, sand"), 34);
        CheckExportedLine(*records.board, 44);
        CheckExportedLine(*records.statement, 46);
        CheckExportedLine(*records.sale, 24);
        CheckExportedLine(*records.review, 8);
        CheckExportedLine(records.historyItem, 7);
        CheckExportedLine(records.activity, 10);
    }
    EXPECT_EQ(Events(), std::vector<AppEvent>()) << "the program has reported failures";
}

TEST_F(ExportTest, CopyingRecordsExportsTheColumnsOfTheirList) {
    const auto batch = Add(Dbs::Batches(), [](BatchFields& f) { f.Name = "Sea"; });
    using enum ColumnID;
    ShowColumns(ViewSectionID::Batches, {BatchSTRStr, BatchThumb, BatchTypeImg, BatchName});
    // The column of thumbnails has no text, so it's left out.
    SetExport(ExportFormat::Tab);
    EXPECT_EQ(CopyBatches({batch, batch}), "STR\tType\tName\r\n0.00\tPhoto\t\"Sea\"\r\n0.00\tPhoto\t\"Sea\"");
    EXPECT_EQ(CopyBatches({}), "STR\tType\tName");
    SetExport(ExportFormat::Comma);
    EXPECT_EQ(CopyBatches({batch}), "STR,Type,Name\r\n0.00,Photo,\"Sea\"");
    ShowColumns(ViewSectionID::Batches, {BatchThumb});
    EXPECT_EQ(CopyBatches({batch}), "\r\n") << "the header and the batch should be two empty lines";
}

TEST_F(ExportTest, CopiedRecordsHaveAllColumnsEvenIfTheUserExportsOnlySomeFieldsToFiles) {
    // Before an export to a file, the user chooses groups of fields, such as "Statistics". Here, none is chosen. But
    // copying always exports the columns of the list.
    const auto batch = Add(Dbs::Batches(), [](BatchFields& f) { f.Name = "Sea"; });
    ShowColumns(ViewSectionID::Batches, {ColumnID::BatchName});
    constexpr qint64 NoGroups = 0;
    SetExport(ExportFormat::Tab, NoGroups);
    EXPECT_EQ(CopyBatches({batch}), "Name\r\n\"Sea\"");
}

TEST_F(ExportTest, OnlyAccountsOfLumbreExportViews) {
    // Only this site counts how often somebody has viewed an asset.
    const auto batch = Add(Dbs::Batches(), [](BatchFields& f) { f.Name = "Sea"; });
    ShowColumns(ViewSectionID::Batches, {ColumnID::BatchRecentViewsStr, ColumnID::BatchName});
    SetExport(ExportFormat::Comma);
    SetDomain("lumbre.example");
    EXPECT_EQ(CopyBatches({batch}), "RecentViews,Name\r\n,\"Sea\"");
    SetDomain("quarrin.example");
    EXPECT_EQ(CopyBatches({batch}), "Name\r\n\"Sea\"");
}

TEST_F(ExportTest, AFieldIsExportedIfThePortalShowsItForAnyTypeOfAsset) {
    const auto exportsCity = [] { return ExportLines<Asset>().Header().split('\t').contains("City"); };
    EXPECT_FALSE(exportsCity()) << "the program doesn't have the portal's rules for fields yet";
    ShowFields(AssetAPIType::LumbrePhoto, /*hidden*/ true);
    EXPECT_FALSE(exportsCity());
    ShowFields(AssetAPIType::LumbreIllustration);
    EXPECT_TRUE(exportsCity());
}

TEST_F(ExportTest, AnExportContainsTheSelectedAssetsOrAllThatAreNotDeletedWithTheHighestIDFirst) {
    const auto withID9 = AddAsset("9"), withID10 = AddAsset("10"), deleted = AddAsset("11", /*isDeleted*/ true);
    SetExport(ExportFormat::Comma);
    EXPECT_EQ(ExportFirstColumn(), QStringList({"MasterID", "10", "9"}));
    EXPECT_EQ(ExportFirstColumn(MakeSharedList<Asset>({withID9, deleted})), QStringList({"MasterID", "11", "9"}));
    EXPECT_EQ(ExportFirstColumn(MakeSharedList<Asset>({})), QStringList("MasterID"));
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(ExportTest, AnExportContainsOnlyTheGroupsOfFieldsThatTheUserHasChosen) {
    // The file has only a line with the names of the fields, because there are no assets. MasterID is the first field
    // of the first group, and BatchKRTID that of the second one.
    constexpr qint64 GeneralGroup = 1 << 0;
    constexpr qint64 CollectionGroup = 1 << 1;
    SetExport(ExportFormat::Comma, GeneralGroup);
    EXPECT_EQ(ExportFirstColumn(), QStringList("MasterID"));
    EXPECT_FALSE(ReadExport().contains("BatchKRTID")) << "the file has fields of the other group";
    SetExport(ExportFormat::Comma, CollectionGroup);
    EXPECT_EQ(ExportFirstColumn(), QStringList("BatchKRTID"));
    EXPECT_FALSE(ReadExport().contains("MasterID")) << "the file has fields of the other group";
}

TEST_F(ExportTest, AnExportOfTheActivityBeginsWithTheLatestDay) {
    Dbs::Activities().RegisterNewEntry(DateTime(2021, 7, 3), /*imageDownloads*/ 5, 0, 0);
    Dbs::Activities().RegisterNewEntry(DateTime(2021, 12, 24), /*imageDownloads*/ 7, 0, 0);
    SetExport(ExportFormat::Comma);
    WaitFor(WriteExportFile<Activity>(GetTempPath("export.csv")));
    EXPECT_TRUE(ReadExport().contains("\n12/24/2021,7,0,0,0,0,0,0,0,0\n7/3/2021,5,")) << ReadExport().toStdString();
}

TEST_F(ExportTest, OnlyAnExportOfAllTermsIncludesTheSalesOfAllBatches) {
    // The export lets an operation add up the sales. Operations need a loaded catalogue.
    Env::Init(Env::Current().AccountDirName);
    WaitFor(Dbs::UnpersistFromFileAsync());
    Macros::Init();
    // Two batches have an asset with this term. Each has been sold for $10.
    const auto flower = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "flower"));
    std::shared_ptr<Batch> batch;
    for (const char* masterID : {"1", "2"}) {
        batch = Add(Dbs::Batches(), [](BatchFields& f) { f.Status = BatchStatus::Ready; });
        const auto asset = std::make_shared<Asset>(*batch);
        asset->Change([&](AssetFields& f) {
            f.MasterID = masterID;
            f.TermRefs.Add(flower->ID());
        });
        Dbs::Assets().AddOrUpdate(asset, true);
        Add(Dbs::Sales(), [&](SaleFields& f) {
            f.AssetMasterID = masterID;
            f.GrossRoyalty = Money(Decimal(10));
        });
    }
    WaitFor(Dbs::Sales().AggregateAssetSales());
    // The lists now show only this batch, and only its sales.
    Dbs::Admin().SetActiveBatch(batch);

    SetExport(ExportFormat::Comma);
    const auto& termExport = *std::ranges::find(ExportKind::All(), ExportType::Terms, &ExportKind::Type);
    const auto exportRoyalty = [&](const ExportItems& items) {
        WaitFor(termExport.Write(GetTempPath("export.csv"), items));
        const QStringList lines = ReadExport().split('\n');
        return SplitLine(lines.value(1), ',').value(SplitLine(lines[0], ',').indexOf("Royalty"));
    };
    const ExportItems allTerms;
    EXPECT_EQ(exportRoyalty(allTerms), "20.00");
    EXPECT_EQ(exportRoyalty(MakeSharedList(std::vector{flower})), "10.00")
        << "a selected term has other royalties than in the list";
    Macros::Close();
}

TEST_F(ExportTest, AnExportThatFailsOnAFullDiskKeepsTheOldFile) {
    constexpr int StatementCount = 100;
    for (int i = 0; i < StatementCount; ++i)
        Add(Dbs::Statements(), [](StatementFields&) {});
    SetExport(ExportFormat::Comma);
    WaitFor(WriteExportFile<Statement>(GetTempPath("export.csv")));
    const QString oldFile = ReadExport();
    EXPECT_EQ(oldFile.count('\n'), 1 + StatementCount)
        << "the file doesn't have a header and a line for each statement";

    // The next file would have only one statement, and so differ from the old one. But even that is too large.
    Dbs::Statements().Clear();
    Add(Dbs::Statements(), [](StatementFields&) {});
    {
        constexpr int MaxFileSize = 1000;
        const FullDisk full(MaxFileSize);
        WaitFor(WriteExportFile<Statement>(GetTempPath("export.csv")));
    }
    EXPECT_EQ(ReadExport(), oldFile);
    EXPECT_EQ(CountEvents(AppEvent::ExportFailed), 1);
    EXPECT_EQ(Platform().alerts.size(), 1) << "the user doesn't learn that the export has failed";
}

TEST_F(ExportTest, AnAlertNamesTheFileThatCouldNotBeWritten) {
    SetExport(ExportFormat::Comma);
    WaitFor(WriteExportFile<Statement>(GetTempPath("no folder/export.csv")));
    EXPECT_EQ(CountEvents(AppEvent::ExportFailed), 1);
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].contains("export.csv")) << Platform().alerts[0].toStdString();
}

} // namespace

} // namespace Velmora
