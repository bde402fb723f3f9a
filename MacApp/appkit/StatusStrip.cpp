/*
 * Puts a progress bar of fixed width and a text that takes the rest of the row into a strip that
 * doesn't grow in height, and paints the strip's background and top line from the current theme.
 */
#include "appkit/StatusStrip.h"

#include <QHBoxLayout>
#include <QPainter>

namespace Velmora {

StatusStrip::StatusStrip(QWidget* parent)
    : QFrame(parent), action_(new NSLabel(this)), progress_(new QProgressBar(this)) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    action_->SetSecondary(true);
    // A long file name in this label must not make the window wider.
    action_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    progress_->setTextVisible(false);
    progress_->setFixedWidth(200);

    auto* row = new QHBoxLayout(this);
    // The extra pixel at the top is for the line that paintEvent draws there.
    row->setContentsMargins(Theme::Margin, Theme::Spacing + 1, Theme::Margin, Theme::Spacing);
    row->setSpacing(Theme::Margin);
    row->addWidget(progress_);
    row->addWidget(action_, 1);
}

void StatusStrip::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Theme::Current().Chrome);
    painter.fillRect(QRect(0, 0, width(), 1), Theme::Current().Hairline);
}

} // namespace Velmora
