/*
 * Invents five years of licence sales and one statement for each month. Sales pick a published
 * asset, a kind of deal and a buyer at random, and their fees and royalties are summed while they
 * are created. The month's statement is stored after its sales, with totals taken from these sums,
 * so both always agree. Assets must be stored before, since sales refer to them by master ID.
 */
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "runtime/Dbs.h"
#include "support/SampleCatalogue.h"

namespace Velmora {

namespace {

constexpr int MonthCount = 60;

/// A way in which licences are sold, with the lowest and the highest fee in dollars.
struct Deal {
    SaleProductType product;
    SaleSite site;
    SaleCollection collection;
    // Must be less than `maxFee`, because the difference limits a random number. The highest fee
    // that occurs is one cent below `maxFee`.
    int minFee;
    int maxFee;
    const char* usage = "";
    const char* agent = "";
};

/// Each sale gets a random one of these, so half of the sales belong to subscriptions.
constexpr Deal Deals[] = {
    {SaleProductType::SubscriptionEnterprise, SaleSite::Quarrin, SaleCollection::TalliskPlus, 2, 18},
    {SaleProductType::SubscriptionYearly, SaleSite::Quarrin, SaleCollection::TalliskPlus, 1, 9},
    {SaleProductType::Premium, SaleSite::Quarrin, SaleCollection::TalliskPlus, 9, 120, "Web, one year"},
    {SaleProductType::SubscriptionTeam, SaleSite::Quarrin, SaleCollection::TalliskPlus, 1, 12},
    {SaleProductType::Premium, SaleSite::Quarrin, SaleCollection::Northlight, 20, 240, "Brochure, 5,000 copies"},
    {SaleProductType::SubscriptionBusiness, SaleSite::Lumbre, SaleCollection::None, 1, 6},
    {SaleProductType::CreditsLarge, SaleSite::Lumbre, SaleCollection::None, 8, 30},
    {SaleProductType::SubscriptionTeam, SaleSite::Quarrin, SaleCollection::TalliskPlus, 1, 12},
    {SaleProductType::PartnerSale, SaleSite::PartnerPortal, SaleCollection::TalliskPlus, 15, 90, "Editorial, one issue",
     "Lantern Press Images"},
    {SaleProductType::CustomLicence, SaleSite::Quarrin, SaleCollection::Northlight, 250, 900, "Book cover, Europe"},
    {SaleProductType::SubscriptionMonthly, SaleSite::Lumbre, SaleCollection::None, 1, 4},
    {SaleProductType::Education, SaleSite::Vornhall, SaleCollection::TalliskPlus, 5, 40, "School book, second edition"},
};

/// The buyers' countries. Each sale gets a random one, so countries that are listed several times buy more.
constexpr const char* Buyers[] = {"US", "DE", "US", "GB", "FR", "US", "NL", "JP", "US", "CA", "US",
                                  "AU", "ES", "IT", "SE", "US", "BR", "KR", "CH", "DK", "PL", "IN"};

// Returns one index per entry of Buyers, in the same order, so that MakeSales can use one position
// for both lists.
std::vector<qint16> FindTerritories() {
    std::vector<qint16> territories;
    for (const char* code : Buyers) {
        const Country* country = Refs::Countries().GetForIsoCode(code);
        // Buyers in the US also need a state. The list's size is the position of the current
        // entry, so the entries at 0, 2 and 5 get the states 0, 6 and 15. Other countries have
        // none.
        const Country* state =
            country == Refs::UnitedStates() ? Refs::USStates()[qsizetype(3 * territories.size()) % 50] : nullptr;
        territories.push_back(Refs::GetUnifiedCountryStateIndex(country, state));
    }
    return territories;
}

} // namespace

void SampleCatalogue::MakeSales() {
    // Without sales, there are no statements either, and no random numbers are drawn.
    if (sizes_.sales == 0)
        return;
    std::vector<QString> soldMasterIDs;
    for (const QUuid& id : assets_)
        if (const QString masterID = Dbs::Assets()[id]->MasterID(); !masterID.isEmpty())
            soldMasterIDs.push_back(masterID);
    // A catalogue with a single batch has no published assets. Sell one that isn't in the catalogue, which also happens
    // with real statements.
    if (soldMasterIDs.empty())
        soldMasterIDs.push_back(QStringLiteral("1000000000"));
    const auto territories = FindTerritories();
    for (int month = 0; month < MonthCount; ++month) {
        // Drawn first, because the sales store it before the statement itself exists.
        const QUuid statementID = NewID();
        const DateTime period = DateTime(2016, 1, 1).AddMonths(month);
        // Spreads the remainder over the first months. A million sales give 16,667 in each of the
        // first 40 months and 16,666 in the other 20. With fewer than 60 sales, the later months
        // get a statement without items.
        const int count = sizes_.sales / MonthCount + (month < sizes_.sales % MonthCount ? 1 : 0);
        // Start at zero for each month. The buyer's region decides which of the two royalty sums a
        // sale adds to.
        Money royaltyUS, royaltyNonUS, fees;
        for (int i = 0; i < count; ++i) {
            auto fields = std::make_shared<SaleFields>();
            const Deal& deal = Deals[Random(int(std::size(Deals)))];
            const int buyer = Random(int(std::size(Buyers)));
            fields->StatementID = statementID;
            // Adds 0 to 27 days to the first of the month, so the sale stays within its month,
            // even in February.
            fields->SalesDate = period.AddDays(Random(28));
            // Prefer the first assets, since a few assets usually make most of the sales.
            const double position = std::pow(double(Random(1'000'000)) / 1'000'000, 3);
            // The cube keeps the position below 1, so the index is in range. Half of the draws are
            // below 0.5 and land in the first eighth of the list, as 0.5 cubed is 0.125.
            fields->AssetMasterID = soldMasterIDs[size_t(position * double(soldMasterIDs.size()))];
            fields->AssetType = AssetType::Photo;
            // Leaves room for 100,000 sales a month before numbers would repeat in the next one.
            fields->InvoiceNumber = QString::number(20'000'000 + month * 100'000 + i);
            // Works in whole cents, each 1000 units. With fees from 2 to 18 dollars and a draw of
            // 350, the fee is 200 + 350 = 550 cents, or 550,000 units, and the royalty is a fifth
            // of that, 110,000 units.
            fields->LicenseFee =
                Money::FromUnits(1000 * (100 * qint64(deal.minFee) + Random(100 * (deal.maxFee - deal.minFee))));
            fields->GrossRoyalty = Money::FromUnits(fields->LicenseFee.Units() / 5);
            fields->RoyaltyRate = 2000;
            // The string_view makes this compare the characters. Two plain pointers would be
            // compared by address.
            fields->Region = Buyers[buyer] == std::string_view("US") ? SaleRegion::US : SaleRegion::NonUS;
            fields->Territory = territories[buyer];
            fields->ProductType = deal.product;
            fields->Site = deal.site;
            fields->Collection = deal.collection;
            // Deals without a usage or an agent leave these fields at their defaults.
            if (*deal.usage)
                fields->RightsUsage = QString(deal.usage);
            if (*deal.agent)
                fields->Agent = QString(deal.agent);
            (fields->Region == SaleRegion::US ? royaltyUS : royaltyNonUS) += fields->GrossRoyalty;
            fees += fields->LicenseFee;
            Dbs::Sales().AddOrUpdate(std::make_shared<Sale>(std::move(fields)));
        }

        const auto statement = std::make_shared<Statement>();
        statement->Change([&](StatementFields& f) {
            f.ID = statementID;
            f.Status = StatementStatus::Imported;
            f.Period = period;
            f.ContactID = "C-20815";
            f.ContractID = "4711";
            f.ContractName = "Ada Veldkamp";
            f.ItemCount = count;
            f.FileOrigPath = "/home/ada/Downloads/royalties-" + statement->PeriodStr() + ".txt";
            // The 25th of the following month. The statement is added 1 to 4 days later.
            f.RoyaltyPayDate = period.AddMonths(1).AddDays(24);
            f.AddedAt = f.RoyaltyPayDate.AddDays(1 + month % 4);
            f.US_Gross = royaltyUS.ToDecimal();
            f.NonUS_Gross = royaltyNonUS.ToDecimal();
            // Only US royalties have deductions. With 100 from the US and 200 from elsewhere, 15
            // are deducted, the US net is 85, the total gross 300 and the total net 285. Each line
            // uses results of the ones above, so their order matters.
            f.US_Deductions = f.US_Gross * Decimal::FromLiteral("0.15");
            f.US_Net = f.US_Gross - f.US_Deductions;
            f.NonUS_Net = f.NonUS_NetEarnings = f.NonUS_Gross;
            f.Totals_Gross = f.Actual_GrossRoyalty = f.US_Gross + f.NonUS_Gross;
            f.Totals_Deductions = f.US_Deductions;
            f.Totals_NetEarnings = f.Totals_NetPayment = f.ContributorsNetPayment = f.Totals_Gross - f.US_Deductions;
            f.Actual_LicenseFee = fees.ToDecimal();
        });
        Dbs::Statements().AddOrUpdate(statement);
    }
}

} // namespace Velmora
