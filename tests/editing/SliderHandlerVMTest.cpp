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

TEST(SliderHandlerVM, ThumbnailsAreArrangedInRowsAndColumnsThatFillThePanel) {
    const struct {
        const char* label;
        double panelWidth, panelHeight;
        int thumbCount, slider;
        int rows, columns;
    } cases[] = {
        {.label = "a wide panel has more columns than rows",
         .panelWidth = 400,
         .panelHeight = 300,
         .thumbCount = 10,
         .slider = 0,
         .rows = 3,
         .columns = 4},
        {.label = "a very wide panel",
         .panelWidth = 800,
         .panelHeight = 200,
         .thumbCount = 32,
         .slider = 0,
         .rows = 3,
         .columns = 11},
        // In a square panel, no row or column stays empty.
        {.label = "2 in a square panel",
         .panelWidth = 300,
         .panelHeight = 300,
         .thumbCount = 2,
         .slider = 0,
         .rows = 2,
         .columns = 1},
        {.label = "3 in a square panel",
         .panelWidth = 300,
         .panelHeight = 300,
         .thumbCount = 3,
         .slider = 0,
         .rows = 2,
         .columns = 2},
        {.label = "4 in a square panel",
         .panelWidth = 300,
         .panelHeight = 300,
         .thumbCount = 4,
         .slider = 0,
         .rows = 2,
         .columns = 2},
        {.label = "5 in a square panel",
         .panelWidth = 300,
         .panelHeight = 300,
         .thumbCount = 5,
         .slider = 0,
         .rows = 3,
         .columns = 2},
        {.label = "9 in a square panel",
         .panelWidth = 300,
         .panelHeight = 300,
         .thumbCount = 9,
         .slider = 0,
         .rows = 3,
         .columns = 3},
        // The slider enlarges the thumbnails. Only 8 or 4 of them are then visible, and the user scrolls to the others.
        {.label = "slider above 50",
         .panelWidth = 400,
         .panelHeight = 300,
         .thumbCount = 32,
         .slider = 60,
         .rows = 3,
         .columns = 3},
        {.label = "slider at 75",
         .panelWidth = 400,
         .panelHeight = 300,
         .thumbCount = 32,
         .slider = 75,
         .rows = 3,
         .columns = 3},
        {.label = "slider above 75",
         .panelWidth = 400,
         .panelHeight = 300,
         .thumbCount = 32,
         .slider = 80,
         .rows = 2,
         .columns = 2},
    };

    for (const auto& c : cases) {
        SCOPED_TRACE(c.label);
        Panel panel;
        panel.width = c.panelWidth;
        panel.height = c.panelHeight;
        SliderHandlerVM handler(panel);
        handler.OnSliderChanged(c.slider);
        handler.OnThumbCountChanged(c.thumbCount);
        EXPECT_EQ(handler.ThumbRows(), c.rows);
        EXPECT_EQ(handler.ThumbColumns(), c.columns);
    }
}

TEST(SliderHandlerVM, AnEventIsRaisedOnlyIfTheNumberOfRowsOrColumnsHasChanged) {
    Panel panel;
    SliderHandlerVM handler(panel);
    int events = 0;
    const Connection onGridChanged = handler.ThumbGridChanged.connect([&] { ++events; });
    handler.OnThumbCountChanged(9);
    EXPECT_EQ(events, 0) << "the panel has no size yet, so there is no grid";
    panel.width = panel.height = 300;
    handler.OnThumbPanelSizeChanged();
    EXPECT_EQ(events, 1);
    // Larger thumbnails need fewer rows and columns.
    handler.OnSliderChanged(100);
    EXPECT_EQ(events, 2);
    handler.OnThumbCountChanged(0);
    EXPECT_EQ(events, 2) << "without thumbnails, the grid must not change";
}

TEST(SliderHandlerVM, TheSliderChangesTheFontSizes) {
    const Panel panel;
    SliderHandlerVM handler(panel);
    int events = 0;
    const Connection onFontSizeChanged = handler.FontSizeChanged.connect([&] { ++events; });
    constexpr int Maximum = 100;
    handler.OnSliderChanged(Maximum);
    EXPECT_NEAR(handler.FontSize(), 17.67, 0.01);
    EXPECT_EQ(handler.SmallFontSize(), 14);
    handler.OnSliderChanged(Maximum);
    EXPECT_EQ(events, 1) << "an event was raised although the slider hasn't moved";
}

TEST(SliderHandlerVM, TheZoomGrowsWithTheSliderAndShrinksWithTheNumberOfThumbnails) {
    const Panel panelWithoutSize;
    SliderHandlerVM handler(panelWithoutSize);
    // The zoom is 0.5. The slider adds up to 0.45, and each of 32 thumbnails subtracts a part of 0.5.
    handler.OnThumbCountChanged(10);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.5F - 0.5F * 10 / 32);
    handler.OnSliderChanged(50);
    handler.OnThumbCountChanged(16);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.5F + 0.45F * 50 / 100 - 0.5F * 16 / 32);
    const float zoomBefore = handler.ThumbZoom();
    handler.OnThumbCountChanged(0);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), zoomBefore) << "without thumbnails, the zoom must not change";
}

} // namespace

} // namespace Velmora
