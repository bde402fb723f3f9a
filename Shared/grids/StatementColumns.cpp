/*
 * Defines the columns of the list of statements, pairing each column ID with a function that reads
 * its value from a statement. Texts, counts and dates are read directly through Show, while
 * amounts go through one of two templates that differ only in the number of decimal places. The
 * table is built once and then shared by all callers.
 */
#include "agency/Statement.h"
#include "grids/Columns.h"

namespace Velmora {

using ID = ColumnID;

namespace {

// The field is a template argument, so each instance is an ordinary function that can stand in the
// table without capturing anything. Only fields of type Decimal fit.
template <Decimal StatementFields::* Amount>
ShownValue ShowExactAmount(const Statement& statement) {
    // Five decimal places keep small amounts visible: 0.00125 is shown in full, where two places
    // would show 0.00. The braces pass the 5 to the constructor of ShownValue.
    return {statement.Data().*Amount, 5};
}

// Used for the contributors' percentage and the exchange rate. The percentage appears as a plain
// number, because this doesn't go through ShownValue::Percent.
template <Decimal StatementFields::* Amount>
ShownValue ShowRoundedAmount(const Statement& statement) {
    // The implicit conversion to ShownValue applies its default of 2 decimal places, so 1.23456 is
    // shown as 1.23. The sort key still has the full value, so two rates that look the same can
    // have a definite order.
    return statement.Data().*Amount;
}

} // namespace

// This specialization supplies the columns for Statement. To add a column, give its ID and a
// reader here. An amount needs no separate sort key, because ShownValue keeps the number beside
// the format.
template <>
const std::vector<ColumnReader<Statement>>& Columns<Statement>::All() {
    // Built on the first call, and C++ guarantees that this happens only once even if several
    // threads call at the same time. The period has a third entry, SortBy, because its cell shows
    // a text while the order must follow the Period field. Without it, the periods would be sorted
    // as texts.
    static const auto all = JoinColumnsSortedByID({
        {ID::StatementTypeStr, Show<&Statement::TypeStr>},
        {ID::StatementStatusStr, Show<&Statement::StatusStr>},
        {ID::StatementPeriodStr, Show<&Statement::PeriodStr>, SortBy<&StatementFields::Period>},
        {ID::StatementContactID, Show<&StatementFields::ContactID>},
        {ID::StatementContractID, Show<&StatementFields::ContractID>},
        {ID::StatementContractName, Show<&StatementFields::ContractName>},
        {ID::StatementItemCount, Show<&StatementFields::ItemCount>},
        {ID::StatementFileOrigName, Show<&Statement::FileOrigName>},
        {ID::StatementAddedAt, Show<&StatementFields::AddedAt>},
        {ID::StatementUpdatedAt, Show<&StatementFields::UpdatedAt>},
        {ID::StatementRoyaltyPayDate, Show<&StatementFields::RoyaltyPayDate>},
        {ID::StatementCarryForwardNegativeEarningsStr, ShowExactAmount<&StatementFields::CarryForwardNegativeEarnings>},
        {ID::StatementCarryForwardNegativePreviousStr, ShowExactAmount<&StatementFields::CarryForwardNegativePrevious>},
        {ID::StatementContributorsPercentageStr, ShowRoundedAmount<&StatementFields::ContributorsPercentage>},
        {ID::StatementExchangeRateStr, ShowRoundedAmount<&StatementFields::ExchangeRate>},
        {ID::StatementNewAdvanceStr, ShowExactAmount<&StatementFields::NewAdvance>},
        {ID::StatementOpeningBalanceStr, ShowExactAmount<&StatementFields::OpeningBalance>},
        {ID::StatementUS_ContributorsShareStr, ShowExactAmount<&StatementFields::US_ContributorsShare>},
        {ID::StatementUS_DeductionsStr, ShowExactAmount<&StatementFields::US_Deductions>},
        {ID::StatementUS_GrossStr, ShowExactAmount<&StatementFields::US_Gross>},
        {ID::StatementUS_MinimumNotMetCarriedForwardStr,
         ShowExactAmount<&StatementFields::US_MinimumNotMetCarriedForward>},
        {ID::StatementUS_NetStr, ShowExactAmount<&StatementFields::US_Net>},
        {ID::StatementUS_NetPaymentStr, ShowExactAmount<&StatementFields::US_NetPayment>},
        {ID::StatementUS_NetPaymentInCurrencyStr, ShowExactAmount<&StatementFields::US_NetPaymentInCurrency>},
        {ID::StatementUS_PaymentCarriedForwardStr, ShowExactAmount<&StatementFields::US_PaymentCarriedForward>},
        {ID::StatementUS_EstimatedTaxOnAmountStr, ShowExactAmount<&StatementFields::US_EstimatedTaxOnAmount>},
        {ID::StatementUS_EstimatedTaxOnAmountInCurrencyStr,
         ShowExactAmount<&StatementFields::US_EstimatedTaxOnAmountInCurrency>},
        {ID::StatementNonUS_ContributorsShareStr, ShowExactAmount<&StatementFields::NonUS_ContributorsShare>},
        {ID::StatementNonUS_DeductionsStr, ShowExactAmount<&StatementFields::NonUS_Deductions>},
        {ID::StatementNonUS_GrossStr, ShowExactAmount<&StatementFields::NonUS_Gross>},
        {ID::StatementNonUS_MinimumNotMetCarriedForwardStr,
         ShowExactAmount<&StatementFields::NonUS_MinimumNotMetCarriedForward>},
        {ID::StatementNonUS_NetEarningsStr, ShowExactAmount<&StatementFields::NonUS_NetEarnings>},
        {ID::StatementNonUS_NetStr, ShowExactAmount<&StatementFields::NonUS_Net>},
        {ID::StatementNonUS_NetPaymentInCurrencyStr, ShowExactAmount<&StatementFields::NonUS_NetPaymentInCurrency>},
        {ID::StatementNonUS_PaymentCarriedForwardStr, ShowExactAmount<&StatementFields::NonUS_PaymentCarriedForward>},
        {ID::StatementNonUS_EstimatedTaxOnAmountStr, ShowExactAmount<&StatementFields::NonUS_EstimatedTaxOnAmount>},
        {ID::StatementNonUS_EstimatedTaxOnAmountInCurrencyStr,
         ShowExactAmount<&StatementFields::NonUS_EstimatedTaxOnAmountInCurrency>},
        {ID::StatementTotals_ClosingBalanceStr, ShowExactAmount<&StatementFields::Totals_ClosingBalance>},
        {ID::StatementTotals_DeductionsStr, ShowExactAmount<&StatementFields::Totals_Deductions>},
        {ID::StatementTotals_GrossStr, ShowExactAmount<&StatementFields::Totals_Gross>},
        {ID::StatementTotals_MinimumNotMetCarriedForwardStr,
         ShowExactAmount<&StatementFields::Totals_MinimumNotMetCarriedForward>},
        {ID::StatementTotals_NetEarningsStr, ShowExactAmount<&StatementFields::Totals_NetEarnings>},
        {ID::StatementTotals_NetPaymentStr, ShowExactAmount<&StatementFields::Totals_NetPayment>},
        {ID::StatementTotals_PaymentCarriedForwardStr, ShowExactAmount<&StatementFields::Totals_PaymentCarriedForward>},
        {ID::StatementTotals_EstimatedTaxOnAmountStr, ShowExactAmount<&StatementFields::Totals_EstimatedTaxOnAmount>},
        {ID::StatementTotals_EstimatedTaxOnAmountInCurrencyStr,
         ShowExactAmount<&StatementFields::Totals_EstimatedTaxOnAmountInCurrency>},
        {ID::StatementContributorsNetPaymentStr, ShowExactAmount<&StatementFields::ContributorsNetPayment>},
        {ID::StatementActual_GrossRoyaltyStr, ShowExactAmount<&StatementFields::Actual_GrossRoyalty>},
        {ID::StatementActual_LicenseFeeStr, ShowExactAmount<&StatementFields::Actual_LicenseFee>},
    });
    // Callers get a reference to the static table, so they may keep it without copying the
    // columns.
    return all;
}

} // namespace Velmora
