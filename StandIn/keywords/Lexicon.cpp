/*
 * Turns keywords and titles into terms. LookUp does the main work: it asks SampleVocabulary first
 * and falls back on the dictionary, form by form. LookUpAsJson and SuggestTerms are built on it,
 * so they share its order of precedence. GetVocabulary applies the same precedence when it merges
 * both sources into one list.
 */
#include "StandIn/keywords/Lexicon.h"

#include "StandIn/SampleVocabulary.h"
#include "StandIn/keywords/Dictionary.h"
#include "catalogue/Refs.h"

#include <QJsonArray>
#include <QRegularExpression>

namespace Velmora::Lexicon {

namespace {

// Broader terms are added last, so they are the first to be dropped when this limit is reached.
constexpr size_t MaxSuggestions = 24;

/// Finds the terms of SampleVocabulary with this text. "jaguar" also finds terms that begin with this word and a dash,
/// such as "jaguar - big cat".
std::vector<Meaning> FindInSampleVocabulary(const QString& word, const QString& locale) {
    using Index = QHash<QString, std::vector<const SampleVocabulary::Entry*>>;
    // Lists "jaguar - big cat" under its whole text and under "jaguar", so that the bare word can
    // find several entries.
    const auto indexBy = [](QString SampleVocabulary::Entry::* member) {
        Index index;
        for (const auto& entry : SampleVocabulary::Entries()) {
            const QString text = (entry.*member).toLower();
            if (!index.contains(text))
                index[text] = {&entry};
            if (const qsizetype end = text.indexOf(Dictionary::QualifierSeparator); end > 0)
                index[text.left(end)].push_back(&entry);
        }
        return index;
    };
    // Built on the first call and then kept. The indexes hold pointers, so the entries must
    // outlive them.
    static const Index english = indexBy(&SampleVocabulary::Entry::english),
                       german = indexBy(&SampleVocabulary::Entry::german);
    const bool isGerman = locale.startsWith("de");
    std::vector<Meaning> meanings;
    // A German keyword that only the English index knows still finds its entry, which is then
    // returned in German. An unknown word gives an empty list.
    for (const auto* entry : isGerman&& german.contains(word) ? german[word] : english[word])
        meanings.push_back({entry->id, isGerman ? entry->german : entry->english});
    return meanings;
}

// Expects lower case, like the list. The size is tested first, so `word[0]` is never read from an
// empty word.
bool IsStopWord(const QString& word) {
    static const QStringList stopWords =
        QStringLiteral(
            "the and with from into onto over under near for her his its their our this that are was has have "
            "while during against between through some very out off der die das und mit ein eine von auf")
            .split(' ');
    return word.size() < 3 || stopWords.contains(word) || word[0].isDigit();
}

} // namespace

std::vector<Meaning> LookUp(const QString& keyword, const QString& locale) {
    const QString text = keyword.simplified().toLower();
    if (const auto sampleMeanings = FindInSampleVocabulary(text, locale); !sampleMeanings.empty())
        return sampleMeanings;
    // The keyword may already name one of several meanings, as in "crane - wading bird". Then look up its first part,
    // and return only this meaning.
    const QString word = text.section(Dictionary::QualifierSeparator.toString(), 0, 0);
    // The first form with a meaning wins, and the word itself comes first: "wolf" is tried only if
    // "wolves" finds nothing.
    for (const QString& form : Dictionary::GetBaseForms(word)) {
        // `word == text` means that the keyword has no qualifier. With one, the sample terms of
        // the bare word are skipped, because they may have other meanings than the one named.
        if (const auto sampleMeanings = FindInSampleVocabulary(form, locale); !sampleMeanings.empty() && word == text)
            return sampleMeanings;
        std::vector<Meaning> meanings;
        for (const auto& sense : Dictionary::FindSenses(form))
            if (word == text || sense.text.toLower() == text)
                meanings.push_back({sense.id, sense.text, sense.synonyms});
        if (!meanings.empty())
            return meanings;
    }
    return {};
}

// A keyword without terms gets an empty list, so the caller can tell that it was looked up.
QJsonObject LookUpAsJson(const QStringList& keywords, const QString& locale) {
    QJsonObject found;
    for (const QString& keyword : keywords) {
        QJsonArray terms;
        for (const Meaning& meaning : LookUp(keyword, locale))
            terms << QJsonObject{{"term_id", QString::number(meaning.id)},
                                 {"term", meaning.text},
                                 {"aliases", QJsonArray::fromStringList(meaning.aliases)}};
        found[keyword] = terms;
    }
    return found;
}

std::vector<Meaning> SuggestTerms(const QString& phrase, const QString& locale) {
    static const QRegularExpression separators(QStringLiteral(R"([^\p{L}\p{N}'-]+)"));
    const QStringList words = phrase.toLower().split(separators, Qt::SkipEmptyParts);
    std::vector<Meaning> suggestions;
    const auto add = [&](const Meaning& meaning) {
        if (suggestions.size() < MaxSuggestions && std::ranges::count(suggestions, meaning.id, &Meaning::id) == 0)
            suggestions.push_back(meaning);
    };
    QStringList broaderWords;
    for (qsizetype start = 0; start < words.size(); ++start)
        // Look up the longest phrase first: "golden retriever" is a single term.
        for (qsizetype length = std::min<qsizetype>(3, words.size() - start); length > 0; --length) {
            const QString text = words.mid(start, length).join(' ');
            // Only the last word of the phrase is tested. "dog and" is skipped, and the shorter
            // "dog" is tried next.
            const auto meanings = IsStopWord(words[start + length - 1]) ? std::vector<Meaning>() : LookUp(text, locale);
            if (meanings.empty())
                continue;
            std::ranges::for_each(meanings, add);
            // Broader words are collected only if the meaning is unambiguous. Otherwise they might
            // belong to a meaning that the title doesn't have.
            if (const auto senses = Dictionary::FindSenses(meanings[0].text.toLower());
                meanings.size() == 1 && !senses.empty())
                broaderWords << Dictionary::GetBroaderWords(senses[0]);
            // Skips the words of the term that was found. After "golden retriever" at 0, `start`
            // becomes 1 here and 2 in the loop's increment.
            start += length - 1;
            break;
        }
    for (const QString& word : broaderWords)
        if (const auto meanings = LookUp(word, locale); meanings.size() == 1)
            add(meanings[0]);
    return suggestions;
}

Terms::Vocabulary GetVocabulary() {
    auto vocabulary = SampleVocabulary::GetForLanguage(Refs::Languages().DefaultLanguage());
    Dictionary::ForEachSense([&](const QString& word, const Dictionary::Sense& sense) {
        // LookUp answers such a word from SampleVocabulary, so the dictionary's meanings of it are
        // left out here too.
        if (FindInSampleVocabulary(word, {}).empty())
            vocabulary.insert(sense.id, {sense.text, sense.category, sense.popularity});
    });
    return vocabulary;
}

} // namespace Velmora::Lexicon
