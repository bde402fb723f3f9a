#pragma once

#include "base/Event.h"

#include <QDialog>

#include <vector>

namespace Velmora {

class NSButton;

/// The frame of every modal dialog. A controller is made for one opening, so its texts and its theme are always those
/// of the moment. Its constructor sets up its form in Window(), binds the controls to its view-model, says what closes
/// it, and calls the view-model's Load and ModelToView.
class DialogController {
public:
    virtual ~DialogController() = default;
    Q_DISABLE_COPY_MOVE(DialogController)

    QDialog& Window() { return window_; }

    /// The size that a window can have beside what the window manager puts around it.
    static QSize GetMaxWindowSize(const QWidget& window);

    /// Returns when the window has closed: true if its view-model was done, false after Cancel, Escape or the close
    /// box. The event loop runs meanwhile.
    bool RunModal();

protected:
    /// There is no parent before the main window exists.
    explicit DialogController(QWidget* parent) : window_(parent) {}

    /// The window always has the size that its controls ask for.
    void FitToContent();

    /// The order in which Tab visits the controls. Segments are made after the form, and would come last otherwise.
    static void SetTabOrder(const QWidgetList& controls);

    /// For the view-model's Done.
    void CloseOn(Event<>& done);

    /// A cancel button needs no view-model. While it is disabled, Escape and the close box do nothing either.
    void SetCancelButton(NSButton& cancel);

private:
    /// Whatever the screen, the buttons must be on it.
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
