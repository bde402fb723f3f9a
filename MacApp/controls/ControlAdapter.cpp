#include "controls/ControlAdapter.h"

namespace Velmora {

std::optional<QColor> FindNamedColor(const QString& name) {
    const auto& colors = Theme::Current();
    if (name == ColorName::Mixed)
        return colors.Mixed;
    if (name == ColorName::Active)
        return colors.Active;
    if (name == ColorName::Warning)
        return colors.Warning;
    if (name == ColorName::Error)
        return colors.Error;
    if (name == ColorName::Filter)
        return colors.Selection;
    return std::nullopt;
}

void UseToolTipAsAccessibleName(QAbstractButton& button) {
    const QString name = button.text().isEmpty() ? button.toolTip() : QString();
    // Qt reports a new name to screen readers even if it is the same as before.
    if (name != button.accessibleName())
        button.setAccessibleName(name);
}

FieldBackground::FieldBackground(QWidget& field) : field_(field) {
    onTheme_ = Theme::Changed.connect([this] { UpdatePalette(); });
}

void FieldBackground::SetColor(const QString& name) {
    colorName_ = name;
    UpdatePalette();
}

void FieldBackground::SetLocked(bool locked) {
    isLocked_ = locked;
    UpdatePalette();
}

void FieldBackground::UpdatePalette() {
    // Begin with an empty palette. Colours that it doesn't set come from the application's palette.
    QPalette palette;
    palette.setResolveMask(0);
    if (const auto color = FindNamedColor(colorName_)) {
        palette.setColor(QPalette::Base, *color);
        palette.setColor(QPalette::Button, *color);
    }
    // ColorName::Filter marks a field that limits the shown list, such as the batch in the toolbar. Its text gets the
    // same colour as the selected segments of a list's filter.
    if (colorName_ == ColorName::Filter)
        palette.setColor(QPalette::ButtonText, Theme::Current().AccentText);
    if (isLocked_) {
        palette.setColor(QPalette::Base, Theme::Current().Chrome);
        palette.setColor(QPalette::Text, Theme::Current().Secondary);
    }
    field_.setPalette(palette);
}

} // namespace Velmora
