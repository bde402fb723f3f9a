#include "appkit/NSPopUpButton.h"

#include "appkit/Guard.h"
#include "runtime/Literals.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QScreen>
#include <QStyleOptionComboBox>

namespace Velmora {

namespace {

/// True if the text begins with the typed one. The user may leave out accents. Many keyboards have no key for "Á", and
/// Qt doesn't let users compose such a letter from two keys in a drop-down list.
bool BeginsWith(const QString& text, const QString& typed) {
    const auto isSameLetter = [](QChar typedLetter, QChar letter) {
        const QChar withoutAccent = QString(letter).normalized(QString::NormalizationForm_D).front();
        // Compare capital letters, since both "i" and the Turkish "ı" become "I". So users can type either of them.
        return typedLetter.toUpper() == letter.toUpper() || typedLetter.toUpper() == withoutAccent.toUpper();
    };
    return std::ranges::mismatch(typed, text, isSameLetter).in1 == typed.end();
}

} // namespace

NSPopUpButton::NSPopUpButton(QWidget* parent) : DropDownField(parent) {
    ConnectCatchingExceptions(this, &QComboBox::activated, this, [this] { Activated(); });
    connect(this, &QComboBox::currentTextChanged, this, [this] { ReportFocusedPart(*this); });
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
    keyboardIndex_ = FindTypedItem(startIndex).value_or(indexBeforeTyping_);
}

std::optional<int> NSPopUpButton::FindTypedItem(int startIndex) const {
    if (typedText_.isEmpty())
        return {};
    // If the user types the same letter repeatedly, go through all items that begin with it.
    const QString firstLetter = typedText_.left(1);
    const bool isOneLetter = typedText_.count(firstLetter, Qt::CaseInsensitive) == typedText_.size();
    const QString searchedText = isOneLetter ? firstLetter : typedText_;
    const int firstIndex = isOneLetter && BeginsWith(itemText(startIndex), firstLetter) ? startIndex + 1 : 0;
    std::optional<int> match, matchWithEllipsis;
    for (int i = 0; i < count(); ++i) {
        const int index = (firstIndex + i) % count();
        const QString text = itemText(index);
        if (!BeginsWith(text, searchedText))
            continue;
        if (text.size() == typedText_.size() && !isOneLetter)
            return index;
        // An item with an ellipsis, such as "Choose…", means that nothing is chosen. So use it only if no other item
        // matches.
        auto& firstMatch = text.endsWith(Literals::Ellipsis) ? matchWithEllipsis : match;
        if (!firstMatch)
            firstMatch = index;
    }
    const bool isCode = typedText_.size() == 2 && typedText_.isUpper() && !isOneLetter;
    // If the user types "North", pauses and then types "Korea", the new text is the end of the selected item's name. So
    // don't look for an alias: "Korea" is an alias of South Korea.
    const bool isEndOfPreviousItem = itemText(indexBeforeTyping_).endsWith(typedText_);
    if (ResolveAlias && !isEndOfPreviousItem && (!match || isCode))
        if (const int aliasIndex = findText(ResolveAlias(typedText_)); aliasIndex >= 0)
            return aliasIndex;
    return match ? match : matchWithEllipsis;
}

void NSPopUpButton::keyPressEvent(QKeyEvent* event) {
    // If the program has selected another item since the last key press, it probably shows another record now. Start a
    // new search, because the old one could bring back the item of the previous record.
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
    // Make the list wide enough for names that the button can't show in full.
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
