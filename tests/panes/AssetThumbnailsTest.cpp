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

    AssetThumbnails pane_;
};

TEST_F(AssetThumbnailsTest, TheSliderChoosesThePosterFrameOfAVideo) {
    UseVideoTools();
    MakeVideo(GetTempPath("film.mp4"), 10, "red", "blue");
    auto& slider = Find<QSlider>(pane_, "thumbnailSlider");
    const auto& timecode = Find<NSLabel>(pane_, "thumbnailTimecode");
    std::vector<qint64> chosen;
    const Connection onChange =
        pane_.Thumbnail().TimecodeChanged.connect([&] { chosen.push_back(*pane_.Thumbnail().PosterTimecode()); });
    EXPECT_FALSE(slider.isVisible());
    const ThumbVM::Video film{.path = GetTempPath("film.mp4"),
                              .picturePath = MakePicture("cached.png", Qt::green),
                              .duration = 10'000,
                              .frameRate = 25};

    pane_.Thumbnail().ShowVideo(film);
    EXPECT_EQ(GetPictureColor(), "green")
        << "the cached picture should be visible until the video's first frame is read";
    EXPECT_TRUE(slider.isVisible());
    EXPECT_TRUE(WaitForColor("red"));

    ScrollOver(slider);
    EXPECT_TRUE(chosen.empty()) << "the mouse wheel changed the poster frame";
    QTest::keyClick(&slider, Qt::Key_End);
    EXPECT_EQ(timecode.text(), "00:00:09:20");
    QTest::keyClick(&slider, Qt::Key_Home);
    QTest::keyClick(&slider, Qt::Key_End);
    EXPECT_TRUE(WaitForColor("blue"));
    EXPECT_EQ(chosen, (std::vector<qint64>{9'800, 200, 9'800}));
    QTest::keyClick(&slider, Qt::Key_Left);
    EXPECT_EQ(chosen.back(), 9'300) << "the left arrow key should go back by half a second";

    // The stored poster frame is after the end of the video.
    auto shorter = film;
    shorter.posterTimecode = 12'000;
    pane_.Thumbnail().ShowVideo(shorter);
    EXPECT_EQ(timecode.text(), "00:00:10:00");
    EXPECT_EQ(slider.value(), slider.maximum());
    EXPECT_TRUE(WaitForColor("blue"));
    EXPECT_EQ(chosen.size(), 4) << "a new poster frame was reported, although the user had not moved the slider";
}

TEST_F(AssetThumbnailsTest, AVideoFrameNeverAppearsForAnotherAsset) {
    UseVideoTools();
    MakeVideo(GetTempPath("red.mp4"), 2, "red", "red");
    MakeVideo(GetTempPath("blue.mp4"), 2, "blue", "blue");
    const auto showVideo = [&](const QString& name) {
        pane_.Thumbnail().ShowVideo({.path = GetTempPath(name), .picturePath = {}, .duration = 2'000, .frameRate = 25});
    };
    showVideo("red.mp4");
    showVideo("blue.mp4");
    EXPECT_TRUE(RunUntil([&] { return GetPictureColor() == "red" || GetPictureColor() == "blue"; }));
    EXPECT_EQ(GetPictureColor(), "blue");

    // The program is still reading a frame of the video when the user selects a photo.
    showVideo("red.mp4");
    pane_.Thumbnail().ShowPicture(MakePicture("photo.png", Qt::green));
    showVideo("blue.mp4");
    pane_.Thumbnail().ShowPicture(MakePicture("photo.png", Qt::green));
    EXPECT_FALSE(RunUntil([&] { return GetPictureColor() != "green"; }, 1));
    EXPECT_FALSE(Find<QSlider>(pane_, "thumbnailSlider").isVisible());
}

TEST_F(AssetThumbnailsTest, AVideoFileOfAnotherSizeIsNotShown) {
    UseVideoTools();
    MakeVideo(GetTempPath("film.mp4"), 2, "red", "red");
    const qint64 size = QFileInfo(GetTempPath("film.mp4")).size();
    const auto showVideo = [&](qint64 expectedSize) {
        pane_.Thumbnail().ShowVideo({.path = GetTempPath("film.mp4"),
                                     .fileSize = expectedSize,
                                     .picturePath = MakePicture("cached.png", Qt::green),
                                     .duration = 2'000,
                                     .frameRate = 25});
    };
    showVideo(size + 1);
    EXPECT_FALSE(RunUntil([&] { return GetPictureColor() != "green"; }, 1));
    showVideo(size);
    EXPECT_TRUE(WaitForColor("red"));
}

TEST_F(AssetThumbnailsTest, ThePictureStaysUntilTheVideoToolsAreInstalled) {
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
    UseVideoTools();
    QTest::keyClick(&Find<QSlider>(pane_, "thumbnailSlider"), Qt::Key_End);
    EXPECT_TRUE(WaitForColor("blue"));
}

TEST_F(AssetThumbnailsTest, PicturesOnTheWallCanBeDraggedRemovedAndScrolled) {
    // One of the assets has no picture, so the wall leaves it out.
    std::vector<std::shared_ptr<Asset>> assets;
    for (const char* color : {"red", "", "blue", "green"}) {
        assets.push_back(Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true));
        if (*color)
            QFile::rename(MakePicture("made.jpg", QColor(color), {800, 800}), assets.back()->LargeThumbFilePath());
    }
    pane_.resize(400, 400);
    pane_.PageSelector().SetSelectedIndex(1);
    pane_.Wall().SetItems(assets);
    pane_.SliderHandler().OnThumbCountChanged(4);
    const auto getColors = [&] {
        return QStringList{GetColorAt({100, 100}), GetColorAt({300, 100}), GetColorAt({200, 300}),
                           GetColorAt({50, 300})};
    };
    EXPECT_TRUE(RunUntil([&] { return getColors() == QStringList({"red", "blue", "green", "none"}); }));

    auto& wall = Find<QAbstractScrollArea>(pane_, "thumbWrapPanel");
    QTest::mousePress(wall.viewport(), Qt::LeftButton, {}, {100, 100});
    const QImage before = wall.grab(QRect(190, 290, 20, 20)).toImage();
    QTest::mouseMove(wall.viewport(), {200, 300});
    EXPECT_NE(wall.grab(QRect(190, 290, 20, 20)).toImage(), before) << "the picture does not follow the mouse";
    QTest::mouseRelease(wall.viewport(), Qt::LeftButton, {}, {200, 300});
    EXPECT_EQ(getColors(), QStringList({"blue", "green", "red", "none"}))
        << "the dragged picture did not move to the end";
    for (int times = 0; times < 2; ++times)
        QTest::keyClick(&wall, Qt::Key_Delete);
    EXPECT_EQ(GetColorAt({100, 200}) + GetColorAt({300, 200}), "bluegreen")
        << "Delete should remove only the selected picture";

    wall.clearFocus();
    const QImage withoutFocus = wall.grab().toImage();
    wall.setFocus(Qt::TabFocusReason);
    EXPECT_NE(wall.grab().toImage(), withoutFocus) << "the wall does not show that it has the keyboard focus";

    // Nine red pictures, and a blue one at the end.
    std::vector<std::shared_ptr<Asset>> many;
    for (int i = 0; i < 10; ++i)
        many.push_back(assets[i < 9 ? 0 : 2]);
    pane_.Wall().SetItems(many);
    pane_.SliderHandler().OnThumbCountChanged(10);
    auto& scroll = *wall.verticalScrollBar();
    EXPECT_EQ(scroll.maximum(), 0) << "all pictures should fit into the wall";
    constexpr int LargestPictures = 100;
    pane_.SliderHandler().OnSliderChanged(LargestPictures);
    EXPECT_GT(scroll.maximum(), 0);
    scroll.setValue(scroll.maximum());
    EXPECT_TRUE(RunUntil([&] { return GetColorAt({290, 300}) == "blue"; })) << "the last picture is not visible";

    pane_.Wall().SetItems({});
    EXPECT_EQ(scroll.maximum(), 0);
}

} // namespace

} // namespace Velmora
