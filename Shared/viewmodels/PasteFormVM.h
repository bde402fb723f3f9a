#pragma once

#include "undo/UndoAsset.h"
#include "viewmodels/AssetSummaryVM.h"
#include "viewmodels/VM.h"

#include <map>
#include <stop_token>

namespace Velmora {

/// The dialog that copies metadata from one asset to others. The user chooses which fields to copy, and the settings
/// store this choice.
class PasteFormVM final : public VM {
public:
    struct Controls {
        IViewVM& window;
        AssetSummaryVM source;
        AssetSummaryVM target;
        /// Warns that the agency has sent back some of the targets. The next sync would send the pasted values to the
        /// agency, which already has these assets.
        ILabelVM& sentBack;
        ILabelVM& whatToCopy;
        /// Contains a check box for each flag except the poster timecode.
        std::map<PasteFlag, ICheckBoxVM*> boxes;
        IControlVM& progress;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit PasteFormVM(Controls controls) : controls_(std::move(controls)) {}

    ~PasteFormVM() override { alive_.request_stop(); }

    /// Raised when all assets have been changed.
    Event<> Done;

    void ModelToView(std::shared_ptr<Asset> source, AssetList targets);

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    ICheckBoxVM& Box(PasteFlag flag) const { return *controls_.boxes.at(flag); }

    void Localize();
    void ShowSentBackCount();
    void SetClearEnableStates();
    void ShowBusy(bool busy);
    Task<> PasteMetadataIntoAssetsAsync();

    Controls controls_;
    std::shared_ptr<Asset> source_;
    AssetList targets_;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
