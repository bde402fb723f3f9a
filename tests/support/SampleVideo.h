#pragma once

#include <QString>

namespace Velmora {

/// Has the program use the machine's own video tools, as if it had downloaded them. Its folders must be there.
void UseVideoTools();

/// Makes a real video of 640 × 360 pixels and 25 frames a second. It has one colour in its first half and another in
/// its second.
void MakeVideo(const QString& path, int seconds, const QString& firstColor, const QString& secondColor);

/// Makes a real video of 12 seconds, in which the camera moves over a photo.
void MakeVideo(const QString& path, const QString& photo);

} // namespace Velmora
