#pragma once

#include "operations/ImportFailures.h"
#include "operations/Macro.h"
#include "runtime/Phrase.h"
#include "submission/Batch.h"

#include <deque>
#include <set>

namespace Velmora {

/// Adds media files to the catalogue, several at the same time.
class Macro_AddAssets final : public Macro {
public:
    /// Adds the files to the batch. Metadata sheets among them fill in the fields of the new assets. The history gets
    /// an entry for each file, and an alert at the end lists the files that couldn't be added. If an import is running,
    /// it adds these files too, and this call returns immediately.
    Task<> ImportAsync(std::shared_ptr<Batch> batch, QStringList paths);

    /// Returns true if the batch accepts files. Otherwise, shows an alert and returns false.
    static bool TestAndReportBatchIsOpen(const Batch& batch);

    /// Shows an alert if files couldn't be added. An import that is stopped doesn't show it, so the program calls this
    /// when it quits.
    void ShowFailures();

private:
    struct Job;

    /// Shows how many files were added, and to which batches. Adds a warning if a batch has too many assets now.
    void ShowAddedFiles();

    Task<> ImportJobAsync(std::shared_ptr<Job> job, std::stop_token stop);
    Task<> ImportRemainingFileGroupsAsync(std::shared_ptr<Job> job, std::stop_token stop);
    Task<> ImportFileGroupAsync(std::shared_ptr<Job> job, size_t index, std::stop_token stop);

    /// Adds errors in a metadata sheet to the history, and to the alert at the end of the import. `cellErrors` has a
    /// message for each invalid cell in the row for `mediaFile`.
    void ReportMetadataSheetErrors(const Batch& batch, const QString& sheet, const QString& mediaFile,
                                   const QStringList& cellErrors);

    /// Returns a message if the program lacks something that it needs to import files of this type: the portal's rules
    /// for fields, or the tools for videos. Tries to download what is missing first, but only once per import.
    Task<std::optional<Phrase>> FindMissingPrerequisiteAsync(MediaType type, std::stop_token stop);

    std::deque<std::shared_ptr<Job>> jobs_;
    ImportFailures failures_;
    /// How many files were added since the main window last showed a message with this number.
    int addedFileCount_ = 0;
    /// The batches that got these files.
    QList<QUuid> extendedBatchIDs_;
    std::set<Phrase> missingPrerequisites_;
};

} // namespace Velmora
