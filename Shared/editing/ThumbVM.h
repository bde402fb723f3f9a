#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <QDateTime>

namespace Velmora {

/// Shows the picture of a single asset. For a video this is the poster frame, which represents the video in lists. A
/// slider lets the user choose another frame.
class ThumbVM final : public VM {
public:
    struct Controls {
        IImageVM& image;
        ISliderVM& slider;
        ILabelVM& sliderLabel;
        ILabelVM& timecode;
    };

    /// All times are in milliseconds.
    struct Video {
        QString path;
        /// The size of the file when the program last checked it. If the size has changed since, the path may lead to
        /// another video, for example because the camera's memory card was replaced.
        qint64 fileSize = 0;
        /// A preview picture, shown until the poster frame has been extracted from the video.
        QString picturePath;
        qint64 duration = 0;
        double frameRate = 0;
        std::optional<qint64> posterTimecode = {};

        bool operator==(const Video&) const = default;
    };

    explicit ThumbVM(const Controls& controls) : controls_(controls) {}

    ~ThumbVM() override { alive_.request_stop(); }

    /// Raised when the user has moved the slider. The owner waits for a pause and then saves PosterTimecode().
    Event<> TimecodeChanged;

    void Localize();

    /// Pass false if the asset can't be edited.
    void SetEnabled(bool enabled) { controls_.image.SetEnabled(enabled); }

    /// Pass false if the user must not choose another poster frame.
    void AllowFrameChoice(bool allowed) { controls_.slider.SetEnabled(allowed); }

    /// Shows a picture file. Reads it only if the path or the modification date has changed.
    void ShowPicture(const QString& path);

    /// Shows a video, and moves the slider to `video.posterTimecode`. Don't call this function while the user's choice
    /// of another frame isn't saved yet, because the slider would move back.
    void ShowVideo(const Video& video);

    bool IsVideo() const { return video_.has_value(); }

    std::optional<qint64> PosterTimecode() const { return video_ ? video_->posterTimecode : std::nullopt; }

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void ShowVideoControls(bool visible) const;
    void OnSliderChanged();
    void MoveToTimecode(qint64 timecode);
    Task<> ExtractWantedFrames(std::stop_token stop);

    /// A frame to extract from a video.
    struct Frame {
        QString path;
        qint64 fileSize = 0;
        qint64 timecode = 0;
    };

    const Controls controls_;
    std::optional<Video> video_;
    QString picturePath_;
    QDateTime pictureModifiedAt_;
    /// The latest requested frame, until its extraction begins. It replaces earlier requests, so frames that the slider
    /// only passes are skipped.
    std::optional<Frame> wantedFrame_;
    bool isExtracting_ = false;
    std::stop_source alive_;
    Connection onSlider_;
};

} // namespace Velmora
