#pragma once

#include "catalogue/Terms.h"

#include <QJsonObject>
#include <QStringList>

#include <vector>

/// The vocabulary of the simulated agency. It consists of SampleVocabulary in English and German, and an English
/// dictionary.
namespace Velmora::Lexicon {

struct Meaning {
    qint32 id;
    QString text;
    QStringList aliases = {};
};

/// Returns the terms that a keyword may mean. `locale` is the language of the keyword. If it's German, the terms of
/// SampleVocabulary are returned in German. All other terms are in English.
std::vector<Meaning> LookUp(const QString& keyword, const QString& locale);

/// Looks up several keywords. Returns their terms as JSON, as the portal's API sends them.
QJsonObject LookUpAsJson(const QStringList& keywords, const QString& locale);

/// Returns terms for the words of a title, followed by broader terms.
std::vector<Meaning> SuggestTerms(const QString& phrase, const QString& locale);

/// Returns all terms in English, for the vocabulary that the program downloads.
Terms::Vocabulary GetVocabulary();

} // namespace Velmora::Lexicon
