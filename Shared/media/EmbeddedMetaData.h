#pragma once

#include "base/DateTime.h"

#include <QString>

#include <optional>

namespace Velmora {

/// What a media file says about itself. What it does not say is empty.
struct EmbeddedMetaData {
    /// By the clock at the place where it was taken.
    std::optional<DateTime> Taken;
    QString Title;
    QString Description;
    /// With commas between.
    QString Keywords;
    QString Country;
    QString City;
    QString ProvinceState;
    /// False for a video that breaks off.
    bool IsComplete = true;
    /// The milliseconds into a video at which the picture stands that the camera or editor chose for it. 0: none.
    qint64 PosterTime = 0;

    /// Reads a file of any kind. Any thread may call it, and it never fails: what cannot be read is reported, and left
    /// out.
    static EmbeddedMetaData Extract(const QString& path);
};

} // namespace Velmora
