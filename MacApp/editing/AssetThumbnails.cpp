/*
 * Connects the single picture with its slider, and the wall of pictures, with their view-models.
 * The wall and its handler work in a loop: the wall reports a new size, the handler raises an
 * event when the grid changes, and the wall then takes over the new rows and columns.
 */
#include "editing/AssetThumbnails.h"

#include "controls/ContainerVMs.h"
#include "controls/ImageViewVM.h"
#include "controls/LabelVM.h"
#include "controls/SliderVM.h"
#include "interface/ui_AssetThumbnails.h"

namespace Velmora {

struct AssetThumbnails::Adapters {
    Adapters(QStackedWidget& pages, Ui::AssetThumbnails& ui)
        : selector(pages),
          image(*ui.thumbnail),
          slider(*ui.thumbnailSlider),
          sliderLabel(*ui.thumbnailSliderLabel),
          timecode(*ui.thumbnailTimecode),
          wall(*ui.thumbWrapPanel) {}

    PagesVM selector;
    ImageViewVM image;
    SliderVM slider;
    LabelVM sliderLabel, timecode;
    ScrollViewVM wall;
    // Both view-models stay below the adapters that they are built from.
    ThumbVM thumbnail{{.image = image, .slider = slider, .sliderLabel = sliderLabel, .timecode = timecode}};
    SliderHandlerVM sliderHandler{wall};
    Connection onWallResized;
};

AssetThumbnails::AssetThumbnails(QWidget* parent)
    : QStackedWidget(parent), ui_(std::make_unique<Ui::AssetThumbnails>()) {
    ui_->setupUi(this);
    ui_->thumbnailSlider->installEventFilter(this);
    setContentsMargins(Theme::Spacing, Theme::Spacing, Theme::Spacing, Theme::Spacing);
    adapters_ = std::make_unique<Adapters>(*this, *ui_);
    auto& handler = adapters_->sliderHandler;
    // The captured reference points into *adapters_, not to a local object, so it stays valid
    // after the constructor ends.
    adapters_->onWallResized = ui_->thumbWrapPanel->Resized.connect([&handler] { handler.OnThumbPanelSizeChanged(); });
    handler.ThumbGridChanged.connect(
        [this, &handler] { ui_->thumbWrapPanel->SetGrid(handler.ThumbRows(), handler.ThumbColumns()); });
}

AssetThumbnails::~AssetThumbnails() {
    adapters_->thumbnail.Unload();
}

/// Ignores the mouse wheel over the slider. Otherwise a user who scrolls the form could change the poster frame of a
/// video by accident.
bool AssetThumbnails::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::Wheel)
        return QStackedWidget::eventFilter(watched, event);
    // Returning true keeps the event from the slider. Because the event is also ignored, Qt offers
    // it to the parent widget, so the form can still scroll.
    event->ignore();
    return true;
}

ITabContainerVM& AssetThumbnails::PageSelector() {
    return adapters_->selector;
}

ThumbVM& AssetThumbnails::Thumbnail() {
    return adapters_->thumbnail;
}

IListVM<Asset>& AssetThumbnails::Wall() {
    // The panel is itself the list. The adapter `wall` wraps the same panel, but only for the
    // slider handler.
    return *ui_->thumbWrapPanel;
}

SliderHandlerVM& AssetThumbnails::SliderHandler() {
    return adapters_->sliderHandler;
}

} // namespace Velmora
