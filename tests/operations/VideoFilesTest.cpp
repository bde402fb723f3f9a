/*
 * Checks how a video file becomes an asset with its length, size, frame rate, sound and thumbnail.
 * The import tests generate a clip or a text file on the disk, import it into a video batch, and
 * then look at the stored assets or the latest alert. The last test needs no files: it passes
 * hand-made lists of streams straight to TakeVideoInfo.
 */
#include "operations/VideoFiles.h"

#include "backend/RuntimeItems.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/TestWorld.h"

#include <QImage>
#include <QProcess>
#include <QStandardPaths>

namespace Velmora {

namespace {

/// A user of videos, with the machine's own tools in place of downloaded ones.
class VideoFilesTest : public TestWorld {
protected:
    VideoFilesTest() {
        Env::Init(Env::Current().AccountDirName);
        Await(Dbs::UnpersistFromFileAsync());
        Macros::Init();
        // The links must exist before ScanFolder runs, because the scan looks for the tools in
        // this folder.
        for (const auto* tool : {"ffmpeg", "ffprobe"})
            QFile::link(QStandardPaths::findExecutable(tool), Env::DataPathRuntime() + '/' + tool + "-1");
        Singleton<RuntimeItems>::Instance().ScanFolder();
        batch_->Change([](BatchFields& f) {
            f.Type = BatchType::Video;
            f.Status = BatchStatus::Ready;
        });
        Dbs::Batches().AddOrUpdate(batch_);
    }

    ~VideoFilesTest() override { Macros::Close(); }

    // Both sources, the red picture and the sine tone, are endless. As an output option, -t ends
    // them; without it, ffmpeg would never return.
    QString Film(const QString& name, const QString& seconds) {
        const QStringList arguments = {"-v", "error", "-f", "lavfi", "-i", "color=red:size=640x360:rate=25",
                                       "-f", "lavfi", "-i", "sine"};
        const int result = QProcess::execute("ffmpeg", arguments + QStringList{"-t", seconds, Folder(name)});
        EXPECT_EQ(result, 0);
        return Folder(name);
    }

    // Blocks until the import has finished, so a test can check its results right afterwards.
    void Add(const QString& path) { Await(Macros::AddAssets().ImportAsync(batch_, {path})); }

    std::shared_ptr<Batch> batch_ = std::make_shared<Batch>();
};

MediaInfo::Stream Picture(int width, float rate) {
    MediaInfo::Stream stream;
    stream.CodecType = "video";
    stream.Width = width;
    stream.FrameRate = rate;
    return stream;
}

} // namespace

TEST_F(VideoFilesTest, AVideoBringsItsFactsAndAFrame) {
    Add(Film("red.mp4", "4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto& asset = **Dbs::Assets().begin();
    // The integer division drops fractions, so a clip of 4.02 seconds still counts as 4.
    EXPECT_EQ(asset.ClipLength() / DateTime::TicksPerSecond, 4);
    EXPECT_EQ(std::pair(asset.ImageWidth(), asset.ImageHeight()), std::pair(640, 360));
    EXPECT_EQ(asset.Data().Video->VideoFramerate, 25);
    EXPECT_TRUE(asset.Data().Has(AssetFlag::Audio));
    EXPECT_EQ(asset.PosterTimecodeAsSpan(), 3'000);
    EXPECT_EQ(asset.FileHash().size(), 16);
    const QImage thumb(asset.LargeThumbFilePath());
    // The frame of 640x360 is enlarged by 1.25 and keeps its proportions.
    EXPECT_EQ(thumb.size(), QSize(800, 450));
    EXPECT_GT(thumb.pixelColor(400, 200).red(), 200);
}

TEST_F(VideoFilesTest, WhatIsTooShortOrNoVideoSaysSo) {
    Add(Film("short.mp4", "0.5"));
    EXPECT_TRUE(Platform().alerts.back().contains("The video is too short"));
    QFile text(Folder("text.mov"));
    ASSERT_TRUE(text.open(QFile::WriteOnly) && text.write("no video"));
    // Closing writes the buffered text to the disk before the import reads the file.
    text.close();
    Add(text.fileName());
    EXPECT_TRUE(Platform().alerts.back().contains("text.mov"));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

TEST_F(VideoFilesTest, OfSeveralPicturesTheSlowestCounts) {
    struct Case {
        std::vector<float> rates;
        int taken;
    };

    // On a tie the earlier picture stays. A rate of 0 never wins as the slowest, but a first
    // picture with rate 0 isn't replaced either.
    for (const auto& [rates, taken] : {Case{{30, 25}, 1}, Case{{25, 30}, 0}, Case{{25, 25}, 0}, Case{{25, 0}, 0},
                                       Case{{0, 25}, 0}, Case{{30, 25, 24}, 2}}) {
        MediaInfo info;
        // Each picture's width is its index, so ImageWidth shows which one was taken.
        for (int i = 0; i < int(rates.size()); ++i)
            info.Streams.push_back(Picture(i, rates[size_t(i)]));
        AssetFields fields;
        TakeVideoInfo(fields, info);
        EXPECT_EQ(fields.ImageWidth, taken);
        EXPECT_FALSE(fields.Has(AssetFlag::Audio));
    }
    // Each picture after the first is reported once: five cases with one extra picture and one
    // with two make 7.
    EXPECT_EQ(CountOf(AppEvent::SecondVideoStream), 7);
}

} // namespace Velmora
