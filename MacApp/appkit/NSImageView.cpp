#include "appkit/NSImageView.h"

#include <QPainter>

namespace Velmora {

void NSImageView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // Paint a photo in its own colours even if its asset is locked. Qt would show a disabled photo in grey.
    image_.paint(&painter, rect());
}

} // namespace Velmora
