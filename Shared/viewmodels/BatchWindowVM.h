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
        /// Offered when the batch is on the portal, so that only its assets can take another type.
        IButtonVM& move;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit BatchWindowVM(const Controls& controls) : controls_(controls) {}

    /// The batch is stored, or the user goes on to move its assets.
    Event<> Done;

    /// Takes a copy to edit (see Batch::PrepareBatch).
    void ModelToView(std::shared_ptr<Batch> batch);

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    /// Why the batch cannot have the selected type. Empty when it can.
    QString TypeError() const;
    void ShowError(const QString& error);
    void OnFormChanged();
    bool OffersMove() const;
    void OnMoveClicked();
    void OnOkClicked();
    std::shared_ptr<Batch> BuildEditedBatch() const;
    void Save();

    Controls controls_;
    /// As it was when the dialog opened.
    std::shared_ptr<Batch> batch_;
    Connection onForm_;
    Connection onMove_;
    Connection onOk_;
};

} // namespace Velmora
