#pragma once

#include "agency/Sale.h"

#include <vector>

namespace Velmora {

/// A royalty statement as the agency delivers it: a text file with a line for each sale. It may contain several
/// contracts. If somebody has joined several files, it also contains several months.
class StatementFile {
public:
    /// The sales of one contract in one month.
    struct Contract {
        StatementFields statement;
        /// The sales, in the order of their lines in the file.
        std::vector<std::shared_ptr<const SaleFields>> sales;
        std::vector<QStringView> lines;
    };

    /// Reads the whole file. Call this on the pool, since it may take long. If a line is invalid, reports it to our
    /// backend and throws Exception with a message for the user, so that no part of the file is imported.
    explicit StatementFile(const QString& path);
    Q_DISABLE_COPY_MOVE(StatementFile)

    /// The contracts, in the order of their first lines in the file.
    std::vector<Contract> contracts;

    /// Writes the lines of one contract to a compressed file. Throws Exception if this fails.
    void WriteLines(const Contract& contract, const QString& path) const;

private:
    /// The content of the file. The lines of the contracts refer to this text.
    QString text_;
    QStringView headerLine_;
};

} // namespace Velmora
