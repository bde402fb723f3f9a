#include "upload/RandomDaysLedger.h"

namespace Velmora {

namespace {

QStringList PartsOf(const Content& one, const Content& other) {
    QStringList parts = one.keys() + other.keys();
    parts.removeDuplicates();
    return parts;
}

/// Without what it is about, so that one fault has one name.
QString KindOf(const QString& part) {
    return part.section(':', 0, 0);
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
    const bool isNew = entered.isEmpty();
    for (const QString& part : PartsOf(entered, now)) {
        if (entered[part] == now[part])
            continue;
        if (isUndo && brought_.contains(part))
            throw Violation{"an undo takes back the web site's " + KindOf(part), entered[part]};
        if (!isUndo)
            brought_.remove(part);
        if (const auto news = news_.find(part); news != news_.end())
            news->isChangedHereToo = true;
        if (!now[part].isEmpty())
            emptied_.remove(part);
    }
    entered = now;
    if (isNew)
        agreed_ = now;
}

void Ledger::EditThere(const QString& part, const QString& value) {
    News& news = news_[part];
    news.values.removeAll(value);
    news.values << value;
    news.isChangedHereToo |= entered[part] != agreed_[part];
}

bool Ledger::TakeNews(const Content& now) {
    bool hasCome = false;
    for (const QString& part : PartsOf(entered, now)) {
        const auto news = news_.find(part);
        const auto place = news == news_.end() ? -1 : news->values.indexOf(now[part]);
        if (entered[part] == now[part] || place < 0)
            continue;
        entered[part] = agreed_[part] = now[part];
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
        if (held[part].isEmpty() && !agreed_[part].isEmpty())
            emptied_ << part;
        agreed_[part] = held[part];
        news_.remove(part);
    }
}

Content Ledger::ExpectedThere(const Content& held) const {
    Content expected = entered;
    for (auto news = news_.begin(); news != news_.end(); ++news)
        if (!news->isChangedHereToo)
            expected[news.key()] = news->values.last();
        else if (news->values.contains(held[news.key()]))
            expected[news.key()] = held[news.key()];
    return expected;
}

void Ledger::BeginAnew() {
    news_.clear();
}

bool Ledger::IsEmptied(const QString& part) const {
    return entered[part].isEmpty() && (emptied_.contains(part) || !agreed_[part].isEmpty());
}

} // namespace Velmora
