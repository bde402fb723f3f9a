/*
 * Keeps a model of one item's parts on both sides and checks real content against it. The Track
 * methods record local edits, writes to the portal and web site values. MergePortalChanges moves
 * web site values that have arrived into localContent, and ConfirmEqualParts settles the parts on
 * which both sides agree. Whether a part counts as edited here depends on localContent, confirmed_
 * and sentToPortal_, so events must be reported in the order in which they happen.
 */
#include "upload/EditTracker.h"

namespace Velmora {

namespace {

QStringList ListParts(const Content& first, const Content& second) {
    // A part may be missing on one side. Callers then read an empty string for it, so missing and
    // empty compare as equal.
    QStringList parts = first.keys() + second.keys();
    parts.removeDuplicates();
    return parts;
}

/// Returns "keyword" for "keyword:boat", so that violations of the same kind have the same name.
QString GetPartKind(const QString& part) {
    return part.section(':', 0, 0);
}

/// True for an entry of a list, such as "keyword:boat". A Content without this part says that the entry isn't there.
bool IsListed(const QString& part) {
    return part.contains(':');
}

} // namespace

std::optional<Violation> FindDifference(const QString& kind, const Content& expected, const Content& found) {
    for (const QString& part : ListParts(expected, found))
        if (expected[part] != found[part])
            return Violation{kind + GetPartKind(part),
                             QStringLiteral("\"%1\" in place of \"%2\" %3").arg(found[part], expected[part], part)};
    return {};
}

void EditTracker::TrackLocalEdit(const Content& content, bool isUndo) {
    // Must be read before the loop, because operator[] adds empty entries to localContent for
    // unknown parts.
    const bool isNew = localContent.isEmpty();
    for (const QString& part : ListParts(localContent, content)) {
        if (localContent[part] == content[part])
            continue;
        if (isUndo && partsFromWebSite_.contains(part))
            throw Violation{"an undo takes back the web site's " + GetPartKind(part), localContent[part]};
        if (!isUndo)
            partsFromWebSite_.remove(part);
        if (const auto edit = webSiteEdits_.find(part); edit != webSiteEdits_.end())
            edit->isAlsoEditedHere = true;
        if (content[part].isEmpty()) {
            refilledAndEmptiedParts_ << part;
        } else {
            emptiedParts_.remove(part);
            refilledAndEmptiedParts_.remove(part);
        }
    }
    localContent = content;
    if (isNew)
        confirmed_ = content;
}

void EditTracker::TrackWebSiteEdit(const QString& part, const QString& value) {
    WebSiteEdit& edit = webSiteEdits_[part];
    // A repeated value moves to the end: A, B, A becomes B, A. So last() is the latest entry.
    edit.values.removeAll(value);
    edit.values << value;
    // The user may also have undone an edit that the portal already has. The old value is still to be sent then.
    edit.isAlsoEditedHere |=
        localContent[part] != confirmed_[part] || localContent[part] != sentToPortal_.value(part, localContent[part]);
}

void EditTracker::TrackTextOfFile(const QString& part, const QString& value) {
    if (!localContent[part].isEmpty() || IsEmptied(part))
        return;
    TrackWebSiteEdit(part, value);
    // Needs the entry that TrackWebSiteEdit has just created.
    webSiteEdits_[part].isAlsoEditedHere |= refilledAndEmptiedParts_.contains(part);
}

void EditTracker::TrackWrite(const Content& written) {
    // The keys sent earlier are included so that a keyword missing from this write is recorded as
    // removed. A plain field that is missing keeps its last sent value.
    for (const QString& part : ListParts(localContent, written) + sentToPortal_.keys())
        if (written.contains(part) || IsListed(part))
            sentToPortal_[part] = written[part];
}

// If "A" was sent and is still the local value, a portal value "B" must last. If the local value
// is "C" by now, either may last.
void EditTracker::TrackSubmissionElsewhere(const Content& portalContent) {
    for (const QString& part : ListParts(localContent, portalContent))
        if ((portalContent.contains(part) || IsListed(part))
            && (!sentToPortal_.contains(part) || portalContent[part] != sentToPortal_[part])) {
            // A value that was never sent counts as an edit here, so either value may last.
            confirmed_[part] = sentToPortal_.value(part, portalContent[part]);
            TrackWebSiteEdit(part, portalContent[part]);
        }
}

bool EditTracker::MergePortalChanges(const Content& content) {
    bool hasChanged = false;
    for (const QString& part : ListParts(localContent, content)) {
        const auto edit = webSiteEdits_.find(part);
        const auto index = edit == webSiteEdits_.end() ? -1 : edit->values.indexOf(content[part]);
        if (localContent[part] == content[part] || index < 0)
            continue;
        // Setting all three alike means that the next web site edit doesn't find a local edit
        // here.
        localContent[part] = confirmed_[part] = sentToPortal_[part] = content[part];
        // Drops the value that arrived and the older ones: with A, B, C and B arriving, only C is
        // still awaited.
        edit->values.remove(0, index + 1);
        edit->isAlsoEditedHere = false;
        if (edit->values.isEmpty())
            webSiteEdits_.erase(edit);
        partsFromWebSite_ << part;
        hasChanged = true;
    }
    return hasChanged;
}

void EditTracker::CheckPortalContent(const Content& portalContent) const {
    for (auto edit = webSiteEdits_.begin(); edit != webSiteEdits_.end(); ++edit)
        if (!edit->isAlsoEditedHere && portalContent[edit.key()] != edit->values.last())
            throw Violation{
                "the portal loses its web site's " + GetPartKind(edit.key()),
                QStringLiteral("\"%1\" in place of \"%2\"").arg(portalContent[edit.key()], edit->values.last())};
}

void EditTracker::ConfirmEqualParts(const Content& portalContent) {
    for (const QString& part : ListParts(localContent, portalContent)) {
        if (localContent[part] != portalContent[part])
            continue;
        // Must precede the assignment to confirmed_, which erases the evidence that the part once
        // had a value. From then on, IsEmptied relies on emptiedParts_.
        if (portalContent[part].isEmpty() && !confirmed_[part].isEmpty())
            emptiedParts_ << part;
        confirmed_[part] = sentToPortal_[part] = portalContent[part];
        webSiteEdits_.remove(part);
    }
}

bool EditTracker::IsEqualExcept(const Content& portalContent, const QStringList& exceptions) const {
    return std::ranges::none_of(ListParts(localContent, portalContent), [&](const QString& part) {
        // A plain field that the portal lacks is ignored, but a missing keyword counts as a
        // difference.
        return (portalContent.contains(part) || IsListed(part)) && localContent[part] != portalContent[part]
               && !exceptions.contains(part);
    });
}

Content EditTracker::GetExpectedPortalContent(const Content& portalContent) const {
    // Local values apply unless a pending web site edit overrides them below.
    Content expected = localContent;
    for (auto edit = webSiteEdits_.begin(); edit != webSiteEdits_.end(); ++edit)
        if (!edit->isAlsoEditedHere)
            expected[edit.key()] = edit->values.last();
        else if (edit->values.contains(portalContent[edit.key()]))
            expected[edit.key()] = portalContent[edit.key()];
    return expected;
}

void EditTracker::ForgetPortalSide() {
    // confirmed_ stays, so unconfirmed local edits are still recognized as such.
    sentToPortal_.clear();
    webSiteEdits_.clear();
}

bool EditTracker::IsEmptied(const QString& part) const {
    return localContent[part].isEmpty() && (emptiedParts_.contains(part) || !confirmed_[part].isEmpty());
}

} // namespace Velmora
