#pragma once

#include "agency/Statement.h"

#include <QHash>
#include <QVarLengthArray>

namespace Velmora {

/// The first line of a royalty statement's file, which contains the names of the columns.
class TSV_SaleHeader {
public:
    /// Throws Exception if a column is missing that every statement has.
    explicit TSV_SaleHeader(QStringView line);

    /// Returns the type of the statement: Connect if the file has no column for the day of a sale, otherwise Regular.
    StatementType Type() const { return type_; }

    /// Returns the position of a column, or -1 if the file lacks it.
    qsizetype Index(const QString& column) const { return columns_.value(column, -1); }

    /// Returns the number of columns, including unknown ones.
    qsizetype ColumnCount() const { return columnCount_; }

private:
    QHash<QString, qsizetype> columns_;
    qsizetype columnCount_ = 0;
    StatementType type_;
};

/// A line of a royalty statement's file. It contains one sale, and repeats the contract's data and totals for the
/// month. The header and the text of the line must outlive this object. All functions throw Exception, with a message
/// for the user, if a value is invalid.
class TSV_Sale {
public:
    /// Throws Exception if the line has more cells than the header, unless the additional ones are empty.
    TSV_Sale(const TSV_SaleHeader& header, QStringView line);

    /// Returns the text of a cell, or an empty text if the file lacks the column. Throws Exception if the file has the
    /// column, but this line is too short.
    QStringView GetValue(const QString& column) const;

    /// Returns 0 for an empty cell. Statements in all languages use a decimal point, so a comma can only separate
    /// thousands.
    Decimal GetDecimalValue(const QString& column) const;

    /// Returns the rate as a fraction, such as 0.2 for 20%. Throws Exception if it is greater than 1.
    Decimal RoyaltyRate() const;

    /// Throws Exception if a spreadsheet has removed the decimal point. This is assumed if the royalty has no decimals
    /// and is at least ten times as high as the license fee and the rate allow.
    Decimal GrossRoyalty() const;

    DateTime SalesDate() const;
    /// Returns the first day of the month.
    DateTime RoyaltyMonth() const;
    bool Exclusive() const;

    /// Copies the values that are the same in all lines of a contract, such as its name and the total payment.
    void FillStatement(StatementFields& statement) const;

private:
    DateTime GetDate(const QString& column, DateTime (*parse)(QStringView)) const;

    const TSV_SaleHeader& header_;
    QVarLengthArray<QStringView, 64> cells_;
};

} // namespace Velmora
