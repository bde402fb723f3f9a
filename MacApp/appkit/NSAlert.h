#pragma once

#include "runtime/IPlatform.h"

#include <QDialog>
#include <QElapsedTimer>

class QHBoxLayout;
class QTextEdit;

namespace Velmora {

/// A message that the user has to answer before going on.
class NSAlert : public QDialog {
public:
    NSAlert(const QString& heading, const QString& message, AlertStyle style, QWidget* parent);

    /// Another text of about that length.
    void SetMessage(const QString& message);

    /// The first button added is the one that Return presses.
    void AddButton(const QString& title);

    /// Returns the number of the button pressed, from 0, or -1 when the alert was closed in another way. The event loop
    /// runs meanwhile.
    int RunModal();

protected:
    bool eventFilter(QObject* button, QEvent* event) override;

private:
    QTextEdit* body_;
    QHBoxLayout* buttons_;
    int buttonCount_ = 0;
    int pressedButton_ = -1;
    QElapsedTimer sinceLastKeyPress_;
};

} // namespace Velmora
