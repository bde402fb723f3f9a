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
        int count, slider, rows, columns;
    } cases[] = {
        {400, 300, 10, 0, 3, 4},  {300, 300, 2, 0, 2, 1},   {300, 300, 3, 0, 2, 2},   {300, 300, 4, 0, 2, 2},
        {300, 300, 5, 0, 3, 2},   {300, 300, 9, 0, 3, 3},   {800, 200, 32, 0, 3, 11}, {400, 300, 32, 60, 3, 3},
        {400, 300, 32, 80, 2, 2}, {400, 300, 32, 75, 3, 3},
    };

    for (const auto& c : cases) {
        Panel panel;
        panel.width = c.width;
        panel.height = c.height;
        SliderHandlerVM handler(panel);
        handler.OnSliderChanged(c.slider);
        handler.OnThumbCountChanged(c.count);
        EXPECT_EQ(std::pair(handler.ThumbRows(), handler.ThumbColumns()), std::pair(c.rows, c.columns))
            << c.count << " at " << c.slider << " in " << c.width << 'x' << c.height;
    }
}

TEST(SliderHandlerVM, EventsAreRaisedOnlyIfTheFontSizeOrTheGridHasChanged) {
    Panel panel;
    SliderHandlerVM handler(panel);
    int fonts = 0;
    int grids = 0;
    const Connection onFont = handler.FontSizeChanged.connect([&] { ++fonts; });
    const Connection onGrid = handler.ThumbGridChanged.connect([&] { ++grids; });
    handler.OnThumbCountChanged(9);
    EXPECT_EQ(grids, 0) << "there is no room yet";
    panel.width = panel.height = 300;
    handler.OnThumbPanelSizeChanged();
    EXPECT_EQ(grids, 1);
    handler.OnSliderChanged(100);
    handler.OnSliderChanged(100);
    EXPECT_EQ(std::pair(fonts, grids), std::pair(1, 2));
    EXPECT_NEAR(handler.FontSize(), 17.67, 0.01);
    EXPECT_EQ(handler.SmallFontSize(), 14);
    handler.OnThumbCountChanged(0);
    EXPECT_EQ(grids, 2);
}

TEST(SliderHandlerVM, TheZoomDependsOnTheSliderAndTheThumbnailCount) {
    const Panel panel;
    SliderHandlerVM handler(panel);
    handler.OnThumbCountChanged(10);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.34375F);
    handler.OnSliderChanged(50);
    handler.OnThumbCountChanged(16);
    handler.OnThumbCountChanged(0);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.475F);
}

} // namespace

} // namespace Velmora
