#pragma once

#include "viewmodels/BatchFormVM.h"

namespace Velmora {

/// The dialog that creates or edits a batch. OK also makes it the active batch: the lists show only its assets, and new
/// files are added to it.
class BatchWindowVM final : public VM {
public:
    struct Controls {
        BatchFormVM& form;
        IViewVM& window;
        ILabelVM& errors;
        /// Opens the dialog that moves assets to another batch. The button is visible if the user has selected another
        /// type in the form, but the batch is already on the portal and must keep its type.
        IButtonVM& move;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit BatchWindowVM(const Controls& controls) : controls_(controls) {}

    /// Raised when the batch was stored, or when the user has decided to move its assets instead.
    Event<> Done;

    /// Shows the batch. It must be a copy made by Batch::PrepareBatch: later, the dialog compares the entries with this
    /// copy to find the user's changes.
    void ModelToView(std::shared_ptr<Batch> batch);

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    /// Returns why the batch can't have the selected type. Empty if it can.
    QString GetBatchTypeError() const;
    void ShowError(const QString& error);
    void OnFormChanged();
    bool CanOfferToMoveAssets() const;
    void OnMoveClicked();
    void OnOkClicked();
    std::shared_ptr<Batch> BuildEditedBatch() const;
    void Save();

    Controls controls_;
    /// The batch as it was when the dialog was opened.
    std::shared_ptr<Batch> batch_;
    Connection onForm_;
    Connection onMove_;
    Connection onOk_;
};

} // namespace Velmora
