#include "shell/NSVLViewController.h"

#include <QAbstractEventDispatcher>
#include <QThread>

#include <utility>

namespace Velmora {

NSVLViewController::~NSVLViewController() {
    if (!view_)
        return;
    view_->hide();
    // Events that were sent to the view may still be on their way. And the dialog or the link that leads to another
    // section may run above a key or a click in this one, to which it returns.
    const auto isOutermost = [] { return QThread::currentThread()->loopLevel() <= 1; };
    if (isOutermost())
        view_->deleteLater();
    else
        QObject::connect(QThread::currentThread()->eventDispatcher(), &QAbstractEventDispatcher::aboutToBlock, view_,
                         [view = view_.data(), isOutermost] {
                             if (isOutermost())
                                 view->deleteLater();
                         });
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
