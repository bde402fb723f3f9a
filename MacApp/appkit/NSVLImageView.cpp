#include "appkit/NSVLImageView.h"

#include "appkit/Guard.h"

#include <QMouseEvent>

namespace Velmora {

void NSVLImageView::mousePressEvent(QMouseEvent* event) {
    // Else the release goes to whatever lies beneath.
    event->accept();
}

void NSVLImageView::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && rect().contains(event->pos()))
        Guarded([this] { Clicked(); });
}

} // namespace Velmora
