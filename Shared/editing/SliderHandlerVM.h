#pragma once

#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// Converts the position of the asset form's size slider to font sizes and to the layout of the thumbnails.
class SliderHandlerVM {
public:
    /// `thumbPanel` is the area that shows the thumbnails.
    explicit SliderHandlerVM(const IViewVM& thumbPanel) : thumbPanel_(thumbPanel) {}

    Event<> FontSizeChanged;
    /// Raised when the number of rows or columns has changed.
    Event<> ThumbGridChanged;
    Event<> ThumbZoomChanged;

    /// Applies a new position of the slider. `value` is between 0 and 100.
    void OnSliderChanged(int value);
    void OnThumbCountChanged(int count);
    void OnThumbPanelSizeChanged();

    /// Returns the font size of the keyword panels in pixels.
    double FontSize() const { return 11 + sliderValue_ / 15.0; }

    /// Returns the font size of the field for the asset's description in pixels.
    int SmallFontSize() const { return 12 + sliderValue_ / 50; }

    double SmallIconSize() const { return 14 + sliderValue_ / 13.0; }

    double LargeIconSize() const { return 16 + sliderValue_ / 9.0; }

    double CheckboxHeight() const { return 20 + sliderValue_ / 5.0; }

    /// Returns how many rows of thumbnails fit into the area. The user can scroll to the others.
    int ThumbRows() const { return thumbRows_; }

    int ThumbColumns() const { return thumbColumns_; }

    /// Returns the zoom of the thumbnails. It grows with the slider and shrinks with the number of thumbnails.
    float ThumbZoom() const { return thumbZoom_; }

private:
    int GetShownThumbnailCount() const;
    void SetThumbRowsAndColumns();
    void SetThumbZoom();

    const IViewVM& thumbPanel_;
    int sliderValue_ = 0;
    int thumbCount_ = 1;
    int thumbRows_ = 0;
    int thumbColumns_ = 0;
    float thumbZoom_ = 4;
};

} // namespace Velmora
