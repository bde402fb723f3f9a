#include "grids/Columns.h"

#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/Term.h"
#include "grids/Icons.h"
#include "grids/Sorts.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "submission/BatchStatistics.h"
#include "submission/Batches.h"
#include "submission/HistoryItem.h"
#include "submission/Release.h"
#include "submission/Review.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class ColumnsTest : public TestWorld {
protected:
    template <typename Edit>
    static std::shared_ptr<Asset> AddAsset(Edit edit) {
        auto asset = std::make_shared<Asset>();
        asset->Change(edit);
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    static void AddSale(const QString& masterID, const char* royalty, SaleRegion region = SaleRegion::US) {
        static int invoice = 0;
        auto statement = std::make_shared<Statement>();
        Dbs::Statements().AddOrUpdate(statement);
        auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.StatementID = statement->ID();
            f.AssetMasterID = masterID;
            f.GrossRoyalty = Money(Decimal::FromLiteral(royalty));
            f.SalesDate = DateTime(2021, 7, 3);
            f.InvoiceNumber = QString::number(++invoice);
            f.Region = region;
        });
        Dbs::Sales().AddOrUpdate(sale);
    }

    static QString GetText(const CellValue& value) {
        const auto* text = std::get_if<QString>(&value);
        return text ? *text : QString();
    }
};

/// True if a list can draw this value in a column of this type.
bool CanBeDrawn(const CellValue& value, ColumnType type) {
    if (std::holds_alternative<std::monostate>(value))
        return type != ColumnType::Number;
    switch (type) {
    case ColumnType::Thumbnail:
        return std::holds_alternative<CellThumbnail>(value);
    case ColumnType::Number:
        return std::holds_alternative<qint32>(value);
    case ColumnType::Text:
        return std::holds_alternative<QString>(value);
    case ColumnType::Date:
        return std::holds_alternative<DateTime>(value);
    case ColumnType::Icon:
        return std::holds_alternative<CellIcon>(value);
    default:
        return false;
    }
}

/// Checks all columns of one kind of record, and adds them to `seen`.
template <typename T>
void CheckColumns(const T& record, std::set<ColumnID>& seen) {
    for (const auto& column : Columns<T>::All()) {
        const auto* definition = ColumnDefs::Find(column.ID);
        ASSERT_TRUE(definition) << int(column.ID);
        EXPECT_TRUE(CanBeDrawn(column.Value(record).ToCellValue(), definition->Type)) << int(column.ID);
        EXPECT_EQ(Columns<T>::Find(definition->Property)->ID, column.ID) << "two columns have the same name";
        EXPECT_TRUE(seen.insert(column.ID).second) << "two kinds of records have column " << int(column.ID);
        column.GetSortKey(record);
    }
}

TEST_F(ColumnsTest, EveryColumnShowsAValueOfItsTypeEvenForAnEmptyRecord) {
    std::set<ColumnID> seen;
    CheckColumns(Asset(), seen);
    CheckColumns(Batch(), seen);
    CheckColumns(Board(), seen);
    CheckColumns(Brief(), seen);
    CheckColumns(HistoryItem(HistoryItemType::Upload), seen);
    CheckColumns(Release(), seen);
    CheckColumns(Review(), seen);
    CheckColumns(Sale(), seen);
    CheckColumns(Statement(), seen);
    CheckColumns(Term(), seen);
    for (const ColumnBase& column : ColumnDefs::All())
        EXPECT_TRUE(seen.contains(column.ID)) << "no kind of record has column " << int(column.ID);
    EXPECT_TRUE(Events().empty());
    EXPECT_EQ(GetCellValue(ColumnID::AssetTitle, Batch()), CellValue()) << "a batch shows the title of an asset";
}

TEST_F(ColumnsTest, TimesOfThePortalAreShownInLocalTime) {
    // The tests run in the time zone of Amsterdam, where the next day has already begun.
    const DateTime evening(2021, 7, 31, 22, 30);
    Batch batch;
    batch.Change([&](BatchFields& f) { f.KRTCreatedAt = evening; });
    Review review;
    review.Change([&](ReviewFields& f) { f.UpdatedAt = evening; });
    const auto getDay = [](const CellValue& value) { return std::get<DateTime>(value).Date(); };
    EXPECT_EQ(getDay(GetCellValue(ColumnID::BatchCreatedAt, batch)), QDate(2021, 8, 1));
    // The portal closes a batch after 90 days.
    EXPECT_EQ(getDay(GetCellValue(ColumnID::BatchClosesAt, batch)), QDate(2021, 10, 30));
    EXPECT_EQ(getDay(GetCellValue(ColumnID::ReviewUpdatedAt, review)), QDate(2021, 8, 1));
}

TEST_F(ColumnsTest, AssetsAndBatchesShowTheirSales) {
    constexpr int DaysOfTwoMonths = 61;
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto asset = AddAsset([&](AssetFields& f) {
        f.BatchID = batch->ID();
        f.MasterID = "12";
        f.KRTID = "1";
        f.Status = AssetStatus::Active;
        f.RawUploadedAt = DateTime::UtcNow().AddDays(-DaysOfTwoMonths);
        f.Statistics.Edit().ViewChanges = 3;
    });
    const auto other = AddAsset([&](AssetFields& f) {
        f.BatchID = batch->ID();
        f.Statistics.Edit().ViewChanges = -8;
    });
    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyStr, *batch), CellValue("0.00"));
    AddSale("12", "1.005");
    AddSale("12", "2.5", SaleRegion::NonUS);
    WaitFor(Dbs::Sales().AggregateAssetSales());

    EXPECT_EQ(GetCellValue(ColumnID::AssetDownloads, *asset), CellValue(2));
    EXPECT_EQ(GetCellValue(ColumnID::AssetDownloadsUS, *asset), CellValue(1));
    EXPECT_EQ(GetCellValue(ColumnID::AssetRoyaltyStr, *asset), CellValue("3.50"));
    EXPECT_EQ(GetCellValue(ColumnID::AssetRoyaltyNonUSStr, *asset), CellValue("2.50"));
    EXPECT_EQ(GetCellValue(ColumnID::AssetRPDStr, *asset), CellValue("1.75"));
    EXPECT_EQ(GetCellValue(ColumnID::AssetLastDownloadedAt, *asset), CellValue(DateTime(2021, 7, 3)));
    EXPECT_EQ(GetCellValue(ColumnID::AssetLastDownloadedAt, *other), CellValue());
    EXPECT_EQ(GetCellValue(ColumnID::AssetViewChangesStr, *asset), CellValue("+3"));

    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyStr, *batch), CellValue("3.50"));
    EXPECT_EQ(GetCellValue(ColumnID::BatchActiveCount, *batch), CellValue(1));
    EXPECT_EQ(GetCellValue(ColumnID::BatchSTRStr, *batch), CellValue("100%"));
    EXPECT_EQ(GetCellValue(ColumnID::BatchViewChangesStr, *batch), CellValue("-5"));
    EXPECT_EQ(GetCellValue(ColumnID::BatchDownloadsPerMonthStr, *batch), CellValue("1.00"));
    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyPerMonthStr, *batch),
              GetCellValue(ColumnID::AssetRoyaltyPerMonthStr, *asset));

    // The batch's totals follow every change of its assets.
    other->SetCoreStatus(AssetStatus::Active);
    EXPECT_EQ(GetCellValue(ColumnID::BatchSTRStr, *batch), CellValue("50%"));
    asset->Delete();
    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyStr, *batch), CellValue("0.00"));
}

TEST_F(ColumnsTest, IconsShowTheStateOfAnAsset) {
    Asset asset;
    asset.Change([](AssetFields& f) {
        f.Status = AssetStatus::Active;
        f.Type = AssetType::EditorialVideo;
    });
    EXPECT_EQ(GetCellValue(ColumnID::AssetTypeImg, asset), CellValue(CellIcon{"TypeEditorialVideo"}));
    EXPECT_EQ(GetCellValue(ColumnID::AssetStockDirtyImg, asset), CellValue());
    asset.SetStockDirty(true);
    EXPECT_EQ(GetCellValue(ColumnID::AssetStockDirtyImg, asset), CellValue(CellIcon{"Bullet"}));
    EXPECT_EQ(GetCellValue(ColumnID::AssetPublishedImg, asset), CellValue(CellIcon{"Unknown"}));
    asset.SetPublishedValid(true);
    EXPECT_EQ(GetCellValue(ColumnID::AssetPublishedImg, asset), CellValue());
    asset.SetPublishedLUMBRE(true);
    asset.SetPublishedQUARRIN(true);
    EXPECT_EQ(GetCellValue(ColumnID::AssetPublishedImg, asset), CellValue(CellIcon{"LBR_QRN"}));
    EXPECT_TRUE(Icons::ForErrorCount(0).isEmpty());
    EXPECT_EQ(Icons::ForErrorCount(14), u"Errors10");
}

TEST_F(ColumnsTest, AssetsAreSortedByTheValuesOfAColumn) {
    std::vector<std::shared_ptr<Asset>> assets;
    const auto add = [&](const char* title, const char* masterID, const char* krtID, qint32 changes, const char* city) {
        assets.push_back(std::make_shared<Asset>());
        assets.back()->Change([&](AssetFields& f) {
            f.Title = title;
            f.MasterID = masterID;
            f.KRTID = krtID;
            f.Statistics.Edit().ViewChanges = changes;
            f.Details.Edit().City = city;
        });
    };
    add("b", "10", "5000000000", 0, "Oslo");
    add("A", "9", "", -4, "Bergen");
    add("ä", "", "x", 2, "Århus");

    struct Case {
        const char* property;
        int direction;
        const char* titles;
    };

    const Case cases[] = {
        {.property = "Title", .direction = +1, .titles = "Aäb"},
        {.property = "Title", .direction = -1, .titles = "bäA"},
        // IDs are sorted by their number. Missing IDs come first, and other texts last.
        {.property = "MasterID", .direction = +1, .titles = "äAb"},
        {.property = "Thumb", .direction = +1, .titles = "äAb"},
        {.property = "KRTID", .direction = +1, .titles = "Abä"},
        // Assets without a change come first.
        {.property = "ViewChangesStr", .direction = +1, .titles = "bAä"},
        {.property = "City", .direction = +1, .titles = "äAb"},
        // There are no such columns, so the assets keep their order.
        {.property = "title", .direction = +1, .titles = "bAä"},
        {.property = "", .direction = -1, .titles = "bAä"},
    };
    QLocale::setDefault(QLocale("en_US"));
    for (const auto& [property, direction, titles] : cases) {
        auto sorted = assets;
        AssetSort(direction, QString(property)).Sort(sorted);
        QString sortedTitles;
        for (const auto& asset : sorted)
            sortedTitles += asset->Title();
        EXPECT_EQ(sortedTitles.toStdString(), titles) << "sorted by " << property << ", direction " << direction;
    }
    QLocale::setDefault(QLocale::c());
}

TEST_F(ColumnsTest, SortingBatchesByStatusPutsUnfinishedOnesFirst) {
    std::vector<std::shared_ptr<Batch>> batches;
    for (const auto& [status, name] : EnumMembers<BatchStatus>) {
        batches.push_back(std::make_shared<Batch>());
        batches.back()->Change([&](BatchFields& f) { f.Status = status; });
    }
    BatchSort(+1, u"StatusStr").Sort(batches);
    std::vector<BatchStatus> order;
    for (const auto& batch : batches)
        order.push_back(batch->Status());
    using enum BatchStatus;
    EXPECT_EQ(order, (std::vector{New, ToRevise, Ready, Active, Closed}));
}

TEST_F(ColumnsTest, TheShootDateIsOnlyShownToAccountsThatHaveThisField) {
    const auto asset = AddAsset([](AssetFields& f) { f.ShootDate = DateTime(2021, 7, 3); });
    EXPECT_EQ(GetText(GetCellValue(ColumnID::AssetShootDateStr, *asset)), "");
    Dbs::Admin().Change(
        [&](AdminFields& f) { f.FieldRestrictions.ByType[asset->APIType()].Fields[FieldDef::CreatedDate] = {}; });
    EXPECT_NE(GetText(GetCellValue(ColumnID::AssetShootDateStr, *asset)), "");
}

} // namespace

} // namespace Velmora
