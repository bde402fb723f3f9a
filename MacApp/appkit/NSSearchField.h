#pragma once

#include "appkit/Composition.h"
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
    Event<> SteppedDown;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Paused();
    void ActivateNow();
    void NameButtons();

    Composition composition_{*this};
    Timer pause_;
    Connection onLanguage_;
};

} // namespace Velmora
