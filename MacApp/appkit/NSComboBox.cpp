#include "appkit/NSComboBox.h"

#include "appkit/Guard.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QStyleOptionComboBox>

namespace Velmora {

NSComboBox::NSComboBox(QWidget* parent) : DropDownField(parent) {
    setEditable(true);
    setInsertPolicy(NoInsert);
    // Completing would enter what nobody typed.
    setCompleter(nullptr);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    ConnectGuarded(lineEdit(), &QLineEdit::textEdited, this, [this] { Changed(); });
    ConnectGuarded(lineEdit(), &QLineEdit::returnPressed, this, [this] { Activated(); });
    ConnectGuarded(this, &QComboBox::activated, this, [this] { SelectionChanged(); });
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
        // Qt's list writes its own choice into the field while it is filled.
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
        // Qt would go through the proposals, each of which would count as entered.
        event->ignore();
        return;
    default:
        QComboBox::keyPressEvent(event);
    }
}

} // namespace Velmora
