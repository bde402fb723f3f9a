#include "editing/AssetThumbnails.h"

#include "appkit/NSImageView.h"
#include "appkit/NSLabel.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "runtime/Dbs.h"
#include "support/SampleVideo.h"

#include <QDir>
#include <QScrollBar>
#include <QSlider>

namespace Velmora {

namespace {

class AssetThumbnailsTest : public DesktopTest {
protected:
    AssetThumbnailsTest() {
        pane_.resize(400, 300);
        pane_.show();
        pane_.Thumbnail().Load();
    }

    static QString GetColorName(const QColor& color) {
        return color.red() > 200 && color.green() < 60    ? "red"
               : color.blue() > 200 && color.green() < 60 ? "blue"
               : color.green() > 100 && color.red() < 60  ? "green"
                                                          : "none";
    }

    /// Returns the colour that the pane shows at this position.
    QString GetColorAt(QPoint place) { return GetColorName(pane_.grab().toImage().pixelColor(place)); }

    QString GetPictureColor() { return GetColorAt(Find<NSImageView>(pane_, "thumbnail").geometry().center()); }

    bool WaitForColor(const QString& color) {
        return RunUntil([&] { return GetPictureColor() == color; });
    }

    QString MakePicture(const QString& name, const QColor& color, QSize size = {800, 533}) {
        QImage image(size, QImage::Format_RGB32);
        image.fill(color);
        EXPECT_TRUE(image.save(GetTempPath(name)));
        return GetTempPath(name);
    }

    /// Returns a video of ten seconds. Its first half is red, and its second half is blue. The picture that the program
    /// has cached for it is green.
    ThumbVM::Video MakeFilm() {
        UseVideoTools();
        MakeVideo(GetTempPath("film.mp4"), 10, "red", "blue");
        return {.path = GetTempPath("film.mp4"),
                .picturePath = MakePicture("cached.png", Qt::green),
                .duration = 10'000,
                .frameRate = 25};
    }

    void MakeRedAndBlueVideo() {
        UseVideoTools();
        for (const QString color : {"red", "blue"})
            MakeVideo(GetTempPath(color + ".mp4"), 2, color, color);
    }

    void ShowVideoOfColor(const QString& color) {
        pane_.Thumbnail().ShowVideo(
            {.path = GetTempPath(color + ".mp4"), .picturePath = {}, .duration = 2'000, .frameRate = 25});
    }

    /// Shows the pictures of several selected assets: a red one, a blue one, and a green one below them. Returns their
    /// assets.
    std::vector<std::shared_ptr<Asset>> ShowWallOfThreePictures() {
        std::vector<std::shared_ptr<Asset>> assets;
        for (const char* color : {"red", "blue", "green"}) {
            assets.push_back(Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true));
            QFile::rename(MakePicture("made.jpg", QColor(color), {800, 800}), assets.back()->LargeThumbFilePath());
        }
        // The wall leaves out an asset without a picture.
        auto selected = assets;
        selected.insert(selected.begin() + 1, Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true));
        pane_.resize(400, 400);
        pane_.PageSelector().SetSelectedIndex(1);
        pane_.Wall().SetItems(selected);
        pane_.SliderHandler().OnThumbCountChanged(4);
        EXPECT_TRUE(RunUntil([&] { return GetWallColors() == QStringList({"red", "blue", "green"}); }));
        return assets;
    }

    /// Returns the colours of the three pictures. If there is another picture in the corner below them, which should be
    /// empty, adds its colour.
    QStringList GetWallColors() {
        QStringList colors{GetColorAt({100, 100}), GetColorAt({300, 100}), GetColorAt({200, 300})};
        if (const QString corner = GetColorAt({50, 300}); corner != "none")
            colors << corner;
        return colors;
    }

    AssetThumbnails pane_;
};

TEST_F(AssetThumbnailsTest, ACachedPictureIsVisibleUntilTheFirstFrameOfAVideoIsRead) {
    // The first frame of the video is red, and the cached picture is green.
    const auto& slider = Find<QSlider>(pane_, "thumbnailSlider");
    EXPECT_FALSE(slider.isVisible());
    pane_.Thumbnail().ShowVideo(MakeFilm());
    EXPECT_EQ(GetPictureColor(), "green");
    EXPECT_TRUE(slider.isVisible());
    EXPECT_TRUE(WaitForColor("red"));
}

TEST_F(AssetThumbnailsTest, TheSliderChoosesThePosterFrameOfAVideo) {
    // The video is ten seconds long. Its first half is red, and its second half is blue.
    pane_.Thumbnail().ShowVideo(MakeFilm());
    EXPECT_TRUE(WaitForColor("red"));
    auto& slider = Find<QSlider>(pane_, "thumbnailSlider");
    std::vector<qint64> chosenMs;
    const Connection onChange =
        pane_.Thumbnail().TimecodeChanged.connect([&] { chosenMs.push_back(*pane_.Thumbnail().PosterTimecode()); });

    ScrollOver(slider);
    EXPECT_TRUE(chosenMs.empty()) << "the mouse wheel changed the poster frame";
    QTest::keyClick(&slider, Qt::Key_End);
    EXPECT_EQ(Find<NSLabel>(pane_, "thumbnailTimecode").text(), "00:00:09:20");
    QTest::keyClick(&slider, Qt::Key_Home);
    QTest::keyClick(&slider, Qt::Key_End);
    EXPECT_TRUE(WaitForColor("blue"));
    // A poster frame is at least 200 ms away from both ends of the video, where the picture is often black.
    EXPECT_EQ(chosenMs, (std::vector<qint64>{9'800, 200, 9'800}));
    QTest::keyClick(&slider, Qt::Key_Left);
    EXPECT_EQ(chosenMs.back(), 9'300) << "the left arrow key should go back by half a second";
}

TEST_F(AssetThumbnailsTest, TheLastFrameIsShownIfTheStoredPosterFrameIsAfterTheEndOfTheVideo) {
    // The first half of the video is red, and its second half is blue.
    auto film = MakeFilm();
    film.posterTimecode = film.duration + 2'000;
    int changes = 0;
    const Connection onChange = pane_.Thumbnail().TimecodeChanged.connect([&] { ++changes; });
    pane_.Thumbnail().ShowVideo(film);
    EXPECT_EQ(Find<NSLabel>(pane_, "thumbnailTimecode").text(), "00:00:10:00");
    const auto& slider = Find<QSlider>(pane_, "thumbnailSlider");
    EXPECT_EQ(slider.value(), slider.maximum());
    EXPECT_TRUE(WaitForColor("blue"));
    EXPECT_EQ(changes, 0) << "a new poster frame was reported, although the user had not moved the slider";
}

TEST_F(AssetThumbnailsTest, AFrameOfThePreviousVideoNeverAppears) {
    // Reading a frame takes a moment. The user selects the blue video before the frame of the red one is read.
    MakeRedAndBlueVideo();
    ShowVideoOfColor("red");
    ShowVideoOfColor("blue");
    EXPECT_TRUE(RunUntil([&] { return GetPictureColor() == "red" || GetPictureColor() == "blue"; }));
    EXPECT_EQ(GetPictureColor(), "blue");
}

TEST_F(AssetThumbnailsTest, AFrameOfThePreviousVideoNeverReplacesAPhoto) {
    // Reading a frame takes a moment. Each time, the user selects the green photo before the video's frame is read.
    MakeRedAndBlueVideo();
    for (const char* color : {"red", "blue"}) {
        ShowVideoOfColor(color);
        pane_.Thumbnail().ShowPicture(MakePicture("photo.png", Qt::green));
    }
    constexpr int Seconds = 1;
    const bool hasChanged = RunUntil([&] { return GetPictureColor() != "green"; }, Seconds);
    EXPECT_FALSE(hasChanged);
    EXPECT_FALSE(Find<QSlider>(pane_, "thumbnailSlider").isVisible()) << "a photo has the slider of a video";
}

TEST_F(AssetThumbnailsTest, AVideoFileOfAnotherSizeIsNotShown) {
    // The user has replaced the file by another video, which isn't that of the asset.
    UseVideoTools();
    MakeVideo(GetTempPath("film.mp4"), 2, "red", "red");
    const qint64 size = QFileInfo(GetTempPath("film.mp4")).size();
    const auto showVideo = [&](qint64 sizeInCatalogue) {
        pane_.Thumbnail().ShowVideo({.path = GetTempPath("film.mp4"),
                                     .fileSize = sizeInCatalogue,
                                     .picturePath = MakePicture("cached.png", Qt::green),
                                     .duration = 2'000,
                                     .frameRate = 25});
    };
    showVideo(size + 1);
    constexpr int Seconds = 1;
    const bool hasCachedPictureChanged = RunUntil([&] { return GetPictureColor() != "green"; }, Seconds);
    EXPECT_FALSE(hasCachedPictureChanged);
    showVideo(size);
    EXPECT_TRUE(WaitForColor("red")) << "the video isn't shown, although its file has the right size";
}

TEST_F(AssetThumbnailsTest, TheCachedPictureStaysUntilTheVideoToolsAreInstalled) {
    // The program needs these tools to read a frame, and downloads them only after its first start.
    MakeVideo(GetTempPath("film.mp4"), 2, "red", "blue");
    ManualClock clock;
    pane_.Thumbnail().ShowVideo({.path = GetTempPath("film.mp4"),
                                 .picturePath = MakePicture("cached.png", Qt::green),
                                 .duration = 2'000,
                                 .frameRate = 25});
    // The program waits for the tools for 30 seconds.
    for (int second = 0; second <= 30; ++second) {
        clock.Advance(1'000);
        ProcessDueEvents();
    }
    EXPECT_EQ(GetPictureColor(), "green");

    // From now on, the slider works.
    UseVideoTools();
    QTest::keyClick(&Find<QSlider>(pane_, "thumbnailSlider"), Qt::Key_End);
    EXPECT_TRUE(WaitForColor("blue"));
}

TEST_F(AssetThumbnailsTest, APictureOnTheWallCanBeDraggedToTheEnd) {
    ShowWallOfThreePictures();
    auto& wall = Find<QAbstractScrollArea>(pane_, "thumbWrapPanel");
    const QPoint first(100, 100), last(200, 300);
    const auto grabAroundLast = [&] { return wall.grab(QRect(last - QPoint(10, 10), QSize(20, 20))).toImage(); };
    QTest::mousePress(wall.viewport(), Qt::LeftButton, {}, first);
    const QImage before = grabAroundLast();
    QTest::mouseMove(wall.viewport(), last);
    EXPECT_NE(grabAroundLast(), before) << "the picture does not follow the mouse";
    QTest::mouseRelease(wall.viewport(), Qt::LeftButton, {}, last);
    EXPECT_EQ(GetWallColors(), QStringList({"blue", "green", "red"}));
}

TEST_F(AssetThumbnailsTest, DeleteRemovesOnlyTheClickedPictureFromTheWall) {
    ShowWallOfThreePictures();
    auto& wall = Find<QAbstractScrollArea>(pane_, "thumbWrapPanel");
    const QPoint onRed(100, 100);
    QTest::mouseClick(wall.viewport(), Qt::LeftButton, {}, onRed);
    QTest::keyClick(&wall, Qt::Key_Delete);
    // Now no picture is selected, so another Delete must do nothing.
    QTest::keyClick(&wall, Qt::Key_Delete);
    // The two remaining pictures are side by side.
    EXPECT_EQ(GetColorAt({100, 200}), "blue");
    EXPECT_EQ(GetColorAt({300, 200}), "green");
}

TEST_F(AssetThumbnailsTest, TheClickedPictureShowsWhetherTheWallHasTheFocus) {
    ShowWallOfThreePictures();
    auto& wall = Find<QAbstractScrollArea>(pane_, "thumbWrapPanel");
    QTest::mouseClick(wall.viewport(), Qt::LeftButton, {}, {100, 100});
    wall.clearFocus();
    const QImage withoutFocus = wall.grab().toImage();
    wall.setFocus(Qt::TabFocusReason);
    EXPECT_NE(wall.grab().toImage(), withoutFocus);
}

TEST_F(AssetThumbnailsTest, TheWallScrollsIfItsPicturesAreTooLargeToFit) {
    const auto assets = ShowWallOfThreePictures();
    const auto &red = assets[0], &blue = assets[1];
    std::vector<std::shared_ptr<Asset>> nineRedAndABlueOne(9, red);
    nineRedAndABlueOne.push_back(blue);
    pane_.Wall().SetItems(nineRedAndABlueOne);
    pane_.SliderHandler().OnThumbCountChanged(10);
    auto& scroll = *Find<QAbstractScrollArea>(pane_, "thumbWrapPanel").verticalScrollBar();
    EXPECT_EQ(scroll.maximum(), 0) << "all pictures should fit into the wall";

    constexpr int LargestPictures = 100;
    pane_.SliderHandler().OnSliderChanged(LargestPictures);
    EXPECT_GT(scroll.maximum(), 0);
    scroll.setValue(scroll.maximum());
    EXPECT_TRUE(RunUntil([&] { return GetColorAt({290, 300}) == "blue"; })) << "the last picture is not visible";

    pane_.Wall().SetItems({});
    EXPECT_EQ(scroll.maximum(), 0) << "the empty wall can still be scrolled";
}

} // namespace

} // namespace Velmora
