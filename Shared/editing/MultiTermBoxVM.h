#pragma once

#include "editing/FlowPanelItemVM.h"

namespace Velmora {

/// A term that the assets have, with a check box that gives it to all of them or takes it from all. Its key is the
/// term's ID.
class MultiTermBoxVM final : public FlowPanelItemVM<qint32> {
public:
    MultiTermBoxVM(std::shared_ptr<Term> term, IKeywordsController& controller);

    FlowPanelItemType Type() const override { return FlowPanelItemType::MultiTermBox; }

    /// So many of so many assets have the term. Of assets that can't be edited, it only tells.
    void SetCount(int count, int maxCount, bool areEditable);

    const QString& Text() const { return text_; }

    int Count() const { return count_; }

    int MaxCount() const { return maxCount_; }

    bool Enabled() const { return enabled_; }

    /// Whether the count says nothing that the check box doesn't.
    bool SingleSelect() const { return !enabled_ || maxCount_ <= 1; }

    /// None when only some have it.
    std::optional<bool> Selected() const;

    /// Whether the vocabulary lacks it.
    bool IsOwnKeyword() const;

    /// The name of its colour, "term0" to "term4".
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

/// The order of the term panel: what all assets have comes first, and the vocabulary before the user's own keywords.
struct MultiTermBoxCompare {
    const AssetDigest& digest;

    bool operator()(const FlowPanelItemVM<qint32>& first, const FlowPanelItemVM<qint32>& second) const;
};

} // namespace Velmora
