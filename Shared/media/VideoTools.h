#pragma once

#include "base/Exception.h"
#include "base/Task.h"

#include <QString>

#include <optional>
#include <vector>

namespace Velmora {

/// What ffprobe has found out about a video file.
struct MediaInfo {
    struct Stream {
        /// "video", "audio" or another type.
        QString CodecType;
        QString CodecLongName;
        QString PixelFormat;
        int Width = 0;
        int Height = 0;
        /// Frames per second. 0 if the stream has no frames.
        float FrameRate = 0;
        /// The stream's duration in ticks of 100 ns. If it is 0, the file doesn't contain it, so use the duration of
        /// the whole file.
        qint64 Duration = 0;
    };

    /// The duration of the whole file in ticks of 100 ns.
    qint64 Duration = 0;
    QString FormatLongName;
    std::vector<Stream> Streams;
    /// The complete output of ffprobe, but without the tags of the video, which may contain personal data.
    QString ToolOutput;
};

/// Thrown if the tool itself can't be started, so the video isn't the cause.
class ToolNotStarted : public Exception {
public:
    using Exception::Exception;
};

/// Gets the properties of video files from the program ffprobe. The constructor takes the path of the program.
class FFProbe {
public:
    explicit FFProbe(QString program) : program_(std::move(program)) {}

    /// Throws ToolNotStarted if ffprobe can't be started. Throws Exception if it fails or takes longer than a minute.
    Task<MediaInfo> GetMediaInfo(QString path) const;

private:
    QString program_;
};

/// Extracts frames from videos with the program ffmpeg. The constructor takes the path of the program.
class FFMpeg {
public:
    explicit FFMpeg(QString program) : program_(std::move(program)) {}

    /// Saves a frame of a video as a picture. `position` is in seconds. Without it, saves the first frame. Throws
    /// Exception if there is no such frame. An existing file at the path `picture` is deleted in any case.
    Task<> GetVideoThumbnail(QString video, QString picture, std::optional<double> position) const;

private:
    QString program_;
};

} // namespace Velmora
