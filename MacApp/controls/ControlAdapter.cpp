#include "controls/ControlAdapter.h"

namespace Velmora {

std::optional<QColor> NamedColor(const QString& name) {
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

void NameByToolTip(QAbstractButton& button) {
    button.setAccessibleName(button.text().isEmpty() ? button.toolTip() : QString());
}

FieldGround::FieldGround(QWidget& field) : field_(field) {
    onTheme_ = Theme::Changed.connect([this] { Update(); });
}

void FieldGround::Set(const QString& name) {
    name_ = name;
    Update();
}

void FieldGround::SetLocked(bool locked) {
    isLocked_ = locked;
    Update();
}

void FieldGround::Update() {
    // An empty palette takes everything from the application's.
    QPalette palette;
    palette.setResolveMask(0);
    if (const auto color = NamedColor(name_)) {
        palette.setColor(QPalette::Base, *color);
        palette.setColor(QPalette::Button, *color);
    }
    // As the segments of a filter that are on.
    if (name_ == ColorName::Filter)
        palette.setColor(QPalette::ButtonText, Theme::Current().AccentInk);
    if (isLocked_) {
        palette.setColor(QPalette::Base, Theme::Current().Chrome);
        palette.setColor(QPalette::Text, Theme::Current().Secondary);
    }
    field_.setPalette(palette);
}

} // namespace Velmora
