#pragma once

#include "editing/AssetsGeneralPaneVM.h"
#include "editing/AssetsKeywordPaneVM.h"
#include "editing/AssetsReleasePaneVM.h"
#include "editing/SliderHandlerVM.h"
#include "editing/ThumbVM.h"
#include "runtime/Throttles.h"

namespace Velmora {

enum class Phrase;

/// The form that edits one asset, or any number of them as one. Its host tells it which; it follows what happens to
/// them by itself.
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
        /// Visible while none of the assets can be edited.
        ILabelVM& lockReason;

        /// Page 0 is for one picture, page 1 for several.
        ITabContainerVM& thumbSelector;
        ThumbVM& thumbnail;
        IListVM<Asset>& thumbWall;
        SliderHandlerVM& sliderHandler;

        /// None where the three panes stand side by side.
        ITabContainerVM* tabContainer;
        ILabelVM& generalLabel;
        ILabelVM& keywordsLabel;
        ILabelVM& releasesLabel;

        AssetsGeneralPaneVM& generalPane;
        AssetsKeywordPaneVM& keywordPane;
        AssetsReleasePaneVM& releasePane;
    };

    explicit AssetsFormVM(const Controls& controls);

    ~AssetsFormVM() override { refreshStop_.request_stop(); }

    /// The form has other assets now: by SetAssets, or since some have left the catalogue.
    Event<> AssetsChanged;
    /// IsLocked has changed.
    Event<> LockChanged;

    /// Shows these assets: at once, unless they are a great many. What was being typed goes to those shown before.
    void SetAssets(AssetDigest::AssetList assets);

    /// What was typed last goes to the assets at once, keywords without Return too.
    void CommitTypedText();

    const AssetDigest::AssetList& SelectedAssets() const { return assets_; }

    /// Whether these are its assets, in whatever order. Those that have left the catalogue are about to leave it too.
    bool HasSameAssets(const AssetDigest::AssetList& assets) const;

    /// Whether fields may still belong to the assets before: a great many take a moment, and so does the first look at
    /// another tab then. What is entered meanwhile would go to the wrong ones.
    bool MayShowPreviousAssets() const {
        return runningUpdate_ && runningUpdate_->reason != ThrottleReason::DataChanged;
    }

    /// Whether there are assets, but none that can be edited.
    bool IsLocked() const { return digest_->IgnoredAssetCount() > 0 && digest_->EditableAssetCount() == 0; }

    /// From 0 to 100.
    void OnSliderChanged(int value) { controls_.sliderHandler.OnSliderChanged(value); }

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    enum class Pane { General, Keywords, Releases };

    /// Why what it shows is out of date.
    struct Update {
        ThrottleReason reason;
        /// The ID of the one who made all those changes.
        std::optional<QUuid> changeID = {};
    };

    /// The wall has room for no more.
    static constexpr size_t MaxThumbs = 32;
    /// Of more assets than these, the pool makes the digest.
    static constexpr size_t MaxAssetsOnMainThread = 500;

    void Localize();
    bool IsSelected(const QUuid& asset) const;
    /// Whether these are its assets, but for some that can't be edited any more.
    bool HasSameEditableAssets(const AssetDigest::AssetList& assets) const;
    void ReplaceAssets(AssetDigest::AssetList assets, ThrottleReason reason);
    void OnCatalogueChanged(const CollectionChange<Asset>& change);
    void AddPendingUpdate(Update update);
    void CancelRefresh();
    void Refresh();
    Task<> RefreshAsync(std::stop_token stop);
    void ModelToView(Update update);
    bool IsActive(Pane pane) const;
    void ShowPanes(Update update);
    void ShowSingleThumbnail();
    void ShowThumbnailWall();
    void ShowCounts();
    void SaveThumbTimecode();

    const Controls controls_;
    AssetDigest::AssetList assets_;
    QSet<const Asset*> assetSet_;
    std::optional<Update> pendingUpdate_;
    /// What the digest that is being made is for.
    std::optional<Update> runningUpdate_;
    /// Whether some of the assets may have left the catalogue.
    bool mayHaveRemovedAssets_ = false;
    Timer refreshTimer_;
    std::stop_source refreshStop_;
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();
    std::vector<std::shared_ptr<Asset>> shownThumbs_;
    /// The slider moves through many places on its way.
    SmartDelay timecodeSaveDelay_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
