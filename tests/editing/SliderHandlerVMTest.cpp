#include "editing/SliderHandlerVM.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

class Panel final : public IViewVM {
public:
    double Width() const override { return width; }

    double Height() const override { return height; }

    double width = 0;
    double height = 0;
};

TEST(SliderHandlerVM, ThumbnailsAreArrangedToFillThePanel) {
    const struct {
        double width, height;
        int thumbCount, slider;
        int rows, columns;
    } cases[] = {
        {.width = 400, .height = 300, .thumbCount = 10, .slider = 0, .rows = 3, .columns = 4},
        {.width = 300, .height = 300, .thumbCount = 2, .slider = 0, .rows = 2, .columns = 1},
        {.width = 300, .height = 300, .thumbCount = 3, .slider = 0, .rows = 2, .columns = 2},
        {.width = 300, .height = 300, .thumbCount = 4, .slider = 0, .rows = 2, .columns = 2},
        {.width = 300, .height = 300, .thumbCount = 5, .slider = 0, .rows = 3, .columns = 2},
        {.width = 300, .height = 300, .thumbCount = 9, .slider = 0, .rows = 3, .columns = 3},
        {.width = 800, .height = 200, .thumbCount = 32, .slider = 0, .rows = 3, .columns = 11},
        // The slider enlarges the thumbnails, so fewer of them fit into the panel.
        {.width = 400, .height = 300, .thumbCount = 32, .slider = 60, .rows = 3, .columns = 3},
        {.width = 400, .height = 300, .thumbCount = 32, .slider = 75, .rows = 3, .columns = 3},
        {.width = 400, .height = 300, .thumbCount = 32, .slider = 80, .rows = 2, .columns = 2},
    };

    for (const auto& c : cases) {
        Panel panel;
        panel.width = c.width;
        panel.height = c.height;
        SliderHandlerVM handler(panel);
        handler.OnSliderChanged(c.slider);
        handler.OnThumbCountChanged(c.thumbCount);
        EXPECT_EQ(std::pair(handler.ThumbRows(), handler.ThumbColumns()), std::pair(c.rows, c.columns))
            << c.thumbCount << " thumbnails in " << c.width << 'x' << c.height << ", slider at " << c.slider;
    }
}

TEST(SliderHandlerVM, EventsAreRaisedOnlyIfTheFontSizeOrTheGridHasChanged) {
    Panel panel;
    SliderHandlerVM handler(panel);
    int fontChanges = 0;
    int gridChanges = 0;
    const Connection onFont = handler.FontSizeChanged.connect([&] { ++fontChanges; });
    const Connection onGrid = handler.ThumbGridChanged.connect([&] { ++gridChanges; });
    handler.OnThumbCountChanged(9);
    EXPECT_EQ(gridChanges, 0) << "the panel has no size yet";
    panel.width = panel.height = 300;
    handler.OnThumbPanelSizeChanged();
    EXPECT_EQ(gridChanges, 1);
    handler.OnSliderChanged(100);
    handler.OnSliderChanged(100);
    EXPECT_EQ(fontChanges, 1);
    EXPECT_EQ(gridChanges, 2);
    EXPECT_NEAR(handler.FontSize(), 17.67, 0.01);
    EXPECT_EQ(handler.SmallFontSize(), 14);
    handler.OnThumbCountChanged(0);
    EXPECT_EQ(gridChanges, 2);
}

TEST(SliderHandlerVM, TheZoomDependsOnTheSliderAndTheThumbnailCount) {
    const Panel panelWithoutSize;
    SliderHandlerVM handler(panelWithoutSize);
    handler.OnThumbCountChanged(10);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.34375F);
    handler.OnSliderChanged(50);
    handler.OnThumbCountChanged(16);
    handler.OnThumbCountChanged(0);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.475F) << "without thumbnails, the zoom must not change";
}

} // namespace

} // namespace Velmora
