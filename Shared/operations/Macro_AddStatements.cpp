/*
 * Reads statement files one after the other and stores a statement for each contract in them. One
 * call of ImportAsync works through jobs_, and calls made meanwhile only append to it. A file is
 * parsed on the pool, then its contracts are stored singly: lines and sales first, then the
 * statement, and last the deletion of earlier ones. Failures and remarks collect in failures_ and
 * remarks_ until the queue is empty, and then share one alert. A stop skips the alert and keeps
 * both for ShowFailures.
 */
#include "operations/Macro_AddStatements.h"

#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/PathCheck.h"
#include "base/ThreadPool.h"
#include "exchange/StatementFile.h"
#include "media/Img.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/History.h"

#include <QFileInfo>
#include <QStringBuilder>

namespace Velmora {

Task<> Macro_AddStatements::ImportAsync(QStringList paths) {
    if (!TestAndReportExecIsAllowed())
        co_return;
    for (const QString& path : paths)
        failures_.MarkFileUnfinished(QFileInfo(path).fileName());
    jobs_.push_back(std::move(paths));
    if (Running())
        co_return;
    qsizetype imported = 0;
    qsizetype fileCount = 0;
    {
        const Run run(*this);
        while (!jobs_.empty()) {
            const QStringList job = std::move(jobs_.front());
            jobs_.pop_front();
            fileCount += job.size();
            imported += co_await ImportJobAsync(job, run.Token());
        }
        // The count covers all jobs of this run. If they were all empty lists, there is nothing to
        // tell the user.
        if (fileCount == 0 || run.Token().stop_requested())
            co_return;
    }
    // The number of imported files is left out if there are failures but no remarks. If three of
    // four files were imported, ShowFailures gets an empty list; with one remark, it gets the line
    // with the 3 and then the remark.
    const bool hasFailures = !failures_.IsEmpty();
    if (!hasFailures || !remarks_.isEmpty())
        remarks_.prepend(Env::rsc(Phrase::StatementFilesImported, imported));
    if (hasFailures)
        ShowFailures();
    else
        Env::Platform().ShowAlertDialog(std::exchange(remarks_, {}).join(QStringLiteral("\n\n")),
                                        AlertStyle::Information);
}

void Macro_AddStatements::AddRemark(const QString& path, const QString& remark) {
    remarks_ << QStringLiteral("• ") % QFileInfo(path).fileName() % Literals::LabelSeparator % remark;
}

Task<qsizetype> Macro_AddStatements::ImportJobAsync(QStringList paths, std::stop_token stop) {
    ReportAction(Env::rsc(Phrase::ImportingStatements, paths.size()) % Literals::Ellipsis);
    qsizetype imported = 0;
    for (const QString& path : paths) {
        if (stop.stop_requested())
            break;
        SetProgress(imported, paths.size());
        imported += co_await ImportFileAsync(path, stop) ? 1 : 0;
    }
    // With three of four files imported, the date and the count both keep their old values. The
    // same goes for a job that was stopped before its last file.
    if (imported == paths.size())
        Dbs::Admin().Change([](AdminFields& f) {
            f.StatementsImportedOn = DateTime::Now();
            f.StatementCount = qint32(Dbs::Statements().Count());
        });
    // A job with failures needs new totals too, if at least one file was imported. Waiting for
    // them here means that they are calculated before the alert appears.
    if (imported > 0)
        co_await Macro_AggregateAssetSales::AggregateAllAsync();
    co_return imported;
}

// Returns false both for a failure and for a stop, but only a failure gets a history entry and an
// app event.
Task<bool> Macro_AddStatements::ImportFileAsync(QString path, std::stop_token stop) {
    const QFileInfo file(path);
    HistoryItem item(HistoryItemType::StatementImport);
    item.Action = Env::rsc(Phrase::ImportingFile, file.fileName());
    ReportAction(item.Action);
    item.FileSize = (co_await CheckPath(path)).Size;
    std::exception_ptr failure;
    try {
        auto statementFile = co_await OnPool([path] { return std::make_shared<StatementFile>(path); });
        // Such a file still counts as imported: the loop below does nothing, and the file is
        // marked as finished.
        if (statementFile->contracts.empty())
            AddRemark(path, Env::rsc(Phrase::StatementWithoutSales));
        for (size_t index = 0; index < statementFile->contracts.size(); ++index) {
            // A stop takes effect between two contracts, never within one. Contracts that are
            // already stored stay in the catalogue.
            ThrowIfStopped(stop);
            co_await StoreStatementOfContractAsync(statementFile, index);
            // Still complete at this point, because StoreStatementOfContractAsync moves only the
            // sales out of the contract and copies the statement.
            const StatementFields& statement = statementFile->contracts[index].statement;
            item.Result = Env::rsc(Phrase::OK) % ", " % Env::rsc(Phrase::SalesColumn) % Literals::LabelSeparator
                          % QString::number(statement.ItemCount) % ", " % Env::rsc(Phrase::GrossRoyalty)
                          % Literals::LabelSeparator % Util::As5DecimalString(statement.Actual_GrossRoyalty);
        }
        ThreadPool::DestroyInBackground(std::move(statementFile));
    } catch (const TaskCancelled&) {
        // This handler must come before the general one, or a stop would be reported as a refused
        // statement. The file stays marked as unfinished.
        co_return false;
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) {
        VL::ReportAppEvent(AppEvent::StatementRefused, failure);
        item.Result = failures_.Add(file.fileName(), failure);
    } else {
        failures_.MarkFileFinished(file.fileName());
    }
    Dbs::History().Add(std::move(item));
    co_return !failure;
}

// Takes shared ownership of the file, because `contract` refers into it across several co_awaits.
// The lines are written first, so if that fails, the catalogue has neither the sales nor the
// statement.
Task<> Macro_AddStatements::StoreStatementOfContractAsync(std::shared_ptr<StatementFile> file, size_t index) {
    auto& contract = file->contracts[index];
    co_await OnPool([file, index] {
        const auto& contractToWrite = file->contracts[index];
        file->WriteLines(contractToWrite,
                         Img::GetFilePathForImage(ImgSize::Statement, contractToWrite.statement.ID, ImgType::dat));
    });
    co_await Dbs::Sales().Add(std::move(contract.sales));
    // Add the new statement and remove the old one without a co_await between the two. Otherwise, the catalogue could
    // be saved with both.
    auto& statements = Dbs::Statements();
    auto fields = std::make_shared<StatementFields>(contract.statement);
    // There may be two earlier statements: one whose contract ID has leading zeros, and one without them.
    QSet<QUuid> earlierIDs;
    qint32 earlierSaleCount = 0;
    // Search before the new statement is added. It has the same contract, period and type, so it
    // would match too and be deleted below.
    for (const auto& statement : statements)
        if (statement->Data().Matches(fields->ContractID, fields->Period, fields->Type)) {
            earlierIDs << statement->ID();
            // Takes the maximum, not the sum, because two matches are versions of one statement.
            // With earlier counts of 120 and 118, a new count of 119 leads to a remark.
            earlierSaleCount = std::max(earlierSaleCount, statement->Data().ItemCount);
        }
    if (!earlierIDs.isEmpty())
        fields->UpdatedAt = DateTime::Now();
    const auto statement = statements.AddOrUpdate(std::make_shared<Statement>(std::move(fields)));
    // Tell the user if there are fewer sales than before. Somebody may have deleted lines of the file in a spreadsheet.
    if (const qint32 saleCount = statement->Data().ItemCount; saleCount < earlierSaleCount)
        AddRemark(statement->Data().FileOrigPath,
                  Env::rsc(Phrase::FewerSalesThanBefore,
                           QString(statement->PeriodStr() % Literals::OpeningBracket % Env::rsc(Phrase::Contract) % u' '
                                   % statement->Data().ContractID % Literals::ClosingBracket),
                           saleCount, earlierSaleCount));
    if (!earlierIDs.isEmpty())
        co_await statements.Delete(earlierIDs);
}

} // namespace Velmora
