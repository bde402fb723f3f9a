#pragma once

#include <QMimeData>
#include <QWidget>

namespace Velmora {

/// Files that the user drags over a window, as the screen's system reports them.
class FileDrag {
public:
    FileDrag(QWidget& window, const QStringList& paths);

    /// Whether the window would take them.
    bool Enter(QPoint position = {400, 300});
    void Leave();

    /// Lets go, and returns whether the window has taken them.
    bool Drop(QPoint position = {400, 300});

private:
    QWidget& window_;
    QMimeData files_;
};

/// Writes a photo of one colour, which carries its title. As it is, the agency would take it.
QString PaintPhoto(const QString& path, QSize size = {2048, 1536}, const QString& title = {});

} // namespace Velmora
