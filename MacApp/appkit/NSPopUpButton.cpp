#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QScreen>
#include <QStyleOptionComboBox>

namespace Velmora {

NSPopUpButton::NSPopUpButton(QWidget* parent) : DropDownField(parent) {
    ConnectGuarded(this, &QComboBox::activated, this, [this] { Activated(); });
}

bool NSPopUpButton::IsSearchKey(const QKeyEvent& key) const {
    if (key.key() == Qt::Key_Space || key.key() == Qt::Key_Backspace)
        return IsSearching();
    return !key.text().isEmpty() && key.text().front().isPrint();
}

void NSPopUpButton::ContinueSearch(const QString& letter, int startIndex) {
    if (!IsSearching()) {
        typedText_.clear();
        indexBeforeTyping_ = startIndex;
    }
    if (letter == "\b")
        typedText_.chop(1);
    else
        typedText_ += letter;
    sinceLastLetter_.start();
    // The same letter again and again goes through all that begin with it. What is typed on is looked for from the
    // top, but for the first item, which mostly stands for none ("Choose…"). A whole name means that item.
    const QString first = typedText_.left(1);
    const bool isOneLetter = typedText_.count(first, Qt::CaseInsensitive) == typedText_.size();
    const int exactMatch = findText(typedText_, Qt::MatchFixedString);
    const int searchStart = (isOneLetter ? startIndex + 1 : exactMatch >= 0 ? exactMatch : 1) % std::max(count(), 1);
    const auto matches = model()->match(model()->index(searchStart, modelColumn()), Qt::DisplayRole,
                                        isOneLetter ? first : typedText_, 1, Qt::MatchStartsWith | Qt::MatchWrap);
    const bool isCode = typedText_.size() == 2 && typedText_.isUpper() && !isOneLetter;
    // After a pause it may be the rest of the name that stands there: "Korea" of "North Korea".
    const bool isEndOfPreviousItem = itemText(indexBeforeTyping_).endsWith(typedText_);
    const int aliasIndex =
        ResolveAlias && !isEndOfPreviousItem && (matches.isEmpty() || isCode) ? findText(ResolveAlias(typedText_)) : -1;
    if (aliasIndex >= 0)
        keyboardIndex_ = aliasIndex;
    else
        keyboardIndex_ = typedText_.isEmpty() || matches.isEmpty() ? indexBeforeTyping_ : matches.front().row();
}

void NSPopUpButton::keyPressEvent(QKeyEvent* event) {
    // What stood there before the first letter was another record's, if the program shows the next one by now.
    if (keyboardIndex_ != currentIndex())
        sinceLastLetter_.invalidate();
    if (!IsSearchKey(*event))
        return QComboBox::keyPressEvent(event);
    ContinueSearch(event->text(), currentIndex());
    if (keyboardIndex_ == currentIndex())
        return;
    setCurrentIndex(keyboardIndex_);
    Q_EMIT activated(keyboardIndex_);
}

bool NSPopUpButton::HandleListKey(QKeyEvent& key) {
    if (!IsSearchKey(key))
        return false;
    ContinueSearch(key.text(), keyboardIndex_);
    view()->setCurrentIndex(model()->index(keyboardIndex_, modelColumn()));
    return true;
}

void NSPopUpButton::showPopup() {
    sinceLastLetter_.invalidate();
    // Names that the button has to cut off can be read in full here.
    view()->setMinimumWidth(std::min(view()->sizeHintForColumn(0) + style()->pixelMetric(QStyle::PM_ScrollBarExtent),
                                     screen()->availableSize().width() / 2));
    DropDownField::showPopup();
}

void NSPopUpButton::hidePopup() {
    sinceLastLetter_.invalidate();
    QComboBox::hidePopup();
}

void NSPopUpButton::initStyleOption(QStyleOptionComboBox* option) const {
    QComboBox::initStyleOption(option);
    if (placeholderText().isEmpty())
        return;
    option->currentText = placeholderText();
    option->palette.setBrush(QPalette::ButtonText, option->palette.placeholderText());
}

} // namespace Velmora
