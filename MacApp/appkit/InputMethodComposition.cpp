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

void InputMethodComposition::EndAndInsertText() {
    if (!IsActive())
        return;
    QGuiApplication::inputMethod()->commit();
    // The input method fcitx5 ignores commit(). It would insert the text at the next key press, perhaps into another
    // field. So reset it.
    if (IsActive())
        QGuiApplication::inputMethod()->reset();
    // An input method that has crashed reacts to neither call, so insert the text directly.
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
        RunCatchingExceptions([this] { Changed(); });
    return false;
}

} // namespace Velmora
