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

    /// What is shown there.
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
    EXPECT_EQ(GetPictureColor(), "green") << "until there is a frame";
    EXPECT_TRUE(slider.isVisible());
    EXPECT_TRUE(WaitForColor("red"));

    ScrollOver(slider);
    EXPECT_TRUE(chosen.empty()) << "the user scrolls the form";
    QTest::keyClick(&slider, Qt::Key_End);
    EXPECT_EQ(timecode.text(), "00:00:09:20");
    QTest::keyClick(&slider, Qt::Key_Home);
    QTest::keyClick(&slider, Qt::Key_End);
    EXPECT_TRUE(WaitForColor("blue"));
    EXPECT_EQ(chosen, (std::vector<qint64>{9'800, 200, 9'800}));
    QTest::keyClick(&slider, Qt::Key_Left);
    EXPECT_EQ(chosen.back(), 9'300) << "half a second back";

    auto shorter = film;
    shorter.posterTimecode = 12'000;
    pane_.Thumbnail().ShowVideo(shorter);
    EXPECT_EQ(timecode.text(), "00:00:10:00");
    EXPECT_EQ(slider.value(), slider.maximum());
    EXPECT_TRUE(WaitForColor("blue"));
    EXPECT_EQ(chosen.size(), 4) << "the user chose nothing";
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
    const auto showVideo = [&](qint64 added, Qt::GlobalColor color) {
        pane_.Thumbnail().ShowVideo({.path = GetTempPath("film.mp4"),
                                     .fileSize = added,
                                     .picturePath = MakePicture("cached.png", color),
                                     .duration = 2'000,
                                     .frameRate = 25});
    };
    showVideo(size + 1, Qt::green);
    EXPECT_FALSE(RunUntil([&] { return GetPictureColor() != "green"; }, 1));
    showVideo(size, Qt::green);
    EXPECT_TRUE(WaitForColor("red"));
}

TEST_F(AssetThumbnailsTest, ThePictureStaysUntilTheVideoToolsAreInstalled) {
    MakeVideo(GetTempPath("film.mp4"), 2, "red", "blue");
    ManualClock clock;
    pane_.Thumbnail().ShowVideo({.path = GetTempPath("film.mp4"),
                                 .picturePath = MakePicture("cached.png", Qt::green),
                                 .duration = 2'000,
                                 .frameRate = 25});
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
    EXPECT_NE(wall.grab(QRect(190, 290, 20, 20)).toImage(), before) << "it follows the mouse";
    QTest::mouseRelease(wall.viewport(), Qt::LeftButton, {}, {200, 300});
    EXPECT_EQ(getColors(), QStringList({"blue", "green", "red", "none"})) << "dragged to the end";
    for (int times = 0; times < 2; ++times)
        QTest::keyClick(&wall, Qt::Key_Delete);
    EXPECT_EQ(GetColorAt({100, 200}) + GetColorAt({300, 200}), "bluegreen") << "only the one in hand is taken off";

    wall.clearFocus();
    const QImage without = wall.grab().toImage();
    wall.setFocus(Qt::TabFocusReason);
    EXPECT_NE(wall.grab().toImage(), without) << "whoever comes by keyboard sees where that is";

    std::vector<std::shared_ptr<Asset>> many;
    for (int i = 0; i < 10; ++i)
        many.push_back(assets[i < 9 ? 0 : 2]);
    pane_.Wall().SetItems(many);
    pane_.SliderHandler().OnThumbCountChanged(10);
    auto& scroll = *wall.verticalScrollBar();
    EXPECT_EQ(scroll.maximum(), 0) << "there is room for all";
    pane_.SliderHandler().OnSliderChanged(100);
    EXPECT_GT(scroll.maximum(), 0);
    scroll.setValue(scroll.maximum());
    EXPECT_TRUE(RunUntil([&] { return GetColorAt({290, 300}) == "blue"; })) << "the last one";

    pane_.Wall().SetItems({});
    EXPECT_EQ(scroll.maximum(), 0);
}

} // namespace

} // namespace Velmora
