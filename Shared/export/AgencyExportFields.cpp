/*
 * Defines which values of terms, boards, statements, sales and activities can be exported, in
 * which order and under which headers. Each All() builds its table in a function-local static on
 * the first call and returns the same vector afterwards. Apart from the activities' table, the
 * tables go through JoinFieldLists, which appends the lists in the order given and takes the
 * function for a row without one from the column that the row names. The helpers at the top serve
 * rows whose exported value is not to come from the column.
 */
#include "agency/Activities.h"
#include "agency/Board.h"
#include "agency/Sale.h"
#include "agency/SaleAggregate.h"
#include "agency/Statement.h"
#include "catalogue/Term.h"
#include "export/ExportFields.h"

namespace Velmora {

using ID = ColumnID;
using enum ExportQuoting;

namespace {

// Turns the ratio into a percentage: an STR of 0.25 is exported as 25. Because the STR row names
// this function, JoinFieldLists leaves the row alone and doesn't use the value of the TermSTRStr
// column. The row still belongs to that column when records are copied from a list.
ShownValue ShowSellThrough(const Term& term) {
    return term.Sales().STR() * 100;
}

// Uses the same scale as for terms, so 0.05 becomes 5, but takes the ratio from the board's sale
// aggregate. Both STR rows just say ShowSellThrough. The compiler picks the overload whose
// signature matches ExportField<T>::Value, so the parameter has to stay `const Board&`.
ShownValue ShowSellThrough(const Board& board) {
    return board.SaleAggregate().STR() * 100;
}

// Reads the count from the sale aggregate, not through the BoardRecentViews column. CountOrBlank
// decides how the count is shown, and ShowRecentInteractions uses it too, so both counts follow
// one rule.
ShownValue ShowRecentViews(const Board& board) {
    return ShownValue::CountOrBlank(board.SaleAggregate().RecentViews);
}

ShownValue ShowRecentInteractions(const Board& board) {
    return ShownValue::CountOrBlank(board.SaleAggregate().RecentInteractions);
}

} // namespace

// The values of a row are assigned by position: group, column, header, quoting, function, access.
// A row that only wants to set the access must therefore still write Plain and {}. The {} leaves
// the function null, so JoinFieldLists fills in the one of the column, as for RecentViews here.
template <>
const std::vector<ExportField<Term>>& ExportFields<Term>::All() {
    // MakeDownloadAndRoyaltyFields adds 22 fields whose column IDs are TermRoyaltyStr plus 3 to
    // 24. DownloadsUS, for example, is TermRoyaltyStr + 4. The IDs after TermRoyaltyStr in
    // ColumnID must keep this layout, or a header gets the values of another column. Together with
    // the two rows after it, group 18 has 24 fields, two of which are only for accounts of Lumbre.
    static const auto all = JoinFieldLists({
        {
            {16, ID::TermText, u"Text", Quoted},
            {16, ID::TermUseCount, u"UseCount"},
            {17, ID::TermDownloads, u"Downloads"},
            {17, ID::TermDownloadsPerMonthStr, u"DownloadsPerMonth"},
            {17, ID::TermRoyaltyStr, u"Royalty"},
            {17, ID::TermRoyaltyPerMonthStr, u"RoyaltyPerMonth"},
            {17, ID::TermLastDownloadedAt, u"LastDownloadedAt"},
            {17, ID::TermRPDStr, u"RPD"},
            {17, ID::TermRPIStr, u"RPI"},
            {17, ID::TermSTRStr, u"STR", Plain, ShowSellThrough},
        },
        MakeDownloadAndRoyaltyFields<Term>(18, ID::TermRoyaltyStr),
        {
            {18, ID::TermRecentViewsStr, u"RecentViews", Plain, {}, ExportAccess::Lumbre()},
            {18, ID::TermRecentInteractionsStr, u"RecentInteractions", Plain, {}, ExportAccess::Lumbre()},
        },
    });
    return all;
}

// The order of the three lists is the order of the columns in the file: 20 fields written out
// here, then 22 generated ones, then the two recent counts, 44 in all. Moving a row moves its
// column in the file, even if its group number stays the same.
template <>
const std::vector<ExportField<Board>>& ExportFields<Board>::All() {
    // The generated IDs start from BoardRoyaltyStr here, so RoyaltyUS shows the column
    // BoardRoyaltyStr + 15. Passing the royalty column of another kind of record would compile,
    // but look up the wrong columns. The last two rows set both a function and an access: the
    // first decides what is exported, the second for whom.
    static const auto all = JoinFieldLists({
        {
            {19, ID::BoardAPIID, u"APIID"},
            {19, ID::BoardTypeStr, u"Type"},
            {19, ID::BoardStatusStr, u"Status"},
            {19, ID::BoardSourceStr, u"Source"},
            {19, ID::BoardName, u"Name", Quoted},
            {19, ID::BoardDescription, u"Description", Quoted},
            {19, ID::BoardAddedAt, u"DateAdded"},
            {19, ID::BoardUpdatedAt, u"DateUpdated"},
            {19, ID::BoardAPIDateCreated, u"APIDateCreated"},
            {19, ID::BoardAPIDateLastUpdated, u"APIDateLastUpdated"},
            {19, ID::BoardLocalAssetCount, u"AssetMasterIDs"},
            {19, ID::BoardUseCount, u"UseCount"},
            {20, ID::BoardDownloads, u"Downloads"},
            {20, ID::BoardDownloadsPerMonthStr, u"DownloadsPerMonth"},
            {20, ID::BoardRoyaltyStr, u"Royalty"},
            {20, ID::BoardRoyaltyPerMonthStr, u"RoyaltyPerMonth"},
            {20, ID::BoardLastDownloadedAt, u"LastDownloadedAt"},
            {20, ID::BoardRPDStr, u"RPD"},
            {20, ID::BoardRPIStr, u"RPI"},
            {20, ID::BoardSTRStr, u"STR", Plain, ShowSellThrough},
        },
        MakeDownloadAndRoyaltyFields<Board>(21, ID::BoardRoyaltyStr),
        {
            {21, ID::BoardRecentViews, u"RecentViews", Plain, ShowRecentViews, ExportAccess::Lumbre()},
            {21, ID::BoardRecentInteractions, u"RecentInteractions", Plain, ShowRecentInteractions,
             ExportAccess::Lumbre()},
        },
    });
    return all;
}

// No row here names a function, so every value comes from a column. Each ID must therefore belong
// to a column in Columns<Statement>, because JoinFieldLists uses the result of Find directly. This
// is also why a single list goes through JoinFieldLists although there is nothing to join.
template <>
const std::vector<ExportField<Statement>>& ExportFields<Statement>::All() {
    // The user chooses whole groups, not single fields. A new row appears in the file together
    // with the other rows of its number, so an amount added with 24 comes along with the US,
    // non-US and total amounts.
    static const auto all = JoinFieldLists({
        {
            {22, ID::StatementTypeStr, u"Type"},
            {22, ID::StatementStatusStr, u"Status"},
            {22, ID::StatementPeriodStr, u"Period"},
            {22, ID::StatementContactID, u"ContactID", Quoted},
            {22, ID::StatementContractID, u"ContractID", Quoted},
            {22, ID::StatementContractName, u"ContractName", Quoted},
            {22, ID::StatementItemCount, u"ItemCount"},
            {22, ID::StatementFileOrigName, u"FileOrigName", Quoted},
            {22, ID::StatementAddedAt, u"DateAdded"},
            {22, ID::StatementUpdatedAt, u"DateUpdated"},
            {22, ID::StatementRoyaltyPayDate, u"RoyaltyPayDate"},
            {23, ID::StatementOpeningBalanceStr, u"OpeningBalance"},
            {23, ID::StatementCarryForwardNegativePreviousStr, u"CarryForwardNegativePrevious"},
            {23, ID::StatementCarryForwardNegativeEarningsStr, u"CarryForwardNegativeEarnings"},
            {23, ID::StatementContributorsPercentageStr, u"ContributorsPercentage"},
            {23, ID::StatementExchangeRateStr, u"ExchangeRate"},
            {23, ID::StatementNewAdvanceStr, u"NewAdvance"},
            {23, ID::StatementContributorsNetPaymentStr, u"ContributorsNetPayment"},
            {24, ID::StatementUS_ContributorsShareStr, u"US_ContributorsShare"},
            {24, ID::StatementUS_DeductionsStr, u"US_Deductions"},
            {24, ID::StatementUS_GrossStr, u"US_Gross"},
            {24, ID::StatementUS_MinimumNotMetCarriedForwardStr, u"US_MinimumNotMetCarriedForward"},
            {24, ID::StatementUS_NetStr, u"US_Net"},
            {24, ID::StatementUS_NetPaymentStr, u"US_NetPayment"},
            {24, ID::StatementUS_NetPaymentInCurrencyStr, u"US_NetPaymentInCurrency"},
            {24, ID::StatementUS_PaymentCarriedForwardStr, u"US_PaymentCarriedForward"},
            {24, ID::StatementUS_EstimatedTaxOnAmountStr, u"US_EstimatedTaxOnAmount"},
            {24, ID::StatementUS_EstimatedTaxOnAmountInCurrencyStr, u"US_EstimatedTaxOnAmountInCurrency"},
            {24, ID::StatementNonUS_ContributorsShareStr, u"NonUS_ContributorsShare"},
            {24, ID::StatementNonUS_DeductionsStr, u"NonUS_Deductions"},
            {24, ID::StatementNonUS_GrossStr, u"NonUS_Gross"},
            {24, ID::StatementNonUS_MinimumNotMetCarriedForwardStr, u"NonUS_MinimumNotMetCarriedForward"},
            {24, ID::StatementNonUS_NetStr, u"NonUS_Net"},
            {24, ID::StatementNonUS_NetPaymentInCurrencyStr, u"NonUS_NetPaymentInCurrency"},
            {24, ID::StatementNonUS_PaymentCarriedForwardStr, u"NonUS_PaymentCarriedForward"},
            {24, ID::StatementNonUS_EstimatedTaxOnAmountStr, u"NonUS_EstimatedTaxOnAmount"},
            {24, ID::StatementNonUS_EstimatedTaxOnAmountInCurrencyStr, u"NonUS_EstimatedTaxOnAmountInCurrency"},
            {24, ID::StatementTotals_ClosingBalanceStr, u"Totals_ClosingBalance"},
            {24, ID::StatementTotals_DeductionsStr, u"Totals_Deductions"},
            {24, ID::StatementTotals_GrossStr, u"Totals_Gross"},
            {24, ID::StatementTotals_MinimumNotMetCarriedForwardStr, u"Totals_MinimumNotMetCarriedForward"},
            {24, ID::StatementTotals_NetEarningsStr, u"Totals_NetEarnings"},
            {24, ID::StatementTotals_NetPaymentStr, u"Totals_NetPayment"},
            {24, ID::StatementTotals_PaymentCarriedForwardStr, u"Totals_PaymentCarriedForward"},
            {24, ID::StatementTotals_EstimatedTaxOnAmountStr, u"Totals_EstimatedTaxOnAmount"},
            {24, ID::StatementTotals_EstimatedTaxOnAmountInCurrencyStr, u"Totals_EstimatedTaxOnAmountInCurrency"},
        },
    });
    return all;
}

// Only three rows bring their own function. Exclusive is exported as true or false instead of the
// value of its column, and the two thumbnail rows export a path and a URL.
template <>
const std::vector<ExportField<Sale>>& ExportFields<Sale>::All() {
    // LargeThumbFilePath has ID::None, so there is no column from which a function could be filled
    // in, and the row must name one. PublicThumbURL is tied to the SaleThumb column, so copying
    // records while that column is shown copies the URL.
    static const auto all = JoinFieldLists({
        {
            {25, ID::SaleContractID, u"ContractID", Quoted},
            {25, ID::SaleInvoiceNumber, u"InvoiceNumber", Quoted},
            {25, ID::SaleTypeStr, u"Type"},
            {25, ID::SaleAssetMasterID, u"MasterID"},
            {25, ID::SaleRoyaltyMonthStr, u"RoyaltyMonth"},
            {25, ID::SaleSalesDate, u"SalesDate"},
            {25, ID::SaleUploadDate, u"UploadedAt"},
            {25, ID::SaleLicenseFeeStr, u"LicenseFee"},
            {25, ID::SaleGrossRoyaltyStr, u"GrossRoyalty"},
            {25, ID::SaleRoyaltyRateStr, u"RoyaltyRate"},
            {25, ID::SaleCollectionStr, u"Collection"},
            {25, ID::SaleExclusiveImg, u"Exclusive", Plain, ShowYesNo<&SaleFields::Exclusive>},
            {25, ID::SaleRegionStr, u"Region"},
            {25, ID::SaleProductTypeStr, u"ProductType"},
            {25, ID::SaleAgent, u"Agent", Quoted},
            {25, ID::SaleAssetTypeStr, u"AssetType"},
            {25, ID::SaleRightsUsage, u"RightsUsage", Quoted},
            {25, ID::SaleRightsTerritoryDuration, u"RightsTerritoryDuration", Quoted},
            {25, ID::SaleSiteStr, u"Site", Quoted},
            {25, ID::SaleCountryStr, u"Country", Quoted},
            {25, ID::SaleUSStateStr, u"USState", Quoted},
            {25, ID::SaleTerritory, u"Territory", Quoted},
            {26, ID::None, u"LargeThumbFilePath", Quoted, Show<&Sale::LargeThumbFilePath>},
            {26, ID::SaleThumb, u"PublicThumbURL", Quoted, Show<&Sale::PublicThumbURL>},
        },
    });
    return all;
}

// This table doesn't go through JoinFieldLists, so nothing fills in a missing function: a row
// without one would keep a null Value. All rows are AlwaysIncluded, which is -1 and so not the
// number of a group that the user could switch off.
template <>
const std::vector<ExportField<Activity>>& ExportFields<Activity>::All() {
    // Show gets its record type from the type of Value, which takes a `const Activity&` here,
    // although the members are named through ActivityFields.
    static const FieldList all = {
        {AlwaysIncluded, ID::None, u"Date", Plain, Show<&ActivityFields::Date>},
        {AlwaysIncluded, ID::None, u"ImageDownloads", Plain, Show<&ActivityFields::ImageDownloads>},
        {AlwaysIncluded, ID::None, u"ImageViews", Plain, Show<&ActivityFields::ImageViews>},
        {AlwaysIncluded, ID::None, u"ImageInteractions", Plain, Show<&ActivityFields::ImageInteractions>},
        {AlwaysIncluded, ID::None, u"IllustrationDownloads", Plain, Show<&ActivityFields::IllustrationDownloads>},
        {AlwaysIncluded, ID::None, u"IllustrationViews", Plain, Show<&ActivityFields::IllustrationViews>},
        {AlwaysIncluded, ID::None, u"IllustrationInteractions", Plain, Show<&ActivityFields::IllustrationInteractions>},
        {AlwaysIncluded, ID::None, u"VideoDownloads", Plain, Show<&ActivityFields::VideoDownloads>},
        {AlwaysIncluded, ID::None, u"VideoViews", Plain, Show<&ActivityFields::VideoViews>},
        {AlwaysIncluded, ID::None, u"VideoInteractions", Plain, Show<&ActivityFields::VideoInteractions>},
    };
    return all;
}

} // namespace Velmora
