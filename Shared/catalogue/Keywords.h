#pragma once

#include "store/Records.h"

#include <QHash>
#include <QStringList>

namespace Velmora {

/// The keywords of an asset as the user typed them, without those that a term of the vocabulary has replaced. They are
/// in the order in which they were added.
struct Keywords : PersistableObject {
    QStringList Texts;
    /// The texts that must still be looked up in the vocabulary, each with the locale of the keyword language in which
    /// it was typed. PersistData doesn't write them, but the asset's record does.
    QHash<QString, QString> AutoMatch;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);

    /// Compares only the texts. Their order and AutoMatch don't matter.
    bool operator==(const Keywords& other) const;

    qsizetype Count() const { return Texts.size(); }

    bool Exists(const QString& text) const { return Texts.contains(text); }

    /// Adds a text in lower case, unless the asset has it already. `autoMatch` marks the text to be looked up in the
    /// vocabulary: in the language `locale`, or in the keyword language if that is empty. Main thread only.
    void Add(const QString& text, bool autoMatch, const QString& locale = {});

    void Remove(const QString& text) { Texts.removeOne(text); }

    void Clear() { Texts.clear(); }

    /// True if the text must still be looked up, and was typed in the current keyword language. In another language it
    /// could mean something else. Main thread only.
    bool NeedsAutoMatch(const QString& text) const;

    /// Notes that the text needs no lookup any more. Returns false if it needed none before.
    bool WasAutoMatched(const QString& text) { return AutoMatch.remove(text); }

    /// Returns the texts, sorted by the rules of the keyword language. Main thread only.
    QStringList AsSortedList() const;
};

} // namespace Velmora
