#pragma once

#include "operations/ImportFailures.h"
#include "operations/Macro.h"
#include "runtime/Phrase.h"
#include "submission/Batch.h"

#include <deque>
#include <set>

namespace Velmora {

/// Brings media files into the catalogue, several at once.
class Macro_AddAssets final : public Macro {
public:
    /// Adds the files to the batch, with what metadata files among them say. Each becomes an entry of the job history;
    /// at the end the user is told of those that could not be taken in. While others are being added it returns at
    /// once, and these files follow them.
    Task<> ImportAsync(std::shared_ptr<Batch> batch, QStringList paths);

    /// Tells what went wrong, if anything did. Of an import that was stopped, the end of the program tells it.
    void ShowFailures();

private:
    struct Job;

    Task<> ImportJobAsync(std::shared_ptr<Job> job, std::stop_token stop);
    Task<> ImportGroupsAsync(std::shared_ptr<Job> job, std::stop_token stop);
    Task<> ImportFileGroupAsync(std::shared_ptr<Job> job, size_t index, std::stop_token stop);

    /// What a metadata file says about a media file, and nobody understands.
    void AddSheetProblems(const Batch& batch, const QString& sheet, const QString& mediaFile,
                          const QStringList& cellErrors);

    /// What the program itself still lacks to take in such files. It fetches that, and waits for it at most once in a
    /// run.
    Task<std::optional<Phrase>> FindMissingPrerequisiteAsync(MediaType type, std::stop_token stop);

    std::deque<std::shared_ptr<Job>> jobs_;
    ImportFailures failures_;
    /// Since the user was last told.
    int addedFileCount_ = 0;
    std::set<Phrase> missingPrerequisites_;
};

} // namespace Velmora
