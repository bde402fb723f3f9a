#pragma once

#include "viewmodels/BatchFormVM.h"

namespace Velmora {

/// The dialog in which the user makes a batch or edits one. What it makes or edits is the active batch then.
class BatchWindowVM final : public VM {
public:
    struct Controls {
        BatchFormVM& form;
        IViewVM& window;
        ILabelVM& errors;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit BatchWindowVM(const Controls& controls) : controls_(controls) {}

    /// The batch is stored, or could not be.
    Event<> Done;

    /// Takes a copy to edit (see Batch::PrepareBatch).
    void ModelToView(std::shared_ptr<Batch> batch);

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void FormChanged();
    void OkClicked();
    void Save();

    Controls controls_;
    std::shared_ptr<Batch> batch_;
    Connection onForm_;
    Connection onOk_;
};

} // namespace Velmora
