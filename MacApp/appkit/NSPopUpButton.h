#pragma once

#include "appkit/AccessibleParts.h"
#include "appkit/DropDownField.h"
#include "base/Event.h"

#include <QApplication>
#include <QElapsedTimer>

#include <functional>
#include <optional>

namespace Velmora {

/// A button that shows one of several items and lets the user pick another. For screen readers, the shown text is a
/// part of the button. Otherwise they wouldn't read it when it changes.
class NSPopUpButton : public DropDownField, public AccessibleParts {
    Q_OBJECT
    Q_INTERFACES(Velmora::AccessibleParts)

public:
    explicit NSPopUpButton(QWidget* parent = nullptr);

    /// The user picked an item, which may be the same as before.
    Event<> Activated;

    /// Returns the text of the item that the typed text means, or an empty text. Set this function if items have other
    /// names, such as "Deutschland" for Germany. It is called if no item begins with the typed text, and for two
    /// capital letters such as "DE", which may be a code.
    std::function<QString(const QString& typed)> ResolveAlias;

    void showPopup() override;
    void hidePopup() override;

    int PartCount() override { return ShownText().isEmpty() ? 0 : 1; }

    AccessiblePart PartAt(int) override { return {.role = QAccessible::ListItem, .name = ShownText()}; }

    QRect FrameOfPart(int) override { return rect(); }

    int FocusedPart() override { return 0; }

    void PressPart(int) override { showPopup(); }

    QAccessible::Role ControlRole() const override { return QAccessible::ComboBox; }

protected:
    /// Letters search for an item, and Backspace deletes the last letter of the search. Space opens the list, but
    /// during a search it is a part of the text.
    void keyPressEvent(QKeyEvent* event) override;

    /// Handles the keys of a search while the list is open.
    bool HandleListKey(QKeyEvent& key) override;

    /// If there is a placeholder, shows it in place of the selected item, for example because the edited records have
    /// different values.
    void initStyleOption(QStyleOptionComboBox* option) const override;

private:
    /// Returns the placeholder, or the text of the selected item if there is no placeholder.
    QString ShownText() const { return placeholderText().isEmpty() ? currentText() : placeholderText(); }

    /// True if the user has typed a letter so recently that the next one continues the search.
    bool IsSearching() const {
        return sinceLastLetter_.isValid() && sinceLastLetter_.elapsed() < QApplication::keyboardInputInterval();
    }

    bool IsSearchKey(const QKeyEvent& key) const;
    /// Adds a letter to the searched text, or deletes one for Backspace, and sets `keyboardIndex_` to the item that is
    /// found. If no item matches, this is the item from before the search. `startIndex` is the current item.
    void ContinueSearch(const QString& letter, int startIndex);
    /// Returns the index of the item that the user is typing, if there is one: the item with exactly this text, or else
    /// the first one that begins with it. If the user types the same letter repeatedly, returns the next item after
    /// `startIndex` that begins with this letter.
    std::optional<int> FindTypedItem(int startIndex) const;

    QElapsedTimer sinceLastLetter_;
    QString typedText_;
    int indexBeforeTyping_ = -1;
};

} // namespace Velmora
