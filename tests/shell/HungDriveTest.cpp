#include "support/HungDrive.h"

#include "StandIn/SampleStatement.h"
#include "base/PathCheck.h"
#include "base/ThreadPool.h"
#include "catalogue/Assets.h"
#include "desktop/FileDrag.h"
#include "desktop/ListsTest.h"
#include "dialogs/ExportFormController.h"
#include "operations/DroppedAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_ReImportAsset.h"
#include "previews/Html.h"
#include "previews/NSVLWebPolicyDelegate.h"
#include "previews/PageLinks.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "support/SampleUploads.h"

#include <QAbstractButton>
#include <QDir>
#include <QLabel>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::IsEmpty;

/// Tests the program with files on a network drive that doesn't respond.
class HungDriveTest : public ListsTest {
protected:
    HungDriveTest() {
        QDir().mkpath(GetTempPath("network/Holiday"));
        PaintPhoto(GetPathOnDrive("a.jpg"));
        SampleStatement july;
        july.AddSale({});
        july.WriteTo(GetPathOnDrive("july.txt"));
        QFile sheet(GetPathOnDrive("captions.csv"));
        EXPECT_TRUE(sheet.open(QFile::WriteOnly) && sheet.write("FileName,Title\na.jpg,Sea\n") > 0);
        batch_ = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
        Dbs::Admin().SetActiveBatch(batch_);
    }

    QString GetPathOnDrive(const QString& name) const { return GetTempPath("network/" + name); }

    std::shared_ptr<Asset> AddAsset(const QString& file, AssetType type) const {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->Change([&](AssetFields& f) {
            f.Type = type;
            f.Title = file;
            f.FileOrigPath = GetPathOnDrive(file);
            f.Video.Edit().ClipLength = 10 * DateTime::TicksPerSecond;
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Runs an action until it waits for the drive, which doesn't respond. Then the drive responds, and the action
    /// finishes. The check fails if the main thread has accessed the drive, since that would have blocked the program.
    void ExpectHungDriveDoesNotBlockMainThread(const std::function<void()>& action) {
        HungDrive drive(GetTempPath("network"));
        action();
        EXPECT_TRUE(RunUntil([&] {
            clock_.Advance(100);
            return HungDrive::GetWaitingCount() > 0;
        })) << "the action hasn't accessed the drive, so this tests nothing";
        drive.Resume();
        RunUntil([&] {
            clock_.Advance(100);
            return !ThreadPool::HasUnfinishedWork();
        });
        WaitForPoolWork();
        EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty()) << "the drive would have blocked the main thread";
    }

    std::shared_ptr<Batch> batch_;
};

TEST_F(HungDriveTest, DroppedFilesDoNotBlockTheMainThreadWhileTheirDriveDoesNotRespond) {
    ExpectHungDriveDoesNotBlockMainThread([&] {
        HandleDroppedAssets({GetPathOnDrive("a.jpg"), GetPathOnDrive("captions.csv"), GetPathOnDrive("july.txt")});
    });
    // The photo has become an asset. The other two files contain its title and a royalty statement.
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    // Folders are refused. But the program must first find out that this is a folder.
    ExpectHungDriveDoesNotBlockMainThread([&] { HandleDroppedAssets({GetPathOnDrive("Holiday")}); });
}

TEST_F(HungDriveTest, TheImportOfAReleaseDoesNotBlockTheMainThreadWhileItsDriveDoesNotRespond) {
    ExpectHungDriveDoesNotBlockMainThread(
        [&] { Forget(Macros::AddReleases().ImportAsync({GetPathOnDrive("a.jpg")}, ReleaseType::Model)); });
    EXPECT_EQ(Dbs::Releases().Count(), 1);
}

TEST_F(HungDriveTest, ReplacingAFileDoesNotBlockTheMainThreadWhileItsDriveDoesNotRespond) {
    const auto photo = AddAsset("b.jpg", AssetType::Photo);
    ExpectHungDriveDoesNotBlockMainThread(
        [&] { Macros::ReImportAsset().Request(photo->ID(), GetPathOnDrive("a.jpg")); });
}

TEST_F(HungDriveTest, ALinkToAFileDoesNotBlockTheMainThreadWhileItsDriveDoesNotRespond) {
    ExpectHungDriveDoesNotBlockMainThread([&] {
        // The program calls this function when the user clicks a link. It opens a file only if the page has a link to
        // it.
        const QString link = PageLinks::GetFileLink(GetPathOnDrive("a.jpg"));
        const Html page = Html::Format(R"(<a href="{}">)", link);
        NSVLWebPolicyDelegate().DecidePolicyForNavigation(link, page.ToString());
    });
    EXPECT_EQ(Platform().openedPaths, QStringList(GetPathOnDrive("a.jpg")));
}

TEST_F(HungDriveTest, AnExportDoesNotBlockTheMainThreadWhileItsDriveDoesNotRespond) {
    ExportFormController dialog{ExportItems()};
    dialog.Window().show();
    Platform().exportPath = GetPathOnDrive("all.csv");
    ExpectHungDriveDoesNotBlockMainThread([&] { Find<QAbstractButton>(dialog.Window(), "ok").click(); });
    EXPECT_TRUE(QFile::exists(GetPathOnDrive("all.csv")));
}

TEST_F(HungDriveTest, QuittingWaitsForAnExportToASlowDriveAndAsksTheUserAfterAWhile) {
    // Export assets and batches, each to a file of its own. The drive doesn't confirm that the files are written.
    ExportFormController dialog{ExportItems()};
    dialog.Window().show();
    Find<QAbstractButton>(dialog.Window(), "Batches").click();
    Platform().exportPath = GetPathOnDrive("all.csv");
    HungDrive drive(GetTempPath("network"), HungDrive::Kind::Slow);
    Find<QAbstractButton>(dialog.Window(), "ok").click();
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));

    // For half a minute, the program just waits.
    const auto quitting = Env::HandleApplicationClosing();
    constexpr int SecondsWithoutQuestion = 30;
    for (int second = 0; second < SecondsWithoutQuestion; ++second) {
        ProcessDueEvents();
        clock_.Advance(1000);
    }
    EXPECT_FALSE(quitting.isReady()) << "the program hasn't waited for the export";
    EXPECT_TRUE(Platform().questions.isEmpty()) << "the program has asked too early";

    // Then it asks whether to quit without these files. The user says no.
    EXPECT_TRUE(RunUntil([&] {
        clock_.Advance(1000);
        return !Platform().questions.isEmpty();
    }));
    QStringList sentences;
    for (const char* name : {"all-Assets.csv", "all-Batches.csv"})
        sentences << Env::rsc(Phrase::ExportNotWritten, GetPathOnDrive(name), Env::rsc(Phrase::DiskDoesNotRespond));
    EXPECT_EQ(Platform().questions, QStringList(sentences.join("\n\n")));

    // When the drive responds again, the program writes the files and quits.
    drive.Resume();
    EXPECT_TRUE(RunUntil([&] {
        clock_.Advance(100);
        return quitting.isReady();
    }));
    EXPECT_EQ(Platform().questions.size(), 1) << "the program has asked again";
    EXPECT_TRUE(QFile::exists(GetPathOnDrive("all-Assets.csv")));
    EXPECT_TRUE(QFile::exists(GetPathOnDrive("all-Batches.csv")));
}

TEST_F(HungDriveTest, ThePageAndTheFormOfAnAssetDoNotBlockTheMainThreadWhileItsDriveDoesNotRespond) {
    AddAsset("b.jpg", AssetType::Photo);
    AddAsset("c.mov", AssetType::Video);
    auto& list = Open(UISection::Assets);
    ExpectHungDriveDoesNotBlockMainThread([&] { ClickRow(list, "b.jpg"); });
    ExpectHungDriveDoesNotBlockMainThread([&] {
        // The last button above the page opens the form.
        Find<QWidget>(Pane(), "mode").findChildren<QAbstractButton*>().last()->click();
        ClickRow(list, "c.mov");
    });
}

TEST_F(HungDriveTest, TheUploadPageNamesAChangedFileAlthoughTheDriveOfAnotherDoesNotRespond) {
    // This folder is in the computer's memory, which counts as a drive of its own. It always responds.
    const QTemporaryDir otherDrive("/dev/shm/XXXXXX");
    if (FindMountPoint(otherDrive.path()) == FindMountPoint(GetPathOnDrive("a.jpg")))
        GTEST_SKIP() << "There is no other drive";
    // Queue two assets. Each was added with other contents than its file has now.
    SampleUploads::WriteFile(otherDrive.filePath("Rocket.jpg"), "the new drawing");
    for (const QString& path : {GetPathOnDrive("a.jpg"), otherDrive.filePath("Rocket.jpg")}) {
        const auto asset = SampleUploads::AddAsset(*batch_, "Rocket", "drawing");
        asset->SetFileOrigPath(path);
        asset->MoveToUploadQueue(false);
    }
    // The drive with "a.jpg" doesn't respond. The page must still check the other file, and say that it has changed.
    const HungDrive drive(GetTempPath("network"));
    window_.GoToUISection(UISection::Upload);
    const auto& text = Find<QLabel>(Pane(), "uploadProgressText");
    EXPECT_TRUE(RunUntil([&] { return text.text() == Env::rsc(Phrase::OneFileChanged, "Rocket (Rocket.jpg)"); }));
    EXPECT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));

    // The page checks the files again whenever the user returns to the program. But it must not check a file again
    // while its drive doesn't respond, because each such check would block another thread.
    for (int i = 0; i < 5; ++i) {
        Q_EMIT qApp->applicationStateChanged(Qt::ApplicationActive);
        ProcessChanges();
    }
    EXPECT_EQ(HungDrive::GetWaitingCount(), 1) << "each check of the files blocks another thread";
    EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty()) << "the drive would have blocked the main thread";
}

TEST_F(HungDriveTest, TheUploadPageReadsALargeFileToTheEndAlthoughAnotherFileIsMissing) {
    // While a file is missing, the page checks every few seconds whether the user has connected its drive. But it must
    // not begin again with this file, which is on another drive.
    const QTemporaryDir otherDrive("/dev/shm/XXXXXX");
    const QString largeFile = otherDrive.filePath("Rocket.jpg"), missingFile = GetPathOnDrive("Moon.jpg");
    if (FindMountPoint(largeFile) == FindMountPoint(missingFile))
        GTEST_SKIP() << "There is no other drive";
    constexpr int PartCount = 5;
    SampleUploads::WriteFile(largeFile, QByteArray(PartCount * MaxBytesPerAccess, '*'));
    for (const QString& path : {largeFile, missingFile}) {
        const auto asset = SampleUploads::AddAsset(*batch_, "Rocket", "drawing");
        asset->SetFileOrigPath(path);
        if (path == missingFile)
            QFile::remove(asset->LocalCopyFilePath());
        asset->MoveToUploadQueue(false);
    }
    window_.GoToUISection(UISection::Upload);
    const auto& text = Find<QLabel>(Pane(), "uploadProgressText");
    EXPECT_TRUE(RunUntil([&] {
        // The program reads the large file in parts, and only one access to a folder runs at a time. So when this
        // access has finished, the program has read another part. The drive is slow and needs five seconds for that.
        WaitFor(AccessFileAsync(largeFile, [] { return true; }, {}));
        clock_.Advance(5'000);
        return text.text().contains(Env::rsc(Phrase::OneFileChanged, "Rocket (Rocket.jpg)"));
    })) << text.text().toStdString();
}

} // namespace

} // namespace Velmora
