#include "appkit/InputMethodComposition.h"

#include "appkit/Guard.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QWidget>

namespace Velmora {

InputMethodComposition::InputMethodComposition(QWidget& field) : field_(field) {
    field.installEventFilter(this);
}

void InputMethodComposition::End() {
    if (!IsActive())
        return;
    QGuiApplication::inputMethod()->commit();
    // fcitx5 takes no notice of that. It would enter the text with the next key, wherever the keyboard is by then.
    if (IsActive())
        QGuiApplication::inputMethod()->reset();
    // One that has crashed meanwhile does neither.
    if (IsActive()) {
        QInputMethodEvent commitEvent;
        commitEvent.setCommitString(text_);
        QCoreApplication::sendEvent(&field_, &commitEvent);
    }
}

bool InputMethodComposition::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::InputMethod)
        return false;
    const QString& text = static_cast<QInputMethodEvent*>(event)->preeditString();
    if (std::exchange(text_, text) != text)
        RunGuarded([this] { Changed(); });
    return false;
}

} // namespace Velmora
