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

/// The pictures in the asset form, wherever that is shown: the one of a single asset, with the slider that chooses the
/// poster frame of a video, or those of several assets side by side. The form's view-model drives its parts.
class AssetThumbnails final : public QStackedWidget {
public:
    explicit AssetThumbnails(QWidget* parent = nullptr);
    ~AssetThumbnails() override;

    /// Page 0 is for one asset, page 1 for several.
    ITabContainerVM& PageSelector();

    ThumbVM& Thumbnail();
    IListVM<Asset>& Wall();

    /// Wants to know the value of the host's size slider, and how many pictures there are. The wall follows by itself.
    SliderHandlerVM& SliderHandler();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Adapters;

    std::unique_ptr<Ui::AssetThumbnails> ui_;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
