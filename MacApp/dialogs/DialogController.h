#pragma once

#include "base/Event.h"

#include <QDialog>

#include <vector>

namespace Velmora {

class NSButton;

/// The base class for the controllers of modal dialogs. A controller is created whenever its dialog opens, so the
/// dialog always has the current language and theme.
///
/// The constructor of a derived class sets up the widgets in Window(), connects them to a view-model, and passes the
/// view-model's Done event to CloseOn. Finally it calls the view-model's Load and ModelToView.
class DialogController {
public:
    virtual ~DialogController() = default;
    Q_DISABLE_COPY_MOVE(DialogController)

    QDialog& Window() { return window_; }

    /// Returns the largest size that a window can have on its screen. The window manager needs some space for the title
    /// bar and the frame.
    static QSize GetMaxWindowSize(const QWidget& window);

    /// Shows the dialog until it closes. Returns true if the dialog's view-model has raised Done, and false after
    /// Cancel, Escape or the close box. The event loop continues meanwhile.
    bool RunModal();

protected:
    /// `parent` is null before the main window exists.
    explicit DialogController(QWidget* parent) : window_(parent) {}

    /// Gives the window the size that its widgets need, and doesn't let the user resize it.
    void FitToContent();

    /// Sets the order in which Tab visits the widgets. Without this, Tab would reach the buttons of a segmented control
    /// last, because they are created after the form.
    static void SetTabOrder(const QWidgetList& controls);

    /// Closes the dialog when this event is raised. RunModal then returns true.
    void CloseOn(Event<>& done);

    /// Makes this button cancel the dialog. While the button is disabled, Escape and the close box do nothing either.
    void SetCancelButton(NSButton& cancel);

private:
    /// Makes the dialog fit on its screen. If the dialog is too high, the form gets a scroll bar, so that the buttons
    /// below it are always visible.
    void FitToScreen();

    class CancelableDialog final : public QDialog {
    public:
        using QDialog::QDialog;

        void reject() override;

        const QWidget* cancelButton = nullptr;
    };

    CancelableDialog window_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
