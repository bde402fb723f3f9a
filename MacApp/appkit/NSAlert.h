#pragma once

#include "runtime/IPlatform.h"

#include <QDialog>
#include <QElapsedTimer>

class QHBoxLayout;
class QTextEdit;

namespace Velmora {

/// A message or question in a modal dialog.
class NSAlert : public QDialog {
public:
    NSAlert(const QString& heading, const QString& message, AlertStyle style, QWidget* parent);

    /// Replaces the message. The new text must be about as long as the first one, because the dialog keeps its size.
    void SetMessage(const QString& message);

    /// Adds a button. The first one is the default button.
    void AddButton(const QString& title);

    /// Shows the alert until the user closes it. The event loop continues meanwhile. Returns the number of the pressed
    /// button, counted from 0, or -1 if the user closed the alert without pressing one.
    int RunModal();

protected:
    bool eventFilter(QObject* button, QEvent* event) override;

private:
    QTextEdit* body_;
    QHBoxLayout* buttons_;
    int buttonCount_ = 0;
    int pressedButton_ = -1;
    /// The time since the last key press, or since the alert opened.
    QElapsedTimer sinceLastKeyPress_;
};

} // namespace Velmora
