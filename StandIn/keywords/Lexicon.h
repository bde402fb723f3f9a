#pragma once

#include "catalogue/Terms.h"

#include <QJsonObject>
#include <QStringList>

#include <vector>

/// The agency's controlled vocabulary: the made one, which is in English and German, and behind it an English
/// dictionary.
namespace Velmora::Lexicon {

struct Meaning {
    qint32 id;
    QString text;
    QStringList aliases = {};
};

/// The terms that a keyword may mean, with their texts in that language where they have one.
std::vector<Meaning> LookUp(const QString& keyword, const QString& locale);

/// LookUp for several keywords, as the portal answers it.
QJsonObject LookUpAsJson(const QStringList& keywords, const QString& locale);

/// Terms for the words of a title, and then wider ones.
std::vector<Meaning> SuggestTerms(const QString& phrase, const QString& locale);

/// All its terms in English, for the program's term data.
Terms::Vocabulary GetVocabulary();

} // namespace Velmora::Lexicon
