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

    /// Keywords that the agency's vocabulary lacks can be added as the user's own terms. Returns a text that explains
    /// why this isn't possible for this keyword. Empty if it is possible.
    QString GetReasonKeywordCannotBeAdded() const;

    /// Called when the user has clicked the keyword itself. Replaces it by a term of the user's own with the same text.
    /// If `addToAll` is true, the selected assets that don't have the keyword get this term, too. If own terms aren't
    /// possible, tells the user why.
    void OnLabelClicked(bool addToAll);
    /// Called when the user has clicked one of the terms that the keyword may mean. Adds this term to the assets that
    /// have the keyword. If all selected assets already have the term, removes it instead.
    /// - `addToAll`: Adds the term to all selected assets.
    /// - `removeTag`: Also removes the keyword. This always happens if no other term is left to add.
    /// - `copy`: Only copies the text of the term to the clipboard.
    void OnItemClicked(qint32 termID, bool addToAll, bool removeTag, bool copy);

    void OnRemoveClicked() { Controller().RemoveTag(Key()); }

    void OnRetryClicked();

private:
    /// Counts the terms in this box that at least one of the selected assets still lacks.
    qsizetype PendingCandidates() const;
};

} // namespace Velmora
