#pragma once

#include "operations/ReasonList.h"

#include <exception>
#include <set>

namespace Velmora {

/// Collects the files that couldn't be imported and the problems in metadata files. At the end, one alert shows them
/// all. It names each reason once, with all files or values that it applies to.
class ImportFailures {
public:
    /// Adds a file that is going to be imported. The import may be stopped, or hang. So the alert lists the file as not
    /// added until MarkFileFinished or Add is called for it.
    void MarkFileUnfinished(const QString& fileName) { unfinishedFiles_.insert(fileName); }

    /// Removes a file that the alert needn't mention, for example because it was imported.
    void MarkFileFinished(const QString& fileName);

    /// Adds a file that has failed. Returns the reason for the history, with technical details that the alert doesn't
    /// show.
    QString Add(const QString& fileName, const std::exception_ptr& failure);
    void Add(const QString& fileName, const QString& reason);

    /// Adds a problem in a metadata file, for example a value that isn't allowed.
    void AddSheetProblem(const QString& fileName, const QString& problem);

    bool IsEmpty() const { return failedFiles_.IsEmpty() && sheetProblems_.IsEmpty() && unfinishedFiles_.empty(); }

    /// Shows an alert with everything that was collected, followed by `otherMessages`, and clears the lists. Does
    /// nothing if there is nothing to show. The event loop runs while the alert is open.
    void ShowAlert(const QStringList& otherMessages = {});

private:
    ReasonList failedFiles_;
    qsizetype failureCount_ = 0;
    ReasonList sheetProblems_;
    std::multiset<QString> unfinishedFiles_;
};

} // namespace Velmora
