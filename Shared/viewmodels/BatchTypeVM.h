#pragma once

#include "submission/Batch.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The choice of a batch's type, among the four that the account's site takes, with the account's right to upload each.
/// The window gives them their icons.
class BatchTypeVM final : public VM {
public:
    struct Controls {
        IChoiceVM& typeSelect;
        ILabelVM& selectedType;
        ILabelVM& selectedRights;
        /// The mark of an exclusive contributor.
        IControlVM& exclusive;
    };

    explicit BatchTypeVM(const Controls& controls) : controls_(controls) {}

    /// The user chose another one.
    Event<> SelectionChanged;

    BatchType SelectedBatchType() const { return selected_; }

    bool UserCanUpload() const;
    bool UserIsExclusive() const;
    QString UploadRightsStr() const;

    /// Empty when the account may upload the selected type.
    QString Error() const { return UserCanUpload() ? QString() : UploadRightsStr(); }

    bool HasError() const { return !UserCanUpload(); }

    void SetEnabled(bool enabled) { controls_.typeSelect.SetEnabled(enabled); }

    void ModelToView(BatchType type);
    /// What the chosen segment stands for, now that the site is known.
    void ReadSelection();
    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void UpdateSelectedLabels();

    Controls controls_;
    /// The segment doesn't tell: the fourth also stands for the fourth type of the other site.
    BatchType selected_ = BatchType::Photo;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
