#include "appkit/NSAlert.h"

#include "appkit/ControlText.h"
#include "appkit/NSButton.h"
#include "appkit/NSImage.h"
#include "appkit/NSImageView.h"
#include "appkit/NSLabel.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"

#include <QKeyEvent>
#include <QScreen>
#include <QScrollBar>
#include <QTextEdit>
#include <QVBoxLayout>

#include <cmath>

namespace Velmora {

namespace {

constexpr int TextWidth = 380;
constexpr int ImageSize = 32;
/// The height that the heading, the buttons and the window's frame need.
constexpr int ReservedHeight = 200;
/// An alert with only one button ignores the keyboard until the user hasn't pressed a key for this long.
constexpr qint64 TypingPauseMs = 500;

QIcon GetAlertIcon(AlertStyle style) {
    switch (style) {
    case AlertStyle::Warning:
        return NSImage::Named(QStringLiteral("Warning"), NSImage::Color::Warning);
    case AlertStyle::Critical:
        return NSImage::Named(QStringLiteral("Critical"), NSImage::Color::Error);
    case AlertStyle::Information:
        break;
    }
    return NSImage::Named(QStringLiteral("Information"), NSImage::Color::Accent);
}

/// Creates a text that the user can select, and scroll if the screen is too small for it. Unlike QLabel, QTextEdit also
/// breaks long addresses and file names into lines.
QTextEdit* MakeMessageText(const QString& message, QWidget* parent) {
    auto* body = new QTextEdit(parent);
    body->setPlainText(message);
    body->setTextInteractionFlags(Qt::TextSelectableByMouse);
    body->setFocusPolicy(Qt::ClickFocus);
    body->setFrameShape(QFrame::NoFrame);
    body->viewport()->setAutoFillBackground(false);
    body->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    body->document()->setDocumentMargin(0);
    body->setLineWrapMode(QTextEdit::FixedPixelWidth);
    body->setLineWrapColumnOrWidth(TextWidth);
    const int height = int(std::ceil(body->document()->size().height()));
    const int maxHeight = parent->screen()->availableSize().height() - ReservedHeight;
    body->setFixedSize(TextWidth, std::min(height, maxHeight));
    if (height > maxHeight) {
        body->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
        body->setFixedWidth(TextWidth + body->verticalScrollBar()->sizeHint().width());
        body->setFocusPolicy(Qt::StrongFocus);
    }
    return body;
}

} // namespace

NSAlert::NSAlert(const QString& heading, const QString& message, AlertStyle style, QWidget* parent)
    : QDialog(parent), body_(MakeMessageText(message, this)), buttons_(new QHBoxLayout) {
    setWindowTitle(Env::SoftName());
    setWindowModality(Qt::ApplicationModal);
    // When the alert opens, a screen reader reads the description of the window and the focused button, but not the
    // texts in the window. So make the message the description.
    setAccessibleDescription(message);

    auto* image = new NSImageView(this);
    image->setFixedSize(ImageSize, ImageSize);
    image->SetImage(GetAlertIcon(style));

    auto* texts = new QVBoxLayout;
    texts->setSpacing(6);
    auto* title = new NSLabel(Theme::TextStyle::Heading, this);
    title->setText(heading);
    title->setWordWrap(true);
    title->setFixedWidth(TextWidth);
    texts->addWidget(title);
    texts->addWidget(body_);

    auto* messageRow = new QHBoxLayout;
    messageRow->setSpacing(Theme::Margin);
    messageRow->addWidget(image, 0, Qt::AlignTop);
    messageRow->addLayout(texts);

    buttons_->setDirection(QBoxLayout::RightToLeft);
    // Without this, the buttons would get the larger spacing of the outer layout.
    buttons_->setSpacing(Theme::Spacing);
    buttons_->addStretch();

    auto* outerLayout = new QVBoxLayout(this);
    outerLayout->setSizeConstraint(QLayout::SetFixedSize);
    outerLayout->setSpacing(Theme::DialogMargin);
    outerLayout->addLayout(messageRow);
    outerLayout->addLayout(buttons_);
}

void NSAlert::SetMessage(const QString& message) {
    body_->setPlainText(message);
    setAccessibleDescription(message);
}

void NSAlert::AddButton(const QString& title) {
    auto* button = new NSButton(this);
    button->setText(EscapeAmpersands(title));
    button->setMinimumWidth(88);
    button->setDefault(buttonCount_ == 0);
    button->Activated.connect([this, number = buttonCount_] {
        pressedButton_ = number;
        accept();
    });
    button->installEventFilter(this);
    buttons_->insertWidget(buttonCount_++, button);
    if (buttonCount_ == 1)
        button->setFocus();
}

int NSAlert::RunModal() {
    pressedButton_ = -1;
    sinceLastKeyPress_.start();
    exec();
    return pressedButton_;
}

/// Protects users who are typing when the alert opens:
///
/// - An alert with one button ignores all keys until the user pauses. Otherwise a key could close it before the user
///   has read it.
/// - In an alert with several buttons, each letter moves the focus back to the first one. Otherwise a Tab in the typed
///   text would focus the second button, which may be Delete, and the next space would press it.
bool NSAlert::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::KeyPress)
        return false;
    if (buttonCount_ == 1)
        return sinceLastKeyPress_.restart() < TypingPauseMs;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const QString text = key.text().trimmed();
    // The user may have been moving through a list with the up and down arrow keys when the alert opened. Qt would let
    // these keys focus the next button. Focus the first one instead.
    const bool isArrowKey = key.key() == Qt::Key_Up || key.key() == Qt::Key_Down;
    if (isArrowKey || (!text.isEmpty() && text[0].isPrint()))
        buttons_->itemAt(0)->widget()->setFocus();
    return isArrowKey;
}

} // namespace Velmora
