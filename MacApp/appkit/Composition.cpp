#include "appkit/Composition.h"

#include "appkit/Guard.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QWidget>

namespace Velmora {

Composition::Composition(QWidget& field) : field_(field) {
    field.installEventFilter(this);
}

void Composition::End() {
    if (!IsUnderWay())
        return;
    QGuiApplication::inputMethod()->commit();
    // fcitx5 takes no notice of that. It would enter the text with the next key, wherever the keyboard is by then.
    if (IsUnderWay())
        QGuiApplication::inputMethod()->reset();
    // One that has crashed meanwhile does neither.
    if (IsUnderWay()) {
        QInputMethodEvent entry;
        entry.setCommitString(text_);
        QCoreApplication::sendEvent(&field_, &entry);
    }
}

bool Composition::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::InputMethod)
        return false;
    const QString& text = static_cast<QInputMethodEvent*>(event)->preeditString();
    if (std::exchange(text_, text) != text)
        Guarded([this] { Changed(); });
    return false;
}

} // namespace Velmora
