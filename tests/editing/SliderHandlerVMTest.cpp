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
    // The thumbnails get places that are about as wide as high. So a wide panel has more columns than rows. There are
    // only as many rows and columns as needed.
    const struct {
        double panelWidth, panelHeight;
        int thumbCount;
        int rows, columns;
    } cases[] = {
        {.panelWidth = 400, .panelHeight = 300, .thumbCount = 10, .rows = 3, .columns = 4},
        {.panelWidth = 800, .panelHeight = 200, .thumbCount = 32, .rows = 3, .columns = 11},
        {.panelWidth = 300, .panelHeight = 300, .thumbCount = 2, .rows = 2, .columns = 1},
        {.panelWidth = 300, .panelHeight = 300, .thumbCount = 3, .rows = 2, .columns = 2},
        {.panelWidth = 300, .panelHeight = 300, .thumbCount = 4, .rows = 2, .columns = 2},
        {.panelWidth = 300, .panelHeight = 300, .thumbCount = 5, .rows = 3, .columns = 2},
        {.panelWidth = 300, .panelHeight = 300, .thumbCount = 9, .rows = 3, .columns = 3},
    };

    for (const auto& [panelWidth, panelHeight, thumbCount, rows, columns] : cases) {
        SCOPED_TRACE(std::to_string(thumbCount) + " thumbnails");
        Panel panel;
        panel.width = panelWidth;
        panel.height = panelHeight;
        SliderHandlerVM handler(panel);
        handler.OnThumbCountChanged(thumbCount);
        EXPECT_EQ(handler.ThumbRows(), rows);
        EXPECT_EQ(handler.ThumbColumns(), columns);
    }
}

TEST(SliderHandlerVM, TheSliderEnlargesTheThumbnailsSoThatFewerAreVisible) {
    // Above 50, the panel has places for at least 8 thumbnails, and above 75 for 4. The user scrolls to the others.
    const struct {
        int slider, rows, columns;
    } cases[] = {
        {.slider = 60, .rows = 3, .columns = 3},
        {.slider = 75, .rows = 3, .columns = 3},
        {.slider = 80, .rows = 2, .columns = 2},
    };

    for (const auto& [slider, rows, columns] : cases) {
        SCOPED_TRACE("slider at " + std::to_string(slider));
        Panel panel;
        panel.width = 400;
        panel.height = 300;
        SliderHandlerVM handler(panel);
        handler.OnSliderChanged(slider);
        constexpr int ManyThumbnails = 32;
        handler.OnThumbCountChanged(ManyThumbnails);
        EXPECT_EQ(handler.ThumbRows(), rows);
        EXPECT_EQ(handler.ThumbColumns(), columns);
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
    // Between the two ends of the slider, the font of the keywords grows from 11 to 17.67 pixels, and that of the
    // description from 12 to 14.
    const Panel panel;
    SliderHandlerVM handler(panel);
    int events = 0;
    const Connection onFontSizeChanged = handler.FontSizeChanged.connect([&] { ++events; });
    EXPECT_EQ(handler.FontSize(), 11);
    EXPECT_EQ(handler.SmallFontSize(), 12);
    constexpr int Maximum = 100;
    handler.OnSliderChanged(Maximum);
    EXPECT_NEAR(handler.FontSize(), 17.67, 0.01);
    EXPECT_EQ(handler.SmallFontSize(), 14);
    handler.OnSliderChanged(Maximum);
    EXPECT_EQ(events, 1) << "an event was raised although the slider hasn't moved";
}

TEST(SliderHandlerVM, TheZoomGrowsWithTheSliderAndShrinksWithTheNumberOfThumbnails) {
    // The zoom of the thumbnails doesn't depend on the size of their panel, so this one has none. Without any
    // thumbnails, the zoom would be 0.5. The slider adds up to 0.45, and 32 thumbnails subtract 0.5.
    const Panel panel;
    SliderHandlerVM handler(panel);
    handler.OnThumbCountChanged(8);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.375F) << "8 thumbnails should subtract a quarter of 0.5";
    handler.OnSliderChanged(50);
    handler.OnThumbCountChanged(16);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), 0.475F) << "the slider should add 0.225, and 16 thumbnails subtract 0.25";
    const float zoomBefore = handler.ThumbZoom();
    handler.OnThumbCountChanged(0);
    EXPECT_FLOAT_EQ(handler.ThumbZoom(), zoomBefore) << "without thumbnails, the zoom must not change";
}

} // namespace

} // namespace Velmora
