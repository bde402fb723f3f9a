/*
 * Runs modal dialogs and supplies the behaviour that they share: size, tab order and closing.
 * Derived constructors call the protected methods while they set up their widgets, and RunModal
 * checks the size against the screen just before it shows the window. Done leads to accept and the
 * cancel button to reject, and RunModal turns the dialog's result into a bool.
 */
#include "dialogs/DialogController.h"

#include "appkit/NSButton.h"
#include "appkit/Theme.h"

#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

namespace Velmora {

// For example, an available area of 1440 x 900 gives 1424 x 852.
QSize DialogController::GetMaxWindowSize(const QWidget& window) {
    constexpr QSize FrameAllowance(16, 48);
    return window.screen()->availableSize() - FrameAllowance;
}

bool DialogController::RunModal() {
    FitToScreen();
    return window_.exec() == QDialog::Accepted;
}

void DialogController::FitToScreen() {
    const QSize maxSize = GetMaxWindowSize(window_);
    // Only the height decides whether the form must scroll. A dialog that fits is merely made
    // smaller if its size was set explicitly; otherwise Qt takes the size from the layout.
    if (window_.minimumSizeHint().height() <= maxSize.height()) {
        if (window_.testAttribute(Qt::WA_Resized))
            window_.resize(window_.size().boundedTo(maxSize));
        return;
    }
    // Moving the widgets to another parent can take the focus away, so it is remembered here and
    // restored at the end.
    QWidget* focused = window_.focusWidget();
    // Put everything into a scroll area, except for the last row, which has the buttons.
    QLayout* formLayout = window_.layout();
    // The last item must itself be a layout, otherwise `buttonRow` would be null. Taking it out
    // first keeps the buttons out of the scroll area.
    QLayout* buttonRow = formLayout->takeAt(formLayout->count() - 1)->layout();
    auto* scrollArea = new QScrollArea(&window_);
    auto* content = new QWidget(scrollArea);
    const QMargins margins = formLayout->contentsMargins();
    // FitToContent may have set a fixed size, which would stop the form from adapting to the
    // scroll area.
    formLayout->setSizeConstraint(QLayout::SetDefaultConstraint);
    formLayout->setContentsMargins(0, 0, Theme::Spacing, 0);
    // This also detaches the layout from the window, which must happen before the window can get
    // `outerLayout`.
    content->setLayout(formLayout);
    scrollArea->setWidget(content);
    scrollArea->setWidgetResizable(true);
    scrollArea->setFrameShape(QFrame::NoFrame);
    scrollArea->setFocusPolicy(Qt::NoFocus);
    // Adds the width of the scroll bar, so that it doesn't cover part of the form's minimum width.
    scrollArea->setMinimumWidth(content->minimumSizeHint().width()
                                + scrollArea->verticalScrollBar()->sizeHint().width());
    auto* outerLayout = new QVBoxLayout(&window_);
    outerLayout->setContentsMargins(margins);
    outerLayout->addWidget(scrollArea);
    outerLayout->addLayout(buttonRow);
    // The fixed size constraint may have left a maximum size on the window, which would limit the
    // resize below.
    window_.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    window_.resize(window_.width(), maxSize.height());
    if (focused)
        focused->setFocus();
}

void DialogController::FitToContent() {
    window_.layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void DialogController::SetTabOrder(const QWidgetList& controls) {
    QWidget* previous = nullptr;
    for (auto* control : controls) {
        // A control that can't take the focus itself, such as a segmented control, is replaced by
        // its child widgets. For a group with children a and b followed by a field c, the links
        // are a-b and b-c.
        const bool isGroup = control->focusPolicy() == Qt::NoFocus;
        for (auto* widget : isGroup ? control->findChildren<QWidget*>() : QWidgetList{control}) {
            if (previous)
                QWidget::setTabOrder(previous, widget);
            previous = widget;
        }
    }
}

void DialogController::CloseOn(Event<>& done) {
    connections_.emplace_back(done.connect([this] { window_.accept(); }));
}

void DialogController::SetCancelButton(NSButton& cancel) {
    window_.cancelButton = &cancel;
    connections_.emplace_back(cancel.Activated.connect([this] { window_.reject(); }));
}

// QDialog calls this for Escape and the close box too, so one check covers every way to cancel.
void DialogController::CancelableDialog::reject() {
    if (!cancelButton || cancelButton->isEnabled())
        QDialog::reject();
}

} // namespace Velmora
