/*
 * Replaces the inherited painting: the icon is centred at its set size, however large the button
 * is, and half opacity marks a disabled button.
 */
#include "appkit/NSVLImageView.h"

#include "appkit/ThemePainting.h"

namespace Velmora {

NSVLImageView::NSVLImageView(QWidget* parent) : NSButton(parent) {
    setFocusPolicy(Qt::NoFocus);
}

void NSVLImageView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setOpacity(isEnabled() ? 1 : 0.5);
    QRect iconArea({}, iconSize());
    iconArea.moveCenter(rect().center());
    icon().paint(&painter, iconArea);
    if (Painting::HasKeyboardFocus(*this))
        Painting::DrawFocusRing(&painter, rect(), 4);
}

} // namespace Velmora
