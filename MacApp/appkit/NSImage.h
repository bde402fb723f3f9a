#pragma once

#include <QIcon>
#include <QString>

namespace Velmora {

/// An icon of the program. Icons are line drawings (resources/icons) that take the colour of the text they stand
/// beside, at any size and on any screen, and follow a change of theme by themselves.
class NSImage {
public:
    /// The colour of what a drawing leaves open.
    enum class Color { Text, Secondary, Faint, Accent, OnAccent, Success, Warning, Error };

    /// An icon by its file name without extension. A null icon when there is no such file.
    static QIcon Named(const QString& name, Color color = Color::Text);
};

} // namespace Velmora
