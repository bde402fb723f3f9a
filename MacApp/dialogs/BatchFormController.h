#pragma once

#include "dialogs/DialogController.h"
#include "viewmodels/BatchWindowVM.h"

#include <memory>

namespace Ui {
class BatchForm;
}

namespace Velmora {

/// The dialog in which the user makes a batch or edits one.
class BatchFormController : public DialogController {
public:
    /// Takes a copy to edit (see Batch::PrepareBatch).
    explicit BatchFormController(const std::shared_ptr<Batch>& batch, QWidget* parent = nullptr);
    ~BatchFormController() override;

private:
    struct Adapters;

    std::unique_ptr<Ui::BatchForm> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
