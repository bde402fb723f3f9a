#pragma once

#include "agency/Statement.h"

#include <map>

namespace Velmora {

/// A royalty statement's file as the agency delivers it: tab-separated, a line for each sale, and on each the totals of
/// the contract. What a line doesn't say is as in every other line.
///
///     SampleStatement july;
///     july.Add({{"AssetNumber", "1100000013"}, {"GrossRoyalty", "1.25"}});
///     july.WriteTo(Folder("july.txt"));
class SampleStatement {
public:
    using Cells = std::map<QString, QString>;

    /// Statements of the second brand's subscriptions tell no days of sale.
    explicit SampleStatement(StatementType type = StatementType::Regular);

    void AddSale(const Cells& cells);

    /// Any line, as it stands.
    void AddLine(const QString& line) { lines_ << line; }

    void RemoveColumn(const QString& column);

    QByteArray Text(const QByteArray& lineEnding = "\r\n") const;
    QString WriteTo(const QString& path, const QByteArray& lineEnding = "\r\n") const;

private:
    QStringList columns_;
    QStringList lines_;
};

} // namespace Velmora
