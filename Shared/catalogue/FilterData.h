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

/// Which records a list shows: those that hold all words of the search text, under the conditions that some lists add.
/// Each kind of record decides in its PassesFilter which of its texts are searched.
class FilterData {
public:
    FilterData() = default;

    explicit FilterData(const QString& rawText) { SetRawText(rawText); }

    const QString& RawText() const { return rawText_; }

    /// Takes the text apart into words; what stands in quotes is one. Behind a leading `=` the whole text must match.
    void SetRawText(const QString& text);

    /// As texts are compared (see Util::Comparable).
    const QStringList& Words() const { return words_; }

    bool IsEmpty() const { return words_.isEmpty(); }

    /// Whether a record's text has the word.
    bool StringContains(const QString& text, const QString& word) const;

    /// Whether any of these terms has the word. It remembers which ones have, since the same few stand in many records.
    bool AnyTermContains(const std::vector<qint32>& termIDs, const QString& word) const;

    /// Whether texts that many records share have the word. They are looked at once for each key that tells them apart:
    /// `filter.MatchesCached(word, sale.Site, [&] { return filter.StringContains(sale.SiteStr(), word); })`.
    template <typename Match>
    bool MatchesCached(const QString& word, quint64 key, Match match) const {
        auto& cachedByKey = cachedMatches_[word];
        const auto cached = cachedByKey.constFind(key);
        return cached != cachedByKey.cend() ? *cached : *cachedByKey.insert(key, match());
    }

    /// Whether each word is found in the record: `filter.FindsAllWords([&](const QString& word) { … });`
    template <typename IsFound>
    bool FindsAllWords(IsFound isFound) const {
        return std::ranges::all_of(words_, isFound);
    }

    bool MatchFullString = false;
    bool FindWholeWordsOnly = false;

    /// Limits the lists of assets and reviews to this batch.
    std::shared_ptr<Batch> ActiveBatch;
    /// Limits a list of releases to those of this asset.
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
    /// Whether its words are found in each text as that is written. Most searches are such, and they are faster.
    bool canCompareDirectly_ = true;
    mutable TermMatches termMatches_;
    mutable QHash<QString, QHash<quint64, bool>> cachedMatches_;
};

} // namespace Velmora
