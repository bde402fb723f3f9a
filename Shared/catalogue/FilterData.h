#pragma once

#include <QHash>
#include <QStringList>

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

namespace Velmora {

class Asset;
class Batch;
class HistoryItem;
class Release;

/// Decides which records a list shows: those that contain all words of the search text and meet the list's other
/// conditions. The PassesFilter function of each kind of record chooses which of its texts are searched.
class FilterData {
public:
    FilterData() = default;

    explicit FilterData(const QString& rawText) { SetRawText(rawText); }

    const QString& RawText() const { return rawText_; }

    /// Splits the search text into words. A phrase in quotes counts as one word. If the search text begins with `=`, it
    /// isn't split, and only texts that are equal to the rest of it match.
    void SetRawText(const QString& text);

    /// Returns the words in the form that Util::NormalizeForComparison gives them.
    const QStringList& Words() const { return words_; }

    bool IsEmpty() const { return words_.isEmpty(); }

    /// True if a record's text contains the word, or is equal to it if MatchFullString is set.
    bool StringContains(const QString& text, const QString& word) const;

    /// True if the text of any of these terms contains the word. Keeps the result for each term, since many records
    /// have the same terms.
    bool AnyTermContains(const std::vector<qint32>& termIDs, const QString& word) const;

    /// Returns what `computeMatch` returns, but calls it only once for each word and key. Use this for texts that many
    /// records share, with a key that identifies the text:
    /// `filter.GetOrComputeMatch(word, sale.Site, [&] { return filter.StringContains(sale.SiteStr(), word); })`
    template <typename Match>
    bool GetOrComputeMatch(const QString& word, quint64 textKey, Match computeMatch) const {
        auto& cachedByKey = cachedMatches_[word];
        const auto cached = cachedByKey.constFind(textKey);
        return cached != cachedByKey.cend() ? *cached : *cachedByKey.insert(textKey, computeMatch());
    }

    /// True if `isFound` returns true for every word: `filter.FindsAllWords([&](const QString& word) { … });`
    template <typename IsFound>
    bool FindsAllWords(IsFound isFound) const {
        return std::ranges::all_of(words_, isFound);
    }

    /// True if the user has typed `=` before the search text. A record's text must then be equal to the rest of it.
    bool MatchFullString = false;
    /// True to find only whole words, not parts of longer words. So far, nothing sets this.
    bool FindWholeWordsOnly = false;

    /// Limits the lists of assets and reviews to this batch.
    std::shared_ptr<Batch> ActiveBatch;
    /// Meant to limit a list of releases to those of this asset. Nothing uses it.
    std::shared_ptr<Asset> ActiveAsset;

    std::function<bool(const Asset&)> AssetPredicate;
    std::function<bool(const Batch&)> BatchPredicate;
    std::function<bool(const Release&)> ReleasePredicate;
    std::function<bool(const HistoryItem&)> HistoryPredicate;

private:
    bool Matches(const QString& text, const QString& word) const;

    struct TermMatches {
        quint64 revision = 0;
        bool wholeWords = false;
        QHash<QString, QHash<qint32, bool>> byWord;
    };

    QString rawText_;
    QStringList words_;
    /// True if the words can be searched for without normalizing the records' texts first, which is faster. Most search
    /// texts allow this.
    bool canCompareDirectly_ = true;
    mutable TermMatches termMatches_;
    mutable QHash<QString, QHash<quint64, bool>> cachedMatches_;
};

} // namespace Velmora
