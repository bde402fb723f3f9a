#include "media/VideoTools.h"

#include "support/TestWorld.h"

#include <QProcess>

namespace Velmora {

namespace {

class VideoToolsTest : public TestWorld {
protected:
    /// Makes a video of two seconds with sound. Its tags name a place. ffmpeg could take its file name for an option.
    QString MakeVideo() {
        const QString path = GetTempPath("-a clip.mp4");
        EXPECT_EQ(QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x48:r=30000/1001:d=2",
                                               "-f", "lavfi", "-i", "sine=d=2", "-pix_fmt", "yuv420p", "-metadata",
                                               "location=+52.3731+004.8922/", path}),
                  0);
        return path;
    }

    FFProbe probe_{"ffprobe"};
    FFMpeg converter_{"ffmpeg"};
};

TEST_F(VideoToolsTest, TheStreamsOfAVideoAreListedAndAFrameIsSavedAsAPicture) {
    const QString video = MakeVideo();
    const MediaInfo info = WaitFor(probe_.GetMediaInfo(video));
    EXPECT_NEAR(double(info.Duration) / DateTime::TicksPerSecond, 2, 0.05);
    EXPECT_EQ(info.FormatLongName, "QuickTime / MOV");
    ASSERT_EQ(info.Streams.size(), 2);
    EXPECT_EQ(info.Streams[0].CodecType, "video");
    EXPECT_EQ(info.Streams[0].Width, 64);
    EXPECT_EQ(info.Streams[0].Height, 48);
    EXPECT_EQ(info.Streams[0].FrameRate, 30000.F / 1001);
    EXPECT_EQ(info.Streams[0].PixelFormat, "yuv420p");
    EXPECT_EQ(info.Streams[1].CodecType, "audio");
    EXPECT_TRUE(info.ToolOutput.contains("bit_rate") && !info.ToolOutput.contains("52.37"))
        << "the tag with the place wasn't removed: " << info.ToolOutput.toStdString();

    // In the name of a picture, ffmpeg could replace "%d" with a number.
    const QString picture = GetTempPath("frame 100%d.jpg");
    WaitFor(converter_.GetVideoThumbnail(video, picture, 1.5));
    EXPECT_TRUE(QFile::exists(picture));
    constexpr double AfterTheEnd = 60;
    EXPECT_THROW(WaitFor(converter_.GetVideoThumbnail(video, picture, AfterTheEnd)), Exception);
    EXPECT_FALSE(QFile::exists(picture)) << "the old picture could be taken for a new one";
}

TEST_F(VideoToolsTest, AVideoWithUnevenFrameTimesHasItsAverageFrameRate) {
    const QString path = GetTempPath("phone.mp4");
    // As in a video from a phone, the frames come at irregular times, and the sound is longer than the pictures.
    ASSERT_EQ(QProcess::execute("ffmpeg",
                                {"-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x48:r=30:d=3", "-f", "lavfi", "-i",
                                 "sine=d=4", "-vf", "settb=1/90000,setpts=N*3000+mod(N*7\\,11)*100", "-fps_mode",
                                 "passthrough", "-enc_time_base", "1/90000", "-video_track_timescale", "90000", path}),
              0);
    const MediaInfo info = WaitFor(probe_.GetMediaInfo(path));
    ASSERT_EQ(info.Streams.size(), 2);
    EXPECT_NEAR(info.Streams[0].FrameRate, 30, 0.5);
    EXPECT_NEAR(double(info.Streams[0].Duration) / DateTime::TicksPerSecond, 3, 0.05);
    EXPECT_NEAR(double(info.Duration) / DateTime::TicksPerSecond, 4, 0.05);
}

TEST_F(VideoToolsTest, AMissingToolAndAFileThatIsNoVideoCauseExceptions) {
    EXPECT_THROW(WaitFor(FFProbe(GetTempPath("missing")).GetMediaInfo("x")), Exception);
    EXPECT_THROW(WaitFor(probe_.GetMediaInfo(GetTempPath())), Exception);
}

} // namespace

} // namespace Velmora
