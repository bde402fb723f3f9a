#pragma once

#include "store/Records.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace Velmora {

class Term;

/// The terms of an asset or a tag: their IDs, each once, in the order in which they were added. Negative IDs belong to
/// candidates: terms that the user proposes, and that the agency's vocabulary doesn't have yet.
struct TermRefs : PersistableObject {
    std::vector<qint32> IDs;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);

    /// The order doesn't matter.
    bool operator==(const TermRefs& other) const;

    qsizetype Count() const { return qsizetype(IDs.size()); }

    /// Returns how many of the terms are in the agency's vocabulary. The others were proposed by the user, and have
    /// negative IDs.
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

    // The functions below look up the terms' texts in Dbs::Terms, so only the main thread may call them.

    /// Returns the term at this position, or null if there are fewer terms.
    std::shared_ptr<Term> GetTerm(qsizetype position) const;

    /// True if one of the terms has this text, whatever its case.
    bool Exists(const QString& text) const;

    /// True if one of the terms that the user proposes (candidates) has this text, whatever its case.
    bool CandidateExists(const QString& text) const;

    /// Returns the terms' texts, separated by commas.
    QString AsCSV() const;

    /// Returns the terms' IDs and texts, for logs.
    QString AsLogStr() const;

    /// Returns the IDs in the order in which lists show the terms: sorted by text, with the terms that the user
    /// proposes last.
    std::vector<qint32> AsSortedList() const;

    /// Adds terms that the agency has sent, and stores them in Dbs::Terms. The agency has no IDs for terms that the
    /// user has proposed, so these are found by their text.
    void RegisterAndAddTerms(const std::vector<std::shared_ptr<Term>>& terms);

    /// Looks for a term of `otherList` in this list. Returns its ID here, or nullopt. The agency may have given the
    /// term a new ID, so a term with the same text counts, too. But if `otherList` contains that one as well, the two
    /// are different meanings of a word: "crane" may be the bird or the machine.
    std::optional<qint32> FindTermWithSameIDOrText(qint32 idInOtherList, const TermRefs& otherList) const;

    /// Adds the terms that the agency has for the same asset. If the agency has a keyword under another ID, its ID
    /// replaces the one in this list.
    void MergeAgencyTerms(const TermRefs& agencyTerms);
};

} // namespace Velmora
