#pragma once

#include "store/Records.h"

#include <QHash>
#include <QStringList>

namespace Velmora {

/// The free keywords of an asset, which no term stands for yet, in the order of their coming.
struct Keywords : PersistableObject {
    QStringList Texts;
    /// The texts that still wait to be looked up in the vocabulary, with the locale of the keyword language in which
    /// they came. An asset stores them in its own record.
    QHash<QString, QString> AutoMatch;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);

    /// Neither the order nor the marks matter.
    bool operator==(const Keywords& other) const;

    qsizetype Count() const { return Texts.size(); }

    bool Exists(const QString& text) const { return Texts.contains(text); }

    /// Adds a text in lower case, unless it is there already. It comes in the keyword language, unless a locale is
    /// given. Main thread only.
    void Add(const QString& text, bool autoMatch, const QString& locale = {});

    void Remove(const QString& text) { Texts.removeOne(text); }

    void Clear() { Texts.clear(); }

    /// In another language than its own, a text means something else. Main thread only.
    bool NeedsAutoMatch(const QString& text) const;

    /// Takes the mark off. False when there was none.
    bool WasAutoMatched(const QString& text) { return AutoMatch.remove(text); }

    /// In the order of the keyword language. Main thread only.
    QStringList AsSortedList() const;
};

} // namespace Velmora
