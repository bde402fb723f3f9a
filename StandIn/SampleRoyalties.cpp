/*
 * Makes up the royalty statement of one account for one month. The number of sales, and then
 * licence, buyer, work, fee and day of each sale, come from a random generator that is seeded with
 * month and site, so the same portfolio leads to the same statement again. All sales are drawn
 * before the first is added to the text, because each also carries the month's totals. Amounts are
 * calculated in whole cents and formatted last.
 */
#include "StandIn/SampleRoyalties.h"

#include "StandIn/SampleStatement.h"
#include "StandIn/services/SimulatedAccounting.h"

#include <QRandomGenerator>

#include <cmath>

namespace Velmora {

namespace {

/// A type of licence that customers buy. The fees are in dollars.
struct LicenseType {
    /// How many of a hundred sales have this type.
    int salesPercent;
    const char* product;
    /// The site that sells the licence. Null means the site of the contributor's account: Quarrin or Lumbre.
    const char* site;
    // Whole dollars. The upper limit itself is never reached: 1 to 6 means 1.00 to 5.99.
    int minFee, maxFee;
    int royaltyPercent = 25;
    // If this is empty, the sale's territory and duration stay empty too.
    const char* usage = "";
    const char* agent = "";
};

// The percentages must add up to 100, because GetLicenseType searches without checking for the end
// of the table.
constexpr LicenseType LicenseTypes[] = {
    {34, "Subscription Monthly", nullptr, 1, 6},
    {20, "Subscription Yearly", "quarrin.example", 1, 9, 20},
    {12, "Subscription Team", nullptr, 2, 14},
    {11, "Credits Large", nullptr, 8, 30, 30},
    {8, "Credits Small", nullptr, 3, 12, 30},
    {8, "Premium", "quarrin.example", 9, 120, 20, "Web, one year"},
    {3, "Single Licence", "Partner Portal", 15, 90, 20, "Editorial, one issue", "Lantern Press Images"},
    {2, "Single Licence", "Vornhall", 5, 40, 15, "School book, second edition"},
    {1, "Extended Licence", nullptr, 90, 260, 35, "Prints for resale"},
    {1, "Custom Licence", "quarrin.example", 250, 700, 25, "Book cover, Europe"},
};

/// The countries and US states of the buyers. The first ones buy most. As in real statements, only the names of states
/// are in lower case.
constexpr const char* Buyers[] = {
    "california", "Germany",  "new york",  "United Kingdom", "France",        "texas",   "Netherlands", "Japan",
    "Canada",     "illinois", "Australia", "Spain",          "Italy",         "Sweden",  "washington",  "Switzerland",
    "florida",    "Brazil",   "Norway",    "Denmark",        "massachusetts", "Poland",  "India",       "colorado",
    "Austria",    "Mexico",   "Belgium",   "New Zealand",    "South Africa",  "Finland",
};

/// The number of sales in each month, from January to December, in percent of an average month.
constexpr int SalesPercentByMonth[] = {95, 105, 125, 115, 105, 90, 75, 78, 110, 120, 112, 70};

constexpr int USTaxPercent = 15;
/// A licence for a video costs this many times as much as one for a photo.
constexpr int ClipPriceFactor = 3;

// Subtracts the shares one by one until the rest is negative. For 60, the rests are 26, 6 and -6,
// which selects the third type. `percentile` must be from 0 to 99.
const LicenseType& GetLicenseType(int percentile) {
    const LicenseType* license = LicenseTypes;
    while ((percentile -= license->salesPercent) >= 0)
        ++license;
    return *license;
}

const char* GetAssetTypeName(const PublishedWork& work) {
    return work.isVideo ? "Video" : work.isIllustration ? "Illustration" : "Photo";
}

// On Quarrin, the master ID decides, so a work is in the same collection in every statement. On
// Lumbre, a video is recognized first, and `isTallisk` takes precedence over an illustration.
const char* GetCollection(const PublishedWork& work) {
    constexpr const char* QuarrinCollections[] = {"Driftwood", "Northlight", "Driftwood", "Open Road", "Saltmarsh"};
    if (work.site == AgencySite::Quarrin)
        return QuarrinCollections[work.masterID.toULongLong() % std::size(QuarrinCollections)];
    if (work.isVideo)
        return work.isTallisk ? "TalliskPlus Motion" : "Tallisk Motion";
    return work.isTallisk ? "TalliskPlus" : work.isIllustration ? "Brisel Drawings" : "Lumbre";
}

// Turns 1205 into "12.05". It also serves for rates, where 25 percent becomes "0.25". The number
// must not be negative, or the remainder would bring its own sign.
QString FormatHundredths(qint64 cents) {
    return QStringLiteral("%1.%2").arg(cents / 100).arg(cents % 100, 2, 10, QChar('0'));
}

SampleStatement::Cells MakeTotals(qint64 usCents, qint64 otherCents) {
    // Only sales to the US are taxed, and fractions of a cent are dropped. With 10.00 from the US
    // and 5.00 from elsewhere, the tax is 1.50 and the net payment 13.50.
    const qint64 tax = usCents * USTaxPercent / 100;
    SampleStatement::Cells cells;
    const auto set = [&](std::initializer_list<const char*> columns, qint64 cents) {
        for (const char* column : columns)
            cells[column] = FormatHundredths(cents);
    };
    set({"US_Gross", "US_ContributorsShare"}, usCents);
    set({"US_Deductions", "Totals_Deductions"}, tax);
    set({"US_Net", "US_NetPayment", "US_NetPaymentInCurrency"}, usCents - tax);
    set({"NonUS_Gross", "NonUS_ContributorsShare", "NonUS_Net", "NonUS_NetEarnings", "NonUS_NetPaymentInCurrency"},
        otherCents);
    set({"Totals_Gross"}, usCents + otherCents);
    set({"Totals_NetEarnings", "Totals_NetPayment", "ContributorsNetPayment"}, usCents + otherCents - tax);
    return cells;
}

} // namespace

QByteArray MakeRoyaltyStatement(const SimulatedAccounting& accounting, const PortalAccount& account,
                                const std::vector<PublishedWork>& portfolio, QDate month) {
    std::vector<const PublishedWork*> onSale;
    // A work sells from the month after its submission. `month` must be the first day of a month.
    for (const PublishedWork& work : portfolio)
        if (work.submitted.date() < month)
            onSale.push_back(&work);
    // The sequence of draws is part of the result: an additional call of `random` changes
    // everything drawn after it.
    QRandomGenerator random(quint32(month.toJulianDay()) * 2 + quint32(account.site));
    // Prefer low indexes, since a few works and buyers account for most sales.
    const auto pickIndex = [&](size_t count, double skew) {
        // A draw of 0.5 with a skew of 1.8 becomes 0.287, which selects index 8 of the 30 buyers
        // instead of 15.
        return size_t(std::pow(random.generateDouble(), skew) * double(count));
    };
    // Shuffle the works by a key that depends on the ID alone. Otherwise the preference for low
    // indexes would favour works by age, and with random keys the bestsellers would change every
    // month.
    std::ranges::sort(onSale, {}, [](const PublishedWork* work) { return work->masterID.toLongLong() * 7919 % 1009; });

    // With 96 works in March (125) and a draw of 80, there are 96 * 125 * 80 / 10,000 = 96 sales.
    // Without works there are none, so the loop never picks from an empty list.
    std::vector<SampleStatement::Cells> sales(
        size_t(std::ssize(onSale) * SalesPercentByMonth[month.month() - 1] * random.bounded(70, 90) / 10'000));
    qint64 usCents = 0, otherCents = 0;
    for (int invoice = 0; SampleStatement::Cells & sale : sales) {
        const LicenseType& license = GetLicenseType(random.bounded(100));
        const QString buyer = Buyers[pickIndex(std::size(Buyers), 1.8)];
        const bool isUS = buyer[0].isLower();
        const PublishedWork& work = *onSale[pickIndex(onSale.size(), 1.8)];
        const int fee =
            random.bounded(100 * license.minFee, 100 * license.maxFee) * (work.isVideo ? ClipPriceFactor : 1);
        // Each royalty is rounded down to a cent before it's added, so the totals equal the sum of
        // the rows.
        const QString day = month.addDays(random.bounded(month.daysInMonth())).toString(Qt::ISODate) + "T00:00:00";
        (isUS ? usCents : otherCents) += fee * license.royaltyPercent / 100;
        sale = {{"SalesDate", day},
                {"InvoiceDate", day},
                {"InvoiceNumber", month.toString("yyMM") + QString::number(10'000 + ++invoice)},
                {"AssetNumber", work.masterID},
                {"AssetType", GetAssetTypeName(work)},
                {"Collection", GetCollection(work)},
                {"ProductType", license.product},
                {"Site", license.site ? license.site : account.domain},
                {"Region", isUS ? "US" : "Non-US"},
                {"Country", buyer},
                {"Agent", license.agent},
                {"RightsUsage", license.usage},
                {"RightsTerritoryDuration", *license.usage ? "World, one year" : ""},
                {"LicenseFee", FormatHundredths(fee)},
                {"RoyaltyRate", FormatHundredths(license.royaltyPercent)},
                {"GrossRoyalty", FormatHundredths(fee * license.royaltyPercent / 100)}};
    }
    SampleStatement::Cells contractCells = MakeTotals(usCents, otherCents);
    // The payment follows on the 25th of the next month.
    contractCells.insert({{"ContactID", "C-" + account.id},
                          {"ContractID", accounting.ContractID(account.site)},
                          {"ContractName", account.Name()},
                          {"RoyaltyMonth", month.toString("MMM-yy")},
                          {"RoyaltyPayDate", month.addMonths(1).addDays(24).toString(Qt::ISODate) + "T00:00:00"}});
    SampleStatement statement;
    if (accounting.options.omitsTypeColumns)
        for (const char* column : {"AssetType", "Exclusive"})
            statement.RemoveColumn(column);
    for (SampleStatement::Cells& sale : sales) {
        sale.insert(contractCells.begin(), contractCells.end());
        statement.AddSale(sale);
    }
    return statement.Text();
}

} // namespace Velmora
