#pragma once

#include "editing/SliderHandlerVM.h"
#include "editing/ThumbVM.h"

#include <QStackedWidget>

#include <memory>

namespace Ui {
class AssetThumbnails;
}

namespace Velmora {

class Asset;

/// The pictures in the asset form. A single asset has a large picture and, if it is a video, a slider that chooses its
/// poster frame, which buyers see before they play the video. Several assets have their pictures side by side.
/// AssetsFormVM decides what is shown.
class AssetThumbnails final : public QStackedWidget {
public:
    explicit AssetThumbnails(QWidget* parent = nullptr);
    ~AssetThumbnails() override;

    /// Selects what is shown: page 0 is for one asset, page 1 for several.
    ITabContainerVM& PageSelector();

    ThumbVM& Thumbnail();
    IListVM<Asset>& Wall();

    /// Returns the object that calculates the form's font sizes and the layout of the thumbnails from the position of
    /// the size slider.
    SliderHandlerVM& SliderHandler();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Adapters;

    std::unique_ptr<Ui::AssetThumbnails> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
