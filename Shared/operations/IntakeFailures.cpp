#include "operations/IntakeFailures.h"

#include "base/Exception.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

QString LineOf(const QString& fileName, const QString& what) {
    return QStringLiteral("• ") % fileName % Literals::LabelSeparator % what;
}

/// As many as one reads at a glance.
void AddTo(QStringList& message, const QString& heading, const QStringList& lines) {
    constexpr qsizetype Shown = 8;
    if (lines.isEmpty())
        return;
    message << heading << lines.first(std::min(Shown, lines.size()));
    if (lines.size() > Shown)
        message << Literals::Ellipsis.toString();
}

} // namespace

QString IntakeFailures::Add(const QString& fileName, const std::exception_ptr& failure) {
    QString reason = MessageOf(failure);
    Add(fileName, reason);
    // The details are for the history alone.
    if (const QString behind = MessageOf(InnerOf(failure)); !behind.isEmpty())
        reason += (reason.endsWith('.') ? QStringView(u" ") : Literals::LabelSeparator) % behind;
    return Env::rsc(Phrase::Error) % Literals::LabelSeparator % reason;
}

void IntakeFailures::Add(const QString& fileName, const QString& reason) {
    failed_ << LineOf(fileName, reason);
}

void IntakeFailures::AddMisread(const QString& fileName, const QString& what) {
    if (const QString line = LineOf(fileName, what); !misread_.contains(line))
        misread_ << line;
}

void IntakeFailures::ShowAlert() {
    if (IsEmpty())
        return;
    QStringList message;
    AddTo(message, Env::rsc(Phrase::ImportPartlyFailed, failed_.size()), failed_);
    AddTo(message, Env::rsc(Phrase::MetadataMisread), misread_);
    failed_.clear();
    misread_.clear();
    Env::Platform().ShowAlertDialog(message.join(Literals::AlertLineBreak.toString().repeated(2)), AlertStyle::Warning);
}

} // namespace Velmora
