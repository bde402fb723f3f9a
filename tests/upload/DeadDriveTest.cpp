#include "base/HttpThread.h"
#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QDir>

namespace Velmora {
namespace {

using testing::HasSubstr;

/// A moment of an upload at which the drive with a file stops responding.
struct Case {
    const char* name;
    BatchType type = BatchType::Video;
    /// The upload waits for the answer to the first request whose path begins like this. Then the drive stops
    /// responding. If the path is empty, the drive doesn't respond from the beginning.
    QString request = {};
    /// True if the drive has a release of the asset, and not the asset's own file.
    bool hasRelease = false;
    /// True if an earlier upload was interrupted when the portal had the file.
    bool wasInterrupted = false;
};

const Case Cases[] = {
    {.name = "before the upload"},
    {.name = "after the check of the file", .request = "portal/api/batches/"},
    {.name = "between two parts of the file", .request = "storage/"},
    {.name = "before the upload of a release", .type = BatchType::Photo, .hasRelease = true},
    {.name = "before the second upload of an illustration", .type = BatchType::Illustration, .wasInterrupted = true},
};

/// Tests uploads of files on a network drive that stops responding. The program has no copies of these files.
class DeadDriveTest : public UploadTest {
protected:
    DeadDriveTest() { Dbs::Options().Set(Switch::ForceSequentialChunkUpload, true); }

    /// Adds an asset of which the program has no copy.
    std::shared_ptr<Asset> AddWithoutCopy(const QString& name, BatchType type, const QByteArray& content) {
        const auto asset = AddAsset(*AddBatch(name, type), name, content);
        asset->SetFileOrigPath(GetTempPath(name + "/" + asset->FileOrigName()));
        WriteFile(asset->FileOrigPath(), content);
        QFile::remove(asset->LocalCopyFilePath());
        return asset;
    }

    std::shared_ptr<Asset> AddWithRelease(const QString& name) {
        const auto asset = AddAsset(*AddBatch(name), name, "photo");
        const auto release = AddRelease(name, "signed");
        const QString path = GetTempPath(name + "/release.jpg");
        release->Change([&](ReleaseFields& f) { f.FilePath = path; });
        WriteFile(path, "signed");
        QFile::remove(release->GetImagePath(ImgSize::Release));
        LinkRelease({asset}, *release);
        return asset;
    }

    /// Starts an upload, and waits until it needs a file from a drive that doesn't respond.
    void UploadUntilDriveHangs(const Case& moment, const Assets& assets, std::optional<HungDrive>& drive) {
        const QString folder = GetTempPath(assets[0]->Title());
        Queue(assets);
        if (moment.request.isEmpty()) {
            drive.emplace(folder);
            upload_ = StartUpload();
        } else {
            ASSERT_TRUE(StartUploadAndHoldAnswerTo(moment.request));
            drive.emplace(folder);
            agency_.SendHeldAnswers();
        }
        ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }, 20)) << GetHistoryText();
    }

    /// Lets the program give up its accesses to the drive. Its requests to the portal don't time out.
    bool FinishesAfterTimeouts() {
        const auto hasRequest = [] { return HttpThread::GetRunningCount() > 0; };
        const auto runTimeouts = [&] {
            if (hasRequest())
                return;
            // Let the program handle the last answer, and send its next request.
            ProcessDueEvents();
            if (!hasRequest())
                clock_.RunTimeouts();
        };
        return RunUntil([&] { return runTimeouts(), upload_->isReady(); }, 20);
    }

    void InterruptUpload(const std::shared_ptr<Asset>& asset) {
        Queue({asset});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        FailAllRequests(ServiceFault::Unavailable, GetContributionPath(*asset));
        FinishUpload();
        StopFaults();
        ASSERT_TRUE(asset->IsOnKRT()) << "the upload has deleted the file from the portal";
        Platform().alerts.clear();
        // The program doesn't know whether the portal has all files, as after a kill. So it needs them again.
        asset->SetRawUploadedAt({});
    }

    std::shared_ptr<Asset> AddForCase(const Case& moment) {
        const QString name = QStringLiteral("Asset%1").arg(&moment - Cases);
        if (moment.hasRelease)
            return AddWithRelease(name);
        const auto asset = AddWithoutCopy(name, moment.type, MakeRandomBytes(6 * 1024 * 1024));
        if (moment.wasInterrupted)
            InterruptUpload(asset);
        return asset;
    }
};

TEST_F(DeadDriveTest, OneFileOnADeadDriveDoesNotStopTheUploadOfTheOthers) {
    const auto others = AddBatch("Others");
    for (const Case& moment : Cases) {
        SCOPED_TRACE(moment.name);
        const auto asset = AddForCase(moment), other = AddAsset(*others, "Other", "photo");
        std::optional<HungDrive> drive;
        ASSERT_NO_FATAL_FAILURE(UploadUntilDriveHangs(moment, {asset, other}, drive));
        ASSERT_TRUE(FinishesAfterTimeouts()) << "the upload still waits for the drive";
        EXPECT_EQ(other->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(asset->Status(), moment.hasRelease ? AssetStatus::ReadyReleases : AssetStatus::Ready);
        const QString path = moment.hasRelease ? asset->ReleaseRefs().Releases()[0]->FilePath() : asset->FileOrigPath();
        ASSERT_EQ(Platform().alerts.size(), 1);
        EXPECT_THAT(std::exchange(Platform().alerts, {})[0].toStdString(),
                    HasSubstr(Env::rsc(Phrase::DriveDoesNotRespond, path).toStdString()));

        drive.reset();
        WaitForPoolWork();
        Upload({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Submitted) << GetHistoryText();
    }
}

TEST_F(DeadDriveTest, IfAReleaseIsMissingTheAlertNamesItAndNotThePhoto) {
    const auto photo = AddWithRelease("Anna");
    QFile::remove(photo->ReleaseRefs().Releases()[0]->FilePath());
    Upload({photo});
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_THAT(Platform().alerts[0].toStdString(),
                HasSubstr("Anna: " + Env::rsc(Phrase::UploadFileNotReadable).toStdString()));
}

TEST_F(DeadDriveTest, CancelUploadDoesNotWaitForTheDrive) {
    for (const Case& moment : Cases) {
        SCOPED_TRACE(moment.name);
        const auto asset = AddForCase(moment);
        std::optional<HungDrive> drive;
        ASSERT_NO_FATAL_FAILURE(UploadUntilDriveHangs(moment, {asset}, drive));
        Macros::UploadAssets().Cancel();
        EXPECT_TRUE(RunUntil([&] { return upload_->isReady(); }, 20)) << "the upload still waits for the drive";
        drive.reset();
        ASSERT_TRUE(Finishes(*upload_));
        EXPECT_EQ(asset->Status(), moment.hasRelease ? AssetStatus::ReadyReleases : AssetStatus::Ready)
            << GetHistoryText();
    }
}

TEST_F(DeadDriveTest, CancelUploadDoesNotWaitUntilAChangedClipIsRead) {
    // If the size of a clip has changed, the upload compares its digest. To read this clip would take many minutes.
    // It needs no space on the disk, because it has no content.
    constexpr qint64 HugeSize = 1'000'000'000'000;
    const auto clip = AddWithoutCopy("Clip", BatchType::Video, "clip");
    ASSERT_TRUE(QFile::resize(clip->FileOrigPath(), HugeSize));
    Queue({clip});
    upload_ = StartUpload();
    EXPECT_TRUE(IsStillRunning(*upload_)) << "the upload doesn't compare the clip";
    Macros::UploadAssets().Cancel();
    EXPECT_TRUE(RunUntil([&] { return upload_->isReady(); }, 20)) << "the upload still reads the clip";
    EXPECT_EQ(clip->Status(), AssetStatus::Ready) << GetHistoryText();
}

} // namespace
} // namespace Velmora
