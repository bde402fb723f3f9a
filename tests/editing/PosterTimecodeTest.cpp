/*
 * Checks that the preview picture of a video follows the chosen frame, also after undo, a change
 * of file or a failure. The previews are made in the background from small videos whose colour
 * tells which file and which half a picture comes from. A test therefore makes its changes first
 * and then calls GetPreviewColor, which waits for the work to finish before it reads the picture.
 */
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

/// The test video is red in its first half and blue in the second one.
constexpr int VideoSeconds = 4;
/// Positions in the test video, in milliseconds.
constexpr qint64 RedFrame = 1'000, NextRedFrame = 1'500, BlueFrame = 3'000;

class PosterTimecodeTest : public TestWorld {
protected:
    PosterTimecodeTest() {
        Env::Init(Env::Current().AccountDirName);
        // Loading is asynchronous, so it has to finish before the test adds its own assets.
        WaitFor(Dbs::UnpersistFromFileAsync());
        Macros::Init();
        UseVideoTools();
        MakeVideo(GetTempPath("film.mp4"), VideoSeconds, "red", "blue");
        film_ = AddVideo(GetTempPath("film.mp4"));
        // Clears the restrictions on the poster timecode for this type of asset. The type is read
        // from film_, so the video must have been added before.
        Dbs::Admin().Change([&](AdminFields& f) {
            f.FieldRestrictions.ByType[film_->APIType()].Fields[FieldDef::PosterTimecode] = {};
        });
    }

    ~PosterTimecodeTest() override { Macros::Close(); }

    // The file isn't opened here, so the path may also lead to a file that doesn't exist.
    static std::shared_ptr<Asset> AddVideo(const QString& path) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.Type = AssetType::Video;
            f.FileOrigPath = path;
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    // Goes through the undo handler, so that the choice can be undone like one made by the user.
    void ChoosePosterFrame(const std::shared_ptr<Asset>& video, qint64 timecode) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetPosterTimecode>(AssetList{video}, timecode));
    }

    /// Waits until all previews are made, and returns the colour of this video's preview. Empty if the video has none.
    QString GetPreviewColor(const std::shared_ptr<Asset>& video) {
        EXPECT_TRUE(RunUntil([] { return !Macros::GenerateThumbs().Running(); }));
        const QImage picture(video->LargeThumbFilePath());
        if (picture.isNull())
            return {};
        // Compression shifts colours a little, so the middle pixel only has to be clearly red or
        // blue. For anything else, the colour's name appears in the failed comparison.
        const QColor color = picture.pixelColor(picture.rect().center());
        return color.red() > 200 ? "red" : color.blue() > 200 ? "blue" : color.name();
    }

    std::shared_ptr<Asset> film_;
};

TEST_F(PosterTimecodeTest, ThePreviewOfAVideoShowsTheFrameThatTheUserHasChosen) {
    ChoosePosterFrame(film_, RedFrame);
    EXPECT_EQ(GetPreviewColor(film_), "red");
    EXPECT_EQ(Platform().invalidatedAssetIDs.back(), film_->ID()) << "lists still show the old preview";
    ChoosePosterFrame(film_, BlueFrame);
    EXPECT_EQ(GetPreviewColor(film_), "blue");
}

TEST_F(PosterTimecodeTest, OneUndoRevertsSuccessiveChoicesOfAFrameAndRestoresThePreview) {
    // While the preview of the first frame is being made, the user chooses another one.
    ChoosePosterFrame(film_, RedFrame);
    ChoosePosterFrame(film_, BlueFrame);
    EXPECT_EQ(GetPreviewColor(film_), "blue");
    // Both choices concern the same video and must merge into one step.
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    Dbs::UndoHandler().Undo();
    // Undo leads back to having no chosen frame at all, not to the first choice. The preview then
    // comes from the red beginning.
    EXPECT_EQ(film_->PosterTimecodeAsSpan(), std::nullopt);
    EXPECT_EQ(GetPreviewColor(film_), "red") << "the preview doesn't show the beginning of the video again";
    EXPECT_EQ(Dbs::UndoHandler().RedoCount(), 1) << "making previews has deleted the history";
    EXPECT_TRUE(Events().empty()) << "the program has reported a failure";
}

TEST_F(PosterTimecodeTest, IfAVideoIsReplacedWhileItsPreviewIsMadeThePreviewShowsTheNewFile) {
    ChoosePosterFrame(film_, RedFrame);
    MakeVideo(GetTempPath("new.mp4"), VideoSeconds, "blue", "blue");
    // If the first preview were already finished, the replacement would no longer happen during
    // the work and the test would prove nothing.
    ASSERT_TRUE(Macros::GenerateThumbs().Running()) << "the preview of the old file should not be finished yet";
    film_->Change([&](AssetFields& f) {
        f.FileOrigPath = GetTempPath("new.mp4");
        // The fingerprint changes together with the path, so the new file counts as the asset's
        // own.
        f.File = {FileFingerprint::Read(GetTempPath("new.mp4"))};
    });
    EXPECT_EQ(GetPreviewColor(film_), "blue");
}

TEST_F(PosterTimecodeTest, ThePreviewIsNotMadeFromAnotherVideoWithTheSamePath) {
    // Stores the fingerprint of the red file, with which a later file at this path can be
    // compared.
    film_->Change([](AssetFields& f) { f.File = {FileFingerprint::Read(f.FileOrigPath)}; });
    ChoosePosterFrame(film_, RedFrame);
    ASSERT_EQ(GetPreviewColor(film_), "red");
    // Cameras use the same file names again on another memory card. The size and hash show that this blue video is
    // another one.
    ASSERT_TRUE(QFile::remove(film_->FileOrigPath()));
    MakeVideo(film_->FileOrigPath(), VideoSeconds + 1, "blue", "blue");
    // A position other than the first one asks for a new preview. The file is now blue throughout,
    // so red can only be the old picture that was kept.
    ChoosePosterFrame(film_, NextRedFrame);
    EXPECT_EQ(GetPreviewColor(film_), "red") << "the preview shows the other video";
}

TEST_F(PosterTimecodeTest, AMissingVideoIsReportedAndOtherPreviewsAreStillMade) {
    ChoosePosterFrame(film_, RedFrame);
    ASSERT_EQ(GetPreviewColor(film_), "red");
    film_->SetPosterTimecodeAsSpan(BlueFrame);
    // Two different obstacles come before the good video: a file that doesn't exist, and an asset
    // that is removed after its preview was requested.
    const auto withoutFile = AddVideo(GetTempPath("lost.mp4")), removedAsset = AddVideo(GetTempPath("film.mp4"));
    // The program makes these previews one after the other.
    for (const auto& video : {withoutFile, removedAsset, film_})
        Macros::GenerateThumbs().Request(*video);
    Dbs::Assets().Remove(removedAsset);
    // film_ was requested last, so blue shows that the work went on after both obstacles.
    EXPECT_EQ(GetPreviewColor(film_), "blue") << "the last preview wasn't made";
    // Exactly one event is expected: the missing file is reported once, and the removed asset not
    // at all.
    EXPECT_EQ(Events(), std::vector{AppEvent::VideoThumbNotMade}) << "not only the missing file was reported";
    EXPECT_EQ(withoutFile->UpdatedAt(), std::nullopt) << "an asset without a new preview was changed";
}

} // namespace

} // namespace Velmora
