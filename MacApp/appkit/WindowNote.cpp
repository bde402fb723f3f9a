/*
 * Shows a short text that floats over the contents of a window. ShowText stores text and colour
 * and then places the note: in the preferred area if it fits there, otherwise at the bottom of the
 * main area, above other notes in its way. The event filter repeats this when one of the two areas
 * changes its size. ShowBriefly also announces the text and starts the timer that hides the note.
 */
#include "appkit/WindowNote.h"

#include "appkit/Announcement.h"
#include "appkit/ThemePainting.h"

#include <QEvent>

namespace Velmora {

namespace {

constexpr int Padding = 8;

} // namespace

// The parent is the window, so the area doesn't clip the note. The area must already be in its
// final window, because the parent is set only here and positions are later mapped to it.
// preferredArea may be null.
WindowNote::WindowNote(QWidget& area, QWidget* preferredArea)
    : QLabel(area.window()), area_(area), preferredArea_(preferredArea), hideTimer_([this] { hide(); }) {
    hide();
    setTextFormat(Qt::PlainText);
    // Clicks go through to whatever is below the note.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setContentsMargins(Padding, 0, Padding, 0);
    area.installEventFilter(this);
    if (preferredArea)
        preferredArea->installEventFilter(this);
}

void WindowNote::ShowText(const QString& text, const QColor& background) {
    backgroundColor_ = background;
    setText(text);
    setVisible(!text.isEmpty());
    // The size depends on the new text, so this must follow setText. The update() below also
    // covers calls that change only the colour, which QLabel doesn't know about.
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
    // In a window 300 pixels wide, the note gets at most 284, however long its text is.
    const QSize size(std::min(sizeHint().width(), window.width() - 2 * Padding),
                     Theme::ControlHeight - Theme::GridUnit);
    if (preferredArea_ && size.width() <= preferredArea_->width()) {
        setGeometry(QStyle::alignedRect(layoutDirection(), Qt::AlignLeft | Qt::AlignVCenter, size,
                                        geometryOf(*preferredArea_)));
        return;
    }
    const QRect bottomArea = geometryOf(area_).adjusted(0, 0, 0, -Theme::DialogMargin);
    QRect noteArea = QStyle::alignedRect(layoutDirection(), Qt::AlignHCenter | Qt::AlignBottom, size, bottomArea);
    // A note that would cover another moves up until it ends one spacing above it. Hidden notes
    // don't take up space.
    for (const auto* other : window.findChildren<WindowNote*>(Qt::FindDirectChildrenOnly))
        if (other != this && other->isVisible() && other->geometry().intersects(noteArea))
            noteArea.moveBottom(other->y() - Theme::Spacing);
    setGeometry(noteArea);
}

bool WindowNote::eventFilter(QObject* watched, QEvent* event) {
    // A hidden note can wait, because ShowText places it when it appears.
    if (event->type() == QEvent::Resize && isVisible())
        UpdatePosition();
    return QLabel::eventFilter(watched, event);
}

void WindowNote::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // In dark themes, darker(190) divides the brightness by 1.9, so a value of 190 becomes 100.
    Painting::DrawBox(&painter, rect(), Theme::IsDark() ? backgroundColor_.darker(190) : backgroundColor_, {});
    painter.setPen(Theme::Current().Text);
    // UpdatePosition may have made the note narrower than its text, so the text is shortened here.
    painter.drawText(contentsRect(), Qt::AlignVCenter | Qt::TextSingleLine,
                     fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width()));
}

} // namespace Velmora
