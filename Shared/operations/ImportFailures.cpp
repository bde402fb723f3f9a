#include "operations/ImportFailures.h"

#include "base/Exception.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

void AddTo(QStringList& message, const QString& heading, const ReasonList& reasons) {
    if (!reasons.IsEmpty())
        message << heading << reasons.Texts();
}

} // namespace

QString ImportFailures::Add(const QString& fileName, const std::exception_ptr& failure) {
    QString reason = GetMessage(failure);
    Add(fileName, reason);
    // The details are for the history alone.
    if (const QString behind = GetMessage(GetInnerException(failure)); !behind.isEmpty())
        reason += (reason.endsWith('.') ? QStringView(u" ") : Literals::LabelSeparator) % behind;
    return Env::rsc(Phrase::Error) % Literals::LabelSeparator % reason;
}

void ImportFailures::RemovePending(const QString& fileName) {
    if (const auto found = pendingFiles_.find(fileName); found != pendingFiles_.end())
        pendingFiles_.erase(found);
}

void ImportFailures::Add(const QString& fileName, const QString& reason) {
    RemovePending(fileName);
    failedFiles_.AddFile(fileName, reason);
    ++failureCount_;
}

void ImportFailures::AddSheetProblem(const QString& fileName, const QString& what) {
    // "Invalid value for Color: Pinkish. Allowed: …" The value stands behind the first label, and a hint has one too.
    const auto& separator = Literals::LabelSeparator;
    const qsizetype label = what.indexOf(separator);
    const qsizetype begin = label < 0 ? 0 : label + separator.size();
    const qsizetype hint = what.lastIndexOf(QStringLiteral(". "));
    const qsizetype end = hint > begin && what.indexOf(separator, hint) > 0 ? hint : what.size();
    sheetProblems_.Add(fileName % separator % what.first(begin), what.sliced(begin, end - begin), what.sliced(end));
}

void ImportFailures::ShowAlert(const QStringList& more) {
    if (IsEmpty() && more.isEmpty())
        return;
    QStringList message;
    AddTo(message, Env::rsc(Phrase::ImportPartlyFailed, std::exchange(failureCount_, 0)),
          std::exchange(failedFiles_, {}));
    AddTo(message, Env::rsc(Phrase::MetadataSheetProblems), std::exchange(sheetProblems_, {}));
    ReasonList notAdded;
    for (const QString& fileName : pendingFiles_)
        notAdded.Add({}, fileName, {});
    AddTo(message, Env::rsc(Phrase::FilesNotAdded, qsizetype(std::exchange(pendingFiles_, {}).size())), notAdded);
    message << more;
    Env::Platform().ShowAlertDialog(message.join(Literals::AlertLineBreak.toString().repeated(2)), AlertStyle::Warning);
}

} // namespace Velmora
