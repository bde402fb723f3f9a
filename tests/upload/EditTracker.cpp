#include "upload/EditTracker.h"

namespace Velmora {

namespace {

QStringList ListParts(const Content& one, const Content& other) {
    QStringList parts = one.keys() + other.keys();
    parts.removeDuplicates();
    return parts;
}

/// Without what it is about, so that one fault has one name.
QString GetPartKind(const QString& part) {
    return part.section(':', 0, 0);
}

/// Whether it is there only while it is in a list.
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

void EditTracker::TrackLocalEdit(const Content& now, bool isUndo) {
    const bool isNew = localContent.isEmpty();
    for (const QString& part : ListParts(localContent, now)) {
        if (localContent[part] == now[part])
            continue;
        if (isUndo && partsFromWebSite_.contains(part))
            throw Violation{"an undo takes back the web site's " + GetPartKind(part), localContent[part]};
        if (!isUndo)
            partsFromWebSite_.remove(part);
        if (const auto news = webSiteEdits_.find(part); news != webSiteEdits_.end())
            news->isAlsoEditedHere = true;
        if (now[part].isEmpty()) {
            refilledAndEmptiedParts_ << part;
        } else {
            emptiedParts_.remove(part);
            refilledAndEmptiedParts_.remove(part);
        }
    }
    localContent = now;
    if (isNew)
        confirmed_ = now;
}

void EditTracker::TrackWebSiteEdit(const QString& part, const QString& value) {
    WebSiteEdit& news = webSiteEdits_[part];
    news.values.removeAll(value);
    news.values << value;
    // What was taken back only after it had arrived is yet to be written.
    news.isAlsoEditedHere |=
        localContent[part] != confirmed_[part] || localContent[part] != sentToPortal_.value(part, localContent[part]);
}

void EditTracker::TrackTextOfFile(const QString& part, const QString& value) {
    if (!localContent[part].isEmpty() || IsEmptied(part))
        return;
    TrackWebSiteEdit(part, value);
    webSiteEdits_[part].isAlsoEditedHere |= refilledAndEmptiedParts_.contains(part);
}

void EditTracker::TrackWrite(const Content& written) {
    for (const QString& part : ListParts(localContent, written) + sentToPortal_.keys())
        if (written.contains(part) || IsListed(part))
            sentToPortal_[part] = written[part];
}

void EditTracker::TrackSubmissionElsewhere(const Content& held) {
    for (const QString& part : ListParts(localContent, held))
        if ((held.contains(part) || IsListed(part))
            && (!sentToPortal_.contains(part) || held[part] != sentToPortal_[part])) {
            // What never came there is as good as edited here.
            confirmed_[part] = sentToPortal_.value(part, held[part]);
            TrackWebSiteEdit(part, held[part]);
        }
}

bool EditTracker::MergePortalChanges(const Content& now) {
    bool hasCome = false;
    for (const QString& part : ListParts(localContent, now)) {
        const auto news = webSiteEdits_.find(part);
        const auto place = news == webSiteEdits_.end() ? -1 : news->values.indexOf(now[part]);
        if (localContent[part] == now[part] || place < 0)
            continue;
        localContent[part] = confirmed_[part] = sentToPortal_[part] = now[part];
        news->values.remove(0, place + 1);
        news->isAlsoEditedHere = false;
        if (news->values.isEmpty())
            webSiteEdits_.erase(news);
        partsFromWebSite_ << part;
        hasCome = true;
    }
    return hasCome;
}

void EditTracker::CheckPortalContent(const Content& held) const {
    for (auto news = webSiteEdits_.begin(); news != webSiteEdits_.end(); ++news)
        if (!news->isAlsoEditedHere && held[news.key()] != news->values.last())
            throw Violation{"the portal loses its web site's " + GetPartKind(news.key()),
                            QStringLiteral("\"%1\" in place of \"%2\"").arg(held[news.key()], news->values.last())};
}

void EditTracker::ConfirmEqualParts(const Content& held) {
    for (const QString& part : ListParts(localContent, held)) {
        if (localContent[part] != held[part])
            continue;
        if (held[part].isEmpty() && !confirmed_[part].isEmpty())
            emptiedParts_ << part;
        confirmed_[part] = sentToPortal_[part] = held[part];
        webSiteEdits_.remove(part);
    }
}

bool EditTracker::IsEqualExcept(const Content& held, const QStringList& except) const {
    return std::ranges::none_of(ListParts(localContent, held), [&](const QString& part) {
        return (held.contains(part) || IsListed(part)) && localContent[part] != held[part] && !except.contains(part);
    });
}

Content EditTracker::GetExpectedPortalContent(const Content& held) const {
    Content expected = localContent;
    for (auto news = webSiteEdits_.begin(); news != webSiteEdits_.end(); ++news)
        if (!news->isAlsoEditedHere)
            expected[news.key()] = news->values.last();
        else if (news->values.contains(held[news.key()]))
            expected[news.key()] = held[news.key()];
    return expected;
}

void EditTracker::ForgetPortalSide() {
    sentToPortal_.clear();
    webSiteEdits_.clear();
}

bool EditTracker::IsEmptied(const QString& part) const {
    return localContent[part].isEmpty() && (emptiedParts_.contains(part) || !confirmed_[part].isEmpty());
}

} // namespace Velmora
