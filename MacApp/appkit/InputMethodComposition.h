#pragma once

#include "base/Event.h"

#include <QObject>

namespace Velmora {

/// What an input method composes in a field. It is no part of the field's text yet: Japanese before it is entered, or
/// an accent that waits for its letter. But what was selected has made room for it already.
class InputMethodComposition final : public QObject {
public:
    explicit InputMethodComposition(QWidget& field);

    bool IsActive() const { return !text_.isEmpty(); }

    /// Raised before the field gets what has changed.
    Event<> Changed;

    /// Enters it as it stands.
    void End();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget& field_;
    QString text_;
};

} // namespace Velmora
