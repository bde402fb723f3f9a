#pragma once

#include <QMimeData>
#include <QWidget>

namespace Velmora {

/// Simulates a user who drags files over a window and drops them.
class FileDrag {
public:
    FileDrag(QWidget& window, const QStringList& paths);

    /// Drags the files into the window. Returns true if the window would accept them.
    bool Enter(QPoint position = {400, 300});
    void Leave();

    /// Drops the files. Returns true if the window has accepted them.
    bool Drop(QPoint position = {400, 300});

private:
    QWidget& window_;
    QMimeData files_;
};

/// Writes a photo with a single color and this title. By default, the photo is large enough for the agency. Returns its
/// path.
QString PaintPhoto(const QString& path, QSize size = {2048, 1536}, const QString& title = {});

} // namespace Velmora
