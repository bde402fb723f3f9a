#pragma once

#include <QIcon>
#include <QString>

namespace Velmora {

/// Loads the program's icons (resources/icons). They are line drawings that are sharp at any size. They are drawn in a
/// colour of the theme, and change if the theme does.
class NSImage {
public:
    /// The theme colour that replaces `currentColor` in the drawing.
    enum class Color { Text, Secondary, Faint, Accent, OnAccent, Success, Warning, Error };

    /// Returns the icon with this file name (without extension), or a null icon if there is no such file.
    static QIcon Named(const QString& name, Color color = Color::Text);
};

} // namespace Velmora
