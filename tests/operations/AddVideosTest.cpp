#include "StandIn/AgencyServer.h"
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

    void Import(const QString& path) { WaitFor(Macros::AddAssets().ImportAsync(batch_, {path})); }

    std::shared_ptr<Batch> batch_ = std::make_shared<Batch>();
};

} // namespace

TEST_F(AddVideosTest, AnAddedVideoHasItsPropertiesAndAPreview) {
    Import(MakeVideoWithSound("red.mp4", "4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto& asset = **Dbs::Assets().begin();
    EXPECT_EQ(asset.ClipLength() / DateTime::TicksPerSecond, 4);
    EXPECT_EQ(std::pair(asset.ImageWidth(), asset.ImageHeight()), std::pair(640, 360));
    EXPECT_EQ(asset.Data().Video->VideoFramerate, 25);
    EXPECT_TRUE(asset.Data().Has(AssetFlag::Audio));
    EXPECT_EQ(asset.PosterTimecodeAsSpan(), 3'000);
    EXPECT_EQ(asset.FileHash().size(), 16);
    const QImage thumb(asset.LargeThumbFilePath());
    EXPECT_EQ(thumb.size(), QSize(800, 450));
    EXPECT_GT(thumb.pixelColor(400, 200).red(), 200);
}

TEST_F(AddVideosTest, ShortVideosAndOtherFilesAreRefused) {
    Import(MakeVideoWithSound("short.mp4", "0.5"));
    EXPECT_TRUE(Platform().alerts.back().contains("The video is too short"));
    QFile text(GetTempPath("text.mov"));
    ASSERT_TRUE(text.open(QFile::WriteOnly) && text.write("no video"));
    text.close();
    Import(text.fileName());
    EXPECT_TRUE(Platform().alerts.back().endsWith("text.mov: " + Env::rsc(Phrase::VideoDamaged)));
    EXPECT_TRUE(Dbs::History().AsList().back()->Failed);
    ASSERT_EQ(QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "sine=d=2", GetTempPath("song.mp4")}),
              0);
    Import(GetTempPath("song.mp4"));
    EXPECT_TRUE(Platform().alerts.back().endsWith(Env::rsc(Phrase::VideoWithoutPicture)));
    const QString withCover =
        "-v error -f lavfi -i sine=d=2 -f lavfi -i color=d=0.04 -c:v mjpeg -disposition:v attached_pic";
    ASSERT_EQ(QProcess::execute("ffmpeg", withCover.split(' ') << GetTempPath("album.mp4")), 0);
    Import(GetTempPath("album.mp4"));
    EXPECT_TRUE(Platform().alerts.back().endsWith("album.mp4: " + Env::rsc(Phrase::VideoWithoutPicture)));
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

TEST_F(AddVideosTest, AnIncompleteVideoIsRefusedWhateverItsFormat) {
    MakeVideoWithSound("whole.mp4", "4");

    const struct {
        const char* name;
        const char* flags;
    } cases[] = {
        {"index behind.mp4", "+write_colr"},
        {"index in front.mp4", "+faststart"},
        {"fragments.mp4", "+frag_keyframe+empty_moov"},
        {"fragments.mov", "+frag_keyframe+empty_moov+default_base_moof"},
    };

    int assetCount = 0;
    for (const auto& [name, flags] : cases) {
        ASSERT_EQ(QProcess::execute("ffmpeg", {"-v", "error", "-i", GetTempPath("whole.mp4"), "-c", "copy", "-movflags",
                                               flags, GetTempPath(name)}),
                  0);
        Import(GetTempPath(name));
        EXPECT_EQ(Dbs::Assets().Count(), ++assetCount) << "the whole video wasn't added: " << name;
        // Cut off the last third of the file.
        QFile file(GetTempPath(name));
        ASSERT_TRUE(file.resize(file.size() * 2 / 3));
        Import(GetTempPath(name));
        EXPECT_EQ(Dbs::Assets().Count(), assetCount) << "the incomplete video was added: " << name;
        EXPECT_TRUE(Platform().alerts.back().endsWith(Env::rsc(Phrase::VideoDamaged)));
    }
}

TEST_F(AddVideosTest, AVideoWhoseSoundIsLongerThanItsPictureGetsAPreview) {
    Dbs::Admin().SetCopyFileOnImport(BatchType::Video, false);
    ASSERT_EQ(QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "color=red:s=640x360:r=30:d=4", "-f",
                                           "lavfi", "-i", "sine=d=6", GetTempPath("long sound.mp4")}),
              0);
    Import(GetTempPath("long sound.mp4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().at(0);
    EXPECT_EQ(asset->PosterTimecode(), "00:00:03:00");
    EXPECT_TRUE(asset->ThumbsExist());
    EXPECT_TRUE(QDir(Img::GetFilePathForImgSize(ImgSize::Full)).isEmpty());
}

TEST_F(AddVideosTest, WithoutVideoToolsOneAlertAppearsAfterOneWait) {
    const QStringList films = {MakeVideoWithSound("red.mp4", "2"), MakeVideoWithSound("blue.mp4", "2")};
    Singletons::DestroyAll();
    constexpr qint64 MaxWaitMs = 30'000;
    ManualClock clock;
    const auto importBoth = [&] {
        const auto first = Macros::AddAssets().ImportAsync(batch_, {films[0]});
        const auto second = Macros::AddAssets().ImportAsync(batch_, {films[1]});
        const qint64 start = clock.MonotonicMs();
        EXPECT_TRUE(RunUntil([&] {
            if (clock.MonotonicMs() - start < MaxWaitMs)
                clock.Advance(1'000);
            return first.isReady() && second.isReady();
        }));
    };
    importBoth();
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::VideoToolsNotReadyYet)));
    EXPECT_EQ(Dbs::History().AsList().size(), 2);

    const auto waiting = Macros::AddAssets().ImportAsync(batch_, films);
    Macros::AddAssets().Cancel();
    EXPECT_TRUE(RunUntil([&] { return waiting.isReady(); }));
    EXPECT_EQ(Platform().alerts.size(), 1);

    UseVideoTools();
    importBoth();
    EXPECT_EQ(Dbs::Assets().Count(), 2);
}

TEST_F(AddVideosTest, MissingVideoToolsAreDownloadedWhenAVideoIsAdded) {
    AgencyServer agency;
    agency.RedirectClients();
    QDir(Env::DataPathRuntime()).removeRecursively();
    Env::CreateDataFoldersIfNotExists();
    Singletons::DestroyAll();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    Import(MakeVideoWithSound("red.mp4", "2"));
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(AddVideosTest, AVideoGetsItsPreviewEvenIfOneToolHasToBeDownloadedFirst) {
    AgencyServer agency;
    agency.RedirectClients();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    const auto deleteOneTool = [] {
        ASSERT_TRUE(QFile::remove(Env::DataPathRuntime() + "/ffmpeg-1"));
        Singletons::DestroyAll();
        Singleton<RuntimeItems>::Instance().ScanFolder();
    };
    MakeVideo(GetTempPath("red.mp4"), 2, "red", "red");
    MakeVideo(GetTempPath("blue.mp4"), 2, "blue", "blue");
    deleteOneTool();
    Import(GetTempPath("red.mp4"));
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().at(0);
    EXPECT_GT(QImage(asset->LargeThumbFilePath()).pixelColor(400, 200).red(), 200);
    deleteOneTool();
    Macros::ReImportAsset().Request(asset->ID(), GetTempPath("blue.mp4"));
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_GT(QImage(asset->LargeThumbFilePath()).pixelColor(400, 200).blue(), 200);
}

TEST_F(AddVideosTest, IfAToolCannotRunTheVideoIsNotReportedAsDamaged) {
    const QString film = MakeVideoWithSound("red.mp4", "2");
    const QString tool = Env::DataPathRuntime() + "/ffprobe-1";
    for (const QByteArray& contents : {"no program", "#!/bin/sh\nexit 127"}) {
        QFile::remove(tool);
        QFile file(tool);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(contents) > 0);
        file.close();
        Util::MakeExecutable(tool);
        Import(film);
        EXPECT_TRUE(Platform().alerts.back().endsWith(Env::rsc(Phrase::VideoToolNotStarted)));
    }
}

TEST_F(AddVideosTest, AVideoWithWidePixelsGetsAWidePreview) {
    const QStringList arguments = {"-v", "error", "-f", "lavfi", "-i", "color=red:s=480x360:d=2", "-aspect", "16:9"};
    ASSERT_EQ(QProcess::execute("ffmpeg", arguments + QStringList(GetTempPath("wide.mp4"))), 0);
    Import(GetTempPath("wide.mp4"));
    EXPECT_EQ(QImage(Dbs::Assets().AsList().at(0)->LargeThumbFilePath()).size(), QSize(800, 450));
}

TEST_F(AddVideosTest, AShortReplacementIsRefusedAndALongOneKeepsEditsThatWereMadeMeanwhile) {
    Import(MakeVideoWithSound("red.mp4", "2"));
    const auto asset = Dbs::Assets().AsList().at(0);
    const auto replace = [&](const QString& path) {
        Macros::ReImportAsset().Request(asset->ID(), path);
        asset->Change([](AssetFields& f) { f.Video.Edit().FrameSize += "+"; });
        EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        return Dbs::History().AsList().back()->Result;
    };
    const auto before = asset->Data().Video->FrameSize;
    EXPECT_TRUE(replace(MakeVideoWithSound("short.mp4", "0.5")).startsWith("The new video is too short"));
    EXPECT_EQ(CountEvents(AppEvent::ReimportFailed), 0);
    EXPECT_EQ(replace(MakeVideoWithSound("long.mp4", "3")), "File replaced");
    EXPECT_EQ(asset->Data().Video->FrameSize, before + "++");
}

TEST_F(AddVideosTest, AVideoThatIsReplacedByASilentOneLosesItsSoundProperties) {
    Import(MakeVideoWithSound("loud.mp4", "2"));
    const auto asset = Dbs::Assets().AsList().at(0);
    ASSERT_FALSE(asset->Data().Video->AudioCodec.isEmpty());
    const QString silent = "-v error -f lavfi -i color=red:s=640x360:d=2";
    ASSERT_EQ(QProcess::execute("ffmpeg", silent.split(' ') << GetTempPath("silent.mp4")), 0);
    Macros::ReImportAsset().Request(asset->ID(), GetTempPath("silent.mp4"));
    ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(asset->Data().Video->AudioCodec, "");
    EXPECT_FALSE(asset->Data().Has(AssetFlag::Audio));
}

} // namespace Velmora
