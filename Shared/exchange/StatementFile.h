#pragma once

#include "agency/Sale.h"

#include <vector>

namespace Velmora {

/// A royalty statement as the agency delivers it: a text file with a line for each sale, of one contract or more and,
/// where somebody put files together, of several months.
class StatementFile {
public:
    /// What a contract earned in a month.
    struct Contract {
        StatementFields statement;
        /// In the order of the lines.
        std::vector<std::shared_ptr<const SaleFields>> sales;
        std::vector<QStringView> lines;
    };

    /// Reads it whole, on the pool. What is wrong with it is reported, and thrown as Exception with a text for the
    /// user. Then nothing of the file counts.
    explicit StatementFile(const QString& path);
    Q_DISABLE_COPY_MOVE(StatementFile)

    /// In the order of their first lines.
    std::vector<Contract> contracts;

    /// Writes the lines of one contract to a file of their own, compressed. Throws Exception when that fails.
    void WriteLines(const Contract& contract, const QString& path) const;

private:
    /// The lines are parts of it.
    QString text_;
    QStringView headerLine_;
};

} // namespace Velmora
