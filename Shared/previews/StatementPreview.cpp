/*
 * Builds the HTML for one royalty statement or for several. Both pages start with a summary of the
 * selected files themselves and go on with a section of totals for the contracts and months those
 * files cover. CalcPayouts connects the two: it goes through the whole catalogue of statements,
 * because several files can share a contract and month, and returns one file for each such pair
 * plus the number of items in all of them. The tables of labels and member pointers decide which
 * amounts a page lists and in which order.
 */
#include "previews/StatementPreview.h"

#include "agency/Statements.h"
#include "previews/Preview.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

using F = StatementFields;

// Pairs a label with a pointer to the member of the statement that holds the amount. This lets
// Totals and MeanRates read any of these members with the same loop, so a new line on the page
// needs only a new entry in a table.
struct LabeledAmount {
    Phrase label;
    Decimal F::* value;
};

/// Each of these amounts is for a single month, so the page of several statements can add them up.
constexpr LabeledAmount Earnings[] = {{Phrase::TotalGross, &F::Totals_Gross},
                                      {Phrase::TotalNetEarnings, &F::Totals_NetEarnings},
                                      {Phrase::TotalNetPayment, &F::Totals_NetPayment}};
// Both pages show these. The page of several statements adds them up over one file for each
// contract and month.
constexpr LabeledAmount Payment[] = {
    {Phrase::TotalEstimatedTax, &F::Totals_EstimatedTaxOnAmount},
    {Phrase::TotalEstimatedTaxInLocalCurrency, &F::Totals_EstimatedTaxOnAmountInCurrency},
    {Phrase::ContributorNetPayment, &F::ContributorsNetPayment}};
/// An amount that is carried forward from one month to the next. The sum of several months would count it more than
/// once, so only the page of a single statement shows it.
constexpr LabeledAmount CarriedForward[] = {{Phrase::TotalPaymentCarriedForward, &F::Totals_PaymentCarriedForward}};
// Only AppendSingleInfo shows these. An opening balance describes the state at the start of one
// month, so a sum over several months would mean nothing.
constexpr LabeledAmount Balances[] = {{Phrase::OpeningBalance, &F::OpeningBalance},
                                      {Phrase::NegativeEarningsCarriedForward, &F::CarryForwardNegativeEarnings},
                                      {Phrase::NegativeEarningsOfEarlierPeriods, &F::CarryForwardNegativePrevious},
                                      {Phrase::NewAdvance, &F::NewAdvance}};
// These are factors and not amounts of money, so they go through MeanRates and must not be passed
// to Totals, which would add them up.
constexpr LabeledAmount Rates[] = {{Phrase::ContributorPercentage, &F::ContributorsPercentage},
                                   {Phrase::ExchangeRate, &F::ExchangeRate}};

using StatementList = std::vector<std::shared_ptr<Statement>>;

// Reads the same member from each statement and adds up the values. An empty list returns a
// default Decimal.
Decimal Sum(const StatementList& statements, Decimal F::* value) {
    Decimal sum;
    for (const auto& statement : statements)
        sum = sum + statement->Data().*value;
    return sum;
}

Html Total(const StatementList& statements, Decimal F::* value) {
    return Preview::ExactAmount(Sum(statements, value));
}

// Returns one row for each entry, in the order of the table. The label also serves as the tooltip.
// With a list of one statement, the sums are simply the amounts of that statement.
Html Totals(const StatementList& statements, std::span<const LabeledAmount> lines) {
    Html detailRows;
    for (const auto& [label, value] : lines)
        detailRows << Preview::DetailRow(label, Total(statements, value), label);
    return detailRows;
}

// Shows the plain average of each rate, in which every statement has the same weight, however
// large its payment. Exchange rates of 1.10 and 1.20 give 1.15. An empty list shows the text for a
// missing value, which also avoids a division by zero.
Html MeanRates(const StatementList& statements) {
    Html detailRows;
    for (const auto& [label, value] : Rates)
        detailRows << Preview::DetailRow(
            label,
            statements.empty() ? Literals::MissingValue.toString()
                               : Util::As2DecimalString(Sum(statements, value) / qint64(statements.size())),
            label);
    return detailRows;
}

// Adds the two sums of money after the counts that the caller has prepared. The sums cover every
// statement in the list, even if two of them are for the same contract and month, because these
// amounts belong to the single file.
Html Summary(Html counts, const StatementList& statements) {
    counts << Preview::SummaryNumber(Phrase::GrossRoyalty, Total(statements, &F::Actual_GrossRoyalty),
                                     Phrase::GrossRoyalty)
           << Preview::SummaryNumber(Phrase::LicenseFee, Total(statements, &F::Actual_LicenseFee), Phrase::LicenseFee);
    return Preview::Section(Phrase::Summary, Preview::WrapSummaryNumbersInList(counts));
}

Html TotalsSection(const Html& detailRows) {
    return Html::Format(R"(<div class="amounts">{}</div>)",
                        Preview::Section(Html::Format("{} <small>({})</small>", Phrase::Totals, Phrase::Regular),
                                         Preview::DetailList(detailRows)));
}

/// The payouts of some contracts and months. Several statement files may cover the same month of a contract. Each
/// repeats the same amounts, so only the amounts of one file count.
struct Payouts {
    /// The first statement in the catalogue for each contract and month.
    StatementList firstStatements;
    // The items of all files in the catalogue for these contracts and months, including files that
    // aren't selected.
    qint64 itemCount = 0;

    Html ItemCount() const {
        return Preview::DetailRow(Phrase::SalesColumn, Preview::FormatNumber(itemCount), Phrase::NumberOfSales);
    }
};

// If two files with 30 and 20 items share a contract and month, selecting either of them gives an
// item count of 50 and one entry in firstStatements. Selecting both gives the same result, because
// the wanted keys are a set.
Payouts CalcPayouts(const StatementList& statements) {
    QSet<QString> wantedKeys, countedKeys;
    for (const auto& statement : statements)
        wantedKeys << statement->ContractAndPeriod();
    Payouts payouts;
    for (const auto& statement : Dbs::Statements()) {
        const QString key = statement->ContractAndPeriod();
        if (!wantedKeys.contains(key))
            continue;
        payouts.itemCount += statement->Data().ItemCount;
        // Check the key before it is inserted below, or no statement would ever count as the
        // first. The first one in the catalogue may be a file that the user hasn't selected.
        if (!countedKeys.contains(key))
            payouts.firstStatements.push_back(statement);
        countedKeys << key;
    }
    return payouts;
}

} // namespace

// Takes the amounts from the statement itself. Only the item count in the totals comes from
// CalcPayouts, so it can be higher than the count in the summary when other files cover the same
// month.
void StatementPreview::AppendSingleInfo(Html& page, const std::shared_ptr<Statement>& statement) {
    const F& fields = statement->Data();
    const StatementList singleStatement{statement};
    page << Preview::Title(statement->PeriodStr())
         << Summary(Preview::SummaryNumber(Phrase::SalesColumn, Preview::FormatNumber(fields.ItemCount),
                                           Phrase::NumberOfSales),
                    singleStatement)
         << TotalsSection(Preview::DetailRow(Phrase::Period, statement->PeriodStr(), Phrase::MonthThatStatementCovers)
                          << CalcPayouts(singleStatement).ItemCount() << Totals(singleStatement, Earnings)
                          << Totals(singleStatement, CarriedForward) << Totals(singleStatement, Payment)
                          << Totals(singleStatement, Balances) << MeanRates(singleStatement));

    // Each entry is the label, the tooltip and the value. DetailRow takes the value before the
    // tooltip, so the loop below swaps them.
    const std::tuple<Phrase, Phrase, QString> identity[] = {
        {Phrase::Paid, Phrase::DateOfRoyaltyPayment, Util::GetSmartDateString(fields.RoyaltyPayDate)},
        {Phrase::Type, Phrase::Type, statement->TypeStr()},
        {Phrase::Status, Phrase::Status, statement->StatusStr()},
        {Phrase::ContactID, Phrase::IDOfContributor, fields.ContactID},
        {Phrase::ContractID, Phrase::ContractID, fields.ContractID},
        {Phrase::Contract, Phrase::NameOfContract, fields.ContractName},
        {Phrase::File, Phrase::NameOfStatementFile, statement->FileOrigName()},
        {Phrase::Added, Phrase::DateAdded, Util::GetSmartDateString(fields.AddedAt)},
        {Phrase::Updated, Phrase::DateOfLastUpdate, Util::GetSmartDateString(fields.UpdatedAt)},
    };
    Html detailRows;
    for (const auto& [label, toolTip, value] : identity)
        detailRows << Preview::DetailRow(label, value, toolTip);
    page << Html::Format(R"(<div class="amounts">{}</div>)", Preview::Section({}, Preview::DetailList(detailRows)));
}

// The summary counts the selected files, whereas the totals use one file for each contract and
// month.
void StatementPreview::AppendMultiInfo(Html& page, const SharedList<Statement>& statements) {
    Html counts;
    for (const StatementType type : {StatementType::Regular, StatementType::Connect}) {
        // A type without any selected statement still gets its number, which is then 0.
        qint64 count = 0;
        for (const auto& statement : *statements)
            count += statement->Type() == type ? statement->Data().ItemCount : 0;
        counts << Preview::SummaryNumber(
            Html::Format("{}{}{}", Phrase::SalesColumn, Literals::LabelSeparator, Statement::TypeAsStr(type)),
            Preview::FormatNumber(count), Phrase::NumberOfSales);
    }
    const Payouts payouts = CalcPayouts(*statements);
    page << Summary(counts, *statements)
         << TotalsSection(payouts.ItemCount()
                          << Totals(payouts.firstStatements, Earnings) << Totals(payouts.firstStatements, Payment)
                          << MeanRates(payouts.firstStatements));
}

} // namespace Velmora
