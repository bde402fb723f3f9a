#include "grids/AssetGrid.h"
#include "operations/Macro_ReImportAsset.h"
#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QDir>
#include <QImage>

namespace Velmora {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Tests what the user and an upload do while the command Replace File still reads the new file. In most tests, the
/// file is on a drive that doesn't answer until Resume.
class ReplacedFileTest : public UploadTest {
protected:
    ReplacedFileTest() {
        QImage picture(2000, 1500, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        EXPECT_TRUE(QDir().mkpath(QFileInfo(file_).path()) && picture.save(file_, "JPEG"));
    }

    /// True if the portal has the new file.
    bool IsOnPortal(const Asset& asset) {
        QFile file(file_);
        return file.open(QFile::ReadOnly) && GetPortal()->File(asset.KRTID()) == file.readAll();
    }

    /// The new file, in a folder of its own that can be a hung drive.
    const QString file_ = GetTempPath("card/new.jpg");
};

TEST_F(ReplacedFileTest, AnUploadWaitsForTheReplacementFile) {
    struct Case {
        const char* name;
        /// True if the upload has already begun to send the old file.
        bool isUploading;
        /// How many files the storage gets in all.
        int filesSent;
    };

    for (const Case& c : {Case{.name = "replaced in the queue", .isUploading = false, .filesSent = 1},
                          Case{.name = "replaced during the upload", .isUploading = true, .filesSent = 2}}) {
        SCOPED_TRACE(c.name);
        const auto photo = AddAsset(*AddBatch(c.name), "Harbor", "old");
        const int sentBefore = CountFileRequests();
        Queue({photo});
        if (c.isUploading)
            ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        HungDrive drive(QFileInfo(file_).path());
        Macros::ReImportAsset().Request(photo->ID(), file_);
        if (!c.isUploading)
            upload_ = StartUpload();
        agency_.SendHeldAnswers();
        ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
        EXPECT_TRUE(IsStillRunning(*upload_));
        drive.Resume();
        FinishUpload();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_TRUE(IsOnPortal(*photo));
        EXPECT_EQ(CountFileRequests() - sentBefore, c.filesSent);
    }
}

TEST_F(ReplacedFileTest, APhotoWhoseReplacementFileIsDamagedIsNotUploaded) {
    WriteFile(file_, "damaged");
    for (const bool isUploading : {false, true}) {
        SCOPED_TRACE(isUploading ? "replaced during the upload" : "replaced in the queue");
        const auto photo = AddAsset(*AddBatch(isUploading ? "Boats" : "Ships"), "Harbor", "old"),
                   other = AddAsset(*photo->Batch(), "Quay", "other");
        Queue({photo, other});
        if (isUploading)
            ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        HungDrive drive(QFileInfo(file_).path());
        Macros::ReImportAsset().Request(photo->ID(), file_);
        if (!isUploading)
            upload_ = StartUpload();
        ASSERT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), other->Status() == AssetStatus::Submitted; }));
        drive.Resume();
        FinishUpload();
        EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
        EXPECT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
        EXPECT_TRUE(photo->IsLocal());
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), 1);
    }
}

TEST_F(ReplacedFileTest, ADamagedReplacementDuringTheCleanupOfAnUploadUnqueuesThePhoto) {
    const auto replace = [&](const std::shared_ptr<Asset>& photo, const QString& path) {
        Macros::ReImportAsset().Request(photo->ID(), path);
        ASSERT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    };
    WriteFile(GetTempPath("card/bad.jpg"), "damaged");
    for (const bool isRefusedLast : {true, false}) {
        SCOPED_TRACE(isRefusedLast ? "the damaged file comes last" : "the user queues the photo again");
        const auto photo = AddAsset(*AddBatch(isRefusedLast ? "Boats" : "Ships"), "Harbor", "old");
        Queue({photo});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        // The new file ends the upload. Hold the request with which the upload deletes its contribution.
        HoldAnswerTo("portal/");
        replace(photo, file_);
        ASSERT_TRUE(WaitForHeldRequest());
        EXPECT_EQ(photo->Status(), AssetStatus::Queued) << "after a restart, the new file would not be uploaded";
        replace(photo, GetTempPath("card/bad.jpg"));
        EXPECT_EQ(photo->Status(), AssetStatus::Ready);
        if (!isRefusedLast)
            Queue({photo});
        FinishUpload();
        EXPECT_EQ(photo->Status(), isRefusedLast ? AssetStatus::Ready : AssetStatus::Submitted) << GetHistoryText();
    }
}

TEST_F(ReplacedFileTest, AfterAKillDuringAReplacementThePhotoIsNoLongerQueued) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    const QUuid id = photo->ID();
    Queue({photo});
    HungDrive drive(QFileInfo(file_).path());
    Macros::ReImportAsset().Request(id, file_);
    Save();
    drive.Resume();
    RestartWithoutSaving();
    EXPECT_EQ(Dbs::Assets()[id]->Status(), AssetStatus::Ready);
}

TEST_F(ReplacedFileTest, AnUploadThatWaitsForAReplacementFileCanBeCancelled) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    Queue({photo});
    HungDrive drive(QFileInfo(file_).path());
    Macros::ReImportAsset().Request(photo->ID(), file_);
    upload_ = StartUpload();
    EXPECT_TRUE(IsStillRunning(*upload_));
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_THAT(Platform().alerts, IsEmpty());
    drive.Resume();
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    EXPECT_EQ(photo->Status(), AssetStatus::Queued);
}

TEST_F(ReplacedFileTest, APhotoCannotBeQueuedOrMovedDuringAReplacement) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    Upload({photo});
    SendBackToRevise(*photo);
    Macros::ReImportAsset().Request(photo->ID(), file_);
    EditTitle(photo, "Quay");
    ASSERT_EQ(photo->Status(), AssetStatus::ReadyResubmit);
    EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::QueueUpload, {photo}).IsAllowed)
        << "the command is disabled, so it can't explain why the photo isn't queued";
    EXPECT_FALSE(photo->AllowMove()) << "the moved photo would keep the old file";
    WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(Assets{photo})));
    EXPECT_THAT(Platform().alerts,
                ElementsAre(Env::rsc(Phrase::NothingQueued) + '\n' + Env::rsc(Phrase::FileBeingReplaced)));
    EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); }));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_TRUE(IsOnPortal(*photo));
}

} // namespace
} // namespace Velmora
