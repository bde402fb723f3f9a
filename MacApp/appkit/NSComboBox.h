#pragma once

#include "appkit/DropDownField.h"
#include "base/Event.h"

namespace Velmora {

/// A field for a short text, with a list of proposals. Unlike in a QComboBox, the mouse wheel and the arrow keys don't
/// replace the text while the list is closed.
class NSComboBox : public DropDownField {
public:
    explicit NSComboBox(QWidget* parent = nullptr);

    /// The user edited the text.
    Event<> Changed;
    /// The user picked a proposal, which is now the field's text.
    Event<> SelectionChanged;
    /// The user pressed Return.
    Event<> Activated;

    const QStringList& Proposals() const { return proposals_; }

    void AddProposal(const QString& text);
    void RemoveAllProposals();

    void showPopup() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;

    /// Hides the arrow if there are no proposals.
    void initStyleOption(QStyleOptionComboBox* option) const override;

    /// If the user types text while the list is open, closes the list and enters the text into the field.
    bool HandleListKey(QKeyEvent& key) override;

private:
    QStringList proposals_;
    /// True if the list contains the current proposals. They are added when the list opens.
    bool isListFilled_ = true;
};

} // namespace Velmora
