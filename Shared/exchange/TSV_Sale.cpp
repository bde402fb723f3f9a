#include "exchange/TSV_Sale.h"

#include "exchange/SaleTexts.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

namespace Velmora {

namespace {

const QString SalesDateColumn = QStringLiteral("SalesDate");
const QString InvoiceDateColumn = QStringLiteral("InvoiceDate");

struct Amount {
    QString column;
    Decimal StatementFields::* field;
};

/// The columns with what the statement says of the whole contract.
const std::vector<Amount>& Amounts() {
#define AMOUNT(Name) {QStringLiteral(#Name), &StatementFields::Name}
    static const std::vector<Amount> amounts = {
        AMOUNT(ContributorsNetPayment),
        AMOUNT(CarryForwardNegativeEarnings),
        AMOUNT(CarryForwardNegativePrevious),
        AMOUNT(ContributorsPercentage),
        AMOUNT(ExchangeRate),
        AMOUNT(NewAdvance),
        AMOUNT(OpeningBalance),
        AMOUNT(US_ContributorsShare),
        AMOUNT(US_Deductions),
        AMOUNT(US_Gross),
        AMOUNT(US_MinimumNotMetCarriedForward),
        AMOUNT(US_Net),
        AMOUNT(US_NetPayment),
        AMOUNT(US_NetPaymentInCurrency),
        AMOUNT(US_PaymentCarriedForward),
        AMOUNT(US_EstimatedTaxOnAmount),
        AMOUNT(US_EstimatedTaxOnAmountInCurrency),
        AMOUNT(NonUS_ContributorsShare),
        AMOUNT(NonUS_Deductions),
        AMOUNT(NonUS_Gross),
        AMOUNT(NonUS_MinimumNotMetCarriedForward),
        AMOUNT(NonUS_NetEarnings),
        AMOUNT(NonUS_Net),
        AMOUNT(NonUS_NetPaymentInCurrency),
        AMOUNT(NonUS_PaymentCarriedForward),
        AMOUNT(NonUS_EstimatedTaxOnAmount),
        AMOUNT(NonUS_EstimatedTaxOnAmountInCurrency),
        AMOUNT(Totals_ClosingBalance),
        AMOUNT(Totals_Deductions),
        AMOUNT(Totals_Gross),
        AMOUNT(Totals_MinimumNotMetCarriedForward),
        AMOUNT(Totals_NetEarnings),
        AMOUNT(Totals_NetPayment),
        AMOUNT(Totals_PaymentCarriedForward),
        AMOUNT(Totals_EstimatedTaxOnAmount),
        AMOUNT(Totals_EstimatedTaxOnAmountInCurrency),
    };
#undef AMOUNT
    return amounts;
}

QStringList RequiredColumns(StatementType type) {
    QStringList columns = {"ContractID",
                           "RoyaltyMonth",
                           "GrossRoyalty",
                           "InvoiceNumber",
                           "Agent",
                           "AssetNumber",
                           "RightsUsage",
                           "LicenseFee",
                           "RoyaltyRate",
                           "RightsTerritoryDuration",
                           "ContactID",
                           "ContractName",
                           "RoyaltyPayDate",
                           "Collection",
                           "Region",
                           "ProductType",
                           "Site",
                           "Country",
                           type == StatementType::Connect ? InvoiceDateColumn : SalesDateColumn};
    for (const Amount& amount : Amounts())
        columns << amount.column;
    return columns;
}

[[noreturn]] void ThrowNo(const char* what, QStringView text) {
    throw Exception(QStringLiteral("\"%1\" is no %2.").arg(text.toString(), QString::fromLatin1(what)));
}

int NumberIn(QStringView text) {
    bool isNumber = false;
    const int number = text.trimmed().toInt(&isNumber);
    if (!isNumber)
        ThrowNo("number", text);
    return number;
}

int MonthIn(QStringView text) {
    const auto month = SaleTexts::Month(text.trimmed());
    if (!month)
        ThrowNo("month", text);
    return *month;
}

int FullYear(int year) {
    return year < 100 ? year + 2000 : year;
}

QList<QStringView> PartsOfDate(QStringView text, qsizetype count) {
    const auto parts = text.split(u'-');
    if (parts.size() < count)
        ThrowNo("date", text);
    return parts;
}

DateTime YearMonthDay(QStringView text, int (*yearOf)(int)) {
    const auto parts = PartsOfDate(text.left(text.indexOf(u'T')), 3);
    return {yearOf(NumberIn(parts[0])), NumberIn(parts[1]), NumberIn(parts[2])};
}

/// "5-Mar-21", or "2021-03-05T00:00:00".
DateTime ParseDate(QStringView text) {
    if (text.contains(u':'))
        return YearMonthDay(text, FullYear);
    const auto parts = PartsOfDate(text, 3);
    return {FullYear(NumberIn(parts[2])), MonthIn(parts[1]), NumberIn(parts[0])};
}

} // namespace

TSV_SaleHeader::TSV_SaleHeader(QStringView line) {
    for (qsizetype index = 0; const QStringView name : line.split(u'\t'))
        columns_.insert(name.trimmed().toString(), index++);
    type_ = columns_.contains(SalesDateColumn) ? StatementType::Regular : StatementType::Connect;
    for (const QString& column : RequiredColumns(type_))
        if (!columns_.contains(column)) {
            VL::ReportAppEvent(AppEvent::StatementColumnMissing, nullptr, column + " is missing in " + line.toString());
            throw Exception(Env::rsc(Phrase::FieldRequired, column));
        }
}

TSV_Sale::TSV_Sale(const TSV_SaleHeader& header, QStringView line) : header_(header) {
    for (qsizetype start = 0; start <= line.size();) {
        const qsizetype tab = line.indexOf(u'\t', start);
        const qsizetype end = tab < 0 ? line.size() : tab;
        cells_.push_back(line.sliced(start, end - start));
        start = end + 1;
    }
}

QStringView TSV_Sale::GetValue(const QString& column) const {
    const qsizetype index = header_.Index(column);
    if (index < 0)
        return {};
    if (index >= cells_.size())
        throw Exception(QStringLiteral("The line ends before %1.").arg(column));
    return cells_[index].trimmed();
}

Decimal TSV_Sale::GetDecimalValue(const QString& column) const {
    const QStringView text = GetValue(column);
    if (text.isEmpty())
        return {};
    // Accountants put the minus behind the number.
    const bool isNegative = text.endsWith(u'-') && !text.startsWith(u'-');
    const auto value = Decimal::Parse(isNegative ? text.chopped(1) : text);
    if (!value)
        ThrowNo("amount", text);
    return isNegative ? -*value : *value;
}

DateTime TSV_Sale::SalesDate() const {
    if (header_.Type() == StatementType::Connect)
        return ParseDate(GetValue(InvoiceDateColumn));
    const QStringView text = GetValue(SalesDateColumn);
    return text.isEmpty() ? RoyaltyMonth() : ParseDate(text);
}

DateTime TSV_Sale::RoyaltyMonth() const {
    const auto parts = PartsOfDate(GetValue(QStringLiteral("RoyaltyMonth")), 2);
    return {FullYear(NumberIn(parts[1])), MonthIn(parts[0]), 1};
}

bool TSV_Sale::Exclusive() const {
    return GetValue(QStringLiteral("Exclusive")).compare(u"exclusive", Qt::CaseInsensitive) == 0;
}

void TSV_Sale::FillStatement(StatementFields& statement) const {
    statement.Type = header_.Type();
    statement.Period = RoyaltyMonth();
    statement.ContactID = GetValue(QStringLiteral("ContactID")).toString();
    statement.ContractID = GetValue(QStringLiteral("ContractID")).toString();
    statement.ContractName = GetValue(QStringLiteral("ContractName")).toString();
    statement.RoyaltyPayDate = YearMonthDay(GetValue(QStringLiteral("RoyaltyPayDate")), [](int year) { return year; });
    for (const auto& [column, field] : Amounts())
        statement.*field = GetDecimalValue(column);
}

} // namespace Velmora
