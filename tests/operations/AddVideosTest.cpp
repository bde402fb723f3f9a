#include "StandIn/SimulatedAgency.h"
#include "backend/RuntimeItems.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/CommonFieldRules.h"
#include "support/SampleVideo.h"
#include "support/TestWorld.h"

#include <QImage>
#include <QProcess>

namespace Velmora {

namespace {

/// The role of a user who may upload videos. The program downloads the video tools only for such users.
constexpr qint64 VideoRole = 0x8;

/// Imports videos with the FFmpeg of this computer, so that no tools have to be downloaded.
class AddVideosTest : public TestWorld {
protected:
    AddVideosTest() {
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        AllowCommonFields();
        Macros::Init();
        UseVideoTools();
        batch_->Change([](BatchFields& f) {
            f.Type = BatchType::Video;
            f.Status = BatchStatus::Ready;
        });
        Dbs::Batches().AddOrUpdate(batch_);
    }

    ~AddVideosTest() override { Macros::Close(); }

    QString MakeVideoWithSound(const QString& name, const QString& seconds) {
        const QStringList arguments = {"-v", "error", "-f", "lavfi", "-i", "color=red:size=640x360:rate=25",
                                       "-f", "lavfi", "-i", "sine"};
        const int result = QProcess::execute("ffmpeg", arguments + QStringList{"-t", seconds, GetTempPath(name)});
        EXPECT_EQ(result, 0);
        return GetTempPath(name);
    }

    /// Makes a file with these arguments of FFmpeg. Returns its path.
    QString MakeWithFfmpeg(const QString& arguments, const QString& name) {
        EXPECT_EQ(QProcess::execute("ffmpeg", ("-v error " + arguments).split(' ') << GetTempPath(name)), 0);
        return GetTempPath(name);
    }

    void Import(const QString& path) { WaitFor(Macros::AddAssets().ImportAsync(batch_, {path})); }

    /// Adds a video of four seconds, with 25 frames per second.
    std::shared_ptr<Asset> AddVideo() {
        Import(MakeVideoWithSound("red.mp4", "4"));
        return Dbs::Assets().AsList().at(0);
    }

    /// Imports each video separately. Returns false if all imports together need more than this time of the clock.
    [[nodiscard]] bool ImportAllWithin(int totalSeconds, ManualClock& clock, const QStringList& paths) {
        std::vector<Task<>> imports;
        for (const QString& path : paths)
            imports.push_back(Macros::AddAssets().ImportAsync(batch_, {path}));
        const qint64 end = clock.MonotonicMs() + totalSeconds * 1'000;
        return RunUntil([&] {
            if (clock.MonotonicMs() < end)
                clock.Advance(1'000);
            return std::ranges::all_of(imports, &Task<>::isReady);
        });
    }

    /// Makes the program forget that the video tools are installed.
    static void ForgetVideoTools() { Singletons::DestroyAll(); }

    /// Deletes one of the installed video tools.
    static void DeleteTool(const QString& name) {
        ASSERT_TRUE(QFile::remove(Env::DataPathRuntime() + '/' + name));
        // Make the program check again which tools are installed.
        ForgetVideoTools();
        Singleton<RuntimeItems>::Instance().ScanFolder();
    }

    /// Replaces the file of a video. Returns the result in the history.
    static QString Replace(const Asset& asset, const QString& path, const std::function<void()>& doMeanwhile = {}) {
        Macros::ReImportAsset().Request(asset.ID(), path);
        if (doMeanwhile)
            doMeanwhile();
        EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        return Dbs::History().AsList().back()->Result;
    }

    /// Returns the colour in the middle of the asset's preview.
    static QColor GetPreviewColor(const Asset& asset) {
        const QImage preview(asset.LargeThumbFilePath());
        return preview.pixelColor(preview.rect().center());
    }

    std::shared_ptr<Batch> batch_ = std::make_shared<Batch>();
};

} // namespace

TEST_F(AddVideosTest, AnAddedVideoHasThePropertiesOfItsFile) {
    Import(MakeVideoWithSound("red.mp4", "4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto& asset = **Dbs::Assets().begin();
    EXPECT_EQ(asset.ClipLength() / DateTime::TicksPerSecond, 4) << "the length in seconds is wrong";
    EXPECT_EQ(std::pair(asset.ImageWidth(), asset.ImageHeight()), std::pair(640, 360));
    EXPECT_EQ(asset.VideoFramerate(), 25);
    EXPECT_TRUE(asset.Audio());
    EXPECT_EQ(asset.FileHash().size(), 16) << "the asset doesn't have the MD5 digest of its file";
}

TEST_F(AddVideosTest, ThePreviewOfAnAddedVideoShowsTheFrameAfterThreeQuartersOfItsLength) {
    Import(MakeVideoWithSound("red.mp4", "4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto& asset = **Dbs::Assets().begin();
    EXPECT_EQ(asset.PosterTimecodeAsSpan(), 3'000) << "the time in milliseconds is wrong";
    EXPECT_EQ(QImage(asset.LargeThumbFilePath()).size(), QSize(800, 450));
    EXPECT_GT(GetPreviewColor(asset).red(), 200) << "the preview isn't red like the video";
}

TEST_F(AddVideosTest, APosterTimecodeBehindTheEndOfTheVideoIsReported) {
    Dbs::Admin().Change([](AdminFields& f) {
        for (auto& [type, rules] : f.FieldRestrictions.ByType)
            rules.Fields[FieldDef::PosterTimecode] = {};
    });
    QFile sheet(GetTempPath("sheet.csv"));
    ASSERT_TRUE(sheet.open(QFile::WriteOnly) && sheet.write("FileName,PosterTimecode\nred,00:00:50\nblue,00:00:02"));
    sheet.close();
    WaitFor(Macros::AddAssets().ImportAsync(
        batch_, {sheet.fileName(), MakeVideoWithSound("red.mp4", "4"), MakeVideoWithSound("blue.mp4", "4")}));
    EXPECT_EQ(Dbs::Assets().Count(), 2);
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].endsWith("• sheet.csv: Invalid value for PosterTimecode: 00:00:50 > 00:00:04:00"))
        << Platform().alerts[0].toStdString();
}

TEST_F(AddVideosTest, AVideoOfLessThanASecondIsRefused) {
    Import(MakeVideoWithSound("short.mp4", "0.5"));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_TRUE(Platform().alerts.value(0).contains("The video is too short"));
}

TEST_F(AddVideosTest, AFileThatOnlyHasTheNameOfAVideoIsRefused) {
    QFile text(GetTempPath("text.mov"));
    ASSERT_TRUE(text.open(QFile::WriteOnly) && text.write("no video"));
    text.close();
    Import(text.fileName());
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("text.mov: " + Env::rsc(Phrase::VideoDamaged)));
    EXPECT_TRUE(Dbs::History().AsList().back()->Failed);
}

TEST_F(AddVideosTest, AFileThatOnlyHasSoundIsRefused) {
    Import(MakeWithFfmpeg("-f lavfi -i sine=d=2", "song.mp4"));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("song.mp4: " + Env::rsc(Phrase::VideoWithoutPicture)));
}

TEST_F(AddVideosTest, ASongWithACoverPictureIsRefused) {
    // In the file, the cover is a video of a single frame.
    const QString cover = "-f lavfi -i color=d=0.04 -c:v mjpeg -disposition:v attached_pic";
    Import(MakeWithFfmpeg("-f lavfi -i sine=d=2 " + cover, "album.mp4"));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_TRUE(Platform().alerts.value(0).endsWith("album.mp4: " + Env::rsc(Phrase::VideoWithoutPicture)));
}

TEST_F(AddVideosTest, AnIncompleteVideoIsRefusedWhateverItsFormat) {
    // These formats have the index of their frames in different places. So each shows in another way that it was cut.
    const struct {
        const char* fileName;
        const char* ffmpegFlags;
    } formats[] = {
        {.fileName = "index behind the frames.mp4", .ffmpegFlags = "+write_colr"},
        {.fileName = "index before the frames.mp4", .ffmpegFlags = "+faststart"},
        {.fileName = "many fragments with an index each.mp4", .ffmpegFlags = "+frag_keyframe+empty_moov"},
        {.fileName = "many fragments.mov", .ffmpegFlags = "+frag_keyframe+empty_moov+default_base_moof"},
    };

    const QString source = MakeVideoWithSound("source.mp4", "4");
    int assetCount = 0;
    for (const auto& [fileName, ffmpegFlags] : formats) {
        SCOPED_TRACE(fileName);
        const QString path = GetTempPath(fileName);
        ASSERT_EQ(
            QProcess::execute("ffmpeg", {"-v", "error", "-i", source, "-c", "copy", "-movflags", ffmpegFlags, path}),
            0);
        Import(path);
        EXPECT_EQ(Dbs::Assets().Count(), ++assetCount) << "the complete video wasn't added";

        QFile file(path);
        ASSERT_TRUE(file.resize(file.size() * 2 / 3));
        Platform().alerts.clear();
        Import(path);
        EXPECT_EQ(Dbs::Assets().Count(), assetCount) << "the incomplete video was added";
        EXPECT_TRUE(Platform().alerts.value(0).endsWith(Env::rsc(Phrase::FileIncompleteOrBeingWritten)));
    }
}

TEST_F(AddVideosTest, AVideoThatIsStillBeingWrittenIsCalledIncomplete) {
    // Many programs write the index of the frames last. Until then, the file says that the frames have 0 bytes.
    QFile video(GetTempPath("export.mp4"));
    ASSERT_TRUE(video.open(QFile::WriteOnly));
    video.write(QByteArray("\0\0\0\x10"
                           "ftypisom\0\0\2\0"
                           "\0\0\0\0"
                           "mdat",
                           24)
                + QByteArray(1000, 'x'));
    video.close();
    Import(video.fileName());
    EXPECT_TRUE(Platform().alerts.value(0).endsWith(Env::rsc(Phrase::FileIncompleteOrBeingWritten)));
}

TEST_F(AddVideosTest, AVideoWhoseSoundIsLongerThanItsPictureGetsAPreview) {
    // The preview shows the frame after three quarters of the video. After three quarters of this sound, there is no
    // picture any more.
    Import(MakeWithFfmpeg("-f lavfi -i color=red:s=640x360:r=30:d=4 -f lavfi -i sine=d=6", "long sound.mp4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().at(0);
    EXPECT_EQ(asset->PosterTimecode(), "00:00:03:00");
    EXPECT_TRUE(asset->ThumbsExist());
}

TEST_F(AddVideosTest, AnAddedVideoIsNotCopiedIfTheUserHasSwitchedCopiesOff) {
    Dbs::Admin().SetCopyFileOnImport(BatchType::Video, false);
    Import(MakeVideoWithSound("red.mp4", "2"));
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    const QDir copies(Img::GetFilePathForImgSize(ImgSize::Full));
    EXPECT_TRUE(copies.isEmpty());
}

TEST_F(AddVideosTest, IfVideoToolsAreMissingOnlyTheFirstOfTwoImportsWaitsForThem) {
    // If the video tools are missing, an import waits up to 30 seconds for their download. The second import begins
    // after that, and must fail immediately. Otherwise, both would need a minute.
    const QStringList films = {MakeVideoWithSound("red.mp4", "2"), MakeVideoWithSound("blue.mp4", "2")};
    ForgetVideoTools();
    ManualClock clock;
    constexpr int MaxSecondsOfOneImport = 30;
    EXPECT_TRUE(ImportAllWithin(MaxSecondsOfOneImport, clock, films)) << "the second import has waited, too";
    // One alert is enough for both imports, because they fail for the same reason.
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::VideoToolsNotReadyYet)));
    EXPECT_EQ(Dbs::History().AsList().size(), 2) << "the history doesn't have an entry for each import";
}

TEST_F(AddVideosTest, AnImportThatIsCancelledShowsNoAlertAboutMissingVideoTools) {
    // If the video tools are missing, an import waits for their download. When it is cancelled, the tools are still
    // missing, but the user needn't know that.
    const QString film = MakeVideoWithSound("red.mp4", "2");
    ForgetVideoTools();
    auto cancelled = Macros::AddAssets().ImportAsync(batch_, {film});
    Macros::AddAssets().Cancel();
    WaitFor(std::move(cancelled));
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(AddVideosTest, AVideoThatFailedForLackOfToolsCanBeAddedWhenTheyAreInstalled) {
    const QString film = MakeVideoWithSound("red.mp4", "2");
    // The program waits up to 30 seconds for the tools.
    constexpr int MaxSeconds = 30;
    ForgetVideoTools();
    ManualClock clock;
    EXPECT_TRUE(ImportAllWithin(MaxSeconds, clock, {film}));
    EXPECT_EQ(Dbs::Assets().Count(), 0);

    UseVideoTools();
    EXPECT_TRUE(ImportAllWithin(MaxSeconds, clock, {film}));
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the earlier failure has prevented the import";
}

TEST_F(AddVideosTest, MissingVideoToolsAreDownloadedWhenAVideoIsAdded) {
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    // The program only downloads the tools for users who may upload videos.
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    DeleteTool("ffmpeg-1");
    DeleteTool("ffprobe-1");
    Import(MakeVideoWithSound("red.mp4", "2"));
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the video can't be added without the tools";
}

TEST_F(AddVideosTest, IfOnlyTheToolForPreviewsIsMissingAnImportDownloadsIt) {
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    // The program only downloads the tools for users who may upload videos.
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    DeleteTool("ffmpeg-1");
    Import(MakeVideoWithSound("red.mp4", "2"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_GT(GetPreviewColor(*Dbs::Assets().AsList().at(0)).red(), 200) << "the video has no preview";
}

TEST_F(AddVideosTest, IfOnlyTheToolForPreviewsIsMissingTheReplacementOfAVideoDownloadsIt) {
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    // The program only downloads the tools for users who may upload videos.
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    Import(MakeVideoWithSound("red.mp4", "2"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().at(0);

    DeleteTool("ffmpeg-1");
    MakeVideo(GetTempPath("blue.mp4"), 2, "blue", "blue");
    Replace(*asset, GetTempPath("blue.mp4"));
    EXPECT_GT(GetPreviewColor(*asset).blue(), 200) << "the preview doesn't show the new video";
}

TEST_F(AddVideosTest, IfTheToolThatReadsVideosCannotRunTheAlertSaysSo) {
    // Otherwise, the user would believe that the video is damaged.
    const QString film = MakeVideoWithSound("red.mp4", "2");
    const QString tool = Env::DataPathRuntime() + "/ffprobe-1";
    const std::pair<const char*, QByteArray> badTools[] = {
        {"a file that is no program", "no program"},
        {"a program that lacks a library", "#!/bin/sh\nexit 127"},
    };
    for (const auto& [label, contents] : badTools) {
        Platform().alerts.clear();
        QFile::remove(tool);
        QFile file(tool);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(contents) > 0);
        file.close();
        Util::MakeExecutable(tool);
        Import(film);
        EXPECT_TRUE(Platform().alerts.value(0).endsWith(Env::rsc(Phrase::VideoToolNotStarted))) << label;
    }
}

TEST_F(AddVideosTest, ThePreviewHasTheShapeInWhichPlayersShowTheVideo) {
    // These 480 by 360 pixels are wider than they are high, so players show a picture of 16:9 and not of 4:3.
    Import(MakeWithFfmpeg("-f lavfi -i color=red:s=480x360:d=2 -aspect 16:9", "wide.mp4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(QImage(Dbs::Assets().AsList().at(0)->LargeThumbFilePath()).size(), QSize(800, 450));
}

TEST_F(AddVideosTest, AVideoOfLessThanASecondCannotReplaceAnother) {
    Import(MakeVideoWithSound("red.mp4", "2"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const QString result = Replace(*Dbs::Assets().AsList().at(0), MakeVideoWithSound("short.mp4", "0.5"));
    EXPECT_TRUE(result.startsWith("The new video is too short")) << result.toStdString();
    EXPECT_EQ(CountEvents(AppEvent::ReimportFailed), 0)
        << "the user's mistake was reported to our backend like a fault of the program";
}

TEST_F(AddVideosTest, AnEditThatIsMadeDuringTheReplacementOfAVideoStays) {
    Import(MakeVideoWithSound("red.mp4", "2"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().at(0);
    const auto replaceWhileUserSetsFrameSize = [&](const QString& newFile, const QString& frameSize) {
        return Replace(*asset, newFile,
                       [&] { asset->Change([&](AssetFields& f) { f.Video.Edit().FrameSize = frameSize; }); });
    };
    const QString threeSeconds = "3", halfASecond = "0.5";
    EXPECT_EQ(replaceWhileUserSetsFrameSize(MakeVideoWithSound("long.mp4", threeSeconds), "4K"), "File replaced");
    EXPECT_EQ(asset->FrameSize(), "4K");

    // This video is too short, so the old file stays.
    replaceWhileUserSetsFrameSize(MakeVideoWithSound("short.mp4", halfASecond), "8K");
    EXPECT_EQ(asset->FrameSize(), "8K");
}

TEST_F(AddVideosTest, TheNoteAfterAReplacementSaysIfTheVideoHasAnotherPosterFrame) {
    // The program chooses the frame after three quarters of the video.
    Import(MakeVideoWithSound("red.mp4", "4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().at(0);
    Platform().notes.clear();
    Replace(*asset, MakeVideoWithSound("same length.mp4", "4"));
    Replace(*asset, MakeVideoWithSound("long.mp4", "8"));
    EXPECT_EQ(Platform().notes, QStringList({"File replaced with same length.mp4",
                                             "File replaced with long.mp4 · Poster timecode: 00:00:06:00"}));
}

TEST_F(AddVideosTest, AReplacedVideoKeepsItsPosterFrameEvenIfTheFrameRateChanges) {
    const auto video = AddVideo();
    video->SetPosterTimecode("00:00:02:10");
    // The new video is red, but blue between 1 and 3 seconds after its start. It has 50 frames per second, and the old
    // video had 25. A timecode ends with the number of the frame within its second, so frame 10 becomes frame 20.
    const QString color = "-f lavfi -i color=%1:s=640x360:r=50:d=%2 ";
    const QString mostlyRed = MakeWithFfmpeg(color.arg("red").arg(1) + color.arg("blue").arg(2)
                                                 + color.arg("red").arg(5) + "-filter_complex concat=n=3",
                                             "mostly red.mp4");
    Platform().notes.clear();
    Replace(*video, mostlyRed);
    EXPECT_EQ(video->PosterTimecode(), "00:00:02:20");
    EXPECT_GT(GetPreviewColor(*video).blue(), 200) << "the preview doesn't show the poster frame";
    EXPECT_EQ(Platform().notes, QStringList("File replaced with mostly red.mp4"))
        << "the note mentions a new poster frame, although it is still the same";
}

TEST_F(AddVideosTest, IfAReplacedVideoEndsBeforeItsPosterFrameTheProgramChoosesAnother) {
    const auto video = AddVideo();
    video->SetPosterTimecode("00:00:02:10");
    Replace(*video, MakeVideoWithSound("short.mp4", "1.6"));
    // The program always chooses the frame after three quarters of a video. Here, this is after 1.2 seconds.
    EXPECT_EQ(video->PosterTimecode(), "00:00:01:05");
}

TEST_F(AddVideosTest, APosterFrameThatTheUserChoosesWhileTheVideoIsReplacedIsKept) {
    const auto video = AddVideo();
    Replace(*video, MakeVideoWithSound("new.mp4", "4"), [&] { video->SetPosterTimecode("00:00:02:10"); });
    EXPECT_EQ(video->PosterTimecode(), "00:00:02:10");
}

TEST_F(AddVideosTest, TheUserIsAskedIfTheNewFileMayBeAClipFromAnotherMemoryCard) {
    const struct {
        const char* name;
        /// When the clip was recorded. Empty if a program has removed the time.
        QString time;
        bool isAsked;
    } cases[] = {
        {.name = "other time.mp4", .time = "12:00:01", .isAsked = true},
        {.name = "no time.mp4", .time = "", .isAsked = true},
        {.name = "same time.mp4", .time = "12:00:00", .isAsked = false},
    };

    const auto makeClip = [this](const QString& color, const QString& time, const QString& name) {
        const QString metadata = time.isEmpty() ? QString() : " -metadata creation_time=2024-05-31T" + time + 'Z';
        return MakeWithFfmpeg("-f lavfi -i color=" + color + ":s=640x360:d=2" + metadata, "DCIM/" + name);
    };

    ASSERT_TRUE(QDir().mkpath(GetTempPath("DCIM")));
    Import(makeClip("red", "12:00:00", "added.mp4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto video = Dbs::Assets().AsList().at(0);
    for (const auto& [name, time, isAsked] : cases) {
        Platform().questions.clear();
        // The user cancels, so that the next case begins with the same video.
        Replace(*video, makeClip("blue", time, name));
        EXPECT_EQ(Platform().questions.size(), isAsked) << name;
    }

    const auto time = video->Data().File.TakenAt;
    Platform().answers = {true};
    Replace(*video, makeClip("green", "", "cut.mp4"));
    EXPECT_EQ(video->FileOrigName(), "cut.mp4");
    EXPECT_EQ(video->Data().File.TakenAt, time) << "the next cut would look like a clip from another card";
}

TEST_F(AddVideosTest, AVideoThatIsReplacedByASilentOneLosesItsSoundProperties) {
    Import(MakeVideoWithSound("loud.mp4", "2"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().at(0);
    ASSERT_FALSE(asset->AudioCodec().isEmpty());
    Replace(*asset, MakeWithFfmpeg("-f lavfi -i color=red:s=640x360:d=2", "silent.mp4"));
    EXPECT_EQ(asset->AudioCodec(), "");
    EXPECT_FALSE(asset->Audio());
}

} // namespace Velmora
