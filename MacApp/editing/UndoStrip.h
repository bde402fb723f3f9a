#pragma once

#include "base/Clock.h"
#include "base/Event.h"

#include <QToolButton>

namespace Velmora {

class WindowNote;

/// The buttons that take the latest edit back and do it again, and beside them what was done last. A button is there
/// only while there is something for it to do; under the mouse it tells what that is. A text for which the bar has no
/// room stands at the foot of the window.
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
    /// The window owns it.
    WindowNote* note_ = nullptr;
    /// What was done stands there for a while.
    QString lastAction_;
    /// The text tells what the button under the mouse would do.
    bool isButtonHovered_ = false;
    Timer clearTimer_;
    Connection onEdit_;
};

} // namespace Velmora
