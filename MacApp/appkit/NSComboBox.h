#pragma once

#include "appkit/DropDownField.h"
#include "base/Event.h"

namespace Velmora {

/// A field for a short text, with a list of proposals for it. The list never touches the text by itself, and is
/// filled only when it is opened.
class NSComboBox : public DropDownField {
public:
    explicit NSComboBox(QWidget* parent = nullptr);

    /// The user edited the text.
    Event<> Changed;
    /// The user picked a proposal, which is the text now.
    Event<> SelectionChanged;
    /// The user pressed Return.
    Event<> Activated;

    const QStringList& Proposals() const { return proposals_; }

    void AddProposal(const QString& text);
    void RemoveAllProposals();

    void showPopup() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;

    /// Without proposals it has no arrow.
    void initStyleOption(QStyleOptionComboBox* option) const override;

    /// Text is for the field, also while the list is open.
    bool HandleListKey(QKeyEvent& key) override;

private:
    QStringList proposals_;
    /// Whether the list has them yet.
    bool isListFilled_ = true;
};

} // namespace Velmora
