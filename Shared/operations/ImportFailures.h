#pragma once

#include "operations/ReasonList.h"

#include <exception>
#include <set>

namespace Velmora {

/// The files that could not be taken in, and what metadata files said in vain: kept for the one alert at the end. That
/// gives a reason once, with all files or values that it holds for.
class ImportFailures {
public:
    /// Notes a file that is to be taken in. Until it has come in or failed it counts as left out, since the import may
    /// be stopped, or hang on a drive, at any moment.
    void AddPending(const QString& fileName) { pendingFiles_.insert(fileName); }

    /// Says that nothing more is to come of it.
    void RemovePending(const QString& fileName);

    /// Notes why an expected file has failed, and returns the reason for the job history.
    QString Add(const QString& fileName, const std::exception_ptr& failure);
    void Add(const QString& fileName, const QString& reason);

    /// Notes what was not understood in a metadata file.
    void AddSheetProblem(const QString& fileName, const QString& problem);

    bool IsEmpty() const { return failedFiles_.IsEmpty() && sheetProblems_.IsEmpty() && pendingFiles_.empty(); }

    /// Tells the user and forgets them, with what else there is to say of the import. Without anything to tell it does
    /// nothing. The event loop runs meanwhile.
    void ShowAlert(const QStringList& otherMessages = {});

private:
    ReasonList failedFiles_;
    qsizetype failureCount_ = 0;
    ReasonList sheetProblems_;
    std::multiset<QString> pendingFiles_;
};

} // namespace Velmora
