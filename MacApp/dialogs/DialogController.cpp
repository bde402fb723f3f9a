#include "dialogs/DialogController.h"

#include <QLayout>

namespace Velmora {

bool DialogController::RunModal() {
    return window_.exec() == QDialog::Accepted;
}

void DialogController::FitToContent() {
    window_.layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void DialogController::ChainFocus(const QWidgetList& controls) {
    QWidget* previous = nullptr;
    for (auto* control : controls) {
        const bool isGroup = control->focusPolicy() == Qt::NoFocus;
        for (auto* stop : isGroup ? control->findChildren<QWidget*>() : QWidgetList{control}) {
            if (previous)
                QWidget::setTabOrder(previous, stop);
            previous = stop;
        }
    }
}

void DialogController::CloseOn(Event<>& done) {
    connections_.emplace_back(done.connect([this] { window_.accept(); }));
}

void DialogController::CancelOn(Event<>& cancel) {
    connections_.emplace_back(cancel.connect([this] { window_.reject(); }));
}

} // namespace Velmora
