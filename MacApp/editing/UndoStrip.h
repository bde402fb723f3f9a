#pragma once

#include "base/Clock.h"
#include "base/Event.h"

#include <QToolButton>

namespace Velmora {

class WindowNote;

/// The Undo and Redo buttons, and a text beside them that says what was done last. A button is visible only while there
/// is something to undo or redo. While the mouse is over a button, the text says what this button would do. If the text
/// doesn't fit beside the buttons, it appears at the bottom of the window.
class UndoStrip final : public QWidget {
public:
    explicit UndoStrip(QWidget* parent = nullptr);

    void Localize();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ShowLastAction(const QString& lastAction);
    void ShowText(const QString& text);

    QToolButton* undoButton_;
    QToolButton* redoButton_;
    QWidget* noteArea_;
    /// Shows what was done last, or what the button under the mouse would do. The window owns this object.
    WindowNote* note_ = nullptr;
    /// Says what was done last. It is cleared after a few seconds.
    QString lastAction_;
    /// True while the text says what the button under the mouse would do.
    bool isButtonHovered_ = false;
    Timer clearTimer_;
    Connection onEdit_;
};

} // namespace Velmora
