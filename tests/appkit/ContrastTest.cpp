/*
 * Checks that the colours of the light and the dark theme can be told apart. One test computes
 * contrast ratios straight from the colour tables. The two others draw real buttons into images
 * and measure pixels, so they also cover how the button is painted. Both ways end in Contrast,
 * which compares the Luminance of two opaque colours.
 */
#include "appkit/NSButton.h"
#include "appkit/Theme.h"
#include "desktop/DesktopTest.h"

#include <QGroupBox>
#include <QHBoxLayout>
#include <QLineEdit>

#include <cmath>

namespace Velmora {

namespace {

/// Returns the relative luminance of a colour as WCAG defines it, from 0 (black) to 1 (white).
double Luminance(const QColor& color) {
    // Undoes the gamma curve of one colour channel, given from 0 to 1. Half intensity, 0.5,
    // becomes about 0.214.
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    // The alpha channel plays no part here, so a translucent colour must go through Blend first.
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

/// Returns the contrast ratio of two colours as WCAG, the guidelines for accessible pages, define it: from 1 to 21.
double Contrast(const QColor& one, const QColor& other) {
    // The braces matter: this overload of std::minmax returns copies. The one with two arguments
    // would return references to temporaries that are gone after this line.
    const auto [darker, lighter] = std::minmax({Luminance(one), Luminance(other)});
    // The offset keeps the divisor above zero for black. Black and white give 1.05 / 0.05 = 21,
    // equal colours give 1.
    return (lighter + 0.05) / (darker + 0.05);
}

/// Returns the colour that results from a translucent colour on a background.
QColor Blend(const QColor& background, const QColor& translucent) {
    // Multiplies before it divides, because alpha / 255 in integers would be 0 for every alpha
    // below 255. For example, 0 over 200 with alpha 51 gives 200 - 40 = 160.
    const auto mix = [&](int below, int above) { return below + (above - below) * translucent.alpha() / 255; };
    return {mix(background.red(), translucent.red()), mix(background.green(), translucent.green()),
            mix(background.blue(), translucent.blue())};
}

TEST(ContrastTest, TextsAndOutlinesHaveEnoughContrastToEveryBackground) {
    // WCAG demands these ratios.
    constexpr double MinForTexts = 4.5, MinForOutlines = 3;
    for (const bool isDark : {false, true}) {
        const Theme::Colors& c = Theme::GetColors(isDark);
        const QColor groupBox = Blend(c.Chrome, c.Hover);

        // Each row pairs all its colours with all its backgrounds, but not with those of other
        // rows. A new colour belongs in each row whose backgrounds it can appear on.
        const struct {
            const char* what;
            double minContrast;
            QList<QColor> colors, backgrounds;
        } cases[] = {
            {.what = "texts",
             .minContrast = MinForTexts,
             .colors = {c.Text, c.Secondary, c.AccentText, c.Error, c.Warning, c.Success},
             .backgrounds = {c.Chrome, c.Sidebar, c.Content, c.Stripe, c.Raised, c.Mixed, groupBox}},
            {.what = "texts of selected rows",
             .minContrast = MinForTexts,
             .colors = {c.Text, c.Error, c.Warning},
             .backgrounds = {c.Selection, c.SelectionInactive}},
            {.what = "selected segments",
             .minContrast = MinForTexts,
             .colors = {c.AccentText},
             .backgrounds = {c.Selection}},
            {.what = "buttons",
             .minContrast = MinForTexts,
             .colors = {c.Text},
             .backgrounds = {c.Button, c.ButtonHover, c.ButtonPressed, c.Active}},
            {.what = "buttons with the accent colour",
             .minContrast = MinForTexts,
             .colors = {c.OnAccent},
             .backgrounds = {c.Accent, c.AccentHover, c.AccentPressed}},
            {.what = "arrows of drop-downs",
             .minContrast = MinForOutlines,
             .colors = {c.Secondary},
             .backgrounds = {c.Button, c.ButtonHover, c.ButtonPressed}},
            {.what = "outlines of fields and check boxes",
             .minContrast = MinForOutlines,
             .colors = {c.Outline},
             .backgrounds = {c.Chrome, c.Sidebar, c.Content, c.Stripe, c.Raised, groupBox}},
        };

        for (const auto& [what, minContrast, colors, backgrounds] : cases)
            for (const QColor& color : colors)
                for (const QColor& background : backgrounds)
                    EXPECT_GE(Contrast(color, background), minContrast)
                        << what << ": " << color.name().toStdString() << " on " << background.name().toStdString()
                        << (isDark ? " in the dark theme" : " in the light theme");
    }
}

TEST(ContrastTest, TheOutlineOfADisabledButtonIsVisibleOnACard) {
    // Cards are group boxes, which have a background of their own.
    constexpr double MinContrast = 1.15;
    // The theme is global and the loop ends with the dark one, so later tests would inherit it.
    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    for (const bool isDark : {false, true}) {
        Theme::SetDark(isDark);
        QGroupBox card;
        // Declared after the card, so it is destroyed first and the card doesn't try to delete it
        // as its child.
        NSButton button;
        button.setEnabled(false);
        (new QHBoxLayout(&card))->addWidget(&button);
        card.resize(200, 100);
        const QImage picture = card.grab().toImage();
        // The middle of the button's left edge. The position is read after the grab, because the
        // layout has placed the button by then. Three pixels further left lies the card.
        const QPoint outline(button.x(), button.geometry().center().y());
        EXPECT_GE(Contrast(picture.pixelColor(outline), picture.pixelColor(outline - QPoint(3, 0))), MinContrast)
            << (isDark ? "in the dark theme" : "in the light theme");
    }
}

TEST(ContrastTest, TheFocusFrameHasEnoughContrastOnEveryButton) {
    QWidget window;
    QLineEdit field;
    NSButton plain, filled;
    filled.setProperty("accent", true);
    auto* row = new QHBoxLayout(&window);
    for (QWidget* control : std::initializer_list<QWidget*>{&field, &plain, &filled})
        row->addWidget(control);
    window.show();
    window.activateWindow();
    // A widget only gets the keyboard focus while its window is active.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    constexpr double MinContrast = 3;
    for (NSButton* button : {&plain, &filled}) {
        // Takes the focus away from the button, so that the first picture shows it without a
        // frame.
        field.setFocus();
        const QImage withoutFrame = button->grab().toImage();
        button->setFocus(Qt::TabFocusReason);
        // Styles learn from this attribute that the focus came from the keyboard. Calling setFocus
        // doesn't set it, even with the reason Tab.
        window.setAttribute(Qt::WA_KeyboardFocusChange);
        const QImage withFrame = button->grab().toImage();
        // Compare the pixels of a horizontal line through the button. It crosses the frame on the left and on the
        // right.
        int framePixels = 0;
        const int y = withFrame.height() / 2;
        // Compares each pixel with itself before and after the focus change, and adds 1 if the
        // difference is strong enough.
        for (int x = 0; x < withFrame.width(); ++x)
            framePixels += Contrast(withoutFrame.pixelColor(x, y), withFrame.pixelColor(x, y)) >= MinContrast;
        EXPECT_GE(framePixels, 4) << "the frame isn't two pixels wide on each side";
    }
}

} // namespace

} // namespace Velmora
