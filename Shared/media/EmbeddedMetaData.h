#pragma once

#include "base/DateTime.h"

#include <QString>

#include <optional>

namespace Velmora {

/// The title, date and other metadata that are stored in a media file. Fields that the file lacks are empty.
struct EmbeddedMetaData {
    /// When the photo or video was taken, in the local time of that place.
    std::optional<DateTime> Taken;
    QString Title;
    QString Description;
    /// The keywords, separated by commas.
    QString Keywords;
    QString Country;
    QString City;
    QString ProvinceState;
    /// False for a video of which a part is missing, for example because another program is still writing the file.
    bool IsComplete = true;
    /// The position of the frame that represents a video, in milliseconds. The camera or an editing program has chosen
    /// it. 0 if there is none.
    qint64 PosterTime = 0;

    /// Reads the metadata of a photo, TIFF file or video. For other files, the result is empty. Throws no exceptions:
    /// parts that can't be read are reported and left out. Any thread may call this function.
    static EmbeddedMetaData Extract(const QString& path);
};

} // namespace Velmora
