#include "agency/Statement.h"
#include "grids/Columns.h"

namespace Velmora {

using ID = ColumnID;

namespace {

template <Decimal StatementFields::* Amount>
ShownValue Exact(const Statement& statement) {
    return {statement.Data().*Amount, 5};
}

template <Decimal StatementFields::* Amount>
ShownValue Rounded(const Statement& statement) {
    return statement.Data().*Amount;
}

} // namespace

template <>
const std::vector<ColumnReader<Statement>>& Columns<Statement>::All() {
    static const auto all = Join({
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
        {ID::StatementCarryForwardNegativeEarningsStr, Exact<&StatementFields::CarryForwardNegativeEarnings>},
        {ID::StatementCarryForwardNegativePreviousStr, Exact<&StatementFields::CarryForwardNegativePrevious>},
        {ID::StatementContributorsPercentageStr, Rounded<&StatementFields::ContributorsPercentage>},
        {ID::StatementExchangeRateStr, Rounded<&StatementFields::ExchangeRate>},
        {ID::StatementNewAdvanceStr, Exact<&StatementFields::NewAdvance>},
        {ID::StatementOpeningBalanceStr, Exact<&StatementFields::OpeningBalance>},
        {ID::StatementUS_ContributorsShareStr, Exact<&StatementFields::US_ContributorsShare>},
        {ID::StatementUS_DeductionsStr, Exact<&StatementFields::US_Deductions>},
        {ID::StatementUS_GrossStr, Exact<&StatementFields::US_Gross>},
        {ID::StatementUS_MinimumNotMetCarriedForwardStr, Exact<&StatementFields::US_MinimumNotMetCarriedForward>},
        {ID::StatementUS_NetStr, Exact<&StatementFields::US_Net>},
        {ID::StatementUS_NetPaymentStr, Exact<&StatementFields::US_NetPayment>},
        {ID::StatementUS_NetPaymentInCurrencyStr, Exact<&StatementFields::US_NetPaymentInCurrency>},
        {ID::StatementUS_PaymentCarriedForwardStr, Exact<&StatementFields::US_PaymentCarriedForward>},
        {ID::StatementUS_EstimatedTaxOnAmountStr, Exact<&StatementFields::US_EstimatedTaxOnAmount>},
        {ID::StatementUS_EstimatedTaxOnAmountInCurrencyStr, Exact<&StatementFields::US_EstimatedTaxOnAmountInCurrency>},
        {ID::StatementNonUS_ContributorsShareStr, Exact<&StatementFields::NonUS_ContributorsShare>},
        {ID::StatementNonUS_DeductionsStr, Exact<&StatementFields::NonUS_Deductions>},
        {ID::StatementNonUS_GrossStr, Exact<&StatementFields::NonUS_Gross>},
        {ID::StatementNonUS_MinimumNotMetCarriedForwardStr, Exact<&StatementFields::NonUS_MinimumNotMetCarriedForward>},
        {ID::StatementNonUS_NetEarningsStr, Exact<&StatementFields::NonUS_NetEarnings>},
        {ID::StatementNonUS_NetStr, Exact<&StatementFields::NonUS_Net>},
        {ID::StatementNonUS_NetPaymentInCurrencyStr, Exact<&StatementFields::NonUS_NetPaymentInCurrency>},
        {ID::StatementNonUS_PaymentCarriedForwardStr, Exact<&StatementFields::NonUS_PaymentCarriedForward>},
        {ID::StatementNonUS_EstimatedTaxOnAmountStr, Exact<&StatementFields::NonUS_EstimatedTaxOnAmount>},
        {ID::StatementNonUS_EstimatedTaxOnAmountInCurrencyStr,
         Exact<&StatementFields::NonUS_EstimatedTaxOnAmountInCurrency>},
        {ID::StatementTotals_ClosingBalanceStr, Exact<&StatementFields::Totals_ClosingBalance>},
        {ID::StatementTotals_DeductionsStr, Exact<&StatementFields::Totals_Deductions>},
        {ID::StatementTotals_GrossStr, Exact<&StatementFields::Totals_Gross>},
        {ID::StatementTotals_MinimumNotMetCarriedForwardStr,
         Exact<&StatementFields::Totals_MinimumNotMetCarriedForward>},
        {ID::StatementTotals_NetEarningsStr, Exact<&StatementFields::Totals_NetEarnings>},
        {ID::StatementTotals_NetPaymentStr, Exact<&StatementFields::Totals_NetPayment>},
        {ID::StatementTotals_PaymentCarriedForwardStr, Exact<&StatementFields::Totals_PaymentCarriedForward>},
        {ID::StatementTotals_EstimatedTaxOnAmountStr, Exact<&StatementFields::Totals_EstimatedTaxOnAmount>},
        {ID::StatementTotals_EstimatedTaxOnAmountInCurrencyStr,
         Exact<&StatementFields::Totals_EstimatedTaxOnAmountInCurrency>},
        {ID::StatementContributorsNetPaymentStr, Exact<&StatementFields::ContributorsNetPayment>},
        {ID::StatementActual_GrossRoyaltyStr, Exact<&StatementFields::Actual_GrossRoyalty>},
        {ID::StatementActual_LicenseFeeStr, Exact<&StatementFields::Actual_LicenseFee>},
    });
    return all;
}

} // namespace Velmora
