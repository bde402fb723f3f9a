#pragma once

#include "appkit/InputMethodComposition.h"
#include "base/Clock.h"
#include "base/Event.h"

#include <QLineEdit>

namespace Velmora {

/// A field for the words to search a list for.
class NSSearchField : public QLineEdit {
public:
    explicit NSSearchField(QWidget* parent = nullptr);

    /// The user paused typing, pressed Return or cleared the field.
    Event<> Activated;

    /// The arrow down leads on to what was found.
    Event<> DownKeyPressed;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void OnTypingPaused();
    void ActivateNow();
    void UpdateAccessibleNames();

    InputMethodComposition composition_{*this};
    Timer pauseTimer_;
    Connection onLanguage_;
};

} // namespace Velmora
