#pragma once

#include "store/Records.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace Velmora {

class Term;

/// The vocabulary terms of an asset or a tag, by ID, each once, in the order of their coming. Negative IDs are those of
/// candidates, which the vocabulary doesn't have yet.
struct TermRefs : PersistableObject {
    std::vector<qint32> IDs;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);

    /// The order doesn't matter.
    bool operator==(const TermRefs& other) const;

    qsizetype Count() const { return qsizetype(IDs.size()); }

    /// The count without the candidates.
    qsizetype ValidCount() const {
        return std::ranges::count_if(IDs, [](qint32 id) { return id >= 0; });
    }

    bool Exists(qint32 id) const { return std::ranges::find(IDs, id) != IDs.end(); }

    void Add(qint32 id) {
        if (!Exists(id))
            IDs.push_back(id);
    }

    void Remove(qint32 id) {
        if (const auto found = std::ranges::find(IDs, id); found != IDs.end())
            IDs.erase(found);
    }

    void Clear() { IDs.clear(); }

    // What follows asks Dbs::Terms for the terms' texts. Main thread only.

    /// None behind the last one.
    std::shared_ptr<Term> GetTerm(qsizetype position) const;

    /// Whether a term has this text, however it is written.
    bool Exists(const QString& text) const;

    /// Whether a candidate has this text, however it is written.
    bool CandidateExists(const QString& text) const;

    /// The texts, in the order of the IDs.
    QString AsCSV() const;

    /// The IDs with their texts.
    QString AsLogStr() const;

    /// The IDs in the order of lists: by text, candidates last.
    std::vector<qint32> AsSortedList() const;

    /// Adds terms as they come from the agency, and stores what it says about them. A candidate finds its own term by
    /// its text, since its ID means nothing here.
    void RegisterAndAddTerms(const std::vector<std::shared_ptr<Term>>& terms);

    /// The term that is the same keyword as this one of another list. The agency may know it by another ID, and two
    /// keywords of an asset may have the same text.
    std::optional<qint32> FindEquivalent(qint32 id, const TermRefs& otherList) const;

    /// Adds the terms that the agency has for the same asset. Those that are here by other IDs get the agency's.
    void MergeAgencyTerms(const TermRefs& agencyTerms);
};

} // namespace Velmora
