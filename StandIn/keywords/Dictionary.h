#pragma once

#include "catalogue/Term.h"

#include <QStringList>

#include <functional>
#include <vector>

/// English words as terms, out of the files of Debian's wordnet-base. They are searched where they lie, so nothing is
/// read before the first question. Without them no word is known.
namespace Velmora::Dictionary {

/// Stands between a word and what tells this meaning from its others: "crane - wading bird".
inline constexpr QStringView QualifierSeparator = u" - ";

struct Sense {
    /// Above those of the made vocabulary.
    qint32 id;
    QString text;
    QStringList synonyms;
    TermCategory category;
    quint8 popularity;
    /// Where the dictionary has the next wider noun, or 0.
    qint32 broaderTermOffset;
};

/// The few meanings of a word, in lower case and its base form, that a picture may have.
std::vector<Sense> FindSenses(const QString& word);

/// The word itself, and then what it may be the plural or a participle of.
QStringList GetBaseForms(const QString& word);

/// What a thing is a kind of, as far as that can still be seen: "retriever", "dog" …
QStringList GetBroaderWords(const Sense& sense);

void ForEachSense(const std::function<void(const QString& word, const Sense&)>& visit);

} // namespace Velmora::Dictionary
