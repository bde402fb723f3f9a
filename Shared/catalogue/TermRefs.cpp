/*
 * Implements a list of term IDs whose texts are looked up in Dbs::Terms when they are needed. The
 * searches by text share MakeTextMatcher(), which compares normalized texts. MergeAgencyTerms()
 * builds on FindTermWithSameIDOrText() to replace IDs in place, so the user's order survives a
 * merge.
 */
#include "catalogue/TermRefs.h"

#include "catalogue/KeywordText.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Literals.h"

namespace Velmora {

namespace {

QString GetTermText(qint32 id) {
    // The lookup doesn't return null: an unknown ID gives a term with a placeholder text.
    return Dbs::Terms()[id]->Text();
}

auto MakeTextMatcher(const QString& text) {
    // Normalize the wanted text once, not again for each ID.
    return [normalizedText = KeywordText::Normalize(text)](qint32 id) {
        return KeywordText::Normalize(GetTermText(id)) == normalizedText;
    };
}

} // namespace

void TermRefs::PersistData(BinaryWriter& to) const {
    to.WriteInt32(qint32(IDs.size()));
    for (const qint32 id : IDs)
        to.WriteInt32(id);
}

bool TermRefs::UnpersistData(BinaryReader& from) {
    IDs.resize(from.ReadCount(4));
    for (qint32& id : IDs)
        id = from.ReadInt32();
    return true;
}

bool TermRefs::operator==(const TermRefs& other) const {
    // Each ID occurs once, so with equal sizes it is enough that this list has all IDs of the
    // other: {1, 2} equals {2, 1}.
    return IDs == other.IDs || (IDs.size() == other.IDs.size() && std::ranges::all_of(other.IDs, [this](qint32 id) {
                                    return Exists(id);
                                }));
}

std::shared_ptr<Term> TermRefs::GetTerm(qsizetype position) const {
    return position >= 0 && position < Count() ? Dbs::Terms()[IDs[size_t(position)]] : nullptr;
}

bool TermRefs::Exists(const QString& text) const {
    return std::ranges::any_of(IDs, MakeTextMatcher(text));
}

bool TermRefs::CandidateExists(const QString& text) const {
    // Checking the sign first saves the text lookup for terms of the vocabulary.
    return std::ranges::any_of(IDs, [hasText = MakeTextMatcher(text)](qint32 id) { return id < 0 && hasText(id); });
}

QString TermRefs::AsCSV() const {
    QStringList texts;
    for (const qint32 id : IDs)
        texts << GetTermText(id);
    return texts.join(Literals::ListSeparator);
}

QString TermRefs::AsLogStr() const {
    QStringList texts;
    for (const qint32 id : IDs)
        texts << QStringLiteral("%1=%2").arg(QString::number(id), GetTermText(id));
    return u'[' + texts.join(Literals::ListSeparator) + u']';
}

std::vector<qint32> TermRefs::AsSortedList() const {
    std::vector<std::shared_ptr<Term>> terms;
    for (const qint32 id : IDs)
        terms.push_back(Dbs::Terms()[id]);
    std::ranges::stable_sort(terms, [](const auto& a, const auto& b) { return a->CompareTo(*b) < 0; });
    std::vector<qint32> sorted;
    for (const auto& term : terms)
        sorted.push_back(term->ID());
    return sorted;
}

void TermRefs::RegisterAndAddTerms(const std::vector<std::shared_ptr<Term>>& terms) {
    for (const auto& term : terms) {
        if (!term->IsValid())
            continue;
        auto& all = Dbs::Terms();
        // A candidate's text may by now belong to a term of the vocabulary. FindOrAddTerm then
        // returns that term, and its ID is added instead of a negative one.
        Add((term->IsCandidate() ? all.FindOrAddTerm(term->Text()) : all.AddOrUpdate(term))->ID());
    }
}

std::optional<qint32> TermRefs::FindTermWithSameIDOrText(qint32 idInOtherList, const TermRefs& otherList) const {
    if (Exists(idInOtherList))
        return idInOtherList;
    // If the other list has both 5 and 6 with the text "crane" and this list has only 6, a search
    // for 5 finds nothing, because 6 already has its own counterpart.
    const auto isSame = [&, hasText = MakeTextMatcher(GetTermText(idInOtherList))](qint32 ownID) {
        return !otherList.Exists(ownID) && hasText(ownID);
    };
    const auto found = std::ranges::find_if(IDs, isSame);
    return found == IDs.end() ? std::nullopt : std::optional(*found);
}

void TermRefs::MergeAgencyTerms(const TermRefs& agencyTerms) {
    // IDs must stay unchanged during the first loop, because *this serves as the other list in
    // each search. Example: -3 and 512 are both "crane". Merging {-3, 7} with the agency's {512,
    // 9} first gives {512, 7}, and then 9 is added at the end.
    TermRefs merged;
    for (const qint32 id : IDs)
        merged.Add(agencyTerms.FindTermWithSameIDOrText(id, *this).value_or(id));
    for (const qint32 id : agencyTerms.IDs)
        merged.Add(id);
    IDs = std::move(merged.IDs);
}

} // namespace Velmora
