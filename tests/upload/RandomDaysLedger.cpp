/*
 * Keeps account of the text parts of something that is edited on two sides, here and at the
 * portal, and works out what each side may hold. Edits here come in through EditHere; changes
 * there come through EditThere, ReadThere and DecideThere, which queue them as news. TakeNews
 * moves a queued value into what is held here, and Agree closes a part on which both sides match.
 * CheckThere and ExpectedThere judge the portal by the news that is left. A part edited on both
 * sides may end with either value.
 */
#include "upload/RandomDaysLedger.h"

namespace Velmora {

namespace {

QStringList PartsOf(const Content& one, const Content& other) {
    // Keys of both sides are needed, or a part that is missing from one of them would go
    // unnoticed.
    QStringList parts = one.keys() + other.keys();
    parts.removeDuplicates();
    return parts;
}

/// Without what it is about, so that one fault has one name.
QString KindOf(const QString& part) {
    // "a:b" becomes "a"; a part without a colon stays whole.
    return part.section(':', 0, 0);
}

/// Whether it is there only while it is in a list.
bool IsListed(const QString& part) {
    return part.contains(':');
}

} // namespace

std::optional<Violation> Difference(const QString& kind, const Content& expected, const Content& found) {
    for (const QString& part : PartsOf(expected, found))
        if (expected[part] != found[part])
            return Violation{kind + KindOf(part),
                             QStringLiteral("\"%1\" in place of \"%2\" %3").arg(found[part], expected[part], part)};
    return {};
}

void Ledger::EditHere(const Content& now, bool isUndo) {
    // The first content has nothing to differ from, so it also becomes the agreed state.
    const bool isNew = entered.isEmpty();
    for (const QString& part : PartsOf(entered, now)) {
        if (entered[part] == now[part])
            continue;
        if (isUndo && brought_.contains(part))
            throw Violation{"an undo takes back the web site's " + KindOf(part), entered[part]};
        if (!isUndo)
            brought_.remove(part);
        // With news pending, both sides have now changed the part, so CheckThere stops insisting
        // on the portal's value.
        if (const auto news = news_.find(part); news != news_.end())
            news->isChangedHereToo = true;
        if (now[part].isEmpty()) {
            retracted_ << part;
        } else {
            emptied_.remove(part);
            retracted_.remove(part);
        }
    }
    // Set only after the loop, which compares each part with the old state.
    entered = now;
    if (isNew)
        agreed_ = now;
}

void Ledger::EditThere(const QString& part, const QString& value) {
    News& news = news_[part];
    // A repeated value moves to the end: A, B and then A again leave B, A, so that last() is the
    // latest.
    news.values.removeAll(value);
    news.values << value;
    // What was taken back only after it had arrived is yet to be written.
    news.isChangedHereToo |= entered[part] != agreed_[part] || entered[part] != shared_.value(part, entered[part]);
}

// A value read there is news only for a part that is empty here without having been emptied.
void Ledger::ReadThere(const QString& part, const QString& value) {
    if (!entered[part].isEmpty() || IsEmptied(part))
        return;
    EditThere(part, value);
    news_[part].isChangedHereToo |= retracted_.contains(part);
}

void Ledger::NoteWrite(const Content& written) {
    // A listed part that is missing from the write is gone there, so it is noted as empty. Any
    // other missing part keeps its noted value.
    for (const QString& part : PartsOf(entered, written) + shared_.keys())
        if (written.contains(part) || IsListed(part))
            shared_[part] = written[part];
}

// With A shared, B entered and C held, A becomes the agreed value, so that B counts as an edit
// here and C as one there.
void Ledger::DecideThere(const Content& held) {
    for (const QString& part : PartsOf(entered, held))
        if ((held.contains(part) || IsListed(part)) && (!shared_.contains(part) || held[part] != shared_[part])) {
            // What never came there is as good as edited here.
            agreed_[part] = shared_.value(part, held[part]);
            EditThere(part, held[part]);
        }
}

bool Ledger::TakeNews(const Content& now) {
    bool hasCome = false;
    for (const QString& part : PartsOf(entered, now)) {
        const auto news = news_.find(part);
        const auto place = news == news_.end() ? -1 : news->values.indexOf(now[part]);
        if (entered[part] == now[part] || place < 0)
            continue;
        entered[part] = agreed_[part] = shared_[part] = now[part];
        // With A, B and C queued and B taken in, A is outdated and C remains as news.
        news->values.remove(0, place + 1);
        news->isChangedHereToo = false;
        if (news->values.isEmpty())
            news_.erase(news);
        brought_ << part;
        hasCome = true;
    }
    return hasCome;
}

void Ledger::CheckThere(const Content& held) const {
    for (auto news = news_.begin(); news != news_.end(); ++news)
        if (!news->isChangedHereToo && held[news.key()] != news->values.last())
            throw Violation{"the portal loses its web site's " + KindOf(news.key()),
                            QStringLiteral("\"%1\" in place of \"%2\"").arg(held[news.key()], news->values.last())};
}

void Ledger::Agree(const Content& held) {
    for (const QString& part : PartsOf(entered, held)) {
        if (entered[part] != held[part])
            continue;
        // Must come before agreed_ is overwritten: the old value shows that there was something to
        // empty.
        if (held[part].isEmpty() && !agreed_[part].isEmpty())
            emptied_ << part;
        agreed_[part] = shared_[part] = held[part];
        news_.remove(part);
    }
}

// What the portal leaves out doesn't count, unless it is a listed part, whose absence means that
// it is gone.
bool Ledger::IsLike(const Content& held, const QStringList& except) const {
    return std::ranges::none_of(PartsOf(entered, held), [&](const QString& part) {
        return (held.contains(part) || IsListed(part)) && entered[part] != held[part] && !except.contains(part);
    });
}

// For a part changed on both sides, the portal's value is accepted if it is among the news.
// Otherwise the one entered here is expected.
Content Ledger::ExpectedThere(const Content& held) const {
    Content expected = entered;
    for (auto news = news_.begin(); news != news_.end(); ++news)
        if (!news->isChangedHereToo)
            expected[news.key()] = news->values.last();
        else if (news->values.contains(held[news.key()]))
            expected[news.key()] = held[news.key()];
    return expected;
}

// What was entered, agreed and emptied stays, so that IsEmptied gives the same answers afterwards.
void Ledger::BeginAnew() {
    shared_.clear();
    news_.clear();
}

bool Ledger::IsEmptied(const QString& part) const {
    return entered[part].isEmpty() && (emptied_.contains(part) || !agreed_[part].isEmpty());
}

} // namespace Velmora
