#pragma once

#include "appkit/DropDownField.h"
#include "base/Event.h"

#include <QApplication>
#include <QElapsedTimer>

#include <functional>

namespace Velmora {

/// A button that shows one of several items and lets the user pick another.
class NSPopUpButton : public DropDownField {
public:
    explicit NSPopUpButton(QWidget* parent = nullptr);

    /// The user picked an item, be it the one that was shown.
    Event<> Activated;

    /// Where items have other names, too: gives the text of the item that is meant, empty for none. It is asked for
    /// what no item begins with, and for codes of two capitals.
    std::function<QString(const QString& typed)> ResolveAlias;

    void showPopup() override;
    void hidePopup() override;

protected:
    /// Letters search the list, and Backspace takes back the latest. A space goes on with the search: it opens the list
    /// only when none is under way.
    void keyPressEvent(QKeyEvent* event) override;

    /// They do so in the open list, too.
    bool HandleListKey(QKeyEvent& key) override;

    /// A placeholder stands in for the selected item, as for records that differ.
    void initStyleOption(QStyleOptionComboBox* option) const override;

private:
    bool IsSearching() const {
        return sinceLastLetter_.isValid() && sinceLastLetter_.elapsed() < QApplication::keyboardInputInterval();
    }

    bool IsSearchKey(const QKeyEvent& key) const;
    /// Goes on from an item to the one that the letters so far lead to, or back to where the first of them was typed.
    void ContinueSearch(const QString& letter, int startIndex);

    QElapsedTimer sinceLastLetter_;
    QString typedText_;
    int indexBeforeTyping_ = -1;
};

} // namespace Velmora
