#pragma once

#include "catalogue/Terms.h"

namespace Velmora {

/// A small vocabulary with the keywords that photographers use, in English and German. It contains all terms of the
/// program's keyword suggestions.
class SampleVocabulary {
public:
    struct Entry {
        qint32 id;
        QString english, german;
        TermCategory category;
        quint8 popularity;
    };

    static const std::vector<Entry>& Entries();

    /// Returns the German terms for German, and the English ones for any other language.
    static Terms::Vocabulary GetForLanguage(const Language& language);

    /// Returns the contents of the file in which the program downloads a vocabulary. Only the file of the default
    /// language contains categories and popularity, because they are the same in all languages.
    static QByteArray MakeTermDataFile(const Terms::Vocabulary& vocabulary, const Language& language);
};

} // namespace Velmora
