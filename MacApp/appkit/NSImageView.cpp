#include "appkit/NSImageView.h"

#include <QPainter>

namespace Velmora {

void NSImageView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // A photo without its colours would be another photo.
    painter.setOpacity(isEnabled() ? 1 : 0.5);
    image_.paint(&painter, rect());
}

} // namespace Velmora
