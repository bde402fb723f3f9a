/*
 * Turns the counts of a term into the look of a box and the effect of a click, and sorts such
 * boxes. Background, ToolTip and ToggleSelection all build on the three states that Selected
 * derives from the counts.
 */
#include "editing/MultiTermBoxVM.h"

#include "catalogue/AssetDigest.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Term.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

namespace Velmora {

// The base class reads the ID before `term` is moved. After that `term` is null, so `text_` must
// be read from `term_`, which is declared first.
MultiTermBoxVM::MultiTermBoxVM(std::shared_ptr<Term> term, IKeywordsController& controller)
    : FlowPanelItemVM(term->ID(), controller), term_(std::move(term)), text_(term_->Text()) {}

void MultiTermBoxVM::SetCountOfAssetsWithTerm(int count, int maxCount, bool areEditable) {
    count_ = count;
    maxCount_ = maxCount;
    enabled_ = areEditable;
}

std::optional<bool> MultiTermBoxVM::Selected() const {
    // With 3 assets, a count of 3 gives true, 0 gives false and 2 gives nullopt. 0 of 0 gives
    // false.
    return count_ == 0 || count_ == maxCount_ ? std::optional(count_ > 0) : std::nullopt;
}

bool MultiTermBoxVM::IsUserDefinedKeyword() const {
    return term_->IsCandidate();
}

QString MultiTermBoxVM::Background() const {
    const auto selected = Selected();
    // None gives 2, all give 0 or 1, and some give 3 or 4. The higher number of each pair marks a
    // user's own keyword.
    const int number = selected == false ? 2 : (selected ? 0 : 3) + IsUserDefinedKeyword();
    return QStringLiteral("term%1").arg(number);
}

QString MultiTermBoxVM::ToolTip() const {
    if (!IsUserDefinedKeyword() || count_ == 0)
        return {};
    const QString usage = !Selected()      ? Env::rsc(Phrase::OwnKeywordOnSome, count_)
                          : SingleSelect() ? Env::rsc(Phrase::OwnKeywordOnAsset)
                                           : Env::rsc(Phrase::OwnKeywordOnAll);
    return QStringList{usage, QString(), Env::rsc(Phrase::KeywordNotInVocabulary), Env::rsc(Phrase::KeywordSentAsNew),
                       Env::rsc(Phrase::PreferVocabularyKeyword)}
        .join('\n');
}

void MultiTermBoxVM::ToggleSelection() {
    if (Selected() == true)
        Controller().RemoveTerm(term_);
    else
        Controller().AddTerm(Key(), true, {});
}

bool MultiTermBoxCompare::operator()(const FlowPanelItemVM<qint32>& first,
                                     const FlowPanelItemVM<qint32>& second) const {
    const auto& a = static_cast<const MultiTermBoxVM&>(first);
    const auto& b = static_cast<const MultiTermBoxVM&>(second);
    if (const int groupDifference =
            digest.GetTermSortOrder(a.Key(), a.Count()) - digest.GetTermSortOrder(b.Key(), b.Count()))
        return groupDifference < 0;
    const int textDifference = KeywordText::Compare(a.Text(), b.Text());
    // The ID decides between equal texts, so that two different terms have a fixed order.
    return textDifference != 0 ? textDifference < 0 : a.Key() < b.Key();
}

} // namespace Velmora
