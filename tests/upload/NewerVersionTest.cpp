#include "operations/Macro_AddAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "upload/UploadTest.h"

#include <QPainter>

#include <exiv2/exiv2.hpp>
#include <map>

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

/// What the upload finds in the place of a photo.
enum class ChangeKind {
    /// The picture is still the same.
    SamePicture,
    /// There is a new version of the photo. The agency mustn't get the old one before the user agrees.
    NewVersion,
    /// The file that the user added isn't there any more. The agency can get only a copy of it.
    AddedFileGone,
};

/// What happens to a photo after the user has added it.
struct Change {
    const char* name;
    ChangeKind kind{};
    /// The photo that is then in the old place. Empty if there is none.
    std::optional<Photo> newPhoto = {};
};

const Change Changes[] = {
    {"touched", ChangeKind::SamePicture, Photo{.modifiedAt = Later}},
    {"other keywords", ChangeKind::SamePicture, Photo{.keyword = "a wide sea", .modifiedAt = Later}},
    {"other keywords, old date", ChangeKind::SamePicture, Photo{.keyword = "a wide sea"}},
    {"retouched", ChangeKind::NewVersion, Photo{.isRetouched = true, .modifiedAt = Later}},
    {"retouched, old date", ChangeKind::NewVersion, Photo{.isRetouched = true}},
    {"turned", ChangeKind::NewVersion, Photo{.orientation = 6, .modifiedAt = Later}},
    {"an older version restored", ChangeKind::NewVersion, Photo{.isRetouched = true, .modifiedAt = Earlier}},
    {"card with newer photos", ChangeKind::AddedFileGone,
     Photo{.color = Qt::red, .takenAt = "2029:12:31 12:00:00", .modifiedAt = Later}},
    {"card with older photos", ChangeKind::AddedFileGone,
     Photo{.color = Qt::red, .takenAt = "2019:12:31 12:00:00", .modifiedAt = Earlier}},
    {"no card", ChangeKind::AddedFileGone},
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

    /// The user retouches a photo in another program, which saves it in its old place.
    static void Retouch(const Asset& photo) { Write(photo.FileOrigPath(), {.isRetouched = true, .modifiedAt = Later}); }

    static void RestoreOldVersion(const Asset& photo) { Write(photo.FileOrigPath(), {}); }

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

    /// Adds a photo to a batch of its own.
    std::shared_ptr<Asset> AddPhoto(const QString& name, const Photo& photo = {}) {
        return AddPhoto(AddBatch(name), name, photo);
    }

    /// Adds a photo for each of the changes above.
    Assets AddPhotoForEachChange(const QString& batchName = "Boats") {
        const auto batch = AddBatch(batchName);
        Assets photos;
        for (const Change& change : Changes)
            photos.push_back(AddPhoto(batch, change.name));
        return photos;
    }

    /// Makes each change to the file of its photo.
    static void ChangeFiles(const Assets& photos) {
        for (size_t i = 0; i < photos.size(); ++i)
            if (const auto& newPhoto = Changes[i].newPhoto)
                Write(photos[i]->FileOrigPath(), *newPhoto);
            else
                QFile::remove(photos[i]->FileOrigPath());
    }

    /// Checks the status of each photo, which depends on what the change of its file means.
    static void ExpectStatuses(const Assets& photos, const std::map<ChangeKind, AssetStatus>& expected) {
        for (size_t i = 0; i < photos.size(); ++i)
            EXPECT_EQ(photos[i]->Status(), expected.at(Changes[i].kind))
                << Changes[i].name << '\n'
                << GetHistory().filter(photos[i]->FileOrigName()).join('\n').toStdString();
    }

    /// Chooses a file with "Replace File". If the program asks whether this is the right one, the user agrees.
    void ReplaceFileBy(const std::shared_ptr<Asset>& asset, const QString& path) {
        Platform().answers = {true};
        Macros::ReImportAsset().Request(asset->ID(), path);
        ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        ASSERT_EQ(asset->FileOrigPath(), path) << GetHistoryText();
    }

    /// Writes another photo to the disk, and chooses it with "Replace File".
    void ReplaceFileBy(const std::shared_ptr<Asset>& asset, const Photo& newPhoto) {
        const QString path = GetTempPath("new file.jpg");
        Write(path, newPhoto);
        ReplaceFileBy(asset, path);
    }

    /// Chooses the current version of the photo with "Replace File", so that the agency gets this one.
    void ChooseNewVersion(const std::shared_ptr<Asset>& photo) { ReplaceFileBy(photo, photo->FileOrigPath()); }

    /// The user uploads a photo without submitting it, and retouches it. A click on "Start Upload" should then submit
    /// the photo, but the program asks first which version to send.
    std::shared_ptr<Asset> AddPhotoRetouchedBeforeItsSubmission() {
        const auto photo = AddPhoto("Harbor");
        UploadWithoutSubmitting({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
        Retouch(*photo);
        Submit({photo});
        EXPECT_TRUE(AsksUserWhichVersionToSend(*photo));
        return SaveAndRestart(photo);
    }
};

TEST_F(NewerVersionTest, BeforeAnUploadSendsTheOldVersionOfAPhotoItAsksTheUser) {
    const Assets photos = AddPhotoForEachChange();
    ChangeFiles(photos);
    Upload(photos);
    ExpectStatuses(photos, {{ChangeKind::SamePicture, AssetStatus::Submitted},
                            // The user has to choose a version.
                            {ChangeKind::NewVersion, AssetStatus::Ready},
                            // The program sends its copy.
                            {ChangeKind::AddedFileGone, AssetStatus::Submitted}});
}

TEST_F(NewerVersionTest, WithoutCopiesOnlyPhotosWithTheSamePictureAreSubmitted) {
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
    const Assets photos = AddPhotoForEachChange();
    ChangeFiles(photos);
    Upload(photos);
    ExpectStatuses(photos, {{ChangeKind::SamePicture, AssetStatus::Submitted},
                            // The user has to choose a version.
                            {ChangeKind::NewVersion, AssetStatus::Ready},
                            // The program has nothing to send.
                            {ChangeKind::AddedFileGone, AssetStatus::Ready}});
}

TEST_F(NewerVersionTest, TheUserIsAskedEvenIfTheOldVersionIsAlreadyUploaded) {
    for (const bool hasCopies : {true, false}) {
        SCOPED_TRACE(hasCopies ? "with copies" : "without copies");
        Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, hasCopies);
        const Assets photos = AddPhotoForEachChange(hasCopies ? "Boats" : "Ships");
        UploadWithoutSubmitting(photos);
        ChangeFiles(photos);
        Submit(photos);
        ExpectStatuses(photos, {{ChangeKind::SamePicture, AssetStatus::Submitted},
                                // The user has to choose a version.
                                {ChangeKind::NewVersion, AssetStatus::Ready},
                                // The agency already has the file.
                                {ChangeKind::AddedFileGone, AssetStatus::Submitted}});
    }
}

TEST_F(NewerVersionTest, TheUserIsAskedBeforeTheOldVersionIsSubmittedAgainAfterAReview) {
    for (const bool hasCopies : {true, false}) {
        SCOPED_TRACE(hasCopies ? "with copies" : "without copies");
        Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, hasCopies);
        const Assets photos = AddPhotoForEachChange(hasCopies ? "Boats" : "Ships");
        Upload(photos);
        for (const auto& photo : photos) {
            SendBackToRevise(*photo);
            EditTitle(photo, photo->Title() + "!");
        }
        ChangeFiles(photos);
        Submit(photos);
        ExpectStatuses(photos, {{ChangeKind::SamePicture, AssetStatus::Resubmitted},
                                // The user has to choose a version.
                                {ChangeKind::NewVersion, AssetStatus::ReadyResubmit},
                                // The agency already has the file.
                                {ChangeKind::AddedFileGone, AssetStatus::Resubmitted}});
    }
}

TEST_F(NewerVersionTest, AnUploadedOldVersionIsSubmittedAsSoonAsTheUserAgrees) {
    SetSubmitAfterUpload(false);
    const auto photo = AddPhotoRetouchedBeforeItsSubmission();
    AgreeToOldVersionsAndUpload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << "the user has to submit the photo once more";
}

TEST_F(NewerVersionTest, ANewVersionIsNotSubmittedAfterItsUploadIfTheUserHasSwitchedThatOff) {
    SetSubmitAfterUpload(false);
    const auto photo = AddPhotoRetouchedBeforeItsSubmission();
    ChooseNewVersion(photo);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << "the user couldn't check the new version on the portal";
}

TEST_F(NewerVersionTest, CancelUploadAlsoWithdrawsTheRequestToSubmitAnOldVersion) {
    SetSubmitAfterUpload(false);
    // The portal already has the photo. So by queueing it, the user asks to submit it.
    const auto photo = AddPhotoRetouchedBeforeItsSubmission();
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*photo)));
    Macros::UploadAssets().Cancel();
    FinishUpload();
    ASSERT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
    // This only uploads the photo, because automatic submissions are turned off.
    AgreeToOldVersionsAndUpload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit)
        << "the photo was submitted, although the user has cancelled that, and hasn't asked for it again";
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

TEST_F(NewerVersionTest, TheUserIsAskedIfAPhotoIsRetouchedAfterReplaceFile) {
    const auto photo = AddPhoto("Harbor");
    Photo otherPhoto{.color = Qt::red, .takenAt = "2024:06:30 18:00:00"};
    ReplaceFileBy(photo, otherPhoto);
    otherPhoto.isRetouched = true;
    Write(photo->FileOrigPath(), otherPhoto);
    Upload({photo});
    EXPECT_TRUE(AsksUserWhichVersionToSend(*photo))
        << "the retouched photo was compared with the first one, instead of the one that replaced it";
}

TEST_F(NewerVersionTest, APhotoIsSubmittedIfOnlyItsKeywordsChangeAfterReplaceFile) {
    const auto photo = AddPhoto("Harbor");
    Photo otherPhoto{.color = Qt::red, .takenAt = "2024:06:30 18:00:00"};
    ReplaceFileBy(photo, otherPhoto);
    otherPhoto.keyword = "a wide sea";
    Write(photo->FileOrigPath(), otherPhoto);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted)
        << "the photo was compared with the first one, instead of the one that replaced it";
}

TEST_F(NewerVersionTest, ARetouchedPhotoStillCountsAsTheSamePhotoIfItGetsAnExifDate) {
    // Photos with different dates count as different photos. But some programs export photos without a date.
    const auto photo = AddPhoto("Harbor", {.takenAt = ""});
    Write(photo->FileOrigPath(), {.takenAt = "2024:05:01 12:00:00", .isRetouched = true, .modifiedAt = Later});
    Upload({photo});
    EXPECT_TRUE(AsksUserWhichVersionToSend(*photo))
        << "the old version was sent without a question, as if the new file came from another memory card";
}

TEST_F(NewerVersionTest, TheUserIsAskedAgainBeforeAnUploadedOldVersionIsSubmitted) {
    for (const bool isDriveConnected : {true, false}) {
        SCOPED_TRACE(isDriveConnected ? "with the drive" : "without the drive");
        SetSubmitAfterUpload(false);
        auto photo = AddPhoto(isDriveConnected ? "Harbor" : "Bridge");
        Retouch(*photo);
        AgreeToOldVersionsAndUpload({photo});
        photo = SaveAndRestart(photo);
        if (!isDriveConnected)
            QFile::remove(photo->FileOrigPath());
        Submit({photo});
        EXPECT_TRUE(AsksUserWhichVersionToSend(*photo)) << "the user has agreed only to the upload";
    }
}

TEST_F(NewerVersionTest, TheUserIsNotAskedIfTheOldVersionWasRestoredBeforeTheDriveWasRemoved) {
    const auto photo = AddPhoto("Harbor");
    // The program remembers the retouched version, until it finds the old one in its place.
    Retouch(*photo);
    ASSERT_EQ(FindChangedFiles({photo}).size(), 1U);
    RestoreOldVersion(*photo);
    ASSERT_EQ(FindChangedFiles({photo}).size(), 0U);
    QFile::remove(photo->FileOrigPath());
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(NewerVersionTest, TheUserIsAskedAgainIfTheOldVersionMustBeUploadedASecondTime) {
    const auto photo = AddPhoto("Harbor");
    Retouch(*photo);
    // The portal needs a while to find out that it can't read the photo. The program then deletes the photo there.
    GetPortal()->options = {.readDelaySeconds = 10, .unreadableFileCount = 1};
    AgreeToOldVersionsAndUpload({photo});
    ASSERT_TRUE(photo->IsLocal()) << "the photo is still on the portal\n" << GetHistoryText();
    Platform().alerts.clear();
    Upload({photo});
    EXPECT_TRUE(AsksUserWhichVersionToSend(*photo)) << "the user has agreed only to the first upload";
}

TEST_F(NewerVersionTest, TheUserIsAskedAgainIfTheOldVersionIsReplacedDuringTheUpload) {
    // The user adds a blue photo, and then makes it red. But the user agrees to send the blue one.
    const Photo red{.color = Qt::red, .modifiedAt = Later};
    const auto photo = AddPhoto("Harbor", {.color = Qt::blue});
    Write(photo->FileOrigPath(), red);
    HoldAnswerTo("portal/");
    AgreeToOldVersionsAndStartUpload({photo});
    ASSERT_TRUE(WaitForHeldRequest());
    // During the upload, the user replaces the blue photo by a green one, and makes this one red, too.
    ReplaceFileBy(photo, Photo{.color = Qt::green});
    Write(photo->FileOrigPath(), red);
    FinishUpload();
    EXPECT_TRUE(AsksUserWhichVersionToSend(*photo))
        << "the green photo was submitted, but the user has only agreed to the blue one";
}

TEST_F(NewerVersionTest, ATitleFromTheWebSiteIsKeptWhenTheUserReplacesTheUploadedFile) {
    const auto photo = AddPhoto("Harbor");
    UploadWithoutSubmitting({photo});
    Retouch(*photo);
    Submit({photo});
    ASSERT_TRUE(AsksUserWhichVersionToSend(*photo));
    // The portal still has the old version. When the user chooses the new one, the program deletes the old one there,
    // and uploads the photo again.
    EditOnWebSite(*photo, {{"headline", "Title from the web site"}});
    ChooseNewVersion(photo);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Title from the web site") << "the title was deleted with the old version";
    EXPECT_EQ(GetPortal()->Contributions().size(), 1) << "the portal still has the old version, too";
}

/// Tests a photo of which the program has no copy, so that the upload has to send the user's own file. Each test runs
/// for the first upload, and again after an interrupted one.
class PhotoWithoutCopyTest : public NewerVersionTest, public testing::WithParamInterface<bool> {
protected:
    PhotoWithoutCopyTest() {
        Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, false);
        photo_ = AddPhoto("Harbor");
        const bool wasInterrupted = GetParam();
        if (wasInterrupted) {
            Queue({photo_});
            EXPECT_TRUE(StartUploadAndHoldAnswerTo("storage"));
            FailAllRequests(ServiceFault::Unavailable);
            FinishUpload();
            agency_.ClearAnswersAndFaults();
            Platform().alerts.clear();
        }
    }

    /// Returns the text of the alert after an upload.
    std::string UploadAndGetAlert() {
        Upload({photo_});
        return Platform().alerts.join('\n').toStdString();
    }

    std::shared_ptr<Asset> photo_;
};

INSTANTIATE_TEST_SUITE_P(, PhotoWithoutCopyTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "AfterAnInterruptedUpload" : "InTheFirstUpload"; });

TEST_P(PhotoWithoutCopyTest, IfThePhotoWasRetouchedTheAlertAdvisesToReplaceTheFile) {
    Retouch(*photo_);
    EXPECT_THAT(UploadAndGetAlert(), HasSubstr("Harbor.jpg: " + Env::rsc(Phrase::NotTheAddedFile).toStdString()));
}

TEST_P(PhotoWithoutCopyTest, IfAnotherMemoryCardIsInsertedTheAlertAsksForTheRightOne) {
    // The other card has a photo with the same file name. If the alert advised to replace the file, the agency would
    // get this photo with the title of the right one.
    Write(photo_->FileOrigPath(), {.color = Qt::red, .takenAt = "2029:12:31 12:00:00", .modifiedAt = Later});
    EXPECT_THAT(UploadAndGetAlert(), HasSubstr("Harbor.jpg: " + Env::rsc(Phrase::OtherFileHasThisName).toStdString()));
}

TEST_P(PhotoWithoutCopyTest, IfOnlyTheMetadataHaveChangedThePhotoIsSubmittedWithTheNewOnes) {
    Write(photo_->FileOrigPath(), {.takenAt = "2024:05:01 13:00:00", .keyword = "a wide sea", .modifiedAt = Later});
    EXPECT_EQ(UploadAndGetAlert(), "");
    EXPECT_EQ(photo_->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo_), ReadFile(photo_->FileOrigPath()));
}

} // namespace
} // namespace Velmora
