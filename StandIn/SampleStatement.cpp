#include "StandIn/SampleStatement.h"

#include <QFile>

namespace Velmora {

namespace {

struct Column {
    const char* name;
    const char* defaultValue = "0.00";
};

constexpr Column Columns[] = {
    {"ContactID", "C-77"},
    {"ContractID", "4711"},
    {"ContractName", "Ada Veldkamp"},
    {"RoyaltyMonth", "Jul-21"},
    {"SalesDate", "5-Jul-21"},
    {"InvoiceDate", "2021-07-06T00:00:00"},
    {"InvoiceNumber", "20000001"},
    {"AssetNumber", "1100000013"},
    {"AssetType", "Photo"},
    {"Collection", "TalliskPlus"},
    {"Exclusive", "Exclusive"},
    {"ProductType", "Premium"},
    {"Site", "quarrin.example"},
    {"Region", "Non-US"},
    {"Country", "Netherlands"},
    {"Agent", ""},
    {"RightsUsage", "Editorial"},
    {"RightsTerritoryDuration", "World, one year"},
    {"LicenseFee", "10.00"},
    {"RoyaltyRate", "0.2"},
    {"GrossRoyalty", "2.00"},
    {"Currency", "USD"},
    {"RoyaltyPayDate", "2021-08-25T00:00:00"},
    {"ExchangeRate", "1.00"},
    {"ContributorsPercentage", "100.00"},
    {"ContributorsNetPayment", "1,234.50"},
    {"CarryForwardNegativeEarnings"},
    {"CarryForwardNegativePrevious"},
    {"NewAdvance"},
    {"OpeningBalance"},
    {"US_ContributorsShare"},
    {"US_Deductions"},
    {"US_Gross", "34.50"},
    {"US_MinimumNotMetCarriedForward"},
    {"US_Net"},
    {"US_NetPayment"},
    {"US_NetPaymentInCurrency"},
    {"US_PaymentCarriedForward"},
    {"US_EstimatedTaxOnAmount"},
    {"US_EstimatedTaxOnAmountInCurrency"},
    {"NonUS_ContributorsShare"},
    {"NonUS_Deductions"},
    {"NonUS_Gross", "1,200.00"},
    {"NonUS_MinimumNotMetCarriedForward"},
    {"NonUS_NetEarnings"},
    {"NonUS_Net"},
    {"NonUS_NetPaymentInCurrency"},
    {"NonUS_PaymentCarriedForward"},
    {"NonUS_EstimatedTaxOnAmount"},
    {"NonUS_EstimatedTaxOnAmountInCurrency"},
    {"Totals_ClosingBalance"},
    {"Totals_Deductions", "12.00-"},
    {"Totals_Gross", "1,234.50"},
    {"Totals_MinimumNotMetCarriedForward"},
    {"Totals_NetEarnings"},
    {"Totals_NetPayment"},
    {"Totals_PaymentCarriedForward"},
    {"Totals_EstimatedTaxOnAmount"},
    {"Totals_EstimatedTaxOnAmountInCurrency"},
};

} // namespace

SampleStatement::SampleStatement(StatementType type) {
    for (const Column& column : Columns)
        columns_ << column.name;
    if (type == StatementType::Connect)
        RemoveColumn("SalesDate");
}

void SampleStatement::RemoveColumn(const QString& column) {
    columns_.removeOne(column);
}

void SampleStatement::AddSale(const Cells& cells) {
    QStringList line;
    for (const auto& [name, defaultValue] : Columns)
        if (columns_.contains(name)) {
            const auto cell = cells.find(name);
            line << (cell == cells.end() ? QString(defaultValue) : cell->second);
        }
    lines_ << line.join('\t');
}

QByteArray SampleStatement::Text(const QByteArray& lineEnding) const {
    QByteArray text = columns_.join('\t').toUtf8() + lineEnding;
    for (const QString& line : lines_)
        text += line.toUtf8() + lineEnding;
    return text;
}

QString SampleStatement::WriteTo(const QString& path, const QByteArray& lineEnding) const {
    QFile file(path);
    if (!file.open(QFile::WriteOnly) || file.write(Text(lineEnding)) < 0)
        throw Exception(path + ": " + file.errorString());
    return path;
}

} // namespace Velmora
