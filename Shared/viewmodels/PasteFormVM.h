#pragma once

#include "undo/UndoAsset.h"
#include "viewmodels/AssetSummaryVM.h"
#include "viewmodels/VM.h"

#include <map>
#include <stop_token>

namespace Velmora {

/// The dialog in which the user chooses what to copy from one asset to others. The choice is kept for the next time.
class PasteFormVM final : public VM {
public:
    struct Controls {
        IViewVM& window;
        AssetSummaryVM source;
        AssetSummaryVM target;
        ILabelVM& whatToCopy;
        /// One for every flag but the poster timecode.
        std::map<PasteFlag, ICheckBoxVM*> boxes;
        IControlVM& progress;
        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit PasteFormVM(Controls controls) : controls_(std::move(controls)) {}

    ~PasteFormVM() override { alive_.request_stop(); }

    /// All is pasted.
    Event<> Done;

    void ModelToView(std::shared_ptr<Asset> source, AssetList targets);

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    ICheckBoxVM& Box(PasteFlag flag) const { return *controls_.boxes.at(flag); }

    void Localize();
    void SetClearEnableStates();
    void ShowBusy(bool busy);
    Task<> PasteAsync();

    Controls controls_;
    std::shared_ptr<Asset> source_;
    AssetList targets_;
    std::vector<Connection> listeners_;
    std::stop_source alive_;
};

} // namespace Velmora
