#include "operations/IntakeFailures.h"

#include "base/Exception.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

QString IntakeFailures::Add(const QString& fileName, const std::exception_ptr& failure) {
    QString reason = MessageOf(failure);
    Add(fileName, reason);
    // The details are for the history alone.
    if (const QString behind = MessageOf(InnerOf(failure)); !behind.isEmpty())
        reason += (reason.endsWith('.') ? QStringView(u" ") : Literals::LabelSeparator) % behind;
    return Env::rsc(Phrase::Error) % Literals::LabelSeparator % reason;
}

void IntakeFailures::Add(const QString& fileName, const QString& reason) {
    lines_ << QStringLiteral("• ") % fileName % Literals::LabelSeparator % reason;
}

void IntakeFailures::ShowAlert() {
    constexpr qsizetype Shown = 8;
    if (lines_.isEmpty())
        return;
    QStringList message = {Env::rsc(Phrase::ImportPartlyFailed, lines_.size())};
    message += lines_.first(std::min(Shown, lines_.size()));
    if (lines_.size() > Shown)
        message << Literals::Ellipsis.toString();
    lines_.clear();
    Env::Platform().ShowAlertDialog(message.join(Literals::AlertLineBreak.toString().repeated(2)), AlertStyle::Warning);
}

} // namespace Velmora
