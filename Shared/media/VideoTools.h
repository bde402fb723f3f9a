#pragma once

#include "base/Exception.h"
#include "base/Task.h"

#include <QString>

#include <optional>
#include <vector>

namespace Velmora {

/// What a media file says about itself.
struct MediaInfo {
    struct Stream {
        /// "video", "audio" and others.
        QString CodecType;
        QString CodecLongName;
        QString PixelFormat;
        int Width = 0;
        int Height = 0;
        /// Frames per second, 0 where there are none.
        float FrameRate = 0;
        /// In ticks of 100 ns. 0: as long as all.
        qint64 Duration = 0;
    };

    /// In ticks of 100 ns.
    qint64 Duration = 0;
    QString FormatLongName;
    std::vector<Stream> Streams;
    /// The tool's whole answer, without the video's tags.
    QString ToolOutput;
};

/// The tool itself is at fault, not the video.
class ToolNotStarted : public Exception {
public:
    using Exception::Exception;
};

/// Runs ffprobe, the program at the given path.
class FFProbe {
public:
    explicit FFProbe(QString program) : program_(std::move(program)) {}

    /// Throws ToolNotStarted, and Exception when the tool fails or takes longer than a minute.
    Task<MediaInfo> GetMediaInfo(QString path) const;

private:
    QString program_;
};

/// Runs ffmpeg, the program at the given path.
class FFMpeg {
public:
    explicit FFMpeg(QString program) : program_(std::move(program)) {}

    /// Writes one frame of a video as a picture, the first one unless there is a position in seconds. Throws Exception
    /// when there is no new picture; the old one is gone in any case.
    Task<> GetVideoThumbnail(QString video, QString picture, std::optional<double> position) const;

private:
    QString program_;
};

} // namespace Velmora
