#include "exchange/TSV_Sale.h"

#include "exchange/SaleTexts.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"

#include <QRegularExpression>
#include <QStringBuilder>

namespace Velmora {

namespace {

const QString SalesDateColumn = QStringLiteral("SalesDate");
const QString InvoiceDateColumn = QStringLiteral("InvoiceDate");

struct AmountColumn {
    QString column;
    Decimal StatementFields::* field;
};

/// Returns the columns with the amounts of the whole contract. Each line of a statement repeats them.
const std::vector<AmountColumn>& GetAmountColumns() {
#define AMOUNT(Name) {QStringLiteral(#Name), &StatementFields::Name}
    static const std::vector<AmountColumn> amounts = {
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

QStringList GetRequiredColumns(StatementType type) {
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
    for (const AmountColumn& amount : GetAmountColumns())
        columns << amount.column;
    return columns;
}

[[noreturn]] void ThrowInvalid(const QString& column, QStringView text) {
    if (text.isEmpty())
        throw Exception(Env::rsc(Phrase::FieldRequired, column));
    // The agency always writes valid numbers and dates. Another program must have changed the file, so ask the user for
    // the original one.
    throw Exception(Env::rsc(Phrase::InvalidValueFor, column) % Literals::LabelSeparator % text.left(100) % ". "
                    % Env::rsc(Phrase::ImportOriginalStatement));
}

/// True if the commas of an amount separate thousands, as in "1,234.50". An amount with any other comma is invalid: a
/// German spreadsheet has changed "0.81" to "0,81".
bool HasThousandsSeparator(QStringView amount) {
    static const QRegularExpression pattern(QStringLiteral(R"(^[+-]?[1-9]\d{0,2}(,\d{3})+(\.|$))"));
    return amount.contains(u',') && pattern.match(amount.toString()).hasMatch();
}

int ParseNumber(QStringView text) {
    bool isNumber = false;
    const int number = text.trimmed().toInt(&isNumber);
    if (!isNumber)
        throw Exception(QStringLiteral("No number"));
    return number;
}

int ParseMonthName(QStringView text) {
    const auto month = SaleTexts::ParseMonth(text.trimmed());
    if (!month)
        throw Exception(QStringLiteral("No month"));
    return *month;
}

int ToFullYear(int year) {
    return year < 100 ? year + 2000 : year;
}

QList<QStringView> SplitDate(QStringView text) {
    const auto parts = text.split(u'-');
    if (parts.size() < 3)
        throw Exception(QStringLiteral("No date"));
    return parts;
}

/// Reads a date such as "2021-08-25". Unlike ParseDate, this function doesn't convert the year 21 to 2021.
DateTime ParsePayDate(QStringView text) {
    const auto parts = SplitDate(text.left(text.indexOf(u'T')));
    return {ParseNumber(parts[0]), ParseNumber(parts[1]), ParseNumber(parts[2])};
}

/// Reads a date such as "5-Mar-21" or "2021-03-05T00:00:00".
DateTime ParseDate(QStringView text) {
    if (text.contains(u':')) {
        const auto parts = SplitDate(text.left(text.indexOf(u'T')));
        return {ToFullYear(ParseNumber(parts[0])), ParseNumber(parts[1]), ParseNumber(parts[2])};
    }
    const auto parts = SplitDate(text);
    return {ToFullYear(ParseNumber(parts[2])), ParseMonthName(parts[1]), ParseNumber(parts[0])};
}

/// Reads a month such as "Mar-21". Throws Exception for a date with a day, such as "21-03-2026": a spreadsheet may have
/// made this date from "Mar-21", so the month isn't certain.
DateTime ParseMonth(QStringView text) {
    const auto parts = text.split(u'-');
    if (parts.size() != 2)
        throw Exception(QStringLiteral("No month"));
    return {ToFullYear(ParseNumber(parts[1])), ParseMonthName(parts[0]), 1};
}

/// Removes the quotes that some spreadsheets put around a cell with a comma.
QStringView StripQuotes(QStringView cell) {
    const bool isQuoted = cell.size() > 1 && cell.startsWith(u'"') && cell.endsWith(u'"');
    return isQuoted ? cell.sliced(1, cell.size() - 2).trimmed() : cell;
}

} // namespace

TSV_SaleHeader::TSV_SaleHeader(QStringView line) {
    for (const QStringView name : line.split(u'\t'))
        columns_.insert(StripQuotes(name.trimmed()).toString(), columnCount_++);
    type_ = columns_.contains(SalesDateColumn) ? StatementType::Regular : StatementType::Connect;
    for (const QString& column : GetRequiredColumns(type_))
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
        // If a part of the file is missing, the beginning of one line may be joined with the end of another one. Such a
        // line may have too many cells.
        if (cells_.size() > header.ColumnCount() && !StripQuotes(cells_.back().trimmed()).isEmpty())
            throw Exception(Env::rsc(Phrase::StatementDamaged));
        start = end + 1;
    }
}

QStringView TSV_Sale::GetValue(const QString& column) const {
    const qsizetype index = header_.Index(column);
    if (index < 0)
        return {};
    if (index >= cells_.size())
        ThrowInvalid(column, {});
    return StripQuotes(cells_[index].trimmed());
}

Decimal TSV_Sale::GetDecimalValue(const QString& column) const {
    const QStringView text = GetValue(column);
    if (text.isEmpty())
        return {};
    // As in accounting, the minus sign may follow the number.
    const bool isNegative = text.endsWith(u'-') && !text.startsWith(u'-');
    const QStringView digits = isNegative ? text.chopped(1) : text;
    const auto value = Decimal::Parse(digits, HasThousandsSeparator(digits));
    if (!value)
        ThrowInvalid(column, text);
    return isNegative ? -*value : *value;
}

Decimal TSV_Sale::RoyaltyRate() const {
    const QString column = QStringLiteral("RoyaltyRate");
    const Decimal rate = GetDecimalValue(column);
    if (rate > 1)
        ThrowInvalid(column, GetValue(column));
    return rate;
}

Decimal TSV_Sale::GrossRoyalty() const {
    const QString column = QStringLiteral("GrossRoyalty");
    const Decimal royalty = GetDecimalValue(column);
    if (GetValue(column).contains(u'.'))
        return royalty;
    // A German spreadsheet takes the point in "2.852" for a thousands separator, and saves the royalty as 2852. Such a
    // royalty is far too high for its license fee.
    const Decimal expected = (GetDecimalValue(QStringLiteral("LicenseFee")) * RoyaltyRate()).Abs();
    if (!expected.IsZero() && royalty.Abs() >= expected * 10)
        ThrowInvalid(column, GetValue(column));
    return royalty;
}

DateTime TSV_Sale::GetDate(const QString& column, DateTime (*parse)(QStringView)) const {
    const QStringView text = GetValue(column);
    try {
        return parse(text);
    } catch (const Exception&) {
        ThrowInvalid(column, text);
    }
}

DateTime TSV_Sale::SalesDate() const {
    if (header_.Type() == StatementType::Connect)
        return GetDate(InvoiceDateColumn, ParseDate);
    return GetValue(SalesDateColumn).isEmpty() ? RoyaltyMonth() : GetDate(SalesDateColumn, ParseDate);
}

DateTime TSV_Sale::RoyaltyMonth() const {
    return GetDate(QStringLiteral("RoyaltyMonth"), ParseMonth);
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
    statement.RoyaltyPayDate = GetDate(QStringLiteral("RoyaltyPayDate"), ParsePayDate);
    for (const auto& [column, field] : GetAmountColumns())
        statement.*field = GetDecimalValue(column);
}

} // namespace Velmora
