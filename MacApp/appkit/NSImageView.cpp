#include "appkit/NSImageView.h"

#include <QPainter>

namespace Velmora {

void NSImageView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    image_.paint(&painter, rect(), Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
}

} // namespace Velmora
