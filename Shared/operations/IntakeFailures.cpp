/*
 * Groups items that share the same text before and after them into one line, so that a reason is
 * told once with a list of items. Failed files and misread metadata values both pass through the
 * static Add, while names still expected become a single line when the alert is built. The alert
 * limits both the lines under a heading and the items in a line.
 */
#include "operations/IntakeFailures.h"

#include "base/Exception.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// As many as one reads at a glance.
constexpr size_t Shown = 8;

} // namespace

QString IntakeFailures::Line::Text() const {
    // With ten items, the first eight appear, followed by the ellipsis and the closing text
    // without its leading full stop. With exactly eight, all appear and the closing text stays
    // whole.
    const bool areMore = size_t(list.size()) > Shown;
    // The ellipsis stands for the full stop, too.
    return QStringLiteral("• ") % before % list.first(areMore ? Shown : list.size()).join(QStringLiteral(", "))
           % (areMore ? ", " % Literals::Ellipsis % after.sliced(after.startsWith('.') ? 1 : 0) : after);
}

void IntakeFailures::Add(std::vector<Line>& lines, const QString& before, const QString& item, const QString& after) {
    auto line = std::ranges::find_if(lines, [&](const Line& l) { return l.before == before && l.after == after; });
    // Inserting may move the vector's elements, so the iterator has to be taken from the result.
    // New lines go to the end, which keeps the order in which the reasons first came up.
    if (line == lines.end())
        line = lines.insert(line, {before, {}, after});
    // The same wrong value may be reported for many media files, but is listed once.
    if (!line->list.contains(item))
        line->list << item;
}

void IntakeFailures::AddTo(QStringList& message, const QString& heading, const std::vector<Line>& lines) {
    if (lines.empty())
        return;
    message << heading;
    for (size_t i = 0; i < std::min(lines.size(), Shown); ++i)
        message << lines[i].Text();
    if (lines.size() > Shown)
        message << Literals::Ellipsis.toString();
}

QString IntakeFailures::Add(const QString& fileName, const std::exception_ptr& failure) {
    QString reason = MessageOf(failure);
    Add(fileName, reason);
    // The details are for the history alone.
    if (const QString behind = MessageOf(InnerOf(failure)); !behind.isEmpty())
        reason += (reason.endsWith('.') ? QStringView(u" ") : Literals::LabelSeparator) % behind;
    return Env::rsc(Phrase::Error) % Literals::LabelSeparator % reason;
}

void IntakeFailures::Settle(const QString& fileName) {
    if (const auto found = expected_.find(fileName); found != expected_.end())
        expected_.erase(found);
}

void IntakeFailures::Add(const QString& fileName, const QString& reason) {
    Settle(fileName);
    // The reason is the closing text, so all files that failed for the same reason share a line.
    Add(failed_, {}, fileName, Literals::LabelSeparator % reason);
    // A separate count is needed because one line can stand for several files.
    ++failures_;
}

void IntakeFailures::AddMisread(const QString& fileName, const QString& what) {
    // "Invalid value for Color: Pinkish. Allowed: …" The value stands behind the first label, and a hint has one too.
    const auto& separator = Literals::LabelSeparator;
    const qsizetype label = what.indexOf(separator);
    const qsizetype begin = label < 0 ? 0 : label + separator.size();
    const qsizetype hint = what.lastIndexOf(QStringLiteral(". "));
    const qsizetype end = hint > begin && what.indexOf(separator, hint) > 0 ? hint : what.size();
    // The opening text includes the sheet's name and the field, so only values from the same
    // sheet, field and hint are joined, for example "Pinkish, Bluish".
    Add(misread_, fileName % separator % what.first(begin), what.sliced(begin, end - begin), what.sliced(end));
}

void IntakeFailures::ShowAlert(const QStringList& more) {
    if (IsEmpty() && more.isEmpty())
        return;
    QStringList message;
    AddTo(message, Env::rsc(Phrase::ImportPartlyFailed, std::exchange(failures_, 0)), failed_);
    AddTo(message, Env::rsc(Phrase::MetadataMisread), misread_);
    // The heading gives the full number: with twelve names left it says twelve, although the line
    // shows eight.
    if (const std::multiset<QString> left = std::exchange(expected_, {}); !left.empty())
        AddTo(message, Env::rsc(Phrase::FilesNotAdded, qsizetype(left.size())),
              {{{}, QStringList(left.begin(), left.end()), {}}});
    // Cleared before the alert opens, so that problems noted while it is open are kept for the
    // next one.
    failed_.clear();
    misread_.clear();
    message << more;
    Env::Platform().ShowAlertDialog(message.join(Literals::AlertLineBreak.toString().repeated(2)), AlertStyle::Warning);
}

} // namespace Velmora
