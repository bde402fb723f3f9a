#pragma once

#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// What the size slider of the asset form means: the size of its texts, and how many of the selected assets' pictures
/// share the room that they have.
class SliderHandlerVM {
public:
    /// `thumbPanel` is the room for the pictures.
    explicit SliderHandlerVM(const IViewVM& thumbPanel) : thumbPanel_(thumbPanel) {}

    Event<> FontSizeChanged;
    /// The rows or columns of pictures.
    Event<> ThumbGridChanged;
    Event<> ThumbZoomChanged;

    /// From 0 to 100.
    void OnSliderChanged(int value);
    void OnThumbCountChanged(int count);
    void OnThumbPanelSizeChanged();

    /// Of the keyword panels, in points.
    double FontSize() const { return 11 + sliderValue_ / 15.0; }

    /// Of the description.
    int SmallFontSize() const { return 12 + sliderValue_ / 50; }

    double SmallIconSize() const { return 14 + sliderValue_ / 13.0; }

    double LargeIconSize() const { return 16 + sliderValue_ / 9.0; }

    double CheckboxHeight() const { return 20 + sliderValue_ / 5.0; }

    /// So many rows and columns fill the room. What doesn't fit is scrolled to.
    int ThumbRows() const { return thumbRows_; }

    int ThumbColumns() const { return thumbColumns_; }

    /// The zoom grows with the slider and shrinks with the number of pictures.
    float ThumbZoom() const { return thumbZoom_; }

private:
    int GetShownThumbCount() const;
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
