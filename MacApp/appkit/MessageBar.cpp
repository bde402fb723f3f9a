/*
 * Shows a warning image beside a wrapping text, on a background that it paints itself. The text
 * alone decides whether the strip is visible.
 */
#include "appkit/MessageBar.h"

#include "appkit/NSImage.h"
#include "appkit/NSImageView.h"
#include "appkit/NSLabel.h"

#include <QHBoxLayout>
#include <QPainter>

namespace Velmora {

MessageBar::MessageBar(QWidget* parent) : QFrame(parent), text_(new NSLabel(this)) {
    auto* image = new NSImageView(this);
    image->setFixedSize(16, 16);
    image->SetImage(NSImage::Named(QStringLiteral("Warning"), NSImage::Color::Warning));
    text_->setWordWrap(true);

    auto* row = new QHBoxLayout(this);
    // The extra pixel at the bottom makes room for the line that paintEvent draws there.
    row->setContentsMargins(Theme::Margin, Theme::Spacing, Theme::Margin, Theme::Spacing + 1);
    row->addWidget(image);
    row->addWidget(text_, 1);
    // The text is still empty here. An explicitly hidden widget also stays hidden when its parent
    // is shown, until SetText gets a text.
    hide();
}

void MessageBar::SetText(const QString& text) {
    text_->setText(text);
    setVisible(!text.isEmpty());
}

void MessageBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Theme::Current().Mixed);
    painter.fillRect(QRect(0, height() - 1, width(), 1), Theme::Current().Hairline);
}

} // namespace Velmora
