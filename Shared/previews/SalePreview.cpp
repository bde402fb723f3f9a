/*
 * Shows either one sale in full or the totals of several. For one sale, the page gets a title, a
 * picture and a list of details, with an explanation in between if it's a DACS payment. For
 * several, the amounts are added up and the rates averaged in time slices, and the finished
 * section is returned instead of being appended to a page.
 */
#include "previews/SalePreview.h"

#include "agency/Sale.h"
#include "catalogue/Asset.h"
#include "previews/AssetPreview.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

// If the sale has no asset to show, an icon and the master ID take the place of the picture.
Html SalePicture(const Sale& sale) {
    if (const auto asset = sale.Asset())
        return AssetPreview::ConstructImageTag(*asset, ImgSize::Small, true);
    return Html::Format(R"(<span class="no-picture">{}{}</span>)",
                        Preview::Icon(sale.IsDACS() ? QStringView(u"Statements") : u"Assets"), sale.AssetMasterID());
}

} // namespace

void SalePreview::AppendSingleInfo(Html& page, const std::shared_ptr<Sale>& sharedSale) {
    using enum Phrase;
    // The qualified name always means the class, whatever names `using enum Phrase` brings into
    // this scope.
    const Velmora::Sale& sale = *sharedSale;
    const QString date = Util::GetSmartDateString(sale.Data().SalesDate);
    page << Preview::Title(Html::Format("{} · {}", date, sale.GrossRoyaltyStr()))
         << Preview::MainPicture(SalePicture(sale), true);
    if (sale.IsDACS())
        page << Preview::Section(CollectiveLicensingPayment, Preview::Paragraph(CollectiveLicensingExplained));

    // Each row has a caption, a tooltip and a value, and the order here is the order on the page.
    // A sale that isn't exclusive has an empty value in that row, not a "no" icon.
    const std::tuple<Phrase, Phrase, Html> rows[] = {
        {SaleAssetIDInfo, SaleAssetIDInfo, sale.AssetMasterID()},
        {SaleAssetType, SaleAssetType, sale.AssetTypeStr()},
        {Type, TypeOfSale, sale.TypeStr()},
        {Month, RoyaltyMonth, sale.RoyaltyMonthStr()},
        {Sold, DateOfSale, date},
        {AssetUploadedColumn, UploadDateOfAsset, Util::GetSmartDateString(sale.UploadDate())},
        {GrossRoyalty, GrossRoyaltyOfSale, Preview::ExactAmount(sale.Data().GrossRoyalty.ToDecimal())},
        {LicenseFee, LicenseFeeOfSale, Preview::ExactAmount(sale.Data().LicenseFee.ToDecimal())},
        {Rate, RoyaltyRate, sale.RoyaltyRateStr()},
        {Invoice, InvoiceNumber, sale.Data().InvoiceNumber},
        {CollectionColumn, CollectionName, sale.CollectionStr()},
        {SaleExclusive, SoldWithExclusiveLicense, sale.Data().Exclusive ? Preview::OkorNotIcon(true) : Html()},
        {Region, RegionOfSale, sale.RegionStr()},
        {ProductType, ProductType, sale.ProductTypeStr()},
        {Agent, Agent, sale.Agent()},
        {Rights, TerritoryAndDurationOfRights, sale.RightsTerritoryDuration()},
        {Site, SiteThatMadeSale, sale.SiteStr()},
        {SaleContractID, SaleContractIDInfo, sale.ContractID()},
        {Phrase::Country, CountryOfSale, sale.CountryStr()},
        {USState, USStateOfSale, sale.USStateStr()},
        {Territory, TerritoryInfo, sale.Territory()},
        {Usage, AllowedUsage, sale.RightsUsage()},
    };
    Html detailRows;
    for (const auto& [caption, toolTip, value] : rows)
        detailRows << Preview::DetailRow(caption, value, toolTip);
    page << Preview::Section(Summary, Preview::DetailList(detailRows));
}

// The list is taken by value, so the coroutine keeps its own handle to it while it's suspended. It
// must not be empty, because the average rate is divided by its size.
Task<Html> SalePreview::MultiInfo(SharedList<Sale> sales) {
    Money royalty, fee;
    qint64 hundredthsOfPercents = 0;
    // The lambda changes local variables by reference. They live in the coroutine's frame, so they
    // stay valid between the slices.
    co_await ForEachInTimeSlices(sales, [&](const auto& sale) {
        royalty += sale->Data().GrossRoyalty;
        fee += sale->Data().LicenseFee;
        hundredthsOfPercents += sale->Data().RoyaltyRate;
    });
    const auto amount = [](Money sum) { return Preview::ExactAmount(sum.ToDecimal()); };
    // Rates are in hundredths of a percent, so 10,000 turns them into a fraction. Two sales with
    // 2000 and 4000 give 6000 / 20,000 = 0.3, which is 30%. Each sale has the same weight, however
    // high its royalty is.
    const Decimal rate = Decimal(hundredthsOfPercents) / (qint64(sales->size()) * 10'000);
    co_return Preview::Section(
        Phrase::Summary,
        Preview::WrapSummaryNumbersInList(
            Preview::SummaryNumber(Phrase::GrossRoyalty, amount(royalty), Phrase::GrossRoyaltyOfSale)
            << Preview::SummaryNumber(Phrase::LicenseFee, amount(fee), Phrase::LicenseFeeOfSale)
            << Preview::SummaryNumber(Phrase::RoyaltyRate, Util::AsPercentString(rate), Phrase::RoyaltyRate)));
}

} // namespace Velmora
