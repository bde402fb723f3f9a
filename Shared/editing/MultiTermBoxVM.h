#pragma once

#include "editing/FlowPanelItemVM.h"

namespace Velmora {

/// Shows a term, and how many of the selected assets have it. A term is an entry of the agency's vocabulary, or a
/// keyword of the user's own. A click adds the term to all assets, or removes it if all have it. The key of the box is
/// the ID of the term.
class MultiTermBoxVM final : public FlowPanelItemVM<qint32> {
public:
    MultiTermBoxVM(std::shared_ptr<Term> term, IKeywordsController& controller);

    FlowPanelItemType Type() const override { return FlowPanelItemType::MultiTermBox; }

    /// `count` of `maxCount` assets have the term. If `areEditable` is false, the box can't be clicked.
    void SetCountOfAssetsWithTerm(int count, int maxCount, bool areEditable);

    const QString& Text() const { return text_; }

    int Count() const { return count_; }

    int MaxCount() const { return maxCount_; }

    bool Enabled() const { return enabled_; }

    /// True if the box shows no count, because there is only one asset or none can be edited.
    bool SingleSelect() const { return !enabled_ || maxCount_ <= 1; }

    /// Returns nullopt if only some of the assets have the term.
    std::optional<bool> Selected() const;

    /// True if the term is a keyword of the user's own, which the agency's vocabulary lacks.
    bool IsUserDefinedKeyword() const;

    /// Returns the name of a background colour, from "term0" to "term4". The colour shows whether all, some or none of
    /// the assets have the term, and whether the term is the user's own.
    QString Background() const;
    QString ToolTip() const;

    void ToggleSelection();

private:
    const std::shared_ptr<Term> term_;
    const QString text_;
    int count_ = 0;
    int maxCount_ = 0;
    bool enabled_ = true;
};

class AssetDigest;

/// Sorts the boxes of the term panel. Terms that all assets have come first, and then those that some have. Within
/// these groups, terms of the agency's vocabulary come before the user's own ones.
struct MultiTermBoxCompare {
    const AssetDigest& digest;

    bool operator()(const FlowPanelItemVM<qint32>& first, const FlowPanelItemVM<qint32>& second) const;
};

} // namespace Velmora
