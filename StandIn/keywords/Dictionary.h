#pragma once

#include "catalogue/Term.h"

#include <QStringList>

#include <functional>
#include <vector>

/// Finds the meanings of English words, so that the simulated portal knows terms for most keywords. The meanings come
/// from WordNet, a dictionary that the Debian package wordnet-base installs. Without this package, no word has a
/// meaning. The dictionary is searched on disk, so the server can look up words without loading it first.
namespace Velmora::Dictionary {

/// Separates a word from the text that distinguishes its meanings: "crane - wading bird".
inline constexpr QStringView QualifierSeparator = u" - ";

struct Sense {
    /// The term's ID. It is greater than all IDs of SampleVocabulary.
    qint32 id;
    QString text;
    QStringList synonyms;
    TermCategory category;
    quint8 popularity;
    /// The position of the broader noun in the dictionary's file. For the bird "crane", that is the position of "wading
    /// bird". 0 if there is no broader noun.
    qint32 broaderTermOffset;
};

/// Returns up to four meanings of a word, without those that photographers hardly use as keywords. The word must be in
/// lower case and in its base form.
std::vector<Sense> FindSenses(const QString& word);

/// Returns the word itself and then other forms that the dictionary may list: for "wolves", also "wolf". Some of them
/// may not exist.
QStringList GetBaseForms(const QString& word);

/// Returns up to three broader words, such as "dog" for a retriever, but not the most general ones, such as "object".
/// Returns none for abstract words, such as "freedom" (TermCategory::Concept).
QStringList GetBroaderWords(const Sense& sense);

/// Calls `visit` for each meaning of each word in the dictionary.
void ForEachSense(const std::function<void(const QString& word, const Sense&)>& visit);

} // namespace Velmora::Dictionary
