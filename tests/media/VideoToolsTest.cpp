#include "media/VideoTools.h"

#include "support/TestWorld.h"

#include <QProcess>

namespace Velmora {

namespace {

class VideoToolsTest : public TestWorld {
protected:
    /// Makes a video of two seconds with sound. Its tags name a place. If the program didn't take care, ffmpeg would
    /// take the name of the file for an option.
    QString MakeVideo() {
        const QString path = GetTempPath("-a clip.mp4");
        EXPECT_EQ(QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x48:r=30000/1001:d=2",
                                               "-f", "lavfi", "-i", "sine=d=2", "-pix_fmt", "yuv420p", "-metadata",
                                               "location=+52.3731+004.8922/", path}),
                  0);
        return path;
    }

    /// Makes a video as a phone does: the frames come at irregular times, on average 30 in a second. The pictures last
    /// three seconds, and the sound four.
    QString MakeVideoOfPhone() {
        const QString path = GetTempPath("phone.mp4");
        EXPECT_EQ(QProcess::execute(
                      "ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x48:r=30:d=3", "-f", "lavfi", "-i",
                                 "sine=d=4", "-vf", "settb=1/90000,setpts=N*3000+mod(N*7\\,11)*100", "-fps_mode",
                                 "passthrough", "-enc_time_base", "1/90000", "-video_track_timescale", "90000", path}),
                  0);
        return path;
    }

    static double ToSeconds(qint64 ticks) { return double(ticks) / DateTime::TicksPerSecond; }

    FFProbe probe_{"ffprobe"};
    FFMpeg converter_{"ffmpeg"};
};

TEST_F(VideoToolsTest, TheFormatAndLengthOfAVideoAreReadWithAllItsStreams) {
    const QString video = MakeVideo();
    const MediaInfo info = WaitFor(probe_.GetMediaInfo(video));
    EXPECT_NEAR(ToSeconds(info.Duration), 2, 0.05);
    EXPECT_EQ(info.FormatLongName, "QuickTime / MOV");
    ASSERT_EQ(info.Streams.size(), 2);
    const auto &pictures = info.Streams[0], &sound = info.Streams[1];
    EXPECT_EQ(pictures.CodecType, "video");
    EXPECT_EQ(pictures.Width, 64);
    EXPECT_EQ(pictures.Height, 48);
    EXPECT_EQ(pictures.FrameRate, 30000.F / 1001);
    EXPECT_EQ(pictures.PixelFormat, "yuv420p");
    EXPECT_EQ(sound.CodecType, "audio");
}

TEST_F(VideoToolsTest, TheOutputOfTheToolDoesNotNameThePlaceOfTheVideo) {
    // The program may send this output to the backend.
    const MediaInfo info = WaitFor(probe_.GetMediaInfo(MakeVideo()));
    EXPECT_TRUE(info.ToolOutput.contains("bit_rate")) << "there is no output";
    EXPECT_FALSE(info.ToolOutput.contains("52.37")) << info.ToolOutput.toStdString();
}

TEST_F(VideoToolsTest, AFrameOfAVideoIsSavedAsAPicture) {
    // In the name of a picture, ffmpeg could replace "%d" with a number.
    const QString picture = GetTempPath("frame 100%d.jpg");
    constexpr double Seconds = 1.5;
    WaitFor(converter_.GetVideoThumbnail(MakeVideo(), picture, Seconds));
    EXPECT_TRUE(QFile::exists(picture));
}

TEST_F(VideoToolsTest, IfAVideoHasNoSuchFrameTheOldPictureIsDeleted) {
    const QString picture = GetTempPath("frame.jpg");
    QFile oldPicture(picture);
    ASSERT_TRUE(oldPicture.open(QFile::WriteOnly));
    constexpr double AfterTheEnd = 60;
    EXPECT_THROW(WaitFor(converter_.GetVideoThumbnail(MakeVideo(), picture, AfterTheEnd)), Exception);
    EXPECT_FALSE(QFile::exists(picture)) << "the old picture could be taken for a new one";
}

TEST_F(VideoToolsTest, AVideoWithIrregularFramesHasItsAverageFrameRate) {
    const MediaInfo info = WaitFor(probe_.GetMediaInfo(MakeVideoOfPhone()));
    ASSERT_EQ(info.Streams.size(), 2);
    EXPECT_NEAR(info.Streams[0].FrameRate, 30, 0.5);
}

TEST_F(VideoToolsTest, IfTheSoundIsLongerThanThePicturesEachHasItsOwnLength) {
    const MediaInfo info = WaitFor(probe_.GetMediaInfo(MakeVideoOfPhone()));
    ASSERT_EQ(info.Streams.size(), 2);
    const auto& pictures = info.Streams[0];
    EXPECT_NEAR(ToSeconds(pictures.Duration), 3, 0.05);
    EXPECT_NEAR(ToSeconds(info.Duration), 4, 0.05) << "the whole file must be as long as its sound";
}

TEST_F(VideoToolsTest, AMissingToolAndAFileThatIsNoVideoCauseExceptions) {
    EXPECT_THROW(WaitFor(FFProbe(GetTempPath("missing")).GetMediaInfo("x")), Exception);
    const QString folder = GetTempPath();
    EXPECT_THROW(WaitFor(probe_.GetMediaInfo(folder)), Exception);
}

} // namespace

} // namespace Velmora
