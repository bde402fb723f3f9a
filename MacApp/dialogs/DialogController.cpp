#include "dialogs/DialogController.h"

#include "appkit/NSButton.h"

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

void DialogController::CancelOn(NSButton& cancel) {
    window_.cancel = &cancel;
    connections_.emplace_back(cancel.Activated.connect([this] { window_.reject(); }));
}

void DialogController::Frame::reject() {
    if (!cancel || cancel->isEnabled())
        QDialog::reject();
}

} // namespace Velmora
