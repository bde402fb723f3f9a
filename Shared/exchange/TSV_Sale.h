#pragma once

#include "agency/Statement.h"

#include <QHash>
#include <QVarLengthArray>

namespace Velmora {

/// The columns of a royalty statement's file, by the names in its first line.
class TSV_SaleHeader {
public:
    /// Throws Exception when a column is missing that every statement has.
    explicit TSV_SaleHeader(QStringView line);

    /// Where the day of each sale is missing, they are transactions of subscriptions.
    StatementType Type() const { return type_; }

    /// -1 when the file lacks the column.
    qsizetype Index(const QString& column) const { return columns_.value(column, -1); }

    /// The number of columns, be they known or not.
    qsizetype ColumnCount() const { return columnCount_; }

private:
    QHash<QString, qsizetype> columns_;
    qsizetype columnCount_ = 0;
    StatementType type_;
};

/// A line of a royalty statement's file: a sale, and beside it what the statement says of the whole contract. The
/// header and the line's text must outlive it. What makes no sense throws Exception with a text for the user.
class TSV_Sale {
public:
    /// Trailing cells may be missing, but there can't be more than columns.
    TSV_Sale(const TSV_SaleHeader& header, QStringView line);

    /// Empty when the file lacks the column.
    QStringView GetValue(const QString& column) const;

    /// An empty cell is 0. The point parts the decimals, whatever the locale, and a comma can only part thousands.
    Decimal GetDecimalValue(const QString& column) const;

    /// At most 1.
    Decimal RoyaltyRate() const;

    /// Not a thousand times what fee and rate make of it.
    Decimal GrossRoyalty() const;

    DateTime SalesDate() const;
    /// The first day of the month.
    DateTime RoyaltyMonth() const;
    bool Exclusive() const;

    /// Sets what the line says of its contract.
    void FillStatement(StatementFields& statement) const;

private:
    DateTime GetDate(const QString& column, DateTime (*parse)(QStringView)) const;

    const TSV_SaleHeader& header_;
    QVarLengthArray<QStringView, 64> cells_;
};

} // namespace Velmora
