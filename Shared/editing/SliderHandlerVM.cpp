/*
 * Derives a grid and a zoom factor for thumbnails from the slider, their number and the panel
 * size, and raises the grid and zoom events only if the result has changed.
 */
#include "editing/SliderHandlerVM.h"

#include <algorithm>
#include <cmath>

namespace Velmora {

void SliderHandlerVM::OnSliderChanged(int value) {
    if (value == sliderValue_)
        return;
    sliderValue_ = value;
    FontSizeChanged();
    OnThumbPanelSizeChanged();
}

void SliderHandlerVM::OnThumbCountChanged(int count) {
    thumbCount_ = count;
    OnThumbPanelSizeChanged();
}

void SliderHandlerVM::OnThumbPanelSizeChanged() {
    SetThumbRowsAndColumns();
    SetThumbZoom();
}

void SliderHandlerVM::SetThumbZoom() {
    // For example, slider 50 with 8 thumbnails gives 0.5 + 0.225 - 0.125 = 0.6.
    const float zoom = 0.5F + 0.45F * (float(sliderValue_) / 100) - 0.5F * (float(thumbCount_) / 32);
    if (thumbCount_ == 0 || zoom == thumbZoom_)
        return;
    thumbZoom_ = zoom;
    ThumbZoomChanged();
}

void SliderHandlerVM::SetThumbRowsAndColumns() {
    const double width = thumbPanel_.Width();
    const double height = thumbPanel_.Height();
    if (thumbCount_ == 0 || width <= 0 || height <= 0)
        return;
    const int count = GetShownThumbnailCount();
    // Rows and columns are mostly rounded up, then a superfluous column or row is dropped. For 4
    // thumbnails in 300 x 200, `idealRows` is about 1.63, which gives 2 rows and 3 columns. As 2 x
    // 2 still holds 4, one column goes.
    const double idealRows = std::sqrt(height / width * count);
    int rows = int(std::nearbyint(idealRows + 0.5));
    int columns = int(std::nearbyint(count / idealRows + 0.5));
    if (rows * (columns - 1) >= count)
        --columns;
    if ((rows - 1) * columns >= count)
        --rows;
    if (rows == thumbRows_ && columns == thumbColumns_)
        return;
    thumbRows_ = rows;
    thumbColumns_ = columns;
    ThumbGridChanged();
}

// A higher slider value shows fewer thumbnails: of 20, a value of 60 shows 8, and 10 shows all.
int SliderHandlerVM::GetShownThumbnailCount() const {
    const int maxCount = sliderValue_ > 75   ? 4
                         : sliderValue_ > 50 ? 8
                         : sliderValue_ > 25 ? 16
                         : sliderValue_ > 10 ? 24
                                             : thumbCount_;
    return std::min(thumbCount_, maxCount);
}

} // namespace Velmora
