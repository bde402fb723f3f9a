#pragma once

#include "viewmodels/BatchTypeVM.h"

namespace Velmora {

/// The fields of a batch that its user sets.
class BatchFormVM final : public VM {
public:
    struct Controls {
        BatchTypeVM& type;
        ILabelVM& typeLabel;
        IFieldStatusVM& typeStatus;

        ILabelVM& nameLabel;
        ITextBoxVM& name;
        /// In its place where the name follows from a brief, whose kind is told beside it.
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

    /// Whether the entries are valid, or the type, may have changed.
    Event<> Changed;

    void ModelToView(const Batch& batch);

    /// Puts the entries into the batch: all, or only those that differ from the batch that was shown.
    void ViewToModel(Batch& batch, const Batch* shownBatch = nullptr) const;

    BatchType SelectedBatchType() const { return controls_.type.SelectedBatchType(); }

    /// Why the account may not upload the selected type. Empty when it may.
    QString TypeError() const { return controls_.type.Error(); }

    /// What the mark beside the type tells. Empty for no error.
    void SetTypeStatusStr(const QString& error) { controls_.typeStatus.SetError(error); }

    bool EventIDIsValid() const;

    /// What a dialog around the form is called.
    QString SuggestedPanelTitle() const;

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void Localize();
    void UpdateUI();
    QString GetEnteredID() const;

    Controls controls_;
    bool isNew_ = true;
    QUuid id_;
    QString name_;
    /// Whether the field holds an event's number, and the one that the other kind of batch has there, as it was left.
    bool isEditorial_ = false;
    QString hiddenID_;
    Connection onType_;
    Connection onID_;
    Connection onSignedIn_;
};

} // namespace Velmora
