#include "appkit/NSButton.h"
#include "appkit/Theme.h"
#include "desktop/DesktopTest.h"

#include <QHBoxLayout>
#include <QLineEdit>

#include <cmath>

namespace Velmora {

namespace {

double Luminance(const QColor& color) {
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

/// As the guidelines for accessible pages define it, from 1 to 21.
double Contrast(const QColor& one, const QColor& other) {
    const auto [darker, lighter] = std::minmax({Luminance(one), Luminance(other)});
    return (lighter + 0.05) / (darker + 0.05);
}

QColor Blend(const QColor& ground, const QColor& glaze) {
    const auto mix = [&](int below, int above) { return below + (above - below) * glaze.alpha() / 255; };
    return {mix(ground.red(), glaze.red()), mix(ground.green(), glaze.green()), mix(ground.blue(), glaze.blue())};
}

TEST(ContrastTest, TextsAndOutlinesHaveEnoughContrastToEveryBackground) {
    for (const bool isDark : {false, true}) {
        const Theme::Colors& c = Theme::GetColors(isDark);
        const QColor card = Blend(c.Chrome, c.Hover);

        const struct {
            const char* what;
            double least;
            QList<QColor> inks, grounds;
        } cases[] = {
            {"texts",
             4.5,
             {c.Text, c.Secondary, c.AccentText, c.Error, c.Warning, c.Success},
             {c.Chrome, c.Sidebar, c.Content, c.Stripe, c.Raised, c.Mixed, card}},
            {"texts of selected rows", 4.5, {c.Text, c.Error, c.Warning}, {c.Selection, c.SelectionInactive}},
            {"lit segments", 4.5, {c.AccentText}, {c.Selection}},
            {"buttons", 4.5, {c.Text}, {c.Button, c.ButtonHover, c.ButtonPressed, c.Active}},
            {"filled buttons", 4.5, {c.OnAccent}, {c.Accent, c.AccentHover, c.AccentPressed}},
            {"arrows of drop-downs", 3, {c.Secondary}, {c.Button, c.ButtonHover, c.ButtonPressed}},
            {"fields and check boxes", 3, {c.Outline}, {c.Chrome, c.Sidebar, c.Content, c.Stripe, c.Raised, card}},
        };

        for (const auto& [what, least, inks, grounds] : cases)
            for (const QColor& ink : inks)
                for (const QColor& ground : grounds)
                    EXPECT_GE(Contrast(ink, ground), least) << what << ": " << ink.name().toStdString() << " on "
                                                            << ground.name().toStdString() << (isDark ? ", dark" : "");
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
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (NSButton* button : {&plain, &filled}) {
        field.setFocus();
        const QImage before = button->grab().toImage();
        button->setFocus(Qt::TabFocusReason);
        window.setAttribute(Qt::WA_KeyboardFocusChange);
        const QImage after = button->grab().toImage();
        int changed = 0;
        for (int x = 0; x < after.width(); ++x)
            changed += Contrast(before.pixelColor(x, after.height() / 2), after.pixelColor(x, after.height() / 2)) >= 3;
        EXPECT_GE(changed, 4) << "two lines on each side";
    }
}

} // namespace

} // namespace Velmora
