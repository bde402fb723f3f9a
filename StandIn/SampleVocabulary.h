#pragma once

#include "catalogue/Terms.h"

namespace Velmora {

/// A small vocabulary: keywords as photographers use them, in English and German. Every cue card of
/// the keyword suggestions has its terms here, and so have the colors.
class SampleVocabulary {
public:
    struct Entry {
        qint32 id;
        QString english, german;
        TermCategory category;
        quint8 popularity;
    };

    static const std::vector<Entry>& Entries();

    /// In English, or in German when `language` is the German one.
    static Terms::Vocabulary GetForLanguage(const Language& language);

    /// The file that brings a vocabulary to the program. That of the default language tells more.
    static QByteArray MakeTermDataFile(const Terms::Vocabulary& vocabulary, const Language& language);
};

} // namespace Velmora
