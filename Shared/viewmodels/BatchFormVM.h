#pragma once

#include "viewmodels/BatchTypeVM.h"

namespace Velmora {

/// The form with the fields of a batch that the user can edit.
class BatchFormVM final : public VM {
public:
    struct Controls {
        BatchTypeVM& type;
        ILabelVM& typeLabel;
        IFieldStatusVM& typeStatus;

        ILabelVM& nameLabel;
        ITextBoxVM& name;
        /// Shown instead of `name` if the batch belongs to a brief that determines its name. `briefLabel` shows the
        /// type of the brief.
        ILabelVM& fixedName;
        ILabelVM& briefLabel;

        ILabelVM& briefOrEventIDLabel;
        ITextBoxVM& briefOrEventID;
        ILabelVM& briefOrEventIDOptional;
        ILabelVM& briefOrEventIDError;
        IFieldStatusVM& eventIDStatus;

        ILabelVM& eventTypeLabel;
        IChoiceVM& eventType;

        ILabelVM& noteLabel;
        ITextBoxVM& note;
        ILabelVM& noteOptional;
    };

    explicit BatchFormVM(const Controls& controls) : controls_(controls) {}

    /// Raised when the entries may have become valid or invalid: after ModelToView, after a sign-in, and when the user
    /// has changed the type or the ID.
    Event<> Changed;

    void ModelToView(const Batch& batch);

    /// Copies the user's entries to the batch. If `shownBatch` is given, copies only the entries that differ from it.
    void ViewToModel(Batch& batch, const Batch* shownBatch = nullptr) const;

    BatchType SelectedBatchType() const { return controls_.type.SelectedBatchType(); }

    /// Returns why the account may not upload the selected type. Empty if it may.
    QString GetBatchTypeError() const { return controls_.type.Error(); }

    /// Shows an error beside the type. Pass an empty text if there is none.
    void SetTypeStatusStr(const QString& error) { controls_.typeStatus.SetError(error); }

    bool EventIDIsValid() const;

    /// Returns a title for the dialog that contains the form.
    QString SuggestedPanelTitle() const;

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void Localize();
    void UpdateUI();
    QString GetEnteredBriefOrEventID() const;

    Controls controls_;
    bool isNew_ = true;
    QUuid id_;
    QString name_;
    /// True if the selected type is editorial. Then the field `briefOrEventID` contains the ID of a news event,
    /// otherwise the ID of a brief.
    bool isEditorial_ = false;
    /// The field `briefOrEventID` shows the ID of either a brief or a news event. This is the other ID, which the field
    /// shows when the user changes between editorial and other types.
    QString hiddenID_;
    Connection onType_;
    Connection onID_;
    Connection onSignedIn_;
};

} // namespace Velmora
