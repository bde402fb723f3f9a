#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QScreen>
#include <QStyleOptionComboBox>

namespace Velmora {

NSPopUpButton::NSPopUpButton(QWidget* parent) : ListField(parent) {
    ConnectGuarded(this, &QComboBox::activated, this, [this] { Activated(); });
}

bool NSPopUpButton::IsForSearch(const QKeyEvent& key) const {
    if (key.key() == Qt::Key_Space || key.key() == Qt::Key_Backspace)
        return IsSearching();
    return !key.text().isEmpty() && key.text().front().isPrint();
}

void NSPopUpButton::Search(const QString& letter, int from) {
    if (!IsSearching()) {
        typed_.clear();
        beforeTyping_ = from;
    }
    if (letter == "\b")
        typed_.chop(1);
    else
        typed_ += letter;
    lastLetter_.start();
    // The same letter again and again goes through all that begin with it. What is typed on is looked for from the
    // top, but for the first item, which mostly stands for none ("Choose…"). A whole name means that item.
    const QString first = typed_.left(1);
    const bool isOneLetter = typed_.count(first, Qt::CaseInsensitive) == typed_.size();
    const int whole = findText(typed_, Qt::MatchFixedString);
    const int start = (isOneLetter ? from + 1 : whole >= 0 ? whole : 1) % std::max(count(), 1);
    const auto found = model()->match(model()->index(start, modelColumn()), Qt::DisplayRole,
                                      isOneLetter ? first : typed_, 1, Qt::MatchStartsWith | Qt::MatchWrap);
    const bool isCode = typed_.size() == 2 && typed_.isUpper() && !isOneLetter;
    // After a pause it may be the rest of the name that stands there: "Korea" of "North Korea".
    const bool isRest = itemText(beforeTyping_).endsWith(typed_);
    const int meant = Understand && !isRest && (found.isEmpty() || isCode) ? findText(Understand(typed_)) : -1;
    if (meant >= 0)
        found_ = meant;
    else
        found_ = typed_.isEmpty() || found.isEmpty() ? beforeTyping_ : found.front().row();
}

void NSPopUpButton::keyPressEvent(QKeyEvent* event) {
    // What stood there before the first letter was another record's, if the program shows the next one by now.
    if (found_ != currentIndex())
        lastLetter_.invalidate();
    if (!IsForSearch(*event))
        return QComboBox::keyPressEvent(event);
    Search(event->text(), currentIndex());
    if (found_ == currentIndex())
        return;
    setCurrentIndex(found_);
    Q_EMIT activated(found_);
}

bool NSPopUpButton::TypeIntoList(QKeyEvent& key) {
    if (!IsForSearch(key))
        return false;
    Search(key.text(), found_);
    view()->setCurrentIndex(model()->index(found_, modelColumn()));
    return true;
}

void NSPopUpButton::showPopup() {
    lastLetter_.invalidate();
    // Names that the button has to cut off can be read in full here.
    view()->setMinimumWidth(std::min(view()->sizeHintForColumn(0) + style()->pixelMetric(QStyle::PM_ScrollBarExtent),
                                     screen()->availableSize().width() / 2));
    ListField::showPopup();
}

void NSPopUpButton::hidePopup() {
    lastLetter_.invalidate();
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
