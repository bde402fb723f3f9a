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
        EXPECT_TRUE(QDir().mkpath(QFileInfo(newFile_).path()) && picture.save(newFile_, "JPEG"));
    }

    static void StartReplacingFile(const std::shared_ptr<Asset>& photo, const QString& path) {
        Macros::ReImportAsset().Request(photo->ID(), path);
    }

    enum Moment { BeforeTheUpload, WhileTheOldFileIsSent };

    /// Starts an upload. At the given moment, the user replaces the file of a queued photo with newFile_.
    void StartUploadAndReplaceFile(const std::shared_ptr<Asset>& photo, Moment moment) {
        if (moment == WhileTheOldFileIsSent)
            ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        StartReplacingFile(photo, newFile_);
        if (moment == BeforeTheUpload)
            upload_ = StartUpload();
        agency_.SendHeldAnswers();
    }

    /// Waits until the program has replaced the file, or has found out that it can't use the new one.
    static bool WaitUntilNewFileIsRead() {
        return RunUntil([] { return !Macros::ReImportAsset().Running(); });
    }

    /// True if the portal has the new file.
    bool HasPortalNewFile(const Asset& asset) {
        QFile file(newFile_);
        return file.open(QFile::ReadOnly) && GetPortal()->GetUploadedFile(asset.KRTID()) == file.readAll();
    }

    /// The new file, in a folder of its own that can be a hung drive.
    const QString newFile_ = GetTempPath("card/new.jpg");
};

TEST_F(ReplacedFileTest, AnUploadWaitsUntilTheNewFileOfAPhotoWasRead) {
    // The user replaces the file of a queued photo. The new file is on a drive that doesn't respond until Resume. So
    // the upload must wait, and then send the new file.
    const struct {
        const char* name;
        Moment moment;
        /// How many files the storage gets.
        int filesSent;
    } cases[] = {
        {.name = "replaced before the upload", .moment = BeforeTheUpload, .filesSent = 1},
        // The old file has arrived before the upload stops.
        {.name = "replaced while the old file is being sent", .moment = WhileTheOldFileIsSent, .filesSent = 2},
    };

    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto photo = AddAsset(*AddBatch(c.name), "Harbor", "old");
        const int sentBefore = CountFileRequests();
        Queue({photo});
        HungDrive drive(QFileInfo(newFile_).path());
        StartUploadAndReplaceFile(photo, c.moment);
        ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
        EXPECT_TRUE(IsStillRunning(*upload_)) << "the upload doesn't wait for the new file";

        drive.Resume();
        FinishUpload();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_TRUE(HasPortalNewFile(*photo));
        EXPECT_EQ(CountFileRequests() - sentBefore, c.filesSent)
            << "the upload sends the old file, or the new one twice";
    }
}

TEST_F(ReplacedFileTest, APhotoIsNotUploadedIfItsNewFileIsDamaged) {
    // The user replaces the file of a queued photo, but the program can't read the new one. So the user has to decide
    // what to upload. Until then, the old file must not be submitted either.
    WriteFile(newFile_, "damaged");
    for (const Moment moment : {BeforeTheUpload, WhileTheOldFileIsSent}) {
        const bool isUploading = moment == WhileTheOldFileIsSent;
        SCOPED_TRACE(isUploading ? "replaced while the old file is being sent" : "replaced before the upload");
        const auto photo = AddAsset(*AddBatch(isUploading ? "Boats" : "Ships"), "Harbor", "old"),
                   other = AddAsset(*photo->Batch(), "Quay", "other");
        Queue({photo, other});
        // The new file is on a drive that doesn't respond until Resume. Until then, the program can't know that the
        // file is damaged. The upload must go on with the other photo.
        HungDrive drive(QFileInfo(newFile_).path());
        StartUploadAndReplaceFile(photo, moment);
        ASSERT_TRUE(RunUntil([&] { return other->Status() == AssetStatus::Submitted; })) << GetHistoryText();

        drive.Resume();
        FinishUpload();
        EXPECT_TRUE(WaitUntilNewFileIsRead());
        EXPECT_EQ(photo->Status(), AssetStatus::Ready) << GetHistoryText();
        EXPECT_TRUE(photo->IsLocal()) << "the portal still has the old file";
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), 1) << "no alert reports the damaged file";
    }
}

TEST_F(ReplacedFileTest, APhotoLeavesTheQueueIfTheSecondOfTwoNewFilesIsDamaged) {
    // The user replaces the file of a queued photo twice during one upload. With the first new file, the photo stays in
    // the queue. But the program can't read the second one. So the user has to decide what to upload, and the photo
    // must leave the queue.
    const QString damagedFile = GetTempPath("card/bad.jpg");
    WriteFile(damagedFile, "damaged");
    for (const bool isQueuedAgain : {false, true}) {
        SCOPED_TRACE(isQueuedAgain ? "the user queues the photo again" : "the user does nothing more");
        const auto photo = AddAsset(*AddBatch(isQueuedAgain ? "Ships" : "Boats"), "Harbor", "old");
        Queue({photo});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        // When the user replaces the file, the upload stops sending the old one, and deletes what the portal has of it.
        // Hold the answer to that. So the upload can't go on with any file until FinishUpload.
        HoldAnswerTo("portal/");
        StartReplacingFile(photo, newFile_);
        ASSERT_TRUE(WaitUntilNewFileIsRead());
        ASSERT_TRUE(WaitForHeldRequest());
        EXPECT_EQ(photo->Status(), AssetStatus::Queued) << "the photo has left the queue with its new file";

        StartReplacingFile(photo, damagedFile);
        ASSERT_TRUE(WaitUntilNewFileIsRead());
        EXPECT_EQ(photo->Status(), AssetStatus::Ready) << "the photo is still queued";
        // The photo still has the first new file. The user may decide to upload that.
        if (isQueuedAgain)
            Queue({photo});
        FinishUpload();
        EXPECT_EQ(photo->Status(), isQueuedAgain ? AssetStatus::Submitted : AssetStatus::Ready) << GetHistoryText();
    }
}

TEST_F(ReplacedFileTest, NoUndoQueuesAPhotoWhoseNewFileIsDamaged) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    Queue({photo});
    // An edit takes the photo out of the queue, so that undoing this edit would put it back.
    EditTitle(photo, "");
    WriteFile(newFile_, "damaged");
    StartReplacingFile(photo, newFile_);
    EXPECT_TRUE(WaitUntilNewFileIsRead());
    Dbs::UndoHandler().Undo();
    EXPECT_EQ(photo->Title(), "Harbor");
    EXPECT_EQ(photo->Status(), AssetStatus::Ready) << "the next upload would send the old file";
}

TEST_F(ReplacedFileTest, APhotoIsNoLongerQueuedAfterAKillWhileItsFileIsReplaced) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    const QUuid id = photo->ID();
    Queue({photo});
    // The drive with the new file doesn't respond, so the file isn't replaced yet when the catalogue is saved.
    HungDrive drive(QFileInfo(newFile_).path());
    StartReplacingFile(photo, newFile_);
    EXPECT_EQ(photo->Status(), AssetStatus::Queued) << "the rows below the photo move up, under the user's mouse";
    Save();
    drive.Resume();
    RestartWithoutSaving();
    EXPECT_EQ(Dbs::Assets()[id]->Status(), AssetStatus::Ready) << "the next upload would send the old file";
}

TEST_F(ReplacedFileTest, ThePortalKeepsNoEmptyContributionIfAFileIsReplacedBeforeTheUploadSendsIt) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    Queue({photo});
    // The portal creates a contribution, which has the name of the old file. But the upload stops before it gets the
    // answer with the contribution's ID.
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/contributions"));
    StartReplacingFile(photo, newFile_);
    EXPECT_TRUE(WaitUntilNewFileIsRead());
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_TRUE(HasPortalNewFile(*photo));
    EXPECT_EQ(GetPortal()->Contributions().size(), 1) << "the contribution for the old file is left over";
}

TEST_F(ReplacedFileTest, AnUploadThatWaitsForANewFileCanBeCancelled) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    Queue({photo});
    // The drive with the new file doesn't respond until Resume.
    HungDrive drive(QFileInfo(newFile_).path());
    StartReplacingFile(photo, newFile_);
    upload_ = StartUpload();
    EXPECT_TRUE(IsStillRunning(*upload_));
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_THAT(Platform().alerts, IsEmpty());
    // The photo stays in the queue.
    drive.Resume();
    EXPECT_TRUE(WaitUntilNewFileIsRead());
    EXPECT_EQ(photo->Status(), AssetStatus::Queued);
}

TEST_F(ReplacedFileTest, APhotoCannotBeQueuedOrMovedWhileItsFileIsReplaced) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    Upload({photo});
    SendBackToRevise(*photo);
    // This only requests the replacement. The file is replaced later, while the test waits for something.
    StartReplacingFile(photo, newFile_);
    EditTitle(photo, "Quay");
    ASSERT_EQ(photo->Status(), AssetStatus::ReadyResubmit);
    EXPECT_FALSE(photo->AllowMove()) << "the moved photo would keep the old file";

    // The command that queues photos stays enabled. But it only tells the user why this one can't be queued.
    EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::QueueUpload, {photo}).IsAllowed)
        << "the command is disabled, so it can't explain why the photo isn't queued";
    WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(Assets{photo})));
    EXPECT_THAT(Platform().alerts,
                ElementsAre(Env::rsc(Phrase::NothingQueued) + '\n' + Env::rsc(Phrase::FileBeingReplaced)));

    EXPECT_TRUE(WaitUntilNewFileIsRead());
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_TRUE(HasPortalNewFile(*photo));
}

} // namespace
} // namespace Velmora
