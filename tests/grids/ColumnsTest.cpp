/*
 * Checks what the columns of the lists show for a record, and in which order a sort by a column
 * puts the records. The tests build records, read single cells with GetCellValue and compare them
 * with the expected CellValue. Columns that use only a record's own fields are tested with a
 * record on the stack. Sums over sales or over a batch need records in the collections of Dbs,
 * which the fixture's helpers add. Sales count only once AggregateAssetSales has finished, so a
 * test that adds sales must wait for it before it reads a cell.
 */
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

// The directions that AssetSort and BatchSort take.
constexpr int Ascending = +1;
constexpr int Descending = -1;

class ColumnsTest : public TestWorld {
protected:
    // Runs `edit` before the asset is added, so the asset already has its batch and its IDs when
    // it enters the catalogue.
    template <typename Edit>
    static std::shared_ptr<Asset> AddAsset(Edit edit) {
        auto asset = std::make_shared<Asset>();
        asset->Change(edit);
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    // Adds one sale with a statement of its own. It doesn't update the sums, so the caller must
    // run AggregateAssetSales after the last sale.
    static void AddSale(const QString& masterID, const char* royalty, SaleRegion region) {
        static int invoice = 0;
        auto statement = std::make_shared<Statement>();
        Dbs::Statements().AddOrUpdate(statement);
        auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.StatementID = statement->ID();
            f.AssetMasterID = masterID;
            // The amount is given as text because a double can't hold 1.005 exactly. It would be
            // slightly less, and the tests of rounding need an exact half cent.
            f.GrossRoyalty = Money(Decimal::FromLiteral(royalty));
            f.SalesDate = DateTime(2021, 7, 3);
            // The counter is static, so sales with the same asset and date still differ in their
            // invoice number, also across tests in one process.
            f.InvoiceNumber = QString::number(++invoice);
            f.Region = region;
        });
        Dbs::Sales().AddOrUpdate(sale);
    }

    /// Adds a published asset. The agency has sold it twice: in the USA for $1.005, and elsewhere for $2.50.
    static std::shared_ptr<Asset> AddSoldAsset(const std::shared_ptr<Batch>& batch) {
        // Two sales in 61 days, which is about two months, make the 1.00 downloads per month that
        // a test below expects.
        constexpr int DaysOfTwoMonths = 61;
        const auto asset = AddAsset([&](AssetFields& f) {
            f.BatchID = batch->ID();
            // The sales below find the asset by this MasterID. The IDs are fixed, so a second call
            // in the same test would add another asset with the same ones.
            f.MasterID = "12";
            f.KRTID = "1";
            f.Status = AssetStatus::Active;
            // Counted back from now, so the figures per month stay the same whenever the tests
            // run.
            f.RawUploadedAt = DateTime::UtcNow().AddDays(-DaysOfTwoMonths);
        });
        AddSale("12", "1.005", SaleRegion::US);
        AddSale("12", "2.5", SaleRegion::NonUS);
        WaitFor(Dbs::Sales().AggregateAssetSales());
        return asset;
    }

    // The asset has no MasterID that a sale could name. It also isn't Active, so it doesn't count
    // as published until a test changes its status.
    static std::shared_ptr<Asset> AddUnsoldAsset(const std::shared_ptr<Batch>& batch) {
        return AddAsset([&](AssetFields& f) { f.BatchID = batch->ID(); });
    }

    // Returns an empty text for a value of another kind too, so an empty cell and an empty text
    // both equal "".
    static QString GetText(const CellValue& value) {
        const auto* text = std::get_if<QString>(&value);
        return text ? *text : QString();
    }
};

/// True if a list can draw this value in a column of this type.
bool CanBeDrawn(const CellValue& value, ColumnType type) {
    // An empty cell is fine in a list, except in a column of numbers, which must give a number
    // such as 0 even for an empty record.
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
    // A type without a case above fails the check, so a new ColumnType needs its own case here.
    default:
        return false;
    }
}

/// Checks all columns of one kind of record, and adds them to `seen`.
template <typename T>
void CheckColumns(const T& record, std::set<ColumnID>& seen) {
    for (const auto& column : Columns<T>::All()) {
        const auto* definition = ColumnDefs::Find(column.ID);
        // This leaves the function, because the next lines use the definition. The caller still
        // goes on with the next kind of record.
        ASSERT_TRUE(definition) << int(column.ID);
        EXPECT_TRUE(CanBeDrawn(column.Value(record).ToCellValue(), definition->Type)) << int(column.ID);
        // Looks the column up by its name. If two columns of a record share a name, the lookup
        // can't return both, so the check fails for one of them.
        EXPECT_EQ(Columns<T>::Find(definition->Property)->ID, column.ID) << "two columns have the same name";
        // `seen` is shared by the calls for the different kinds of records, so an ID that an
        // earlier kind has used isn't inserted again, and `second` is false.
        EXPECT_TRUE(seen.insert(column.ID).second) << "two kinds of records have column " << int(column.ID);
        // The key itself doesn't matter here. The call shows that an empty record can be sorted
        // without a crash or a reported failure.
        column.GetSortKey(record);
    }
}

TEST_F(ColumnsTest, EveryColumnShowsAValueOfItsTypeEvenForAnEmptyRecord) {
    std::set<ColumnID> checkedColumns;
    CheckColumns(Asset(), checkedColumns);
    CheckColumns(Batch(), checkedColumns);
    CheckColumns(Board(), checkedColumns);
    CheckColumns(Brief(), checkedColumns);
    CheckColumns(HistoryItem(HistoryItemType::Upload), checkedColumns);
    CheckColumns(Release(), checkedColumns);
    CheckColumns(Review(), checkedColumns);
    CheckColumns(Sale(), checkedColumns);
    CheckColumns(Statement(), checkedColumns);
    CheckColumns(Term(), checkedColumns);
    // The opposite check: CheckColumns finds columns without a definition, and this loop finds
    // definitions that no record uses.
    for (const ColumnBase& column : ColumnDefs::All())
        EXPECT_TRUE(checkedColumns.contains(column.ID)) << "no kind of record has column " << int(column.ID);
    // A column may report a failure and still return a value that can be drawn, which the checks
    // above would accept.
    EXPECT_TRUE(Events().empty()) << "the program has reported a failure";
}

TEST_F(ColumnsTest, AColumnThatARecordDoesNotHaveIsEmpty) {
    EXPECT_EQ(GetCellValue(ColumnID::AssetTitle, Batch()), CellValue()) << "a batch shows the title of an asset";
}

TEST_F(ColumnsTest, TimesOfThePortalAreShownInLocalTime) {
    // The portal's times are in UTC. The tests run in the time zone of Amsterdam, where the next day has already begun.
    const DateTime lateInTheEvening(2021, 7, 31, 22, 30);
    // Amsterdam has summer time in July, two hours ahead of UTC, so 22:30 on July 31 is 00:30 on
    // August 1.
    const QDate nextDay(2021, 8, 1);
    Batch batch;
    batch.Change([&](BatchFields& f) { f.KRTCreatedAt = lateInTheEvening; });
    Review review;
    review.Change([&](ReviewFields& f) { f.UpdatedAt = lateInTheEvening; });
    const auto getDay = [](const CellValue& value) { return std::get<DateTime>(value).Date(); };
    EXPECT_EQ(getDay(GetCellValue(ColumnID::BatchCreatedAt, batch)), nextDay);
    EXPECT_EQ(getDay(GetCellValue(ColumnID::ReviewUpdatedAt, review)), nextDay);
    constexpr int DaysUntilPortalClosesBatch = 90;
    // The batch has no other date than its creation, so the closing day is counted from that:
    // August 1 plus 90 days is October 30.
    EXPECT_EQ(getDay(GetCellValue(ColumnID::BatchClosesAt, batch)), nextDay.addDays(DaysUntilPortalClosesBatch));
}

TEST_F(ColumnsTest, AnAssetShowsItsDownloadsAndRoyalties) {
    // The agency has sold the asset in the USA for $1.005, and elsewhere for $2.50. Sums are rounded to whole cents,
    // and halves to the even cent.
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto asset = AddSoldAsset(batch);
    EXPECT_EQ(GetCellValue(ColumnID::AssetDownloads, *asset), CellValue(2));
    EXPECT_EQ(GetCellValue(ColumnID::AssetDownloadsUS, *asset), CellValue(1));
    // 1.005 + 2.5 = 3.505, which lies halfway between 3.50 and 3.51. The even cent is 3.50, while
    // rounding halves up would give 3.51.
    EXPECT_EQ(GetCellValue(ColumnID::AssetRoyaltyStr, *asset), CellValue("3.50"));
    EXPECT_EQ(GetCellValue(ColumnID::AssetRoyaltyNonUSStr, *asset), CellValue("2.50"));
    const auto royaltyPerDownload = ColumnID::AssetRPDStr;
    // 3.505 / 2 = 1.7525, rounded to 1.75.
    EXPECT_EQ(GetCellValue(royaltyPerDownload, *asset), CellValue("1.75"));
    EXPECT_EQ(GetCellValue(ColumnID::AssetLastDownloadedAt, *asset), CellValue(DateTime(2021, 7, 3)));
    // Without a sale the cell must be empty and not show some default date.
    EXPECT_EQ(GetCellValue(ColumnID::AssetLastDownloadedAt, *AddUnsoldAsset(batch)), CellValue());
}

TEST_F(ColumnsTest, ABatchShowsTheSalesOfItsAssets) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    AddUnsoldAsset(batch);
    // A batch without sales shows a zero amount, not an empty cell.
    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyStr, *batch), CellValue("0.00"));
    // The agency has sold this asset twice in two months, for $3.505.
    const auto asset = AddSoldAsset(batch);
    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyStr, *batch), CellValue("3.50"));
    EXPECT_EQ(GetCellValue(ColumnID::BatchDownloadsPerMonthStr, *batch), CellValue("1.00"));
    // The other asset has no sales, so the batch must show the same amount per month as the sold
    // asset alone.
    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyPerMonthStr, *batch),
              GetCellValue(ColumnID::AssetRoyaltyPerMonthStr, *asset));
}

TEST_F(ColumnsTest, ABatchShowsWhichShareOfItsPublishedAssetsHasBeenSold) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto soldAsset = AddSoldAsset(batch), unsoldAsset = AddUnsoldAsset(batch);
    const auto publishedAssets = ColumnID::BatchActiveCount, soldShare = ColumnID::BatchSTRStr;
    EXPECT_EQ(GetCellValue(publishedAssets, *batch), CellValue(1));
    // One sold asset of one published asset. The unsold one doesn't lower the share, because it
    // isn't published yet.
    EXPECT_EQ(GetCellValue(soldShare, *batch), CellValue("100%"));
    // The share has been read before, so this also checks that a later change of status reaches
    // the batch: now one of two published assets is sold.
    unsoldAsset->SetStatusAndNotify(AssetStatus::Active);
    EXPECT_EQ(GetCellValue(soldShare, *batch), CellValue("50%"));
}

TEST_F(ColumnsTest, TheRoyaltiesOfABatchDoNotIncludeDeletedAssets) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto soldAsset = AddSoldAsset(batch);
    // Makes sure that the sales did count before the deletion. Otherwise the 0.00 below would
    // prove nothing.
    ASSERT_EQ(GetCellValue(ColumnID::BatchRoyaltyStr, *batch), CellValue("3.50"));
    // The sales aren't aggregated again after this, so the batch's sum must drop without that
    // step.
    soldAsset->Delete();
    EXPECT_EQ(GetCellValue(ColumnID::BatchRoyaltyStr, *batch), CellValue("0.00"));
}

TEST_F(ColumnsTest, ABatchAddsUpTheChangesOfTheViewsOfItsAssets) {
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto addAsset = [&](int viewChanges) {
        return AddAsset([&](AssetFields& f) {
            f.BatchID = batch->ID();
            f.Statistics.Edit().ViewChanges = viewChanges;
        });
    };
    const auto popular = addAsset(+3);
    addAsset(-8);
    EXPECT_EQ(GetCellValue(ColumnID::AssetViewChangesStr, *popular), CellValue("+3"));
    // 3 - 8 = -5. The text has a sign in both directions, as the "+3" above shows.
    EXPECT_EQ(GetCellValue(ColumnID::BatchViewChangesStr, *batch), CellValue("-5"));
}

TEST_F(ColumnsTest, AnIconShowsTheTypeOfAnAsset) {
    Asset asset;
    asset.Change([](AssetFields& f) { f.Type = AssetType::EditorialVideo; });
    EXPECT_EQ(GetCellValue(ColumnID::AssetTypeImg, asset), CellValue(CellIcon{"TypeEditorialVideo"}));
}

TEST_F(ColumnsTest, ABulletMarksAnAssetWithEditsThatThePortalDoesNotHaveYet) {
    Asset asset;
    asset.Change([](AssetFields& f) { f.Status = AssetStatus::Active; });
    EXPECT_EQ(GetCellValue(ColumnID::AssetStockDirtyImg, asset), CellValue());
    const bool hasUnsentEdits = true;
    asset.SetStockDirty(hasUnsentEdits);
    EXPECT_EQ(GetCellValue(ColumnID::AssetStockDirtyImg, asset), CellValue(CellIcon{"Bullet"}));
}

TEST_F(ColumnsTest, AnIconShowsOnWhichSitesAnAssetIsPublished) {
    Asset asset;
    asset.Change([](AssetFields& f) { f.Status = AssetStatus::Active; });
    EXPECT_EQ(GetCellValue(ColumnID::AssetPublishedImg, asset), CellValue(CellIcon{"Unknown"}))
        << "no sync has asked the sites yet";
    const bool isKnown = true;
    asset.SetPublishedValid(isKnown);
    // An empty cell means that the asset is known to be on neither site. That differs from the
    // icon "Unknown", which means that nobody has asked yet.
    EXPECT_EQ(GetCellValue(ColumnID::AssetPublishedImg, asset), CellValue());
    asset.SetPublishedLUMBRE(true);
    asset.SetPublishedQUARRIN(true);
    EXPECT_EQ(GetCellValue(ColumnID::AssetPublishedImg, asset), CellValue(CellIcon{"LBR_QRN"}));
}

TEST_F(ColumnsTest, AssetsWithTenOrMoreErrorsHaveTheSameIcon) {
    // The icon of an asset shows the number of its errors, up to 10.
    EXPECT_TRUE(Icons::ForErrorCount(0).isEmpty());
    // 10 is the first number with the shared icon, and 14 lies beyond it. Without errors the name
    // is empty, so there is no icon.
    EXPECT_EQ(Icons::ForErrorCount(10), u"Errors10");
    EXPECT_EQ(Icons::ForErrorCount(14), u"Errors10");
}

TEST_F(ColumnsTest, AssetsAreSortedByTheValuesOfAColumn) {
    // Assets without a value come first. That includes 0 changes, because the list shows nothing for them.
    std::vector<std::shared_ptr<Asset>> assets;
    const auto add = [&](const char* title, const char* masterID, const char* krtID, qint32 viewChanges,
                         const char* city) {
        assets.push_back(std::make_shared<Asset>());
        assets.back()->Change([&](AssetFields& f) {
            f.Title = title;
            f.MasterID = masterID;
            f.KRTID = krtID;
            f.Statistics.Edit().ViewChanges = viewChanges;
            f.Details.Edit().City = city;
        });
    };
    // As texts, "10" would come before "9", so the MasterIDs show whether IDs are compared as
    // numbers. The KRTID 5000000000 doesn't fit in 32 bits, but must still sort as a number,
    // before "x". The order of these calls, b, A, ä, is what the cases without a column expect
    // back.
    add("b", /*masterID*/ "10", /*krtID*/ "5000000000", /*viewChanges*/ 0, "Oslo");
    add("A", /*masterID*/ "9", /*krtID*/ "", /*viewChanges*/ -4, "Bergen");
    add("ä", /*masterID*/ "", /*krtID*/ "x", /*viewChanges*/ 2, "Århus");

    const struct {
        const char* label;
        const char* column;
        int direction;
        /// The titles of the sorted assets. Each is a single letter.
        const char* titles;
    } cases[] = {
        {.label = "texts in the order of the user's language",
         .column = "Title",
         .direction = Ascending,
         .titles = "Aäb"},
        {.label = "texts, reversed", .column = "Title", .direction = Descending, .titles = "bäA"},
        {.label = "IDs by their number, a missing one first",
         .column = "MasterID",
         .direction = Ascending,
         .titles = "äAb"},
        {.label = "pictures by the same ID", .column = "Thumb", .direction = Ascending, .titles = "äAb"},
        {.label = "IDs, one that isn't a number last", .column = "KRTID", .direction = Ascending, .titles = "Abä"},
        {.label = "changes, 0 first and then -4", .column = "ViewChangesStr", .direction = Ascending, .titles = "bAä"},
        {.label = "details", .column = "City", .direction = Ascending, .titles = "äAb"},
        {.label = "no column, because its name begins with a capital letter, so the order stays",
         .column = "title",
         .direction = Ascending,
         .titles = "bAä"},
        {.label = "no column, so the order stays", .column = "", .direction = Descending, .titles = "bAä"},
    };

    // The order of texts depends on the default locale, so it's set before the sorts. English puts
    // ä between A and b, and Århus before Bergen, whereas Danish puts Å at the end of the
    // alphabet.
    QLocale::setDefault(QLocale("en_US"));
    for (const auto& [label, column, direction, titles] : cases) {
        // Each case sorts a fresh copy, so it starts from the original order and not from the
        // result of the case before it.
        auto sorted = assets;
        AssetSort(direction, QString(column)).Sort(sorted);
        QString sortedTitles;
        for (const auto& asset : sorted)
            sortedTitles += asset->Title();
        EXPECT_EQ(sortedTitles.toStdString(), titles) << label;
    }
    // The default locale belongs to the whole process, so it would also affect later tests.
    QLocale::setDefault(QLocale::c());
}

TEST_F(ColumnsTest, SortingBatchesByStatusPutsUnfinishedOnesFirst) {
    std::vector<std::shared_ptr<Batch>> batches;
    // Makes one batch for each member of the enum. A new status therefore fails this test until
    // its place is added to the expected order.
    for (const auto& [status, name] : EnumMembers<BatchStatus>) {
        batches.push_back(std::make_shared<Batch>());
        batches.back()->Change([&](BatchFields& f) { f.Status = status; });
    }
    BatchSort(Ascending, u"StatusStr").Sort(batches);
    std::vector<BatchStatus> sorted;
    for (const auto& batch : batches)
        sorted.push_back(batch->Status());
    using enum BatchStatus;
    // The order follows the progress of a batch, although the column holds text. Sorted by these
    // names, Active would come first.
    EXPECT_EQ(sorted, (std::vector{New, ToRevise, Ready, Active, Closed}));
}

TEST_F(ColumnsTest, TheShootDateIsOnlyShownToAccountsThatHaveThisField) {
    // The asset has a date from the start, so the empty cell below is due to the missing rule for
    // the field and not to missing data.
    const auto asset = AddAsset([](AssetFields& f) { f.ShootDate = DateTime(2021, 7, 3); });
    EXPECT_EQ(GetText(GetCellValue(ColumnID::AssetShootDateStr, *asset)), "");
    // The portal calls this field "created date".
    Dbs::Admin().Change(
        [&](AdminFields& f) { f.FieldRestrictions.ByType[asset->APIType()].Fields[FieldDef::CreatedDate] = {}; });
    // Checks only that a text appears, so the format of the date doesn't matter here.
    EXPECT_NE(GetText(GetCellValue(ColumnID::AssetShootDateStr, *asset)), "");
}

} // namespace

} // namespace Velmora
