#pragma once

#include <QByteArray>
#include <QString>

/// The pictures by which the agency shows its assets: JPEGs that fit a square of a size.
namespace Velmora::Thumbnails {

/// Of a picture, or of a video's frame at this time. Empty when the file is neither.
QByteArray MakeFromFile(const QString& path, int size, const QString& posterTimecode = {});

/// A landscape, for an asset that has no file. There are only a few, so that many cost nothing.
QByteArray GetPlaceholder(int number, int size);

} // namespace Velmora::Thumbnails
