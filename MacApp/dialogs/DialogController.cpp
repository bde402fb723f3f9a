#include "dialogs/DialogController.h"

#include <QLayout>

namespace Velmora {

bool DialogController::RunModal() {
    return window_.exec() == QDialog::Accepted;
}

void DialogController::FitToContent() {
    window_.layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void DialogController::CloseOn(Event<>& done) {
    connections_.emplace_back(done.connect([this] { window_.accept(); }));
}

void DialogController::CancelOn(Event<>& cancel) {
    connections_.emplace_back(cancel.connect([this] { window_.reject(); }));
}

} // namespace Velmora
