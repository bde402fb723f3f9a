#include "shell/NSVLViewController.h"

#include <utility>

namespace Velmora {

NSVLViewController::~NSVLViewController() {
    // Events that were sent to the view may still be on their way.
    if (view_) {
        view_->hide();
        view_->deleteLater();
    }
}

QWidget* NSVLViewController::View() {
    if (!view_)
        view_ = MakeView();
    return view_;
}

void NSVLViewController::Load() {
    View();
    OnLoad();
    loaded_ = true;
}

void NSVLViewController::Unload() {
    if (std::exchange(loaded_, false))
        OnUnload();
}

} // namespace Velmora
