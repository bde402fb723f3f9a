#pragma once

#include "dialogs/DialogController.h"
#include "viewmodels/BatchWindowVM.h"

#include <memory>

namespace Ui {
class BatchForm;
}

namespace Velmora {

/// The dialog in which the user creates or edits a batch.
class BatchFormController : public DialogController {
public:
    /// `batch` must come from Batch::PrepareBatch, which makes a copy that the user can edit.
    explicit BatchFormController(const std::shared_ptr<Batch>& batch, QWidget* parent = nullptr);
    ~BatchFormController() override;

private:
    struct Adapters;

    std::unique_ptr<Ui::BatchForm> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
