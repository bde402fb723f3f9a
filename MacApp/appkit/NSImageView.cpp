#include "appkit/NSImageView.h"

#include <QPainter>

namespace Velmora {

void NSImageView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // Make a disabled photo half transparent. Qt would show it in grey, but its colours matter.
    painter.setOpacity(isEnabled() ? 1 : 0.5);
    image_.paint(&painter, rect());
}

} // namespace Velmora
