#include "previews/StatementPreview.h"

#include "agency/Statements.h"
#include "previews/Preview.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

using F = StatementFields;

struct Line {
    Phrase label;
    Decimal F::* value;
};

/// What is paid out, and so adds up over months.
constexpr Line Earnings[] = {{Phrase::TotalGross, &F::Totals_Gross},
                             {Phrase::TotalNetEarnings, &F::Totals_NetEarnings},
                             {Phrase::TotalNetPayment, &F::Totals_NetPayment}};
constexpr Line Payment[] = {{Phrase::TotalEstimatedTax, &F::Totals_EstimatedTaxOnAmount},
                            {Phrase::TotalEstimatedTaxInLocalCurrency, &F::Totals_EstimatedTaxOnAmountInCurrency},
                            {Phrase::ContributorNetPayment, &F::ContributorsNetPayment}};
/// What goes from one month to the next, and so doesn't.
constexpr Line CarriedForward[] = {{Phrase::TotalPaymentCarriedForward, &F::Totals_PaymentCarriedForward}};
constexpr Line Balances[] = {{Phrase::OpeningBalance, &F::OpeningBalance},
                             {Phrase::NegativeEarningsCarriedForward, &F::CarryForwardNegativeEarnings},
                             {Phrase::NegativeEarningsOfEarlierPeriods, &F::CarryForwardNegativePrevious},
                             {Phrase::NewAdvance, &F::NewAdvance}};
constexpr Line Rates[] = {{Phrase::ContributorPercentage, &F::ContributorsPercentage},
                          {Phrase::ExchangeRate, &F::ExchangeRate}};

using StatementList = std::vector<std::shared_ptr<Statement>>;

Decimal Sum(const StatementList& statements, Decimal F::* value) {
    Decimal sum;
    for (const auto& statement : statements)
        sum = sum + statement->Data().*value;
    return sum;
}

Html Total(const StatementList& statements, Decimal F::* value) {
    return Preview::ExactAmount(Sum(statements, value));
}

Html Totals(const StatementList& statements, std::span<const Line> lines) {
    Html facts;
    for (const auto& [label, value] : lines)
        facts << Preview::Fact(label, Total(statements, value), label);
    return facts;
}

Html MeanRates(const StatementList& statements) {
    Html facts;
    for (const auto& [label, value] : Rates)
        facts << Preview::Fact(label,
                               statements.empty()
                                   ? Literals::MissingValue.toString()
                                   : Util::As2DecimalString(Sum(statements, value) / qint64(statements.size())),
                               label);
    return facts;
}

Html Summary(Html counts, const StatementList& statements) {
    counts << Preview::Figure(Phrase::GrossRoyalty, Total(statements, &F::Actual_GrossRoyalty), Phrase::GrossRoyalty)
           << Preview::Figure(Phrase::LicenseFee, Total(statements, &F::Actual_LicenseFee), Phrase::LicenseFee);
    return Preview::Section(Phrase::Summary, Preview::Figures(counts));
}

Html TotalsSection(const Html& facts) {
    return Html::Of(
        R"(<div class="amounts">{}</div>)",
        Preview::Section(Html::Of("{} <small>({})</small>", Phrase::Totals, Phrase::Regular), Preview::Facts(facts)));
}

/// A contract is paid once a month, however many files tell of it: each of them repeats the amounts.
struct Payouts {
    /// The catalogue's first statement of each contract and month.
    StatementList firsts;
    qint64 itemCount = 0;

    Html ItemCount() const {
        return Preview::Fact(Phrase::SalesColumn, Preview::Count(itemCount), Phrase::NumberOfSales);
    }
};

Payouts CalcPayouts(const StatementList& statements) {
    QSet<QString> wanted, met;
    for (const auto& statement : statements)
        wanted << statement->ContractAndPeriod();
    Payouts payouts;
    for (const auto& statement : Dbs::Statements()) {
        const QString key = statement->ContractAndPeriod();
        if (!wanted.contains(key))
            continue;
        payouts.itemCount += statement->Data().ItemCount;
        if (!met.contains(key))
            payouts.firsts.push_back(statement);
        met << key;
    }
    return payouts;
}

} // namespace

void StatementPreview::AppendSingleInfo(Html& page, const std::shared_ptr<Statement>& statement) {
    const F& fields = statement->Data();
    const StatementList one{statement};
    page << Preview::Title(statement->PeriodStr())
         << Summary(Preview::Figure(Phrase::SalesColumn, Preview::Count(fields.ItemCount), Phrase::NumberOfSales), one)
         << TotalsSection(Preview::Fact(Phrase::Period, statement->PeriodStr(), Phrase::MonthThatStatementCovers)
                          << CalcPayouts(one).ItemCount() << Totals(one, Earnings) << Totals(one, CarriedForward)
                          << Totals(one, Payment) << Totals(one, Balances) << MeanRates(one));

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
    Html facts;
    for (const auto& [label, hover, value] : identity)
        facts << Preview::Fact(label, value, hover);
    page << Html::Of(R"(<div class="amounts">{}</div>)", Preview::Section({}, Preview::Facts(facts)));
}

void StatementPreview::AppendMultiInfo(Html& page, const Selected<Statement>& statements) {
    Html counts;
    for (const StatementType type : {StatementType::Regular, StatementType::Connect}) {
        qint64 count = 0;
        for (const auto& statement : *statements)
            count += statement->Type() == type ? statement->Data().ItemCount : 0;
        counts << Preview::Figure(
            Html::Of("{}{}{}", Phrase::SalesColumn, Literals::LabelSeparator, Statement::TypeAsStr(type)),
            Preview::Count(count), Phrase::NumberOfSales);
    }
    const Payouts payouts = CalcPayouts(*statements);
    page << Summary(counts, *statements)
         << TotalsSection(payouts.ItemCount() << Totals(payouts.firsts, Earnings) << Totals(payouts.firsts, Payment)
                                              << MeanRates(payouts.firsts));
}

} // namespace Velmora
