/*
 * Adds up figures, either asset by asset or from ready-made aggregates, and turns the sums into a
 * page. Averages are calculated only when the page is built, so the order of the additions doesn't
 * matter for them.
 */
#include "previews/SalesSummary.h"

#include "agency/Sales.h"
#include "catalogue/Asset.h"
#include "previews/AssetPreview.h"
#include "runtime/Util.h"

namespace Velmora {

void SalesSummary::Add(const Asset& asset) {
    const SaleAggregate& sales = asset.Sales();
    Downloads += sales.Downloads;
    Royalty += sales.Royalty;
    RecentViews += asset.RecentViews();
    RecentInteractions += asset.RecentInteractions();
    // The comparison adds 0 or 1. Only active assets count here, but the other sums include assets
    // of any status.
    Assets += asset.Status() == AssetStatus::Active;
    SellingAssets += sales.Downloads > 0;
    MasterIDs << asset.MasterID();
}

// An aggregate adds no master IDs, so the sale tables don't get any from this overload.
void SalesSummary::Add(const AssetsSaleAggregate& sales) {
    Downloads += sales.Downloads;
    Royalty += sales.Royalty;
    RecentViews += sales.RecentViews;
    RecentInteractions += sales.RecentInteractions;
    Assets += sales.AssetCount;
    SellingAssets += sales.SellingAssets;
}

// The parameters are values because the coroutine may still need them after its caller has moved
// on.
Task<Html> SalesSummary::BuildPage(Html title, SalesSummary summary, Rates rates) {
    Html page = title.IsEmpty() ? Html() : Preview::Title(title);
    // This checks the whole catalogue. If it has sales but the summary has none, the table appears
    // with zeros.
    if (Dbs::Sales().Count() == 0) {
        Preview::AppendNoStatsData(page);
        co_return page;
    }
    // Without downloads or assets, the result is 0 instead of a division by zero. With 3 selling
    // assets of 12, it's 0.25, shown as 25%.
    const auto per = [](const Decimal& amount, qint64 count) { return count > 0 ? amount / count : Decimal(); };
    const Decimal royalty = summary.Royalty.ToDecimal();
    std::optional<QString> perAsset, sellThrough;
    if (rates == Rates::PerDownloadAndAsset) {
        perAsset = Util::As2DecimalString(per(royalty, summary.Assets));
        sellThrough = Util::AsPercentString(per(summary.SellingAssets, summary.Assets));
    }
    Preview::AppendSalesSummaryTable(page, summary.Downloads, Util::As2DecimalString(royalty),
                                     Util::As2DecimalString(per(royalty, summary.Downloads)), summary.RecentViews,
                                     summary.RecentInteractions, perAsset, sellThrough);
    // The IDs are moved away, so nothing after this line may use them.
    page << co_await AssetPreview::SaleTables(std::move(summary.MasterIDs));
    co_return page;
}

} // namespace Velmora
