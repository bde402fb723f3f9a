#pragma once

#include <QByteArray>
#include <QString>

/// Makes the JPEG pictures with which the simulated agency shows its assets. They fit into a square of `size` pixels.
namespace Velmora::Thumbnails {

/// Returns a thumbnail of a picture, or of a video's frame at `posterTimecode`. Empty if the file is neither.
QByteArray MakeFromFile(const QString& path, int size, const QString& posterTimecode = {});

/// Returns a painted landscape for an asset that has no file. There are only 24 different landscapes, so thousands of
/// assets don't take long.
QByteArray GetPlaceholder(int number, int size);

} // namespace Velmora::Thumbnails
