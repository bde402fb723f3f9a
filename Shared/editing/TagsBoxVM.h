#pragma once

#include "editing/FlowPanelItemVM.h"

namespace Velmora {

/// Shows a keyword that the user has typed, and the terms of the agency's vocabulary that it may mean. The key of the
/// box is the keyword.
class TagsBoxVM final : public FlowPanelItemVM<QString> {
public:
    enum class Status { Failed = 1, ContactingServer = 2, Known = 3 };

    using FlowPanelItemVM::FlowPanelItemVM;

    FlowPanelItemType Type() const override { return FlowPanelItemType::TagsBox; }

    Status DetermineStatus() const;
    bool HasLoginError() const;

    /// Returns the terms that the keyword may mean. Empty until the keyword was looked up.
    std::vector<qint32> TermIDs() const;

    /// Returns a text that explains why the keyword can't be added as the user's own term, which the agency's
    /// vocabulary lacks. Empty if it can.
    QString GetReasonKeywordCannotBeAdded() const;

    /// Adds the keyword itself to the assets, as the user's own term. If that isn't possible, tells the user why.
    void OnLabelClicked(bool addToAll);
    /// Adds one of the terms to the assets, or removes it if all of them have it. If no other term is left to add, also
    /// removes the keyword. If `copy` is true, only copies the text of the term to the clipboard.
    void OnItemClicked(qint32 termID, bool addToAll, bool removeTag, bool copy);

    void OnRemoveClicked() { Controller().RemoveTag(Key()); }

    void OnRetryClicked();

private:
    /// Returns how many of the terms are still missing in some of the assets.
    qsizetype PendingCandidates() const;
};

} // namespace Velmora
