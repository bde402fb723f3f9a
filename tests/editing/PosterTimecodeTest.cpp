#include "catalogue/Assets.h"
#include "operations/Macro_GenerateThumbs.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "support/SampleVideo.h"
#include "support/TestWorld.h"
#include "undo/UndoAssetPosterTimecode.h"
#include "undo/UndoHandler.h"

#include <QFileInfo>
#include <QImage>

namespace Velmora {

namespace {

class PosterTimecodeTest : public TestWorld {
protected:
    PosterTimecodeTest() {
        Env::Init(Env::Current().AccountDirName);
        WaitFor(Dbs::UnpersistFromFileAsync());
        Macros::Init();
        UseVideoTools();
        MakeVideo(GetTempPath("film.mp4"), 4, "red", "blue");
        film_ = AddVideo(GetTempPath("film.mp4"));
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions.ByType[film_->APIType()].Fields[FieldDef::PosterTimecode] = {};
        });
    }

    ~PosterTimecodeTest() override { Macros::Close(); }

    static std::shared_ptr<Asset> AddVideo(const QString& path) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.Type = AssetType::Video;
            f.FileOrigPath = path;
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    void Choose(const std::shared_ptr<Asset>& video, qint64 timecode) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetPosterTimecode>(AssetList{video}, timecode));
    }

    /// The colour of the picture, once all are made.
    QString ColorOf(const std::shared_ptr<Asset>& video) {
        EXPECT_TRUE(RunUntil([] { return !Macros::GenerateThumbs().Running(); }));
        const QImage picture(video->LargeThumbFilePath());
        if (picture.isNull())
            return {};
        const QColor color = picture.pixelColor(picture.rect().center());
        return color.red() > 200 ? "red" : color.blue() > 200 ? "blue" : color.name();
    }

    std::shared_ptr<Asset> film_;
};

TEST_F(PosterTimecodeTest, ChoosingAPosterFrameUpdatesThePreviewAndUndoRestoresIt) {
    Choose(film_, 1'000);
    EXPECT_EQ(ColorOf(film_), "red");
    EXPECT_EQ(Platform().invalidatedAssetIDs.back(), film_->ID());
    // The first frame is still being made when the next one is chosen.
    Choose(film_, 1'500);
    Choose(film_, 3'000);
    EXPECT_EQ(ColorOf(film_), "blue");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    Dbs::UndoHandler().Undo();
    EXPECT_EQ(film_->PosterTimecodeAsSpan(), std::nullopt);
    EXPECT_EQ(ColorOf(film_), "red");
    EXPECT_EQ(Dbs::UndoHandler().RedoCount(), 1) << "making pictures ends no history";
    EXPECT_TRUE(Events().empty());
}

TEST_F(PosterTimecodeTest, IfAVideoIsReplacedMeanwhileThePreviewShowsTheNewFile) {
    Choose(film_, 1'000);
    MakeVideo(GetTempPath("new.mp4"), 4, "blue", "blue");
    film_->Change([&](AssetFields& f) {
        f.FileOrigPath = GetTempPath("new.mp4");
        f.FileHash = "new";
    });
    EXPECT_EQ(ColorOf(film_), "blue");
}

TEST_F(PosterTimecodeTest, AnotherVideoWithTheSamePathDoesntChangeThePreview) {
    film_->SetFileSize(QFileInfo(film_->FileOrigPath()).size());
    film_->SetFileHash(Util::CalcMD5FileHash(film_->FileOrigPath()));
    Choose(film_, 1'000);
    ASSERT_EQ(ColorOf(film_), "red");
    ASSERT_TRUE(QFile::remove(film_->FileOrigPath()));
    MakeVideo(film_->FileOrigPath(), 5, "blue", "blue");
    Choose(film_, 1'500);
    EXPECT_EQ(ColorOf(film_), "red");
}

TEST_F(PosterTimecodeTest, AMissingVideoIsReportedAndOtherPreviewsAreStillMade) {
    const auto lost = AddVideo(GetTempPath("lost.mp4"));
    const auto removed = AddVideo(GetTempPath("film.mp4"));
    Choose(film_, 1'000);
    ColorOf(film_);
    for (const auto& video : {lost, removed, film_})
        Macros::GenerateThumbs().Request(*video);
    Dbs::Assets().Remove(removed);
    film_->SetPosterTimecodeAsSpan(3'000);
    EXPECT_EQ(ColorOf(film_), "blue");
    EXPECT_EQ(Events(), std::vector{AppEvent::VideoThumbNotMade});
    EXPECT_EQ(lost->UpdatedAt(), std::nullopt);
}

} // namespace

} // namespace Velmora
