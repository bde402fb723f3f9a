/*
 * Holds the two colour tables and the flag that chooses between them, and passes the chosen
 * colours on to Qt. Install, and SetDark if the value changes, run ApplyColors, which builds a
 * palette from the current table, gives it to the application and to tooltips, and then raises
 * Changed. Widgets that paint themselves call Current, which reads the same flag, so they switch
 * together with Qt's controls.
 */
#include "appkit/Theme.h"

#include "appkit/ThemeStyle.h"

#include <QApplication>
#include <QFontDatabase>
#include <QPalette>
#include <QToolTip>

namespace Velmora {

namespace {

// Six-digit values become opaque colours, because QColor ignores the alpha of a plain number.
// Hover and Pressed need the form with four parts: an alpha of 28 out of 255 covers about 11 % of
// what lies below.
const Theme::Colors LightColors{
    .Chrome = 0xF4F4F4,
    .Sidebar = 0xECECEC,
    .Content = 0xFFFFFF,
    .Stripe = 0xF7F7F7,
    .Raised = 0xFFFFFF,
    .Button = 0xFFFFFF,
    .ButtonHover = 0xF7F7F7,
    .ButtonPressed = 0xE9E9E9,
    .Hover = QColor(0, 0, 0, 14),
    .Pressed = QColor(0, 0, 0, 28),
    .Hairline = 0xDCDCDC,
    .Border = 0xC4C4C4,
    .Outline = 0x848484,
    .Text = 0x1E1E1E,
    .Secondary = 0x5E5E5E,
    .Disabled = 0xA3A3A3,
    .Accent = 0x2F67C8,
    .AccentHover = 0x2A5EB8,
    .AccentPressed = 0x2452A3,
    .OnAccent = 0xFFFFFF,
    .AccentText = 0x2A5EB8,
    .Selection = 0xD5E2F7,
    .SelectionInactive = 0xD5D9E1,
    .Error = 0xB32B23,
    .Warning = 0x845400,
    .Success = 0x28733B,
    .Mixed = 0xFFFBE0,
    .Active = 0xDDF5DC,
};

const Theme::Colors DarkColors{
    .Chrome = 0x2A2A2A,
    .Sidebar = 0x252525,
    .Content = 0x1D1D1D,
    .Stripe = 0x222222,
    .Raised = 0x323232,
    .Button = 0x484848,
    .ButtonHover = 0x525252,
    .ButtonPressed = 0x3C3C3C,
    .Hover = QColor(255, 255, 255, 18),
    .Pressed = QColor(255, 255, 255, 32),
    .Hairline = 0x3A3A3A,
    .Border = 0x5E5E5E,
    .Outline = 0x828282,
    .Text = 0xE4E4E4,
    .Secondary = 0xA6A6A6,
    .Disabled = 0x6A6A6A,
    .Accent = 0x3570D4,
    .AccentHover = 0x2F66C4,
    .AccentPressed = 0x2A5CB2,
    .OnAccent = 0xFFFFFF,
    .AccentText = 0x82ADF7,
    .Selection = 0x293F63,
    .SelectionInactive = 0x3F4550,
    .Error = 0xF49A92,
    .Warning = 0xE5B567,
    .Success = 0x81C995,
    .Mixed = 0x3A3620,
    .Active = 0x24402A,
};

bool isDarkTheme = false;

QPalette MakePalette(const Theme::Colors& colors) {
    QPalette palette;
    // Active and inactive windows get the same colours, so a window doesn't change its look when
    // it loses the focus.
    const auto set = [&](QPalette::ColorRole role, const QColor& normal, const QColor& disabled) {
        palette.setColor(QPalette::Active, role, normal);
        palette.setColor(QPalette::Inactive, role, normal);
        palette.setColor(QPalette::Disabled, role, disabled);
    };
    const auto setBackground = [&](QPalette::ColorRole role, const QColor& color) { set(role, color, color); };
    // Foregrounds set through this fade to Disabled. WindowText and Text below use Secondary
    // instead, because texts in locked fields must stay readable.
    const auto setForeground = [&](QPalette::ColorRole role, const QColor& color) {
        set(role, color, colors.Disabled);
    };

    setBackground(QPalette::Window, colors.Chrome);
    setBackground(QPalette::Base, colors.Content);
    setBackground(QPalette::AlternateBase, colors.Stripe);
    setBackground(QPalette::Button, colors.Button);
    setBackground(QPalette::ToolTipBase, colors.Raised);
    setBackground(QPalette::Light, colors.ButtonHover);
    setBackground(QPalette::Midlight, colors.Hairline);
    setBackground(QPalette::Mid, colors.Border);
    setBackground(QPalette::Dark, colors.Border);
    setBackground(QPalette::Shadow, colors.Border);
    set(QPalette::WindowText, colors.Text, colors.Secondary);
    set(QPalette::Text, colors.Text, colors.Secondary);
    setForeground(QPalette::ButtonText, colors.Text);
    setForeground(QPalette::BrightText, colors.Error);
    setForeground(QPalette::ToolTipText, colors.Text);
    setForeground(QPalette::PlaceholderText, colors.Secondary);
    setForeground(QPalette::Link, colors.AccentText);
    setForeground(QPalette::LinkVisited, colors.AccentText);
    set(QPalette::Highlight, colors.Accent, colors.SelectionInactive);
    set(QPalette::HighlightedText, colors.OnAccent, colors.Disabled);
    return palette;
}

// Changed comes last, so its handlers already find the new palette in place.
void ApplyColors() {
    const auto palette = MakePalette(Theme::Current());
    QApplication::setPalette(palette);
    QToolTip::setPalette(palette);
    Theme::Changed();
}

QString GetFontFamily() {
    // Looked up once, so a font that the program brings along must be registered before the first
    // call.
    static const QString family = QFontDatabase::hasFamily(QStringLiteral("Inter"))
                                      ? QStringLiteral("Inter")
                                      : QFontDatabase::systemFont(QFontDatabase::GeneralFont).family();
    return family;
}

} // namespace

Event<> Theme::Changed;

// The QApplication must exist, and it takes ownership of the style. Changed is raised here too,
// through ApplyColors.
void Theme::Install() {
    QApplication::setStyle(new ThemeStyle);
    QApplication::setFont(Font());
    QToolTip::setFont(Font());
    ApplyColors();
}

bool Theme::IsDark() {
    return isDarkTheme;
}

void Theme::SetDark(bool dark) {
    // The flag changes before the comparison, so ApplyColors already reads the new table. Setting
    // the value that is already set does nothing, and Changed isn't raised.
    if (std::exchange(isDarkTheme, dark) != dark)
        ApplyColors();
}

const Theme::Colors& Theme::Current() {
    return GetColors(isDarkTheme);
}

const Theme::Colors& Theme::GetColors(bool isDark) {
    return isDark ? DarkColors : LightColors;
}

QFont Theme::Font(TextStyle style) {
    struct Step {
        int pixels;
        QFont::Weight weight;
    };

    // The rows must keep the order of TextStyle: Heading is 3 and gives 15 pixels in DemiBold. A
    // new style needs its row at the same place.
    static constexpr Step steps[] = {
        {11, QFont::Normal}, {13, QFont::Normal}, {13, QFont::DemiBold}, {15, QFont::DemiBold}, {20, QFont::DemiBold}};
    const auto [pixels, weight] = steps[int(style)];
    QFont font(GetFontFamily());
    font.setPixelSize(pixels);
    font.setWeight(weight);
    return font;
}

} // namespace Velmora
