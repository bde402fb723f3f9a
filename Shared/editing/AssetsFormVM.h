#pragma once

#include "editing/AssetsGeneralPaneVM.h"
#include "editing/AssetsReleasePaneVM.h"
#include "editing/SliderHandlerVM.h"
#include "editing/ThumbVM.h"
#include "runtime/Throttles.h"

namespace Velmora {

enum class Phrase;

/// The form that edits one asset, or any number of them as one. Its host tells it which.
class AssetsFormVM final : public VM {
public:
    /// How many of the selected assets are of a kind. Only those that there are show.
    struct Counter {
        AssetType type;
        /// What a single asset of the kind is called.
        Phrase name;
        IButtonVM& button;
    };

    struct Controls {
        /// Page 0 is for an empty selection, page 1 is the form.
        ITabContainerVM& formOrEmpty;
        ILabelVM& noSelectHelpText;

        ILabelVM& selectedCount;
        std::vector<Counter> counters;
        IButtonVM& notEditableCount;

        /// Page 0 is for one picture, page 1 for several.
        ITabContainerVM& thumbSelector;
        ThumbVM& thumbnail;
        IListVM<Asset>& thumbWall;
        SliderHandlerVM& sliderHandler;

        AssetsGeneralPaneVM& generalPane;
        AssetsReleasePaneVM& releasePane;
    };

    explicit AssetsFormVM(const Controls& controls);

    /// Shows these assets. What was being typed goes to those shown before, unless only their data have changed.
    void ModelToView(ThrottleReason reason, const std::vector<std::shared_ptr<Asset>>& assets);

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    /// The wall has room for no more.
    static constexpr size_t MostThumbs = 32;

    void ShowPanes(ThrottleReason reason);
    void ShowSingleThumbnail();
    void ShowThumbnailWall();
    void ShowCounts();
    void SaveThumbTimecode();

    const Controls controls_;
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();
    std::vector<std::shared_ptr<Asset>> shownThumbs_;
    /// The slider moves through many places on its way.
    SmartDelay timecodeSaveDelay_;
    Connection onTimecode_;
};

} // namespace Velmora
