/*
 * Stacks an image, a heading, an advice text and a row of buttons in one centred column. The
 * constructor builds the column once and leaves the button row empty, and the other methods only
 * fill it. Both texts share one fixed width, from which SetTexts derives their heights each time
 * it changes them.
 */
#include "appkit/EmptyState.h"

#include "appkit/NSImageView.h"
#include "appkit/NSLabel.h"

#include <QVBoxLayout>

namespace Velmora {

namespace {

constexpr int ImageSize = 56;
constexpr int TextWidth = 360;

} // namespace

EmptyState::EmptyState(QWidget* parent)
    : QWidget(parent),
      image_(new NSImageView(this)),
      heading_(new NSLabel(Theme::TextStyle::Heading, this)),
      advice_(new NSLabel(this)) {
    image_->setFixedSize(ImageSize, ImageSize);
    for (auto* text : {heading_, advice_}) {
        text->setAlignment(Qt::AlignHCenter);
        text->setWordWrap(true);
        text->setFixedWidth(TextWidth);
    }
    advice_->SetSecondary(true);

    auto* column = new QVBoxLayout(this);
    column->setSpacing(0);
    // Put the content slightly above the middle, because this looks centred.
    column->addStretch(4);
    column->addWidget(image_, 0, Qt::AlignHCenter);
    column->addSpacing(Theme::Margin);
    column->addWidget(heading_, 0, Qt::AlignHCenter);
    column->addSpacing(6);
    column->addWidget(advice_, 0, Qt::AlignHCenter);
    column->addSpacing(Theme::Margin);
    actions_ = new QHBoxLayout;
    actions_->setSpacing(Theme::Spacing);
    actions_->setAlignment(Qt::AlignHCenter);
    column->addLayout(actions_);
    // With the stretch of 4 above, this splits the spare height 4 to 5: of 90 spare pixels, 40 go
    // above the content and 50 below.
    column->addStretch(5);
}

void EmptyState::SetImage(const QString& name, NSImage::Color color) {
    image_->SetImage(NSImage::Named(name, color));
}

void EmptyState::SetTexts(const QString& heading, const QString& advice) {
    heading_->setText(heading);
    advice_->setText(advice);
    // A hidden label takes no room in the column, so the buttons move up if there is no advice.
    advice_->setVisible(!advice.isEmpty());
    // The layout doesn't adjust the height of centred texts to their line breaks, so set it here.
    for (auto* text : {heading_, advice_})
        text->setFixedHeight(std::max(0, text->heightForWidth(TextWidth)));
}

void EmptyState::AddActions(QWidget* actions) {
    // Index 0 pushes the existing buttons to the right.
    actions_->insertWidget(0, actions);
}

} // namespace Velmora
