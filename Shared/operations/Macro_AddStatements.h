#pragma once

#include "base/Task.h"
#include "operations/ImportFailures.h"
#include "operations/Macro.h"

#include <QStringList>

#include <deque>

namespace Velmora {

class StatementFile;

/// Adds royalty statements to the catalogue, one file after the other.
class Macro_AddStatements final : public Macro {
public:
    /// Starts to import the files, and returns immediately.
    void Import(QStringList paths) { Forget(ImportAsync(std::move(paths))); }

    /// Imports the files, adds up the sales, and shows the result in an alert. A statement replaces an earlier one for
    /// the same contract, month and type. The history gets an entry for each file. If an import is running, it adds
    /// these files too, and this call returns immediately.
    Task<> ImportAsync(QStringList paths);

    /// Shows an alert if files couldn't be imported. An import that is stopped doesn't show it, so the program calls
    /// this when it quits.
    void ShowFailures() { failures_.ShowAlert(std::exchange(remarks_, {})); }

private:
    /// Returns how many files were imported.
    Task<qsizetype> ImportJobAsync(QStringList paths, std::stop_token stop);
    Task<bool> ImportFileAsync(QString path, std::stop_token stop);
    Task<> StoreStatementOfContractAsync(std::shared_ptr<StatementFile> file, size_t index);
    /// Adds a remark to the alert about a file that was imported, but may not be what the user expects. For example, it
    /// has no sales.
    void AddRemark(const QString& path, const QString& remark);

    std::deque<QStringList> jobs_;
    ImportFailures failures_;
    QStringList remarks_;
};

} // namespace Velmora
