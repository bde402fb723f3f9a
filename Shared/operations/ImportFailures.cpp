/*
 * Gathers failed files, problems in metadata files and the names of files still pending, and turns
 * them into one alert text. A name leaves the pending set when its file finishes or fails, so
 * whatever is left when the alert is built counts as not added. Building the message also empties
 * the collections, so the next alert starts afresh.
 */
#include "operations/ImportFailures.h"

#include "base/Exception.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

void AddSection(QStringList& message, const QString& heading, const ReasonList& reasons) {
    if (!reasons.IsEmpty())
        message << heading << reasons.Texts();
}

} // namespace

QString ImportFailures::Add(const QString& fileName, const std::exception_ptr& failure) {
    QString reason = GetMessage(failure);
    // Has to run before the details are appended, because the alert gets the reason as it stands
    // here.
    Add(fileName, reason);
    // The returned text is for the history, so add the technical details. The alert doesn't show them.
    if (const QString details = GetMessage(GetInnerException(failure)); !details.isEmpty())
        reason += (reason.endsWith('.') ? QStringView(u" ") : Literals::LabelSeparator) % details;
    return Env::rsc(Phrase::Error) % Literals::LabelSeparator % reason;
}

void ImportFailures::MarkFileFinished(const QString& fileName) {
    // Two files from different folders can have the same name, so the set may hold it twice.
    // Erasing by iterator removes one entry, while erasing by name would remove both.
    if (const auto found = unfinishedFiles_.find(fileName); found != unfinishedFiles_.end())
        unfinishedFiles_.erase(found);
}

void ImportFailures::Add(const QString& fileName, const QString& reason) {
    MarkFileFinished(fileName);
    failedFiles_.AddFile(fileName, reason);
    ++failureCount_;
}

void ImportFailures::AddSheetProblem(const QString& fileName, const QString& problem) {
    // Find the value in a text like "Invalid value for Color: Pinkish. Allowed: …". It begins after the first colon,
    // and ends before the hint about allowed values, which has a colon, too.
    const auto& separator = Literals::LabelSeparator;
    const qsizetype firstSeparator = problem.indexOf(separator);
    const qsizetype valueBegin = firstSeparator < 0 ? 0 : firstSeparator + separator.size();
    const qsizetype hintBegin = problem.lastIndexOf(QStringLiteral(". "));
    // In the example, the value is "Pinkish" and the rest starts at the full stop. If no label
    // follows the last full stop, that stop belongs to the value. A text without any label is
    // taken as a value from start to end.
    const qsizetype valueEnd =
        hintBegin > valueBegin && problem.indexOf(separator, hintBegin) > 0 ? hintBegin : problem.size();
    sheetProblems_.Add(fileName % separator % problem.first(valueBegin),
                       problem.sliced(valueBegin, valueEnd - valueBegin), problem.sliced(valueEnd));
}

void ImportFailures::ShowAlert(const QStringList& otherMessages) {
    if (IsEmpty() && otherMessages.isEmpty())
        return;
    QStringList message;
    AddSection(message, Env::rsc(Phrase::ImportPartlyFailed, std::exchange(failureCount_, 0)),
               std::exchange(failedFiles_, {}));
    AddSection(message, Env::rsc(Phrase::MetadataSheetProblems), std::exchange(sheetProblems_, {}));
    ReasonList notAdded;
    for (const QString& fileName : unfinishedFiles_)
        notAdded.Add({}, fileName, {});
    // The loop above must come first, because this call empties the set.
    AddSection(message, Env::rsc(Phrase::FilesNotAdded, qsizetype(std::exchange(unfinishedFiles_, {}).size())),
               notAdded);
    message << otherMessages;
    Env::Platform().ShowAlertDialog(message.join(Literals::AlertLineBreak.toString().repeated(2)), AlertStyle::Warning);
}

} // namespace Velmora
