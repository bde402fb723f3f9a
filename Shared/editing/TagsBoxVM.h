#pragma once

#include "editing/FlowPanelItemVM.h"

namespace Velmora {

/// A free keyword of the assets, with the terms that it may mean. Its key is the keyword.
class TagsBoxVM final : public FlowPanelItemVM<QString> {
public:
    enum class Status { Failed = 1, ContactingServer = 2, Known = 3 };

    using FlowPanelItemVM::FlowPanelItemVM;

    FlowPanelItemType Type() const override { return FlowPanelItemType::TagsBox; }

    Status DetermineStatus() const;
    bool HasLoginError() const;

    /// The tag's meanings. None until they are known.
    std::vector<qint32> TermIDs() const;

    /// Why the keyword itself can't become a term. Empty when it can.
    QString GetOwnKeywordObstacle() const;

    /// Makes the keyword itself a term.
    void OnLabelClicked(bool addToAll);
    /// Adds one of the meanings, or takes off one that all assets have. The keyword goes with the last one added.
    void OnItemClicked(qint32 termID, bool addToAll, bool removeTag, bool copy);

    void OnRemoveClicked() { Controller().RemoveTag(Key()); }

    void OnRetryClicked();

private:
    /// The meanings that some assets lack.
    qsizetype PendingCandidates() const;
};

} // namespace Velmora
