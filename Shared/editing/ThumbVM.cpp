/*
 * Shows a picture file, or a frame of a video that follows the slider. ShowVideo() and
 * OnSliderChanged() both end in MoveToTimecode(), which stores the wanted frame and starts
 * ExtractWantedFrames() unless it is already running. That loop extracts one frame at a time and
 * always continues with the latest request. The preview picture stays visible until a frame is
 * ready.
 */
#include "editing/ThumbVM.h"

#include "backend/RuntimeItems.h"
#include "base/PathCheck.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/Util.h"
#include "settings/Admin.h"

#include <QFileInfo>
#include <QImageReader>
#include <QTemporaryDir>

namespace Velmora {

namespace {

constexpr int MaxEdge = 800;
constexpr double ArrowKeyStepMs = 500;
/// A request for the very end of a video finds no frame, so stay at least this far away from it.
constexpr qint64 LastFrameOffsetMs = 100;

QImage ReadScaledImage(const QString& path) {
    QImageReader reader(path);
    const QSize size = reader.size();
    // Scales down only: 4000 x 3000 becomes 800 x 600, while 640 x 480 stays. If the reader can't
    // determine the size, both edges are negative and no scaling is set.
    if (std::max(size.width(), size.height()) > MaxEdge)
        reader.setScaledSize(size.scaled(MaxEdge, MaxEdge, Qt::KeepAspectRatio));
    return reader.read();
}

/// Returns null if the video tool isn't installed yet, if it finds no frame, or if the file was replaced by another
/// one. Then the current picture stays.
Task<QImage> ExtractFrame(QString videoPath, qint64 fileSize, qint64 timecode) {
    // A size of 0 means that it is unknown, so the check is skipped.
    if (fileSize > 0 && (co_await CheckPath(videoPath)).Size != fileSize)
        co_return {};
    if (!co_await Macros::UpdateRuntime().HasToolAsync(RuntimeExe::FFMpeg))
        co_return {};
    // The folder must outlive the reading of the frame below. It is deleted with its content when
    // the coroutine ends.
    const QTemporaryDir folder;
    const QString framePath = folder.filePath(QStringLiteral("frame.jpg"));
    try {
        co_await Singleton<RuntimeItems>::Instance().CreateFFMpeg().GetVideoThumbnail(videoPath, framePath,
                                                                                      double(timecode) / 1000);
    } catch (const Exception&) {
        co_return {};
    }
    co_return co_await OnPool([framePath] { return ReadScaledImage(framePath); });
}

} // namespace

void ThumbVM::OnLoad() {
    Localize();
    ShowVideoControls(IsVideo());
    onSlider_ = controls_.slider.Changed.connect([this] { OnSliderChanged(); });
}

void ThumbVM::OnUnload() {
    onSlider_.disconnect();
}

void ThumbVM::Localize() {
    controls_.sliderLabel.SetText(Env::rsc(Phrase::PosterTimecode));
}

void ThumbVM::ShowVideoControls(bool visible) const {
    controls_.sliderLabel.SetVisible(visible);
    controls_.slider.SetVisible(visible);
    controls_.timecode.SetVisible(visible);
}

void ThumbVM::ShowPicture(const QString& path) {
    const QDateTime modifiedAt = QFileInfo(path).lastModified();
    // After a video, the picture must be set again even if its path is the same, because the
    // control shows a video frame.
    if (!video_ && path == picturePath_ && modifiedAt == pictureModifiedAt_)
        return;
    picturePath_ = path;
    pictureModifiedAt_ = modifiedAt;
    video_.reset();
    // Drops a waiting request. A frame that is already being extracted is rejected later, because
    // video_ is empty.
    wantedFrame_.reset();
    ShowVideoControls(false);
    controls_.image.SetPath(path);
}

void ThumbVM::ShowVideo(const Video& video) {
    // OnSliderChanged() writes the chosen timecode to video_, so a call with the saved choice
    // finds no difference and leaves the slider alone.
    if (video_ == video)
        return;
    // For the same video, keep the current frame instead of flashing the preview picture.
    if (!video_ || video_->path != video.path)
        controls_.image.SetPath(video.picturePath);
    video_ = video;
    ShowVideoControls(true);
    const qint64 timecode = std::min(video.posterTimecode.value_or(0), video.duration);
    controls_.slider.SetMinimum(0);
    controls_.slider.SetMaximum(double(video.duration));
    controls_.slider.SetStep(ArrowKeyStepMs);
    controls_.slider.SetSilentValue(double(timecode));
    MoveToTimecode(timecode);
}

void ThumbVM::OnSliderChanged() {
    Dbs::Admin().CountUse(UIEvent::PosterTimecode);
    const qint64 timecode = Util::BringTimecodeWithinBounds(std::llround(controls_.slider.Value()), video_->duration);
    video_->posterTimecode = timecode;
    controls_.slider.SetSilentValue(double(timecode));
    MoveToTimecode(timecode);
    TimecodeChanged();
}

void ThumbVM::MoveToTimecode(qint64 timecode) {
    controls_.timecode.SetText(Util::TimeSpanWithFrames(timecode, video_->frameRate));
    // With a duration of 5000, timecode 5000 becomes 4900. With a duration of 60, the limit would
    // be -40, so 0 is used.
    wantedFrame_ = Frame{video_->path, video_->fileSize,
                         std::max<qint64>(0, std::min(timecode, video_->duration - LastFrameOffsetMs))};
    if (!isExtracting_)
        Forget(ExtractWantedFrames(alive_.get_token()));
}

Task<> ThumbVM::ExtractWantedFrames(std::stop_token stop) {
    isExtracting_ = true;
    while (wantedFrame_) {
        // Empty the request before waiting, so that one made during the extraction is kept for the
        // next round.
        const Frame frame = *std::exchange(wantedFrame_, std::nullopt);
        const QImage image = co_await ExtractFrame(frame.path, frame.fileSize, frame.timecode);
        // The object may be gone after the wait. Check the token, which is the coroutine's own
        // copy, before using any member.
        if (stop.stop_requested())
            co_return;
        // Don't show the frame if the form shows another asset by now.
        if (!image.isNull() && video_ && video_->path == frame.path)
            controls_.image.SetImage(image);
    }
    isExtracting_ = false;
}

} // namespace Velmora
