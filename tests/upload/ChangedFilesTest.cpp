#include "catalogue/AssetTexts.h"
#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QDir>

namespace Velmora {
namespace {

using testing::HasSubstr;

/// Tests originals that the user has changed after adding them, for example by exporting a drawing again.
class ChangedFilesTest : public UploadTest {
protected:
    /// A file of this size takes many minutes to read. It needs no space on the disk, because it has no content.
    static constexpr qint64 HugeSize = 1'000'000'000'000;

    /// Adds an asset whose original file still exists. The program has a copy of it.
    std::shared_ptr<Asset> AddWithOriginal(const QString& name, BatchType type, const QByteArray& content) {
        const auto asset = AddAsset(*AddBatch(name, type), name, content);
        asset->SetFileOrigPath(GetTempPath("drive/" + name + ".eps"));
        WriteFile(asset->FileOrigPath(), content);
        return asset;
    }

    /// True if the program has opened this file and not closed it yet.
    static bool IsOpen(const QString& path) {
        const QDir openFiles("/proc/self/fd");
        return std::ranges::any_of(openFiles.entryList(QDir::Files | QDir::System), [&](const QString& number) {
            return QFile::symLinkTarget(openFiles.filePath(number)) == path;
        });
    }

    /// Checks that an alert explains why the asset wasn't submitted, and names the file that has changed.
    void ExpectMessageAboutChange(const Asset& asset, bool isRaster = false) {
        ASSERT_EQ(Platform().alerts.size(), 1) << GetHistoryText();
        EXPECT_THAT(
            std::exchange(Platform().alerts, {}).first().toStdString(),
            HasSubstr(Env::rsc(Phrase::ChangedFileNotSubmitted, AssetTexts::GetLabel(asset, isRaster)).toStdString()));
    }
};

TEST_F(ChangedFilesTest, AFileWithoutACopyIsComparedWithItsStoredSizeAndDigest) {
    // The program deletes its copies after an upload, and may make none. Then the catalogue tells whether a file has
    // changed. The catalogue of an older version may lack the size and the digest, or have a wrong size.
    const QByteArray oldContent = "old", otherContent = "new", longerContent = "longer";

    struct Case {
        const char* name;
        QByteArray content;
        /// True if the file still has the time that it had when it was added.
        bool hasOldTime = false;
        qint64 storedSize = 3;
        QByteArray storedDigest = ComputeDigest("old");
        /// True if the catalogue has neither the time of the file nor the digest of its picture.
        bool wasAddedBeforeFormat43 = false;
        AssetStatus status = AssetStatus::Queued;
        bool wasUploadInterrupted = false;
        /// What the user has to know about before the upload.
        FileChange expected = FileChange::None;
    };

    const Case cases[] = {
        {.name = "unchanged", .content = oldContent},
        {.name = "another size", .content = longerContent, .expected = FileChange::Picture},
        {.name = "another size, digest unknown",
         .content = longerContent,
         .storedDigest = {},
         .expected = FileChange::Picture},
        {.name = "the same size, but another time", .content = otherContent, .expected = FileChange::Picture},
        // Such a file can't have changed. It isn't read, because that takes long for a video.
        {.name = "the same size and time", .content = otherContent, .hasOldTime = true},
        {.name = "the same size, and older than the asset", .content = otherContent, .wasAddedBeforeFormat43 = true},
        {.name = "wrong size in the catalogue", .content = oldContent, .hasOldTime = true, .storedSize = 77},
        {.name = "size unknown", .content = otherContent, .storedSize = 0, .expected = FileChange::Picture},
        {.name = "size and digest unknown", .content = otherContent, .storedSize = 0, .storedDigest = {}},
        {.name = "sent back by the reviewers",
         .content = longerContent,
         .status = AssetStatus::QueuedResubmit,
         .expected = FileChange::Picture},
        {.name = "missing", .content = {}, .expected = FileChange::Missing},
        {.name = "missing, but the portal has it", .content = {}, .status = AssetStatus::QueuedResubmit},
        {.name = "missing, but an interrupted upload may have sent it", .content = {}, .wasUploadInterrupted = true},
    };

    const QString path = GetTempPath("file.mov");
    const QDateTime oldTime(QDate(2024, 5, 2), QTime(12, 0), QTimeZone::utc());
    const auto batch = AddBatch("Films", BatchType::Video);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto video = AddAsset(*batch, c.name, oldContent);
        QFile::remove(video->LocalCopyFilePath());
        video->Change([&](AssetFields& f) {
            f.FileOrigPath = path;
            f.File = {{.Digest = c.storedDigest, .Size = c.storedSize}};
            if (!c.wasAddedBeforeFormat43) {
                f.File.PictureDigest = c.storedDigest;
                f.File.ModifiedAt = DateTime::FromQDateTime(oldTime);
            }
            f.Status = c.status;
            f.KRTID = c.wasUploadInterrupted || c.status == AssetStatus::QueuedResubmit ? "4711" : "";
        });
        QFile::remove(path);
        if (!c.content.isEmpty()) {
            WriteFile(path, c.content);
            QFile file(path);
            ASSERT_TRUE(file.open(QFile::ReadWrite)
                        && file.setFileTime(c.hasOldTime ? oldTime : oldTime.addSecs(1), QFile::FileModificationTime));
        }
        const auto found = FindChangedFiles({video});
        const bool mustKnow = !found.empty() && MustUserKnow(*video, found[0]);
        EXPECT_EQ(mustKnow ? found[0].Change : FileChange::None, c.expected);
    }
}

TEST_F(ChangedFilesTest, ADrawingThatIsExportedAgainDuringItsUploadIsSoldInItsOldFormOnlyIfTheUserAgrees) {
    // While the files are being sent, the user exports one file of a drawing again.
    for (const bool isPicture : {false, true}) {
        SCOPED_TRACE(isPicture ? "the picture is exported" : "the vector file is exported");
        const QString suffix = QString::number(isPicture);
        const auto first = AddWithOriginal("First" + suffix, BatchType::Photo, "photo"),
                   last = AddWithOriginal("Last" + suffix, BatchType::Photo, "photo");
        auto drawing = AddWithOriginal("Elk" + suffix, BatchType::Illustration, "elk");
        const QString picturePath = GetTempPath("drive/Elk" + suffix + ".jpg");
        drawing->Change([&](AssetFields& f) { f.Raster = AssetRaster{picturePath, {{ComputeDigest("picture"), 7}}}; });
        WriteFile(picturePath, "picture");
        WriteFile(drawing->LocalCopyRasterPath(), "picture");

        Queue({drawing, first, last});
        ASSERT_TRUE(StartUploadAndHoldNthAnswer(2, "storage/"));
        WriteFile(isPicture ? picturePath : drawing->FileOrigPath(), "exported again");
        FinishUpload();
        for (const auto& photo : {first, last})
            EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(drawing->Status(), AssetStatus::Ready) << GetHistoryText();
        EXPECT_TRUE(drawing->AllowReImport()) << "the user can't choose the new version";
        EXPECT_TRUE(drawing->CanStillBeSubmittedOnPortal()) << "the user doesn't learn that the portal has the drawing";
        ExpectMessageAboutChange(*drawing, isPicture);

        // A sync or a restart must not change what the user can do.
        Sync();
        drawing = SaveAndRestart(drawing);
        ASSERT_EQ(drawing->Status(), AssetStatus::Ready);
        const int requestsBefore = CountFileRequests();
        AgreeToOldVersionsAndUpload({drawing});
        EXPECT_EQ(drawing->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(CountFileRequests(), requestsBefore) << "the upload has sent the old files again";
    }
}

TEST_F(ChangedFilesTest, TheUserAcceptsOneVersionForOneUpload) {
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    WriteFile(photo->FileOrigPath(), "exported again");
    const auto namedFiles = FindChangedFiles({photo});
    ASSERT_EQ(namedFiles.size(), 1);
    // The user exports the photo once more just before the click on "Start Upload".
    WriteFile(photo->FileOrigPath(), "exported for the third time");
    Queue({photo});
    UploadQueue(namedFiles);
    EXPECT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
    EXPECT_EQ(CountFileRequests(), 0) << "the old version was sent, although it may not be submitted";
    ExpectMessageAboutChange(*photo);

    // The user cancels the next upload before it has sent anything.
    Queue({photo});
    upload_ = StartUpload(FindChangedFiles({photo}));
    Macros::UploadAssets().Cancel();
    FinishUpload();
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Ready) << "the old version was sent, although the user wasn't warned again";

    AgreeToOldVersionsAndUpload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "photo");
}

TEST_F(ChangedFilesTest, AClipFromAnotherMemoryCardIsAnotherClip) {
    // Many cameras begin with the same file name on each card.
    const struct {
        const char* folder;
        bool isSameClip;
    } cases[] = {
        {"card/DCIM/100GOPRO", false},
        {"card/PRIVATE/M4ROOT/CLIP", false},
        {"card/CONTENTS/VIDEO", false},
        {"Private/exports", true},
        {"exports", true},
    };

    const auto video = AddWithOriginal("Harbor", BatchType::Video, "harbor");
    for (const auto& c : cases) {
        video->SetFileOrigPath(GetTempPath(QString(c.folder) + "/C0001.MP4"));
        WriteFile(video->FileOrigPath(), "another clip, or a new export");
        const auto found = FindChangedFiles({video});
        ASSERT_EQ(found.size(), 1);
        EXPECT_EQ(found[0].Change, c.isSameClip ? FileChange::Picture : FileChange::OtherPhotoOrClip) << c.folder;
    }
}

TEST_F(ChangedFilesTest, AnUploadSubmitsAnAssetAfterAMinuteIfTheDriveWithItsOriginalDoesNotRespond) {
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    const HungDrive drive(QFileInfo(photo->FileOrigPath()).path());
    Queue({photo});
    upload_ = StartUpload();
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    ProcessDueEvents();
    clock_.RunTimeouts();
    ASSERT_TRUE(Finishes(*upload_));
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(ChangedFilesTest, AnUploadThatIsCancelledDoesNotReadTheRestOfALargeVideo) {
    // The portal has the old version of the video. The user has exported it again, and cancels while the upload
    // compares the two.
    const auto video = AddWithOriginal("Clip", BatchType::Video, "video");
    UploadWithoutSubmitting({video});
    ASSERT_TRUE(QFile::resize(video->FileOrigPath(), HugeSize));
    Queue({video});
    upload_ = StartUpload();
    ASSERT_TRUE(RunUntil([&] { return IsOpen(video->FileOrigPath()); }));
    Macros::UploadAssets().Cancel();
    EXPECT_TRUE(RunUntil([&] { return upload_->isReady(); }, 20)) << "the upload still reads the video";
    EXPECT_EQ(video->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
}

} // namespace
} // namespace Velmora
