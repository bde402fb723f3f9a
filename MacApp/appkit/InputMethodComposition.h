#pragma once

#include "base/Event.h"

#include <QObject>

namespace Velmora {

/// The text that an input method is composing in a field, such as Japanese words that the user hasn't confirmed yet, or
/// an accent that waits for its letter. This text isn't in the field yet, but the text that it replaces is already
/// gone.
class InputMethodComposition final : public QObject {
public:
    explicit InputMethodComposition(QWidget& field);

    bool IsActive() const { return !text_.isEmpty(); }

    /// Raised when the composed text changes, just before the field shows the change.
    Event<> Changed;

    /// Ends the composition and inserts its text into the field as it is.
    void EndAndInsertText();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget& field_;
    /// The composed text. It is empty while the user isn't composing.
    QString text_;
};

} // namespace Velmora
