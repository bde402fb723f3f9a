#pragma once

#include "agency/Statement.h"

#include <map>

namespace Velmora {

/// Writes a royalty statement as the agency does: a tab-separated file with a line for each sale. Each line repeats the
/// totals of the whole statement. AddSale fills in a default value for each column that the test doesn't name.
///
///     SampleStatement july;
///     july.AddSale({{"AssetNumber", "1100000013"}, {"GrossRoyalty", "1.25"}});
///     july.WriteTo(GetTempPath("july.txt"));
class SampleStatement {
public:
    using Cells = std::map<QString, QString>;

    /// Creates a statement without sales. A statement of the type Connect has no column for the day of a sale.
    explicit SampleStatement(StatementType type = StatementType::Regular);

    void AddSale(const Cells& cells);

    /// Adds a line exactly as it is. It needn't be valid.
    void AddLine(const QString& line) { lines_ << line; }

    void RemoveColumn(const QString& column);

    QByteArray Text(const QByteArray& lineEnding = "\r\n") const;
    QString WriteTo(const QString& path, const QByteArray& lineEnding = "\r\n") const;

private:
    QStringList columns_;
    QStringList lines_;
};

} // namespace Velmora
