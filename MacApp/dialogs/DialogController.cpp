#include "dialogs/DialogController.h"

#include "appkit/NSButton.h"
#include "appkit/Theme.h"

#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

namespace Velmora {

QSize DialogController::GetMaxWindowSize(const QWidget& window) {
    constexpr QSize FrameAllowance(16, 48);
    return window.screen()->availableSize() - FrameAllowance;
}

bool DialogController::RunModal() {
    FitToScreen();
    return window_.exec() == QDialog::Accepted;
}

void DialogController::FitToScreen() {
    const QSize room = GetMaxWindowSize(window_);
    if (window_.minimumSizeHint().height() <= room.height()) {
        if (window_.testAttribute(Qt::WA_Resized))
            window_.resize(window_.size().boundedTo(room));
        return;
    }
    QWidget* focused = window_.focusWidget();
    // All but the last row, which has the buttons, is scrolled.
    QLayout* form = window_.layout();
    QLayout* buttons = form->takeAt(form->count() - 1)->layout();
    auto* scrolled = new QScrollArea(&window_);
    auto* content = new QWidget(scrolled);
    const QMargins margins = form->contentsMargins();
    form->setSizeConstraint(QLayout::SetDefaultConstraint);
    form->setContentsMargins(0, 0, Theme::Spacing, 0);
    content->setLayout(form);
    scrolled->setWidget(content);
    scrolled->setWidgetResizable(true);
    scrolled->setFrameShape(QFrame::NoFrame);
    scrolled->setFocusPolicy(Qt::NoFocus);
    scrolled->setMinimumWidth(content->minimumSizeHint().width() + scrolled->verticalScrollBar()->sizeHint().width());
    auto* all = new QVBoxLayout(&window_);
    all->setContentsMargins(margins);
    all->addWidget(scrolled);
    all->addLayout(buttons);
    window_.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    window_.resize(window_.width(), room.height());
    if (focused)
        focused->setFocus();
}

void DialogController::FitToContent() {
    window_.layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void DialogController::SetTabOrder(const QWidgetList& controls) {
    QWidget* previous = nullptr;
    for (auto* control : controls) {
        const bool isGroup = control->focusPolicy() == Qt::NoFocus;
        for (auto* stop : isGroup ? control->findChildren<QWidget*>() : QWidgetList{control}) {
            if (previous)
                QWidget::setTabOrder(previous, stop);
            previous = stop;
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

void DialogController::CancelableDialog::reject() {
    if (!cancelButton || cancelButton->isEnabled())
        QDialog::reject();
}

} // namespace Velmora
