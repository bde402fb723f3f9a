/*
 * Merges refused items that have the same surrounding texts into one line, keeps them all in order
 * of arrival, and shortens the list only when Texts builds the alert.
 */
#include "operations/ReasonList.h"

#include "runtime/Literals.h"

#include <QStringBuilder>

#include <algorithm>

namespace Velmora {

namespace {

// Limits both the lines of an alert and the items of a line: 8 items are shown in full, 9 as the
// first 8 and an ellipsis.
constexpr size_t MaxShown = 8;

} // namespace

QString ReasonList::Line::Text() const {
    const bool isTruncated = size_t(items.size()) > MaxShown;
    // The text after the items may begin with a full stop, which would be wrong after an ellipsis.
    return QStringLiteral("• ") % before % items.first(isTruncated ? MaxShown : items.size()).join(QStringLiteral(", "))
           % (isTruncated ? ", " % Literals::Ellipsis % after.sliced(after.startsWith('.') ? 1 : 0) : after);
}

void ReasonList::Add(const QString& before, const QString& item, const QString& after) {
    auto line = std::ranges::find_if(lines_, [&](const Line& l) { return l.before == before && l.after == after; });
    if (line == lines_.end())
        line = lines_.insert(line, {before, {}, after});
    if (!line->items.contains(item))
        line->items << item;
}

void ReasonList::AddFile(const QString& fileName, const QString& reason) {
    // The empty item joins to nothing, so the line is just the reason, and repeating the reason
    // changes nothing.
    if (fileName.isEmpty())
        Add(reason, {}, {});
    else
        Add({}, fileName, Literals::LabelSeparator % reason);
}

QStringList ReasonList::Texts() const {
    QStringList texts;
    for (size_t i = 0; i < std::min(lines_.size(), MaxShown); ++i)
        texts << lines_[i].Text();
    if (lines_.size() > MaxShown)
        texts << Literals::Ellipsis.toString();
    return texts;
}

} // namespace Velmora
