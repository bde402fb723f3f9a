#pragma once

#include "viewmodels/BatchWindowVM.h"

#include <QDialog>

#include <memory>

namespace Ui {
class BatchForm;
}

namespace Velmora {

/// The dialog in which the user makes a batch or edits one.
class BatchFormController {
public:
    /// Takes a copy to edit (see Batch::PrepareBatch).
    explicit BatchFormController(const std::shared_ptr<Batch>& batch, QWidget* parent = nullptr);
    ~BatchFormController();
    Q_DISABLE_COPY_MOVE(BatchFormController)

    QDialog& Window() { return window_; }

    /// Returns when the user is done with it. The event loop runs meanwhile.
    void RunModal() { window_.exec(); }

private:
    struct Adapters;

    QDialog window_;
    std::unique_ptr<Ui::BatchForm> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
