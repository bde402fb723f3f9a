#pragma once

#include "appkit/InputMethodComposition.h"
#include "base/Clock.h"
#include "base/Event.h"

#include <QLineEdit>

namespace Velmora {

/// A text field for searching a list.
class NSSearchField : public QLineEdit {
public:
    explicit NSSearchField(QWidget* parent = nullptr);

    /// The user paused typing, pressed Return or cleared the field.
    Event<> Activated;

    /// The user pressed the down arrow key, to get to the search results.
    Event<> DownKeyPressed;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void OnTypingPaused();
    void SearchWithoutDelay();
    void UpdateAccessibleNames();

    InputMethodComposition composition_{*this};
    Timer pauseTimer_;
    Connection onLanguage_;
};

} // namespace Velmora
