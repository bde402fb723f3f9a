#include "shell/NSVLViewController.h"

#include <QAbstractEventDispatcher>
#include <QThread>

#include <utility>

namespace Velmora {

NSVLViewController::~NSVLViewController() {
    if (!view_)
        return;
    view_->hide();
    // Don't delete the view yet. One of its event handlers may still be running, for example the one that opened a
    // dialog from which the user went to another section. So wait until only the main event loop is running.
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
