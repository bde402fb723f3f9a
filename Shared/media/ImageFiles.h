#pragma once

#include "base/Task.h"
#include "media/VideoTools.h"

#include <QColor>
#include <QString>
#include <QUuid>

#include <optional>
#include <vector>

namespace Velmora {

/// Makes the pictures that lists, previews and forms show, and saves them in the cache (see Img). Any thread may call
/// the functions that return no Task. Imports call them on several threads at once.
class ImageFiles {
public:
    struct PreviewOptions {
        /// Make the preview of 800 pixels, too, and not only the one of 300.
        bool MakeLarge = true;
        /// Refuse every file that isn't a JPEG with RGB colours, whatever its extension is.
        bool CheckFormat = true;
        /// Refuse pictures with fewer pixels.
        qint64 MinPixels = 0;
    };

    struct Result {
        /// Why the pictures couldn't be made, in the user's language. Empty if they were made.
        QString Error;
        /// The size of the original in pixels. 0 if it couldn't be read.
        int Width = 0;
        int Height = 0;
    };

    /// Makes the previews of an asset from a picture. Throws no exceptions, but returns an error.
    static Result CreateAllFilesFromOrig(const QString& path, const QUuid& assetID, PreviewOptions options);

    /// Makes the previews of an asset from a frame of its video. Without a position, uses the first frame. Returns
    /// nothing if ffmpeg couldn't extract the frame.
    static Task<std::optional<Result>> ExtractVideoThumb(FFMpeg tool, QString path, QUuid assetID,
                                                         std::optional<qint64> positionMs = {});

    /// Makes the pictures of a release from its document, which is a picture or a PDF file. With `showPortrait`, the
    /// small picture shows only the part of the page where release forms have the portrait of the model.
    ///
    /// Returns the number of pixels of the document, or 0 if it can't be read. For a PDF file, these are the pixels of
    /// the picture that was made from its first page. Documents with fewer than 10,000 pixels get no pictures.
    ///
    /// Throws Exception if a PDF file needs a password, if a picture is incomplete, has several pages or is too large,
    /// and if the results can't be saved.
    static qint64 CreateScaledReleaseFromOrig(const QString& path, const QUuid& releaseID, bool showPortrait);

    /// Returns every third pixel of a picture, from all its rows. That is enough to find the main colors. Returns no
    /// pixels if the file isn't a picture. Throws Exception if it is too large or has several pages.
    static std::vector<QRgb> GetPixelsForImagePath(const QString& path);
};

} // namespace Velmora
