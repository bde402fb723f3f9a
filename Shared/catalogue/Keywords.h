#pragma once

#include "store/Records.h"

#include <QSet>
#include <QStringList>

namespace Velmora {

/// The free keywords of an asset, which no term stands for yet, in the order of their coming.
struct Keywords : PersistableObject {
    QStringList Texts;
    /// The texts that still wait to be looked up in the vocabulary. An asset stores them in its own record.
    QSet<QString> AutoMatch;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);

    /// Neither the order nor the marks matter.
    bool operator==(const Keywords& other) const;

    qsizetype Count() const { return Texts.size(); }

    bool Exists(const QString& text) const { return Texts.contains(text); }

    /// Adds a text in lower case, unless it is there already. Main thread only.
    void Add(const QString& text, bool autoMatch);

    void Remove(const QString& text) { Texts.removeOne(text); }

    void Clear() { Texts.clear(); }

    bool NeedsAutoMatch(const QString& text) const { return AutoMatch.contains(text); }

    /// Takes the mark off. False when there was none.
    bool WasAutoMatched(const QString& text) { return AutoMatch.remove(text); }

    /// In the order of the keyword language. Main thread only.
    QStringList AsSortedList() const;
};

} // namespace Velmora
