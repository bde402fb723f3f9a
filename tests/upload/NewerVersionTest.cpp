#include "operations/Macro_AddAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "upload/UploadTest.h"

#include <QPainter>

#include <exiv2/exiv2.hpp>

namespace Velmora {
namespace {

/// What a camera or another program writes into a photo.
struct Photo {
    QColor color = Qt::blue;
    const char* takenAt = "2024:05:01 12:00:00";
    const char* keyword = "sea";
    int orientation = 1;
    bool isRetouched = false;
    /// The date of the file.
    QDateTime modifiedAt = QDateTime(QDate(2024, 5, 2), QTime(12, 0));
};

const QDateTime Later(QDate(2030, 1, 1), QTime(12, 0)), Earlier(QDate(2020, 1, 1), QTime(12, 0));

/// What happens to a photo after the user has added it.
struct Change {
    const char* name;
    /// The photo that is then in the old place. Empty if there is none.
    std::optional<Photo> newPhoto;
    /// True if the user must know about the change before the photo is submitted.
    bool isNewerVersion = false;
};

const Change Changes[] = {
    {.name = "touched", .newPhoto = Photo{.modifiedAt = Later}},
    {.name = "other keywords", .newPhoto = Photo{.keyword = "a wide sea", .modifiedAt = Later}},
    {.name = "other keywords, old date", .newPhoto = Photo{.keyword = "a wide sea"}},
    {.name = "retouched", .newPhoto = Photo{.isRetouched = true, .modifiedAt = Later}, .isNewerVersion = true},
    {.name = "retouched, old date", .newPhoto = Photo{.isRetouched = true}, .isNewerVersion = true},
    {.name = "turned", .newPhoto = Photo{.orientation = 6, .modifiedAt = Later}, .isNewerVersion = true},
    {.name = "card with newer photos",
     .newPhoto = Photo{.color = Qt::red, .takenAt = "2029:12:31 12:00:00", .modifiedAt = Later}},
    {.name = "card with older photos",
     .newPhoto = Photo{.color = Qt::red, .takenAt = "2019:12:31 12:00:00", .modifiedAt = Earlier}},
    {.name = "no card", .newPhoto = {}},
};

/// Tests photos that change on the disk after the user has added them. The agency must not get an old version unless
/// the user knows about the newer one.
class NewerVersionTest : public UploadTest {
protected:
    static void Write(const QString& path, const Photo& photo) {
        QImage picture(2000, 1500, QImage::Format_RGB32);
        picture.fill(photo.color);
        if (photo.isRetouched)
            QPainter(&picture).fillRect(500, 500, 300, 200, Qt::white);
        ASSERT_TRUE(picture.save(path, "JPEG"));
        const auto file = Exiv2::ImageFactory::open(path.toStdString());
        file->exifData()["Exif.Photo.DateTimeOriginal"] = photo.takenAt;
        file->exifData()["Exif.Image.Orientation"] = uint16_t(photo.orientation);
        file->xmpData()["Xmp.dc.subject"] = photo.keyword;
        file->writeMetadata();
        QFile written(path);
        ASSERT_TRUE(written.open(QFile::ReadWrite)
                    && written.setFileTime(photo.modifiedAt, QFile::FileModificationTime));
    }

    static void Apply(const Change& change, const Asset& asset) {
        if (change.newPhoto)
            Write(asset.FileOrigPath(), *change.newPhoto);
        else
            QFile::remove(asset.FileOrigPath());
    }

    /// Adds a photo for each change.
    Assets AddPhotos(const QString& batchName) {
        const auto batch = AddBatch(batchName);
        Assets photos;
        for (const Change& change : Changes) {
            const QString path = GetTempPath(change.name + QStringLiteral(".jpg"));
            Write(path, {});
            WaitFor(Macros::AddAssets().ImportAsync(batch, {path}));
            photos.push_back(Dbs::Assets().AsList().back());
            EXPECT_EQ(photos.back()->FileOrigPath(), path);
            FillInMetadata(photos.back(), change.name);
        }
        return photos;
    }
};

TEST_F(NewerVersionTest, APhotoIsNotSubmittedIfTheUserHasRetouchedItSinceAddingIt) {
    enum { BeforeUpload, BetweenUploadAndSubmission, AfterReview };

    for (const auto moment : {BeforeUpload, BetweenUploadAndSubmission, AfterReview}) {
        const Assets photos = AddPhotos("Batch " + QString::number(moment));
        if (moment == BetweenUploadAndSubmission)
            UploadWithoutSubmitting(photos);
        if (moment == AfterReview) {
            Upload(photos);
            for (const auto& photo : photos) {
                SendBackToRevise(*photo);
                EditTitle(photo, photo->Title() + "!");
            }
        }
        for (size_t i = 0; i < photos.size(); ++i)
            Apply(Changes[i], *photos[i]);
        Upload(photos);

        using enum AssetStatus;
        for (size_t i = 0; i < photos.size(); ++i) {
            const AssetStatus expected = Changes[i].isNewerVersion ? (moment == AfterReview ? ReadyResubmit : Ready)
                                                                   : (moment == AfterReview ? Resubmitted : Submitted);
            EXPECT_EQ(photos[i]->Status(), expected)
                << "moment " << moment << ", " << Changes[i].name << '\n'
                << GetHistory().filter(photos[i]->FileOrigName()).join('\n').toStdString();
        }
        for (const auto& photo : photos)
            QFile::remove(photo->FileOrigPath());
    }
}

TEST_F(NewerVersionTest, AfterReplaceFileThePhotoIsComparedWithItsNewFile) {
    // The user has chosen a photo that was taken at another time. Then a program changes its keywords, or the user
    // retouches it.
    const Photo chosen{.color = Qt::red, .takenAt = "2024:06:30 18:00:00"};
    for (const bool isRetouched : {false, true}) {
        SCOPED_TRACE(isRetouched ? "retouched" : "other keywords");
        const auto photo = AddPhotos("Replaced" + QString::number(isRetouched)).front();
        const QString path = GetTempPath("chosen.jpg");
        Write(path, chosen);
        Macros::ReImportAsset().Request(photo->ID(), path);
        ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        ASSERT_EQ(photo->FileOrigPath(), path) << GetHistoryText();
        Photo changed = chosen;
        changed.keyword = "a wide sea";
        changed.isRetouched = isRetouched;
        Write(path, changed);
        Upload({photo});
        EXPECT_EQ(photo->Status(), isRetouched ? AssetStatus::Ready : AssetStatus::Submitted) << GetHistoryText();
    }
}

} // namespace
} // namespace Velmora
