#pragma once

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

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void ActivateNow();

    Timer pause_;
};

} // namespace Velmora
