#include "appkit/NSComboBox.h"

#include "appkit/Guard.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QStyleOptionComboBox>

namespace Velmora {

NSComboBox::NSComboBox(QWidget* parent) : DropDownField(parent) {
    setEditable(true);
    setInsertPolicy(NoInsert);
    // Auto-completion would insert text that the user hasn't typed.
    setCompleter(nullptr);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    ConnectCatchingExceptions(lineEdit(), &QLineEdit::textEdited, this, [this] { Changed(); });
    ConnectCatchingExceptions(lineEdit(), &QLineEdit::returnPressed, this, [this] { Activated(); });
    ConnectCatchingExceptions(this, &QComboBox::activated, this, [this] { SelectionChanged(); });
}

void NSComboBox::AddProposal(const QString& text) {
    proposals_ << text;
    isListFilled_ = false;
    update();
}

void NSComboBox::RemoveAllProposals() {
    proposals_.clear();
    isListFilled_ = false;
    update();
}

void NSComboBox::showPopup() {
    if (!std::exchange(isListFilled_, true)) {
        // Qt changes the field's text while it fills the list, so restore the text afterwards.
        const QString text = currentText();
        clear();
        addItems(proposals_);
        setCurrentIndex(int(proposals_.indexOf(text)));
        setEditText(text);
    }
    if (proposals_.isEmpty())
        return;
    DropDownField::showPopup();
}

void NSComboBox::initStyleOption(QStyleOptionComboBox* option) const {
    QComboBox::initStyleOption(option);
    option->subControls.setFlag(QStyle::SC_ComboBoxArrow, !proposals_.isEmpty());
}

bool NSComboBox::HandleListKey(QKeyEvent& key) {
    if (key.text().isEmpty())
        return false;
    hidePopup();
    keyPressEvent(&key);
    return true;
}

void NSComboBox::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_Down:
        showPopup();
        return;
    case Qt::Key_Up:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        // Ignore these keys. Qt would put the next or previous proposal into the field, as if the user had picked it.
        event->ignore();
        return;
    default:
        QComboBox::keyPressEvent(event);
    }
}

} // namespace Velmora
