#pragma once

#include <QString>

namespace Velmora {

/// Makes the program use the video tools that are installed on this machine, as if it had downloaded them. The
/// program's data folders must exist.
void UseVideoTools();

/// Makes a video of 640 × 360 pixels and 25 frames a second. Its first half shows one colour, and its second half
/// another.
void MakeVideo(const QString& path, int seconds, const QString& firstColor, const QString& secondColor);

/// Makes a video of 12 seconds in which the camera moves over a photo.
void MakeVideo(const QString& path, const QString& photo);

} // namespace Velmora
