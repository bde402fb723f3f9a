#include "appkit/WindowNote.h"

#include "appkit/Announcement.h"
#include "appkit/ThemePainting.h"

#include <QEvent>

namespace Velmora {

namespace {

constexpr int Padding = 8;

} // namespace

WindowNote::WindowNote(QWidget& area, QWidget* slot)
    : NSLabel(area.window()), area_(area), preferredArea_(slot), hideTimer_([this] { hide(); }) {
    hide();
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setContentsMargins(Padding, 0, Padding, 0);
    area.installEventFilter(this);
    if (slot)
        slot->installEventFilter(this);
}

void WindowNote::ShowText(const QString& text, const QColor& ground) {
    backgroundColor_ = ground;
    setText(text);
    setVisible(!text.isEmpty());
    UpdatePosition();
    raise();
    update();
}

void WindowNote::ShowBriefly(const QString& text) {
    ShowText(text);
    AnnounceToScreenReader(text);
    hideTimer_.Start(ShownMilliseconds);
}

void WindowNote::UpdatePosition() {
    const QWidget& window = *parentWidget();
    const auto geometryOf = [&](const QWidget& widget) {
        return QRect(widget.mapTo(&window, QPoint()), widget.size());
    };
    const QSize size(std::min(sizeHint().width(), window.width() - 2 * Padding),
                     Theme::ControlHeight - Theme::GridUnit);
    if (preferredArea_ && size.width() <= preferredArea_->width()) {
        setGeometry(QStyle::alignedRect(layoutDirection(), Qt::AlignLeft | Qt::AlignVCenter, size,
                                        geometryOf(*preferredArea_)));
        return;
    }
    const QRect foot = geometryOf(area_).adjusted(0, 0, 0, -Theme::DialogMargin);
    QRect place = QStyle::alignedRect(layoutDirection(), Qt::AlignHCenter | Qt::AlignBottom, size, foot);
    for (const auto* other : window.findChildren<WindowNote*>(Qt::FindDirectChildrenOnly))
        if (other != this && other->isVisible() && other->geometry().intersects(place))
            place.moveBottom(other->y() - Theme::Spacing);
    setGeometry(place);
}

bool WindowNote::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize && isVisible())
        UpdatePosition();
    return NSLabel::eventFilter(watched, event);
}

void WindowNote::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Painting::DrawBox(&painter, rect(), Theme::IsDark() ? backgroundColor_.darker(190) : backgroundColor_, {});
    painter.setPen(Theme::Current().Text);
    painter.drawText(contentsRect(), Qt::AlignVCenter | Qt::TextSingleLine,
                     fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width()));
}

} // namespace Velmora
