#include "upload/ChangedFiles.h"

#include "operations/Macro_ReImportAsset.h"
#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QDir>
#include <QImage>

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

    /// Uploads an asset, and interrupts the connection when the portal has the file. The next upload needn't send the
    /// file again.
    void InterruptUploadAfterFileWasSent(const std::shared_ptr<Asset>& asset) {
        Queue({asset});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        FailAllRequests(ServiceFault::Unavailable, GetContributionPath(*asset));
        FinishUpload();
        StopFaults();
        ASSERT_TRUE(asset->IsOnKRT()) << "the upload has deleted the file from the portal";
    }

    /// True if the program has opened this file and not closed it yet.
    static bool IsOpen(const QString& path) {
        const QDir openFiles("/proc/self/fd");
        return std::ranges::any_of(openFiles.entryList(QDir::Files | QDir::System), [&](const QString& number) {
            return QFile::symLinkTarget(openFiles.filePath(number)) == path;
        });
    }

    /// Returns the files with warnings. A missing file has a question mark.
    static QStringList FindFiles(const Assets& assets) {
        std::vector<std::shared_ptr<const AssetFields>> fields;
        for (const auto& asset : assets)
            fields.push_back(asset->SharedData());
        QStringList names;
        for (const ChangedFile& file : WaitFor(FindChangedFilesAsync("drive", fields, {})))
            names << file.Name + (file.IsMissing ? "?" : "");
        return names;
    }
};

TEST_F(ChangedFilesTest, AFileWithoutACopyIsComparedWithItsStoredSizeAndDigest) {
    // The program deletes its copies after an upload, and may make none. Then the catalogue tells whether a file has
    // changed. The catalogue of an older version may lack the size and the digest, or have a wrong size.
    const QByteArray oldContent = "old", otherContent = "new", longerContent = "longer";

    const struct {
        const char* name;
        QByteArray content;
        bool isOlderThanImport = false;
        qint64 storedSize = 3;
        QByteArray storedDigest = ComputeDigest("old");
        AssetStatus status = AssetStatus::Queued;
        bool wasUploadInterrupted = false;
        QStringList expected = {};
    } cases[] = {
        {.name = "unchanged", .content = oldContent},
        {.name = "another size", .content = longerContent, .expected = {"file.mov"}},
        {.name = "another size, digest unknown",
         .content = longerContent,
         .storedDigest = {},
         .expected = {"file.mov"}},
        {.name = "the same size, exported since", .content = otherContent, .expected = {"file.mov"}},
        // Such a file can't have changed. It isn't read, because that takes long for a video.
        {.name = "the same size, older than the import", .content = otherContent, .isOlderThanImport = true},
        {.name = "wrong size in the catalogue", .content = oldContent, .isOlderThanImport = true, .storedSize = 77},
        {.name = "size unknown", .content = otherContent, .storedSize = 0, .expected = {"file.mov"}},
        {.name = "size and digest unknown", .content = otherContent, .storedSize = 0, .storedDigest = {}},
        {.name = "sent back by the reviewers",
         .content = longerContent,
         .status = AssetStatus::QueuedResubmit,
         .expected = {"file.mov"}},
        {.name = "missing", .content = {}, .expected = {"file.mov?"}},
        {.name = "missing, but the portal has it", .content = {}, .status = AssetStatus::QueuedResubmit},
        {.name = "missing, but an interrupted upload may have sent it", .content = {}, .wasUploadInterrupted = true},
    };

    const QString path = GetTempPath("file.mov");
    const auto batch = AddBatch("Films", BatchType::Video);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto video = AddAsset(*batch, c.name, oldContent);
        QFile::remove(video->LocalCopyFilePath());
        video->Change([&](AssetFields& f) {
            f.FileOrigPath = path;
            f.FileSize = c.storedSize;
            f.FileHash = c.storedDigest;
            f.Status = c.status;
            f.KRTID = c.wasUploadInterrupted ? "4711" : "";
        });
        QFile::remove(path);
        if (!c.content.isEmpty()) {
            WriteFile(path, c.content);
            QFile file(path);
            const int age = c.isOlderThanImport ? 3600 : -3600;
            ASSERT_TRUE(
                file.open(QFile::ReadWrite)
                && file.setFileTime(video->AddedAt().ToUtc().ToQDateTime().addSecs(-age), QFile::FileModificationTime));
        }
        EXPECT_EQ(FindFiles({video}), c.expected);
    }
}

TEST_F(ChangedFilesTest, ADrawingThatIsExportedAgainDuringTheUploadIsNotSoldInItsOldForm) {
    // While the first photo is being sent, the user exports one file of a drawing again. The upload has copies of both
    // old files. It must not submit them, but go on with the other assets.
    for (const bool isPicture : {false, true}) {
        SCOPED_TRACE(isPicture ? "the picture is exported" : "the vector file is exported");
        const QString suffix = QString::number(isPicture);
        const auto first = AddWithOriginal("First" + suffix, BatchType::Photo, "photo"),
                   drawing = AddWithOriginal("Elk" + suffix, BatchType::Illustration, "elk"),
                   last = AddWithOriginal("Last" + suffix, BatchType::Photo, "photo");
        const QString picturePath = GetTempPath("drive/Elk" + suffix + ".jpg");
        drawing->Change([&](AssetFields& f) { f.Raster = AssetRaster{picturePath, ComputeDigest("picture"), 7}; });
        WriteFile(picturePath, "picture");
        WriteFile(drawing->LocalCopyRasterPath(), "picture");

        Queue({first, drawing, last});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        WriteFile(isPicture ? picturePath : drawing->FileOrigPath(), "exported again");
        // The upload doesn't wait for the check of the file, so let the check finish before the files are sent.
        HoldAnswerTo("storage/");
        agency_.SendHeldAnswers();
        ASSERT_TRUE(WaitForHeldRequest());
        WaitForPoolWork();
        FinishUpload();

        EXPECT_EQ(drawing->Status(), AssetStatus::Ready) << GetHistoryText();
        EXPECT_TRUE(drawing->IsLocal()) << "the portal still has the old drawing";
        ASSERT_EQ(Platform().alerts.size(), 1);
        EXPECT_THAT(
            std::exchange(Platform().alerts, {}).first().toStdString(),
            HasSubstr(Env::rsc(Phrase::NotTheAddedFile, "Elk" + suffix + (isPicture ? ".jpg" : ".eps")).toStdString()));
        for (const auto& photo : {first, last})
            EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    }
}

TEST_F(ChangedFilesTest, APhotoThatWasExportedAgainIsNotSubmittedAfterAnInterruptedUploadHasSentItsOldForm) {
    // The connection is lost when the portal has the old photo. The next upload needn't send it again, but must still
    // compare it with the original. It submits the photo only if the original's drive doesn't respond.
    for (const bool isDriveDead : {false, true}) {
        SCOPED_TRACE(isDriveDead ? "the drive doesn't respond" : "the drive responds");
        const auto photo = AddWithOriginal(isDriveDead ? "Quay" : "Harbor", BatchType::Photo, "photo");
        WriteFile(photo->FileOrigPath(), "exported again");
        InterruptUploadAfterFileWasSent(photo);
        const int requestsBefore = CountFileRequests();
        Platform().alerts.clear();

        std::optional<HungDrive> drive;
        if (isDriveDead)
            drive.emplace(QFileInfo(photo->FileOrigPath()).path());
        Queue({photo});
        upload_ = StartUpload();
        if (isDriveDead) {
            ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
            clock_.RunTimeouts();
        }
        ASSERT_TRUE(Finishes(*upload_));
        EXPECT_EQ(CountFileRequests(), requestsBefore) << "the upload has sent the photo again";
        EXPECT_EQ(photo->Status(), isDriveDead ? AssetStatus::Submitted : AssetStatus::Ready) << GetHistoryText();
    }
}

TEST_F(ChangedFilesTest, AnUploadDoesNotWaitForADriveThatStopsRespondingWhileItsVideoIsCompared) {
    // An interrupted upload has already sent the video. The next one compares the original with it. That takes very
    // long here, because the original has become huge. Meanwhile, its drive stops responding. The upload then submits
    // the video after a time-out, unless the user cancels it before.
    for (const bool isCancelled : {false, true}) {
        SCOPED_TRACE(isCancelled ? "the user cancels the upload" : "the time-out ends the wait");
        const auto video = AddWithOriginal(isCancelled ? "Quay" : "Harbor", BatchType::Video, "video");
        InterruptUploadAfterFileWasSent(video);
        QFile::remove(video->LocalCopyFilePath());
        ASSERT_TRUE(QFile::resize(video->FileOrigPath(), HugeSize));

        Queue({video});
        upload_ = StartUpload();
        ASSERT_TRUE(RunUntil([&] { return IsOpen(video->FileOrigPath()); }));
        const HungDrive drive(QFileInfo(video->FileOrigPath()).path());
        ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }, 20)) << "the upload ignores the drive";
        if (isCancelled)
            Macros::UploadAssets().Cancel();
        else
            clock_.RunTimeouts();
        ASSERT_TRUE(RunUntil([&] { return upload_->isReady(); }, 20)) << "the upload still waits for the drive";
        EXPECT_EQ(video->Status(), isCancelled ? AssetStatus::Ready : AssetStatus::Submitted) << GetHistoryText();
    }
}

TEST_F(ChangedFilesTest, AWarningAboutAFileDoesNotCoverLaterVersions) {
    // The Upload page has warned that Harbor was exported again. While Harbor waits in the running upload, the user
    // chooses the new version with "Replace File", and then exports a third one. Nobody was warned about that.
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, true);
    const auto first = AddWithOriginal("First", BatchType::Photo, "photo"),
               harbor = AddWithOriginal("Harbor", BatchType::Photo, "photo"),
               last = AddWithOriginal("Last", BatchType::Photo, "photo");
    Queue({first, harbor, last});
    HoldAnswerTo("storage/");
    upload_ = CatchFailure(Macros::UploadAssets().UploadAsync({harbor->ID()}));
    ASSERT_TRUE(WaitForHeldRequest());
    const QString path = GetTempPath("drive/new.jpg");
    QImage picture(2000, 1500, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(path));
    Macros::ReImportAsset().Request(harbor->ID(), path);
    ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    ASSERT_EQ(harbor->Status(), AssetStatus::Queued) << GetHistoryText();
    WriteFile(path, "exported again");

    // The upload doesn't wait for the check of the file, so let the check finish before the files are sent.
    for (int file = 0; file < 2; ++file) {
        HoldAnswerTo("storage/");
        agency_.SendHeldAnswers();
        ASSERT_TRUE(WaitForHeldRequest());
        WaitForPoolWork();
    }
    FinishUpload();
    EXPECT_EQ(harbor->Status(), AssetStatus::Ready) << GetHistoryText();
}

TEST_F(ChangedFilesTest, ACheckThatIsStoppedDoesNotReadTheRestOfALargeVideo) {
    // The click on "Start Upload" stops the check of the Upload page. The checks of the upload wait for its end.
    const auto video = AddWithOriginal("Clip", BatchType::Video, "video");
    QFile::remove(video->LocalCopyFilePath());
    ASSERT_TRUE(QFile::resize(video->FileOrigPath(), HugeSize));
    HungDrive drive(QFileInfo(video->FileOrigPath()).path());
    std::stop_source stop;
    const auto check = FindChangedFilesAsync("drive", {video->SharedData()}, stop.get_token());
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    stop.request_stop();
    drive.Resume();
    EXPECT_TRUE(RunUntil([&] { return check.isReady(); }, 20)) << "the check still reads the video";
}

TEST_F(ChangedFilesTest, AnUploadOfCopiesDoesNotWaitForADriveThatDoesNotRespond) {
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    HungDrive drive(QFileInfo(photo->FileOrigPath()).path());
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(HungDrive::GetWaitingCount(), 1) << "the upload hasn't checked the original file";
    // The check now ends after the step that has started it.
    drive.Resume();
    WaitForPoolWork();
}

} // namespace
} // namespace Velmora
