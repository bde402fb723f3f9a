/*
 * Fills an asset's video fields from a probe result, and makes its preview images from a single
 * frame. ExtractVideoInfo waits for the probe before it opens the asset for a change, then applies
 * the result through TakeVideoInfo in one go. A failed probe reaches the caller as an exception,
 * whereas a failed frame extraction is reported and gives nullopt.
 */
#include "operations/VideoFiles.h"

#include "backend/RuntimeItems.h"
#include "backend/VL.h"
#include "operations/ImageFiles.h"
#include "operations/Img.h"
#include "runtime/Singleton.h"

namespace Velmora {

namespace {

QString Describe(int width, int height, const QString& codec, double rate, const QString& pixelFormat) {
    return QStringLiteral("%1x%2 %3 %4 %5").arg(width).arg(height).arg(codec).arg(rate).arg(pixelFormat);
}

} // namespace

void TakeVideoInfo(AssetFields& f, const MediaInfo& info) {
    auto& video = f.Video.Edit();
    video.ClipLength = info.Duration;
    video.Format = info.FormatLongName;
    bool isTaken = false;
    for (const auto& stream : info.Streams) {
        if (stream.CodecType == "audio") {
            // With several audio streams, the last one's codec stays. The flag is only set here,
            // so a video without sound doesn't clear it.
            video.AudioCodec = stream.CodecLongName;
            f.Set(AssetFlag::Audio, true);
        }
        if (stream.CodecType != "video")
            continue;
        if (isTaken) {
            // Report before the fields below are overwritten, because the first description is of
            // the stream taken so far.
            VL::ReportAppEvent(
                AppEvent::SecondVideoStream, nullptr,
                Describe(f.ImageWidth, f.ImageHeight, video.VideoCodec, video.VideoFramerate, video.VideoPixelFormat)
                    + ", "
                    + Describe(stream.Width, stream.Height, stream.CodecLongName, stream.FrameRate,
                               stream.PixelFormat));
            // A later stream must have a positive and strictly lower rate to replace the one
            // taken. With 30, 25 and 0, the second replaces the first and the third is skipped.
            if (stream.FrameRate <= 0 || stream.FrameRate >= video.VideoFramerate)
                continue;
        }
        f.ImageWidth = stream.Width;
        f.ImageHeight = stream.Height;
        video.VideoCodec = stream.CodecLongName;
        video.VideoFramerate = stream.FrameRate;
        video.VideoPixelFormat = stream.PixelFormat;
        isTaken = true;
    }
}

Task<> ExtractVideoInfo(std::shared_ptr<Asset> asset, QString path) {
    const MediaInfo info = co_await Singleton<RuntimeItems>::Instance().CreateFFProbe().GetMediaInfo(path);
    asset->Change([&](AssetFields& f) { TakeVideoInfo(f, info); });
    VL::ReportAppEvent(AppEvent::VideoInfo, nullptr, info.Report);
}

Task<std::optional<ImageFiles::Result>> ImageFiles::ExtractVideoThumb(QString path, QUuid assetID,
                                                                      std::optional<qint64> at) {
    const QString frame = Img::GetFilePathForImage(ImgSize::Full, assetID, ImgType::jpg);
    try {
        // `at` is in milliseconds. Converting before the division keeps the fraction: 2500 gives
        // 2.5, not 2.
        const auto seconds = at ? std::optional(double(*at) / 1000) : std::nullopt;
        co_await Singleton<RuntimeItems>::Instance().CreateFFMpeg().GetVideoThumbnail(path, frame, seconds);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::VideoThumbNotMade, std::current_exception(), path);
        co_return std::nullopt;
    }
    // This is outside the try block, so a failure here goes to the caller.
    co_return co_await OnPool(
        [frame, assetID] { return CreateAllFilesFromOrig(frame, assetID, {.Large = true, .CheckColour = false}); });
}

} // namespace Velmora
