#pragma once

#include "editing/AssetsGeneralPaneVM.h"
#include "editing/AssetsKeywordPaneVM.h"
#include "editing/AssetsReleasePaneVM.h"
#include "editing/SliderHandlerVM.h"
#include "editing/ThumbVM.h"
#include "runtime/Throttles.h"

namespace Velmora {

enum class Phrase;

/// The form that edits the selected assets, one or many together. Pass the selected assets to SetAssets. When their
/// data change later, the form updates by itself.
class AssetsFormVM final : public VM {
public:
    /// A label that shows how many of the selected assets have this type. It is hidden if there are none.
    struct Counter {
        AssetType type;
        /// The name of the type. If only one asset can be edited, the label shows this name instead of the count.
        Phrase name;
        IButtonVM& button;
    };

    struct Controls {
        /// Page 0 tells the user to select assets, page 1 contains the form.
        ITabContainerVM& formOrEmpty;
        ILabelVM& noSelectHelpText;

        ILabelVM& selectedCount;
        std::vector<Counter> counters;
        IButtonVM& notEditableCount;
        /// Shows the text of Message.
        ILabelVM& message;

        /// Page 0 shows the picture of a single asset, page 1 the thumbnails of several.
        ITabContainerVM& thumbSelector;
        ThumbVM& thumbnail;
        IListVM<Asset>& thumbWall;
        SliderHandlerVM& sliderHandler;

        /// Null if the three panes are shown side by side instead of on tabs.
        ITabContainerVM* tabContainer;
        ILabelVM& generalLabel;
        ILabelVM& keywordsLabel;
        ILabelVM& releasesLabel;

        AssetsGeneralPaneVM& generalPane;
        AssetsKeywordPaneVM& keywordPane;
        AssetsReleasePaneVM& releasePane;
    };

    explicit AssetsFormVM(const Controls& controls);

    ~AssetsFormVM() override {
        refreshStop_.request_stop();
        comparisonStop_.request_stop();
    }

    /// Raised when SelectedAssets has changed: after SetAssets, or because some of the assets were removed from the
    /// catalogue.
    Event<> AssetsChanged;
    /// Raised when Message has changed.
    Event<> MessageChanged;

    /// Shows these assets. For a large selection, this takes a moment. First stores what the user has typed for the
    /// previous assets. But if the assets that can be edited are still the same, the user can continue typing.
    void SetAssets(AssetDigest::AssetList assets);

    /// Stores what the user has typed, also keywords for which the user hasn't pressed Return.
    void CommitTypedText();

    const AssetDigest::AssetList& SelectedAssets() const { return assets_; }

    /// True if the form shows exactly these assets, in any order. Assets that were removed from the catalogue don't
    /// count, since the form is about to drop them.
    bool HasSameAssets(const AssetDigest::AssetList& assets) const;

    /// True while the fields may still show the previously selected assets, because the form is still summarising a
    /// large selection. An edit would change the wrong assets, so the form must reject input.
    bool IsLoadingSelectedAssets() const {
        return runningUpdate_ && runningUpdate_->reason != ThrottleReason::DataChanged;
    }

    /// True if assets are selected, but none of them can be edited.
    bool IsLocked() const { return digest_->IgnoredAssetCount() > 0 && digest_->EditableAssetCount() == 0; }

    /// Returns the text above the fields. If the agency has rejected the selected asset or sent it back, this text has
    /// the reviewers' reasons. If none of the selected assets can be edited, it explains why. Otherwise it is empty.
    const QString& Message() const { return message_; }

    /// Applies a new position of the slider that sets the size of texts and thumbnails. `value` is between 0 and 100.
    void OnSliderChanged(int value) { controls_.sliderHandler.OnSliderChanged(value); }

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    enum class Pane { General, Keywords, Releases };

    /// Says why the form must show the assets again, and who has changed them.
    struct Update {
        ThrottleReason reason;
        /// Tells who has changed the assets, for example the keyword pane. Empty if this isn't known, or if several
        /// parts of the program have changed them. It is Assets::BackgroundChangeID only if nothing but background
        /// operations has changed the assets.
        std::optional<QUuid> changeID = {};
    };

    /// Says whether a file whose size has changed still contains the clip that the user added to the catalogue.
    struct ComparedFile {
        QUuid assetID;
        qint64 size = 0;
        /// False until the program has read the file.
        bool hasAddedClip = false;
    };

    /// How many thumbnails the form shows. There is no space for more.
    static constexpr size_t MaxThumbs = 32;
    /// If more assets are selected, AssetDigest::CreateAsync summarises them, because it doesn't block the main thread.
    static constexpr size_t MaxAssetsOnMainThread = 500;

    void Localize();
    bool IsSelected(const QUuid& asset) const;
    /// True if selecting `assets` would only remove assets that can't be edited from the current selection. False if no
    /// editable asset remains.
    bool HasSameEditableAssets(const AssetDigest::AssetList& assets) const;
    void SetAssetsAndQueueUpdate(AssetDigest::AssetList assets, ThrottleReason reason);
    void OnCatalogueChanged(const CollectionChange<Asset>& change);
    void AddPendingUpdate(Update update);
    void CancelRefresh();
    void Refresh();
    Task<> RefreshAsync(std::stop_token stop);
    void ModelToView(Update update);
    bool IsActive(Pane pane) const;
    void ShowPanes(Update update);
    void ShowSingleThumbnail();
    /// True if the file of the video still contains the clip that the user added. `currentSize` is the file's size now.
    /// If the size has changed, perhaps only the metadata have, for example a rating. But the file may also be another
    /// clip with the same name, for example from another memory card. So the program has to read the file. Until then,
    /// this function returns false.
    bool StillHasAddedClip(const Asset& video, qint64 currentSize);
    Task<> CompareWithAddedClipAsync(std::shared_ptr<const AssetFields> video, std::stop_token stop);
    void ShowThumbnailWall();
    void ShowAssetCounts();
    void ShowMessage();
    void SaveThumbTimecode();

    const Controls controls_;
    AssetDigest::AssetList assets_;
    QSet<const Asset*> assetSet_;
    std::optional<Update> pendingUpdate_;
    /// The update that RefreshAsync is working on. For many assets, this takes a moment, because RefreshAsync
    /// summarises them first.
    std::optional<Update> runningUpdate_;
    /// True if some of the assets may have been removed from the catalogue.
    bool mayHaveRemovedAssets_ = false;
    Timer refreshTimer_;
    std::stop_source refreshStop_;
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();
    QString message_;
    std::vector<std::shared_ptr<Asset>> shownThumbs_;
    /// Saves the poster frame that the user has chosen for a video. While the user drags the slider, it passes many
    /// frames, and only the last one is saved.
    SmartDelay timecodeSaveDelay_;
    /// The last comparison of StillHasAddedClip. It keeps the program from reading the same file again.
    ComparedFile comparedFile_;
    std::stop_source comparisonStop_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
