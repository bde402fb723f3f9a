#pragma once

#include "submission/Batch.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// Lets the user choose one of the four types of batches that the account's site accepts, and shows whether the account
/// may upload this type.
class BatchTypeVM final : public VM {
public:
    struct Controls {
        IChoiceVM& typeSelect;
        ILabelVM& selectedType;
        ILabelVM& selectedRights;
        /// Shown if the user sells this type of asset exclusively through the agency.
        IControlVM& exclusive;
    };

    explicit BatchTypeVM(const Controls& controls) : controls_(controls) {}

    /// Raised when the user has selected another type.
    Event<> SelectionChanged;

    BatchType SelectedBatchType() const { return selected_; }

    bool UserCanUpload() const;
    bool UserIsExclusive() const;
    QString UploadRightsStr() const;

    /// Returns why the account may not upload the selected type. Empty if it may.
    QString Error() const { return UserCanUpload() ? QString() : UploadRightsStr(); }

    bool HasError() const { return !UserCanUpload(); }

    void SetEnabled(bool enabled) { controls_.typeSelect.SetEnabled(enabled); }

    void ModelToView(BatchType type);
    /// Reads the selected type again. After a sign-in, the same segment may mean another type, because the account may
    /// belong to the agency's other site.
    void ReadChosenTypeFromControl();
    void Localize();

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    void UpdateSelectedLabels();

    Controls controls_;
    /// The selected type. The index of the segment isn't enough: the fourth segment means illustrations on one of the
    /// agency's sites and editorial videos on the other.
    BatchType selected_ = BatchType::Photo;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
