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
        Dbs::Options().ChangeView(list, [&](ViewSection& section) {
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

    QString ReadExport(const QString& name = "export.csv") const {
        QFile file(GetTempPath(name));
        return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QStringLiteral("no file");
    }
};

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

TEST_F(ExportTest, NoValueBreaksItsLineOrRunsAsAFormula) {
    using enum ExportQuoting;

    struct Case {
        ShownValue value;
        ExportQuoting quoting;
        const char* withComma;
        const char* withTab;
    };

    const Case cases[] = {
        // Characters that could break a line are replaced or removed.
        {.value = QString("\"\"a;b\tc\r\nd\ne\rf \"g\" h\""),
         .quoting = Quoted,
         .withComma = "\"a,b c d e f 'g' h\"",
         .withTab = "\"a,b c d e f 'g' h\""},
        {.value = QString(), .quoting = Quoted, .withComma = "\"\"", .withTab = "\"\""},
        {.value = QString("\"\""), .quoting = Quoted, .withComma = "\"\"", .withTab = "\"\""},
        // A text is quoted only if it contains the separator or a line break.
        {.value = QString("Oslo; Bergen"), .quoting = Plain, .withComma = "Oslo; Bergen", .withTab = "Oslo; Bergen"},
        {.value = QString("Ann, Bo"), .quoting = Plain, .withComma = "\"Ann, Bo\"", .withTab = "Ann, Bo"},
        {.value = QString("Ann\tBo"), .quoting = Plain, .withComma = "\"Ann Bo\"", .withTab = "\"Ann Bo\""},
        {.value = QString("Ann\rBo"), .quoting = Plain, .withComma = "\"Ann Bo\"", .withTab = "\"Ann Bo\""},
        // An apostrophe prevents a spreadsheet from running a formula.
        {.value = QString("\"=1+2"), .quoting = Quoted, .withComma = "\"'=1+2\"", .withTab = "\"'=1+2\""},
        {.value = QString("=A1"), .quoting = Plain, .withComma = "\"'=A1\"", .withTab = "\"'=A1\""},
        {.value = QString("@SUM(A1)"), .quoting = Quoted, .withComma = "\"'@SUM(A1)\"", .withTab = "\"'@SUM(A1)\""},
        // User names and negative numbers aren't formulas.
        {.value = QString("@ada"), .quoting = Quoted, .withComma = "\"@ada\"", .withTab = "\"@ada\""},
        {.value = QString("-12.50"), .quoting = Plain, .withComma = "-12.50", .withTab = "-12.50"},
        // Empty values, numbers and dates aren't quoted.
        {.value = QString(), .quoting = Plain, .withComma = "", .withTab = ""},
        {.value = -12'000, .quoting = Plain, .withComma = "-12000", .withTab = "-12000"},
        {.value = Decimal::FromLiteral("1234.5"), .quoting = Plain, .withComma = "1234.50", .withTab = "1234.50"},
        {.value = DateTime(2021, 7, 3, 23, 59), .quoting = Plain, .withComma = "7/3/2021", .withTab = "7/3/2021"},
        {.value = std::optional<DateTime>(), .quoting = Plain, .withComma = "", .withTab = ""},
    };
    for (const auto& [value, quoting, withComma, withTab] : cases) {
        EXPECT_EQ(FormatExportValue(value, quoting, ',').toStdString(), withComma) << "separated by commas";
        EXPECT_EQ(FormatExportValue(value, quoting, '\t').toStdString(), withTab) << "separated by tabs";
    }
}

/// Exports a record to a line, reads the line, and compares each value with the record's.
template <typename T>
void CheckFieldsCanBeRead(const T& record, size_t fieldCount) {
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
    ShowFields(AssetAPIType::LumbrePhoto);
    const QString text = "Sea, sand";
    const DateTime day(2021, 7, 3);
    const auto batch = Add(Dbs::Batches(), [&](BatchFields& f) {
        f.KRTID = "77";
        f.Name = f.Note = text;
    });
    const auto release = Add(Dbs::Releases(), [&](ReleaseFields& f) {
        f.Name = text;
        f.BirthDate = day;
    });
    const auto asset = std::make_shared<Asset>();
    asset->Change([&](AssetFields& f) {
        f.BatchID = batch->ID();
        f.MasterID = "12";
        f.Title = f.Description = f.FileOrigPath = text;
        f.FileSize = 5'000'000'000;
        f.ShootDate = day;
        f.Flags = ~0U & ~quint32(AssetFlag::IsDeleted);
        auto& details = f.Details.Edit();
        details.City = details.ArtistName = details.SpecialInstructions = text;
        details.Source = details.VisualColor = details.Rank = 1;
        details.SiteDestination = {2, 1};
        f.Video.Edit().VideoFramerate = 29.97003;
        f.Video.Edit().FrameRate = 1;
        f.ReleaseRefs.Edit().Add(release->ID());
        f.Statistics.Edit().ViewChanges = -3;
    });
    Dbs::Assets().AddOrUpdate(asset, true);
    const auto statement = Add(Dbs::Statements(), [&](StatementFields& f) {
        f.ContractName = text;
        f.US_Gross = Decimal::FromLiteral("-1234.56789");
        f.FileOrigPath = "/home/ann/" + text + ".txt";
    });
    const auto sale = Add(Dbs::Sales(), [&](SaleFields& f) {
        f.StatementID = statement->ID();
        f.AssetMasterID = "12";
        f.InvoiceNumber = text;
        f.RoyaltyRate = 1'500;
        f.SalesDate = day;
    });
    const auto review = Add(Dbs::Reviews(), [&](ReviewFields& f) {
        f.BatchID = batch->ID();
        f.AssetIDs = {asset->ID()};
        f.Note = text;
    });
    const auto board = Add(Dbs::Boards(), [&](BoardFields& f) {
        f.Name = f.Description = text;
        f.AssetMasterIDs = QStringList{"12", "13"};
    });
    Activity activity;
    activity.Change([&](ActivityFields& f) { f.Date = day; });
    HistoryItem historyItem(HistoryItemType::Upload);
    historyItem.Action = text;
    historyItem.EndedAt = historyItem.StartedAt;

    for (const auto format : {ExportFormat::Comma, ExportFormat::Tab}) {
        SetExport(format);
        // Each number says how many fields this kind of record has.
        CheckFieldsCanBeRead(*asset, 123);
        CheckFieldsCanBeRead(*release, 8);
        CheckFieldsCanBeRead(*batch, 52);
        CheckFieldsCanBeRead(Term(5, text), 34);
        CheckFieldsCanBeRead(*board, 44);
        CheckFieldsCanBeRead(*statement, 46);
        CheckFieldsCanBeRead(*sale, 24);
        CheckFieldsCanBeRead(*review, 8);
        CheckFieldsCanBeRead(historyItem, 7);
        CheckFieldsCanBeRead(activity, 10);
    }
    EXPECT_EQ(Events(), std::vector<AppEvent>());
}

TEST_F(ExportTest, CopyingRecordsExportsTheColumnsOfTheirList) {
    const auto batch = Add(Dbs::Batches(), [](BatchFields& f) { f.Name = "Sea"; });
    const auto copy = [&](std::vector<std::shared_ptr<Batch>> batches) {
        return WaitFor(ExportColumns(ViewSectionID::Batches, MakeSharedList(batches))).toStdString();
    };
    using enum ColumnID;
    // The column of thumbnails has no text. Copying ignores which groups of fields the user has chosen for files.
    SetExport(ExportFormat::Tab, 0);
    ShowColumns(ViewSectionID::Batches, {BatchSTRStr, BatchThumb, BatchRecentViewsStr, BatchTypeImg, BatchName});
    EXPECT_EQ(copy({batch, batch}), "STR\tRecentViews\tType\tName\r\n0.00\t\tPhoto\t\"Sea\"\r\n0.00\t\tPhoto\t\"Sea\"");
    EXPECT_EQ(copy({}), "STR\tRecentViews\tType\tName");
    SetDomain("quarrin.example");
    SetExport(ExportFormat::Comma);
    EXPECT_EQ(copy({batch}), "STR,Type,Name\r\n0.00,Photo,\"Sea\"")
        << "an account of Quarrin exports views, which only Lumbre counts";
    ShowColumns(ViewSectionID::Batches, {BatchThumb});
    EXPECT_EQ(copy({batch}), "\r\n");
}

TEST_F(ExportTest, AFieldIsExportedIfThePortalShowsItForAnyTypeOfAsset) {
    const auto getHeaders = [] { return ExportLines<Asset>().Header().split('\t'); };
    EXPECT_FALSE(getHeaders().contains("City"));
    ShowFields(AssetAPIType::LumbrePhoto, true);
    EXPECT_FALSE(getHeaders().contains("City"));
    ShowFields(AssetAPIType::LumbreIllustration);
    EXPECT_TRUE(getHeaders().contains("City"));
}

TEST_F(ExportTest, AnExportContainsAllRecordsOrOnlyTheGivenOnesInOrder) {
    const auto addAsset = [](const char* masterID, bool isDeleted = false) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.MasterID = masterID;
            f.Set(AssetFlag::IsDeleted, isDeleted);
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    };
    const auto withID9 = addAsset("9");
    addAsset("10");
    const auto deleted = addAsset("11", true);
    constexpr qint64 GeneralGroup = 1 << 0;
    constexpr qint64 CollectionGroup = 1 << 1;
    SetExport(ExportFormat::Comma, GeneralGroup);
    const auto exportFirstColumn = [&](SharedList<Asset> assets) {
        WaitFor(WriteExportFile<Asset>(GetTempPath("export.csv"), assets));
        QStringList ids;
        for (const QString& line : ReadExport().split('\n'))
            ids << line.section(',', 0, 0);
        return ids.join(' ').toStdString();
    };
    EXPECT_EQ(exportFirstColumn({}), "MasterID 10 9 ");
    EXPECT_EQ(exportFirstColumn(MakeSharedList<Asset>({withID9, deleted})), "MasterID 11 9 ");
    EXPECT_EQ(exportFirstColumn(MakeSharedList<Asset>({})), "MasterID ");
    SetExport(ExportFormat::Comma, CollectionGroup);
    EXPECT_TRUE(exportFirstColumn({}).starts_with("BatchKRTID")) << ReadExport().toStdString();

    Dbs::Activities().RegisterNewEntry(DateTime(2021, 7, 3), 5, 0, 0);
    Dbs::Activities().RegisterNewEntry(DateTime(2021, 12, 24), 7, 0, 0);
    SetExport(ExportFormat::Comma);
    WaitFor(WriteExportFile<Activity>(GetTempPath("days.csv")));
    EXPECT_TRUE(ReadExport("days.csv").contains("\n12/24/2021,7,0,0,0,0,0,0,0,0\n7/3/2021,5,"))
        << ReadExport("days.csv").toStdString();
    EXPECT_TRUE(Platform().alerts.isEmpty());
}

TEST_F(ExportTest, AnExportOfAllKeywordsIncludesTheSalesOfAllBatches) {
    Env::Init(Env::Current().AccountDirName);
    WaitFor(Dbs::UnpersistFromFileAsync());
    Macros::Init();
    const auto flower = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "flower"));
    std::shared_ptr<Batch> batch;
    for (const char* id : {"1", "2"}) {
        batch = Add(Dbs::Batches(), [](BatchFields& f) { f.Status = BatchStatus::Ready; });
        const auto asset = std::make_shared<Asset>(*batch);
        asset->Change([&](AssetFields& f) {
            f.MasterID = id;
            f.TermRefs.Add(5);
        });
        Dbs::Assets().AddOrUpdate(asset, true);
        Add(Dbs::Sales(), [&](SaleFields& f) {
            f.AssetMasterID = id;
            f.GrossRoyalty = Money(Decimal(10));
        });
    }
    WaitFor(Dbs::Sales().AggregateAssetSales());
    Dbs::Admin().SetActiveBatch(batch);
    SetExport(ExportFormat::Comma);
    const auto& kind = *std::ranges::find(ExportKind::All(), ExportType::Terms, &ExportKind::Type);
    const auto exportRoyalty = [&](const ExportItems& items) {
        WaitFor(kind.Write(GetTempPath("export.csv"), items));
        const QStringList lines = ReadExport().split('\n');
        return SplitLine(lines.value(1), ',').value(SplitLine(lines[0], ',').indexOf("Royalty"));
    };
    EXPECT_EQ(exportRoyalty({}), "20.00");
    EXPECT_EQ(exportRoyalty(MakeSharedList(std::vector{flower})), "10.00")
        << "a selected keyword has other royalties than in the list, which shows the active batch";
    Macros::Close();
}

TEST_F(ExportTest, AFailedExportKeepsTheOldFile) {
    constexpr int StatementCount = 100;
    for (int i = 0; i < StatementCount; ++i)
        Add(Dbs::Statements(), [](StatementFields&) {});
    SetExport(ExportFormat::Comma);
    WaitFor(WriteExportFile<Statement>(GetTempPath("export.csv")));
    const QString before = ReadExport();
    EXPECT_EQ(before.count('\n'), 1 + StatementCount) << "the file doesn't have a header and a line for each statement";
    Dbs::Statements().Clear();
    Add(Dbs::Statements(), [](StatementFields&) {});
    {
        constexpr int MaxFileSize = 1000;
        const FullDisk full(MaxFileSize);
        WaitFor(WriteExportFile<Statement>(GetTempPath("export.csv")));
    }
    EXPECT_EQ(ReadExport(), before);
    EXPECT_EQ(CountEvents(AppEvent::ExportFailed), 1);
    WaitFor(WriteExportFile<Statement>(GetTempPath("no folder/export.csv")));
    EXPECT_EQ(CountEvents(AppEvent::ExportFailed), 2);
    EXPECT_EQ(Platform().alerts.size(), 2);
    EXPECT_TRUE(Platform().alerts.last().contains("export.csv")) << Platform().alerts.last().toStdString();
}

} // namespace

} // namespace Velmora
