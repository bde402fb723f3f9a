#pragma once

#include "base/Task.h"
#include "operations/ImportFailures.h"
#include "operations/Macro.h"

#include <QStringList>

#include <deque>

namespace Velmora {

class StatementFile;

/// Brings royalty statements into the catalogue, one file after the other.
class Macro_AddStatements final : public Macro {
public:
    /// Starts to import the files, and returns at once.
    void Import(QStringList paths) { Forget(ImportAsync(std::move(paths))); }

    /// Imports the files. A statement takes the place of an earlier import of the same contract, month and type. Each
    /// file becomes an entry of the job history; at the end the totals are added up and the user is told how it went.
    /// While others are being imported it returns at once, and these files follow them.
    Task<> ImportAsync(QStringList paths);

    /// Tells what went wrong, if anything did. Of an import that was stopped, the end of the program tells it.
    void ShowFailures() { failures_.ShowAlert(std::exchange(remarks_, {})); }

private:
    /// Returns how many came in.
    Task<qsizetype> ImportJobAsync(QStringList paths, std::stop_token stop);
    Task<bool> ImportFileAsync(QString path, std::stop_token stop);
    Task<> StoreContractAsync(std::shared_ptr<StatementFile> file, size_t index);
    /// Notes what the user may not have meant, though the file came in.
    void AddRemark(const QString& path, const QString& remark);

    std::deque<QStringList> jobs_;
    ImportFailures failures_;
    QStringList remarks_;
};

} // namespace Velmora
