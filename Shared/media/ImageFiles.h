#pragma once

#include "base/Task.h"
#include "media/VideoTools.h"

#include <QColor>
#include <QString>
#include <QUuid>

#include <optional>
#include <vector>

namespace Velmora {

/// Makes the pictures that lists, previews and forms show, and writes them into the cache (see Img). Any thread may
/// call what is no task; file intake does so from many at once.
class ImageFiles {
public:
    struct PreviewOptions {
        /// Also the one of 800 pixels, not only that of 300.
        bool MakeLarge = true;
        /// Refuse what is no JPEG file in RGB, whatever its name says.
        bool CheckFormat = true;
        qint64 MinPixels = 0;
    };

    struct Result {
        /// Why there are no pictures, in the user's language. Empty when all went well.
        QString Error;
        /// The size of the original, as far as it could be read.
        int Width = 0;
        int Height = 0;
    };

    /// Makes the previews of an asset from its picture. It never throws.
    static Result CreateAllFilesFromOrig(const QString& path, const QUuid& assetID, PreviewOptions options);

    /// Takes a frame out of a video, at this many milliseconds or where the frame tool likes it, and makes the asset's
    /// previews from it. None when the video gave no frame.
    static Task<std::optional<Result>> ExtractVideoThumb(FFMpeg tool, QString path, QUuid assetID,
                                                         std::optional<qint64> positionMs = {});

    /// Makes the pictures of a release from its document, a picture or a PDF. Returns the pixels of the document: 0
    /// when it cannot be read, and nothing is written then. `showPortrait` has the small one show only the part of the
    /// page where forms have the model's portrait. Throws Exception when the document would not arrive whole, when it
    /// wants a password, and when a picture cannot be written.
    static qint64 CreateScaledReleaseFromOrig(const QString& path, const QUuid& releaseID, bool showPortrait);

    /// Every third pixel, row by row. None of what is no picture.
    static std::vector<QRgb> GetPixelsForImagePath(const QString& path);
};

} // namespace Velmora
