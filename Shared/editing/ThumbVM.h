#pragma once

#include "base/Task.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <QDateTime>

namespace Velmora {

/// The picture of the one asset that a form shows. For a video it is the frame that stands for it, its poster, with a
/// slider to choose another one.
class ThumbVM final : public VM {
public:
    struct Controls {
        IImageVM& image;
        ISliderVM& slider;
        ILabelVM& sliderLabel;
        ILabelVM& timecode;
    };

    /// Times are in milliseconds.
    struct Video {
        QString path;
        /// Of the file that was added. Another clip may lie there by now, as after a change of the camera's card.
        qint64 fileSize = 0;
        /// The cached picture of it, until a frame has come.
        QString picturePath;
        qint64 duration = 0;
        double frameRate = 0;
        std::optional<qint64> posterTimecode = {};

        bool operator==(const Video&) const = default;
    };

    explicit ThumbVM(const Controls& controls) : controls_(controls) {}

    ~ThumbVM() override { alive_.request_stop(); }

    /// The user moved the slider. The owner saves the new PosterTimecode, after a pause.
    Event<> TimecodeChanged;

    void Localize();

    /// An asset that may not be edited shows its picture muted.
    void SetEnabled(bool enabled) { controls_.image.SetEnabled(enabled); }

    /// Whether the user may choose another poster frame.
    void AllowFrameChoice(bool allowed) { controls_.slider.SetEnabled(allowed); }

    /// Reads the file when it is another one or has changed.
    void ShowPicture(const QString& path);

    /// Does nothing while the same is shown already. Don't call it while a choice of the user waits to be saved, or the
    /// slider goes back.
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

    /// A frame of a video.
    struct Frame {
        QString path;
        qint64 fileSize = 0;
        qint64 timecode = 0;
    };

    const Controls controls_;
    std::optional<Video> video_;
    QString picturePath_;
    QDateTime pictureModifiedAt_;
    /// The latest that was asked for and isn't being extracted yet.
    std::optional<Frame> wantedFrame_;
    bool isExtracting_ = false;
    std::stop_source alive_;
    Connection onSlider_;
};

} // namespace Velmora
