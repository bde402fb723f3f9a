#include "operations/Macro_AddAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "upload/UploadTest.h"

#include <QPainter>

#include <exiv2/exiv2.hpp>

namespace Velmora {
namespace {

using testing::HasSubstr;

/// What a camera or another program writes into a photo.
struct Photo {
    QColor color = Qt::blue;
    /// When the photo was taken. Empty if the file has no Exif metadata, but another date in its XMP metadata, like
    /// some exports for the web.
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
    bool isChanged = false;
    /// True if the upload can't send the photo without a copy of it.
    bool isOriginalGone = false;
};

const Change Changes[] = {
    {.name = "touched", .newPhoto = Photo{.modifiedAt = Later}},
    {.name = "an older version restored",
     .newPhoto = Photo{.isRetouched = true, .modifiedAt = Earlier},
     .isChanged = true},
    {.name = "other keywords", .newPhoto = Photo{.keyword = "a wide sea", .modifiedAt = Later}},
    {.name = "other keywords, old date", .newPhoto = Photo{.keyword = "a wide sea"}},
    {.name = "retouched", .newPhoto = Photo{.isRetouched = true, .modifiedAt = Later}, .isChanged = true},
    {.name = "retouched, old date", .newPhoto = Photo{.isRetouched = true}, .isChanged = true},
    {.name = "turned", .newPhoto = Photo{.orientation = 6, .modifiedAt = Later}, .isChanged = true},
    {.name = "card with newer photos",
     .newPhoto = Photo{.color = Qt::red, .takenAt = "2029:12:31 12:00:00", .modifiedAt = Later},
     .isOriginalGone = true},
    {.name = "card with older photos",
     .newPhoto = Photo{.color = Qt::red, .takenAt = "2019:12:31 12:00:00", .modifiedAt = Earlier},
     .isOriginalGone = true},
    {.name = "no card", .newPhoto = {}, .isOriginalGone = true},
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
        if (*photo.takenAt) {
            file->exifData()["Exif.Photo.DateTimeOriginal"] = photo.takenAt;
            file->exifData()["Exif.Image.Orientation"] = uint16_t(photo.orientation);
        } else {
            file->xmpData()["Xmp.xmp.CreateDate"] = "2024-05-01T11:59:58";
        }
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

    /// Writes a photo to the disk, and adds it to the batch.
    std::shared_ptr<Asset> AddPhoto(const std::shared_ptr<Batch>& batch, const QString& name, const Photo& photo = {}) {
        const QString path = GetTempPath(name + ".jpg");
        Write(path, photo);
        WaitFor(Macros::AddAssets().ImportAsync(batch, {path}));
        const auto asset = Dbs::Assets().AsList().back();
        EXPECT_EQ(asset->FileOrigPath(), path);
        FillInMetadata(asset, name);
        return asset;
    }

    /// Adds a photo for each change.
    Assets AddPhotos(const QString& batchName) {
        const auto batch = AddBatch(batchName);
        Assets photos;
        for (const Change& change : Changes)
            photos.push_back(AddPhoto(batch, change.name));
        return photos;
    }

    /// Replaces the asset's file. If the program asks whether the new file is the right one, the user agrees.
    void ReplaceFileBy(const std::shared_ptr<Asset>& asset, const QString& path) {
        Platform().answers = {true};
        Macros::ReImportAsset().Request(asset->ID(), path);
        ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        ASSERT_EQ(asset->FileOrigPath(), path) << GetHistoryText();
    }
};

TEST_F(NewerVersionTest, APhotoIsNotSubmittedIfTheUserHasRetouchedItSinceAddingIt) {
    enum Moment { BeforeUpload, BetweenUploadAndSubmission, AfterReview };

    for (const auto& [moment, hasCopies] : {std::pair(BeforeUpload, true),
                                            {BetweenUploadAndSubmission, true},
                                            {AfterReview, true},
                                            {BeforeUpload, false},
                                            {BetweenUploadAndSubmission, false},
                                            {AfterReview, false}}) {
        SCOPED_TRACE("moment " + std::to_string(moment) + (hasCopies ? ", with copies" : ", without copies"));
        Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, hasCopies);
        const Assets photos = AddPhotos(QStringLiteral("Batch %1 %2").arg(moment).arg(hasCopies));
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
            const bool needsOriginal = moment == BeforeUpload && !hasCopies;
            const bool isRefused = Changes[i].isChanged || (needsOriginal && Changes[i].isOriginalGone);
            const AssetStatus expected = isRefused ? (moment == AfterReview ? ReadyResubmit : Ready)
                                                   : (moment == AfterReview ? Resubmitted : Submitted);
            EXPECT_EQ(photos[i]->Status(), expected)
                << Changes[i].name << '\n'
                << GetHistory().filter(photos[i]->FileOrigName()).join('\n').toStdString();
        }
        for (const auto& photo : photos)
            QFile::remove(photo->FileOrigPath());
    }
}

TEST_F(NewerVersionTest, WithoutACopyTheMessageDoesNotAdviseToSendAPhotoOfAnotherMemoryCard) {
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    for (const bool wasInterrupted : {false, true}) {
        SCOPED_TRACE(wasInterrupted ? "after an interrupted upload" : "first upload");
        const auto batch = AddBatch("Boats" + QString::number(wasInterrupted));
        const auto otherCard = AddPhoto(batch, "Harbor"), retouched = AddPhoto(batch, "Quay"),
                   redated = AddPhoto(batch, "Pier");
        if (wasInterrupted) {
            Queue({otherCard, retouched, redated});
            ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage"));
            FailAllRequests(ServiceFault::Unavailable);
            FinishUpload();
            agency_.ClearAnswersAndFaults();
        }
        Write(otherCard->FileOrigPath(),
              {.color = Qt::red, .takenAt = "2029:12:31 12:00:00", .isRetouched = true, .modifiedAt = Later});
        Write(retouched->FileOrigPath(), {.isRetouched = true, .modifiedAt = Later});
        Write(redated->FileOrigPath(),
              {.takenAt = "2024:05:01 13:00:00", .keyword = "a wide sea", .modifiedAt = Later});
        Platform().alerts.clear();
        Upload({otherCard, retouched, redated});
        ASSERT_EQ(Platform().alerts.size(), 1) << GetHistoryText();
        const std::string alert = Platform().alerts.first().toStdString();
        EXPECT_THAT(alert, HasSubstr("Harbor.jpg: " + Env::rsc(Phrase::OtherFileHasThisName).toStdString()));
        EXPECT_THAT(alert, HasSubstr("Quay.jpg: " + Env::rsc(Phrase::NotTheAddedFile).toStdString()));
        // Only the metadata of this photo have changed.
        EXPECT_EQ(redated->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetFileOnPortal(*redated), ReadFile(redated->FileOrigPath()));
    }
}

TEST_F(NewerVersionTest, AfterARefusedSubmissionTheNextUploadAlsoSubmitsTheOldVersion) {
    // The user submits each photo separately, after its upload.
    SetSubmitAfterUpload(false);

    enum Choice { SendOldVersion, SendNewVersion, Cancel };

    for (const Choice choice : {SendOldVersion, SendNewVersion, Cancel}) {
        SCOPED_TRACE(choice);
        const QString name = "Harbor" + QString::number(choice);
        auto photo = AddPhoto(AddBatch(name), name);
        Upload({photo});
        ASSERT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
        Write(photo->FileOrigPath(), {.isRetouched = true, .modifiedAt = Later});
        Submit({photo});
        ASSERT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();

        photo = SaveAndRestart(photo);
        if (choice == SendNewVersion)
            ReplaceFileBy(photo, photo->FileOrigPath());
        if (choice == Cancel) {
            Queue({photo});
            ASSERT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*photo)));
            Macros::UploadAssets().Cancel();
            FinishUpload();
            ASSERT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
        }
        UploadAcceptingChanges({photo});
        // A new file is only uploaded, like that of a new photo. "Cancel Upload" also withdraws the wish to submit.
        EXPECT_EQ(photo->Status(), choice == SendOldVersion ? AssetStatus::Submitted : AssetStatus::ReadySubmit)
            << GetHistoryText();
    }
}

TEST_F(NewerVersionTest, BeforeAQueuedPhotoGetsTheFileOfAnotherPhotoTheUserIsAsked) {
    const struct {
        const char* label;
        Photo newPhoto;
        bool isAsked;
    } cases[] = {
        {.label = "retouched", .newPhoto = {.isRetouched = true}, .isAsked = false},
        {.label = "only another time in the metadata",
         .newPhoto = {.takenAt = "2024:05:01 13:00:00"},
         .isAsked = false},
        {.label = "another photo", .newPhoto = {.color = Qt::red, .takenAt = "2024:05:01 12:00:01"}, .isAsked = true},
    };

    for (const auto& [label, newPhoto, isAsked] : cases) {
        SCOPED_TRACE(label);
        const auto photo = AddPhoto(AddBatch(label), label);
        const QString oldPath = photo->FileOrigPath(), newPath = GetTempPath("new.jpg");
        Queue({photo});
        Write(newPath, newPhoto);
        // If there is a question, the user cancels.
        Platform().questions.clear();
        Macros::ReImportAsset().Request(photo->ID(), newPath);
        ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        EXPECT_EQ(Platform().questions,
                  isAsked ? QStringList(Env::rsc(Phrase::AskReplaceWithOtherPhoto, "new.jpg", photo->FileOrigName()))
                          : QStringList());
        EXPECT_EQ(photo->FileOrigPath(), isAsked ? oldPath : newPath);
        EXPECT_EQ(photo->Status(), AssetStatus::Queued);
        EXPECT_EQ(Platform().alerts, QStringList());
    }
}

TEST_F(NewerVersionTest, AfterReplaceFileThePhotoIsComparedWithItsNewFile) {
    // The user has chosen a photo that was taken at another time. Then a program changes its keywords, or the user
    // retouches it.
    const Photo chosen{.color = Qt::red, .takenAt = "2024:06:30 18:00:00"};
    for (const bool isRetouched : {false, true}) {
        SCOPED_TRACE(isRetouched ? "retouched" : "other keywords");
        const QString name = "Harbor" + QString::number(isRetouched);
        const auto photo = AddPhoto(AddBatch(name), name);
        const QString path = GetTempPath("chosen.jpg");
        Write(path, chosen);
        ReplaceFileBy(photo, path);
        Photo changed = chosen;
        changed.keyword = "a wide sea";
        changed.isRetouched = isRetouched;
        Write(path, changed);
        Upload({photo});
        EXPECT_EQ(photo->Status(), isRetouched ? AssetStatus::Ready : AssetStatus::Submitted) << GetHistoryText();
    }
}

TEST_F(NewerVersionTest, ARetouchedPhotoIsNotAnotherPhotoOnlyBecauseItGetsAnExifDate) {
    const auto photo = AddPhoto(AddBatch("Web"), "Harbor", {.takenAt = ""});
    Write(photo->FileOrigPath(), {.takenAt = "2024:05:01 12:00:00", .isRetouched = true, .modifiedAt = Later});
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Ready)
        << "the old photo was submitted without a question, as if the new file were another photo";
}

TEST_F(NewerVersionTest, NewKeywordsDoNotEndTheConsentToAnOldPhotoThatTheAgencyHas) {
    SetSubmitAfterUpload(false);
    auto photo = AddPhoto(AddBatch("Boats"), "Harbor");
    Write(photo->FileOrigPath(), {.isRetouched = true, .modifiedAt = Later});
    UploadAcceptingChanges({photo});
    photo = SaveAndRestart(photo);
    // The retouched photo gets another keyword, but stays the same otherwise.
    Write(photo->FileOrigPath(), {.keyword = "a wide sea", .isRetouched = true, .modifiedAt = Later.addDays(1)});
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(NewerVersionTest, TheUserIsAskedAgainIfTheAgencyNoLongerHasTheOldPhoto) {
    const auto photo = AddPhoto(AddBatch("Boats"), "Harbor");
    Write(photo->FileOrigPath(), {.isRetouched = true, .modifiedAt = Later});
    // The portal needs a while to find out that it can't read the photo. The program then deletes the photo there.
    GetPortal()->options = {.readDelaySeconds = 10, .unreadableFileCount = 1};
    UploadAcceptingChanges({photo});
    ASSERT_TRUE(photo->IsLocal()) << GetHistoryText();
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
}

TEST_F(NewerVersionTest, ConsentToAnOldPhotoDoesNotApplyToThePhotoThatReplacesIt) {
    const auto photo = AddPhoto(AddBatch("Boats"), "Harbor");
    const Photo retouched{.isRetouched = true, .modifiedAt = Later};
    Write(photo->FileOrigPath(), retouched);
    Queue({photo});
    HoldAnswerTo("portal/");
    upload_ = StartUpload(FindChangedFiles({photo}));
    ASSERT_TRUE(WaitForHeldRequest());
    Write(photo->FileOrigPath(), {.color = Qt::green});
    ReplaceFileBy(photo, photo->FileOrigPath());
    // The user has agreed to send the first photo in place of this one, but not the green one.
    Write(photo->FileOrigPath(), retouched);
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
}

TEST_F(NewerVersionTest, AnEditOnTheWebSiteIsNotLostIfTheUserThenReplacesTheFile) {
    const auto photo = AddPhoto(AddBatch("Boats"), "Harbor");
    UploadWithoutSubmitting({photo});
    Write(photo->FileOrigPath(), {.isRetouched = true, .modifiedAt = Later});
    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
    EditOnWebSite(*photo, {{"headline", "Title from the web site"}});
    ReplaceFileBy(photo, photo->FileOrigPath());
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Title from the web site");
    EXPECT_EQ(GetPortal()->Contributions().size(), 1);
}

} // namespace
} // namespace Velmora
