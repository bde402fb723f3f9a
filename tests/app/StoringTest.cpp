#include "base/ThreadPool.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "export/ExportFile.h"
#include "media/FilesOfUnsavedRecords.h"
#include "media/Img.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/RootFiles.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "support/CommonFieldRules.h"
#include "support/FullDisk.h"
#include "support/HungDrive.h"
#include "support/SampleUploads.h"
#include "support/TestWorld.h"

#include <QCoreApplication>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QThread>

#include <fcntl.h>
#include <linux/fs.h>
#include <random>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Velmora {

namespace {

class Storing : public TestWorld {
protected:
    /// How long Dbs::DeleteAll waits for running operations to stop.
    static constexpr qint64 DeletionDelayMs = 2000;

    void Start() {
        WaitFor(Env::Start());
        WaitFor(Env::LoadCatalogue());
        Env::StartPeriodicSavesAndStartupTasks();
    }

    /// Ends the program without saving, and starts it again.
    void Restart() {
        ProcessDueEvents();
        Dbs::Close();
        auto& state = Env::Current();
        state.HousekeepingTimer.Stop();
        state.Initialized = false;
        Start();
    }

    static void AddBatch(const QString& name) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.ID = QUuid::createUuid();
            f.Name = name;
        });
        Dbs::Batches().AddOrUpdate(batch);
    }

    /// Writes the file with which a run of the program marks the catalogue as opened. `suffix` follows its name.
    static void WriteMarkerOfAnotherRun(const QString& suffix = {}) {
        WriteFileAtomically(Env::DataPathAccountDbs() + "/OpenedBy" + suffix, "another run");
    }

    /// Adds so many batches, one after the other, and saves each before it adds the next.
    static Task<> AddAndSaveBatches(int count) {
        for (int step = 0; step < count; ++step) {
            AddBatch(QString::number(step));
            co_await Dbs::SaveAsync();
        }
    }
};

TEST_F(Storing, ANewAccountHasItsFoldersAndItsFiles) {
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    EXPECT_EQ(QDir(Env::DataPath()).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name),
              (QStringList{"Account3", "runtime", "updates"}));
    EXPECT_EQ(QDir(Env::DataPathAccountAssets()).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name),
              (QStringList{"Full", "Large", "Release", "Small", "Statement"}));
    EXPECT_TRUE(QFile::exists(Dbs::Options().CurPath()));
    EXPECT_TRUE(QFile::exists(Dbs::Admin().CurPath()));
}

TEST_F(Storing, ChangesAreSavedASecondLater) {
    ManualClock clock;
    Start();
    // Change something twice, because the timer must continue after the first save.
    for (const char* name : {"first", "second"}) {
        AddBatch(name);
        clock.Advance(1000);
        EXPECT_TRUE(RunUntil([] { return !Dbs::Batches().DiskDirty() && !Dbs::IsSaving(); })) << "nothing was saved";
    }
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 2);
}

TEST_F(Storing, DamagedFilesAreNotBackedUp) {
    // The user needs the older backups to repair the catalogue. New ones would replace them.
    ManualClock clock;
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    const QString terms = Dbs::Terms().CurPath();
    WriteFileAtomically(terms, "damaged");
    QFile::remove(terms + ".old");
    EXPECT_THROW(Restart(), AccountUnreadable);
    constexpr qint64 LongEnoughForABackupMs = 120'000;
    clock.Advance(LongEnoughForABackupMs);
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_TRUE(QDir(Env::DataPathAccountBackups()).isEmpty());
}

TEST_F(Storing, CountingTheUseOfACommandDoesNotCauseASave) {
    // Otherwise, each click would write files. The count is saved together with the next change.
    Dbs::Admin().SetDiskDirty(false);
    Dbs::Admin().CountUse(UIEvent::Search);
    EXPECT_FALSE(Dbs::Admin().DiskDirty());
}

TEST_F(Storing, QuittingSavesChangesMadeDuringARunningSave) {
    Start();
    AddBatch("first");
    const auto runningSave = Dbs::PersistIfDirtyAsync(false);
    AddBatch("second");
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_TRUE(runningSave.isReady());
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 2);
    EXPECT_TRUE(Dbs::Admin().Data().Session.StoppedOn) << "the time when the program quit wasn't saved";
}

TEST_F(Storing, QuittingWaitsForRepeatedSavesOfAnUploadWithoutAQuestion) {
    // While an upload stops, it stores the portal's answers to its last requests, and saves each time. The program must
    // wait for all these saves. Otherwise, it would find unsaved changes, and ask the user whether to quit without
    // them.
    Start();
    constexpr int ManySaves = 20;
    const auto upload = AddAndSaveBatches(ManySaves);
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_TRUE(upload.isReady()) << "the program has quit before the last save";
    EXPECT_FALSE(Dbs::Batches().DiskDirty()) << "the last batches aren't saved";
}

TEST_F(Storing, IfTheDriveIsMissingTheProgramContinuesAndSavesWhenItIsBack) {
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    AddBatch("first");
    int eventCount = 0;
    const Connection onSaveErrorChanged = Dbs::SaveErrorChanged.connect([&] { ++eventCount; });

    // Simulate a drive that isn't mounted: its folder is empty, but files can be written there.
    const QString folder = Env::DataPathAccount();
    ASSERT_TRUE(QDir().rename(folder, folder + ".away") && QDir().mkdir(folder));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    EXPECT_NE(Dbs::GetErrorOfLastSave(), "");
    EXPECT_EQ(eventCount, 1) << "the event isn't raised exactly once for two failed saves";

    // The program asks whether to quit without saving. The user says no, so the program tries to save again, and asks
    // for the second time. Then the user says yes.
    Platform().answers = {false, true};
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions.size(), 2);

    // The drive is back.
    ASSERT_TRUE(QDir().rmdir(folder)) << "the program has saved files in the folder of the missing drive";
    ASSERT_TRUE(QDir().rename(folder + ".away", folder));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    EXPECT_EQ(Dbs::GetErrorOfLastSave(), "");
    EXPECT_EQ(eventCount, 2) << "the event isn't raised when the error is gone";
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 1);
}

TEST_F(Storing, ACatalogueThatWasOpenedElsewhereIsNotOverwritten) {
    // Each run of the program writes a marker into the data folder. If there is another marker later, a second run has
    // opened the catalogue, perhaps on another computer. From then on, this run must not save its own version.
    const struct {
        const char* label;
        const char* suffixOfOtherMarker;
    } cases[] = {
        {.label = "the other run has replaced the marker", .suffixOfOtherMarker = ""},
        {.label = "a cloud drive has received both markers, and renamed one",
         .suffixOfOtherMarker = " (Anna's conflicted copy)"},
    };

    Start();
    for (const auto& [label, suffixOfOtherMarker] : cases) {
        SCOPED_TRACE(label);
        Dbs::Batches().NotifyChanged();
        ASSERT_TRUE(WaitFor(Dbs::SaveAsync())) << "the program can't save although no other run is using the catalogue";
        const QByteArray savedBatches = ReadWholeFile(Dbs::Batches().CurPath());

        WriteMarkerOfAnotherRun(suffixOfOtherMarker);
        AddBatch("not saved");
        EXPECT_FALSE(WaitFor(Dbs::SaveAsync()));
        EXPECT_EQ(Dbs::GetErrorOfLastSave(), Env::rsc(Phrase::CatalogueOpenedElsewhere));
        EXPECT_EQ(ReadWholeFile(Dbs::Batches().CurPath()), savedBatches);
        // After a restart, this run is the last one that has opened the catalogue, and can save again.
        Restart();
        EXPECT_EQ(Dbs::Batches().Count(), 0);
    }
}

TEST_F(Storing, QuittingWarnsAboutACatalogueOpenedElsewhereEvenIfTheOldMarkerIsBack) {
    // Each run of the program writes a marker into the data folder. Here, another run has replaced it by its own, so
    // this run must not save any more. Then a cloud drive restores the marker of this run. The program must remember
    // that it has seen the other one.
    Start();
    Dbs::Batches().NotifyChanged();
    ASSERT_TRUE(WaitFor(Dbs::SaveAsync()));
    const QByteArray savedBatches = ReadWholeFile(Dbs::Batches().CurPath());
    WriteMarkerOfAnotherRun();
    AddBatch("not saved");
    EXPECT_FALSE(WaitFor(Dbs::SaveAsync()));
    WriteFileAtomically(Env::DataPathAccountDbs() + "/OpenedBy", Env::RunId().toLatin1());

    // The user agrees to quit without saving.
    Platform().answers = {true};
    WaitFor(Env::HandleApplicationClosing());
    const QString warning = Env::rsc(Phrase::CatalogueOpenedElsewhere);
    EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskQuitUnsaved, warning)));
    EXPECT_EQ(ReadWholeFile(Dbs::Batches().CurPath()), savedBatches) << "the version of the other run was overwritten";
}

TEST_F(Storing, TheSettingsAreSavedEvenIfTheCatalogueWasOpenedElsewhere) {
    // The program no longer saves a catalogue that another run has opened, too. But the settings aren't part of the
    // catalogue.
    Start();
    AddBatch("not saved");
    WriteMarkerOfAnotherRun();
    Dbs::Options().NotifyChanged();
    EXPECT_FALSE(WaitFor(Dbs::SaveAsync()));
    EXPECT_TRUE(Dbs::Batches().DiskDirty()) << "the catalogue should not be saved";
    EXPECT_FALSE(Dbs::Options().DiskDirty()) << "the settings weren't saved";
}

TEST_F(Storing, QuittingWithoutChangesAsksNothingAboutACatalogueOpenedElsewhere) {
    Start();
    AddBatch("saved");
    ASSERT_TRUE(WaitFor(Dbs::SaveAsync()));
    WriteMarkerOfAnotherRun();
    const QByteArray savedAccount = ReadWholeFile(Dbs::Admin().CurPath());
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_EQ(ReadWholeFile(Dbs::Admin().CurPath()), savedAccount) << "the account's record was overwritten";
}

TEST_F(Storing, AMissingOrIncompleteMarkerDoesNotPreventSaving) {
    // The marker says which run of the program has opened the catalogue last.
    Start();
    const QString marker = Env::DataPathAccountDbs() + "/OpenedBy";
    AddBatch("first");
    ASSERT_TRUE(QFile::remove(marker));
    EXPECT_TRUE(WaitFor(Dbs::SaveAsync())) << "a missing marker prevents saving";
    AddBatch("second");
    WriteFileAtomically(marker, "");
    EXPECT_TRUE(WaitFor(Dbs::SaveAsync())) << "an incomplete marker prevents saving";
}

TEST_F(Storing, ARunThatCannotLoadTheCatalogueIgnoresOtherRuns) {
    // This run never saves the catalogue, so it needn't warn the user about the other run.
    Start();
    AddBatch("first");
    ASSERT_TRUE(WaitFor(Dbs::SaveAsync()));
    const QString marker = Env::DataPathAccountDbs() + "/OpenedBy";
    WriteMarkerOfAnotherRun();
    WriteFileAtomically(Dbs::Batches().CurPath(), "damaged");
    QFile::remove(Dbs::Batches().OldPath());
    EXPECT_THROW(Restart(), AccountUnreadable);
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_EQ(ReadWholeFile(marker), "another run") << "the marker of the other run was replaced";
}

TEST_F(Storing, TasksThatHangDoNotPreventSaving) {
    // Use up all threads of the pool, as if many files were on a drive that doesn't respond.
    Start();
    std::promise<void> resume;
    const auto resumed = resume.get_future().share();
    std::vector<Task<>> hungTasks;
    for (int i = 0; i < QThread::idealThreadCount() + 2; ++i)
        hungTasks.push_back(OnPool([resumed] { resumed.wait(); }));

    AddBatch("first");
    const auto save = Dbs::PersistIfDirtyAsync(true);
    EXPECT_TRUE(RunUntil([&] { return save.isReady(); }));
    EXPECT_FALSE(Dbs::Batches().DiskDirty());

    resume.set_value();
    for (auto& task : hungTasks)
        WaitFor(std::move(task));
}

TEST_F(Storing, IfASaveHangsTheUserIsAskedWhetherToQuitAnyway) {
    ManualClock clock;
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    AddBatch("first");
    // Nothing reads from this pipe yet, so the save waits when it writes there. An export hangs, too.
    const QByteArray pipe = QFile::encodeName(Dbs::Batches().NewPath());
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    const PendingExport hungExport("all.csv");

    Platform().answers = {true};
    auto closing = Env::HandleApplicationClosing();
    ProcessDueEvents();
    clock.Advance(10'000);
    EXPECT_EQ(Platform().questions.size(), 0) << "the program gives up after only ten seconds";
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(10'000);
        return closing.isReady();
    }));
    const QString reason = Env::rsc(Phrase::DiskDoesNotRespond);
    EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskQuitUnsaved, reason) + "\n\n"
                                                + Env::rsc(Phrase::ExportNotWritten, "all.csv", reason)));

    // Let the hung thread finish.
    const int reader = ::open(pipe.constData(), O_RDONLY | O_NONBLOCK);
    WaitForPoolWork();
    ::close(reader);
}

TEST_F(Storing, ADamagedFilePreventsTheStartAndIsNotChanged) {
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    const QString path = Dbs::Batches().CurPath();
    WriteFileAtomically(path, "damaged");
    try {
        Restart();
        ADD_FAILURE() << "the program has started with a damaged file";
    } catch (const Exception& e) {
        EXPECT_TRUE(e.Message().contains(path)) << "the message doesn't name the file";
        EXPECT_TRUE(e.Message().contains(Env::DataPathAccountBackups())) << "the message doesn't name the backups";
    }
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(ReadWholeFile(path), "damaged");
}

TEST_F(Storing, DeletingAllDataLeavesAnEmptyAccount) {
    ManualClock clock;
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    auto deletion = Dbs::DeleteAll();
    clock.Advance(DeletionDelayMs);
    WaitFor(std::move(deletion));
    EXPECT_EQ(Dbs::Batches().Count(), 0);
    // This file only says which run of the program has opened the catalogue.
    EXPECT_EQ(QDir(Env::DataPathAccountDbs()).entryList(QDir::Files), QStringList("OpenedBy"));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 0) << "the deleted data is back";
}

TEST_F(Storing, DeletingAllDataNamesFilesThatCannotBeDeleted) {
    ManualClock clock;
    Start();
    QFile file(Env::DataPathAccountDbs() + "/undeletable");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    const auto setAttributes = [&](int attributes) {
        return ::ioctl(file.handle(), FS_IOC_SETFLAGS, &attributes) == 0;
    };
    if (!setAttributes(FS_IMMUTABLE_FL))
        GTEST_SKIP() << "Only root can make a file undeletable, and not on every file system";
    auto deletion = Dbs::DeleteAll();
    clock.Advance(DeletionDelayMs);
    const QString message = WaitFor(std::move(deletion));
    setAttributes(0);
    EXPECT_TRUE(message.contains("/undeletable")) << message.toStdString();
    EXPECT_TRUE(QDir(Img::GetFilePathForImgSize(ImgSize::Full)).exists())
        << "the user can't add any files, because their folder is missing";
}

TEST_F(Storing, DeletingAllDataAlsoWorksIfTheAccountsFolderIsALink) {
    // Some users move this folder to another disk and replace it by a link. The link itself stays, and that is no
    // failure.
    ManualClock clock;
    Start();
    ASSERT_TRUE(QDir().rename(Env::DataPathAccount(), GetTempPath("elsewhere")));
    ASSERT_TRUE(QFile::link(GetTempPath("elsewhere"), Env::DataPathAccount()));
    WriteFileAtomically(Env::DataPathAccountDbs() + "/old file", "text");
    auto deletion = Dbs::DeleteAll();
    clock.Advance(DeletionDelayMs);
    EXPECT_EQ(WaitFor(std::move(deletion)), "") << "the program says that it couldn't delete everything";
    EXPECT_FALSE(QFile::exists(Env::DataPathAccountDbs() + "/old file"));
    EXPECT_TRUE(QDir(Img::GetFilePathForImgSize(ImgSize::Full)).exists())
        << "the user can't add any files, because their folder is missing";
}

TEST_F(Storing, QuittingWaitsUntilAllDataIsDeleted) {
    ManualClock clock;
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    const auto deletion = Dbs::DeleteAll();
    auto closing = Env::HandleApplicationClosing();
    ProcessDueEvents();
    EXPECT_FALSE(closing.isReady());
    clock.Advance(DeletionDelayMs);
    WaitFor(std::move(closing));
    EXPECT_TRUE(deletion.isReady());
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 0);
}

TEST_F(Storing, QuittingCancelsAnImportAndWaitsUntilItHasDeletedIncompleteFiles) {
    Start();
    QStringList photos;
    for (int i = 0; i < 12; ++i) {
        QImage photo(3000, 2000, QImage::Format_RGB32);
        photo.fill(QColor::fromHsv(i * 20, 200, 200));
        photos << GetTempPath(QStringLiteral("%1.jpg").arg(i));
        ASSERT_TRUE(photo.save(photos.back()));
    }
    AllowCommonFields();
    Dbs::Admin().SetCopyFileOnImport(BatchType::Photo, true);
    AddBatch("first");
    const auto import = Macros::AddAssets().ImportAsync(Dbs::Batches().AsList().front(), photos);
    ASSERT_TRUE(RunUntil([] { return Dbs::Assets().Count() > 0; }));
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_TRUE(import.isReady());
    const qsizetype missingCount = photos.size() - qsizetype(Dbs::Assets().Count());
    EXPECT_GT(missingCount, 0) << "the import wasn't cancelled";
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith(Env::rsc(Phrase::FilesNotAdded, missingCount)))
        << Platform().alerts[0].toStdString();

    // Each photo that was added has one file in each of these folders. The others have none.
    Restart();
    for (const char* folder : {"Full", "Large", "Small"})
        EXPECT_EQ(QDir(Env::DataPathAccountAssets() + '/' + folder).entryList(QDir::Files).size(),
                  Dbs::Assets().Count())
            << folder;
}

TEST_F(Storing, IfQuittingCancelsAnImportOfReleasesTheirPhotoLeavesTheUploadQueue) {
    // The user adds twelve releases to a queued photo, and quits before all of them are read.
    Start();
    QStringList scans;
    for (int i = 0; i < 12; ++i) {
        scans << GetTempPath(QStringLiteral("%1.png").arg(i));
        ASSERT_TRUE(QImage(1000, 1000, QImage::Format_RGB32).save(scans.back()));
    }
    const auto photo = SampleUploads::AddAsset(*SampleUploads::AddBatch("first"), "Harbor", "file");
    photo->MoveToUploadQueue(true);
    const auto import = Macros::AddReleases().ImportAsync(scans, ReleaseType::Property, {photo});
    ASSERT_TRUE(RunUntil([] { return Dbs::Releases().Count() > 0; }));
    WaitFor(Env::HandleApplicationClosing());

    Restart();
    const auto storedPhoto = Dbs::Assets().AsList().front();
    EXPECT_LT(storedPhoto->ReleaseCount(), scans.size()) << "the import wasn't cancelled";
    EXPECT_EQ(storedPhoto->ReleaseCount(), Dbs::Releases().Count()) << "an added release isn't linked to the photo";
    EXPECT_EQ(storedPhoto->Status(), AssetStatus::Ready)
        << "the next upload would submit the photo without all its releases";
}

TEST_F(Storing, QuittingAbandonsImportsFromAHungDriveAndNamesTheirFiles) {
    // Nothing can stop a thread that waits for a drive that doesn't respond. So after five seconds without progress,
    // the program quits although the imports haven't finished, and says which files it hasn't added.
    ManualClock clock;
    Start();
    AddBatch("first");
    AllowCommonFields(); // Without any rules for fields, the program would refuse the imports.
    const auto batch = Dbs::Batches().AsList().front();
    const auto addAsset = [&] { return Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch), false); };
    const auto queuedAsset = addAsset(), assetWithOldFile = addAsset();
    queuedAsset->SetStatusAndNotify(AssetStatus::Queued);
    assetWithOldFile->SetFileOrigPath("old file.jpg");

    // Start one import of each kind from the drive, and a second import of assets, which waits for the first.
    HungDrive drive(GetTempPath("network"));
    const auto getPath = [&](const char* name) { return GetTempPath(QString("network/") + name); };
    const auto assetImport = Macros::AddAssets().ImportAsync(batch, {getPath("a.jpg"), getPath("b.jpg")});
    const auto nextAssetImport = Macros::AddAssets().ImportAsync(batch, {getPath("c.jpg")});
    const auto releaseImport =
        Macros::AddReleases().ImportAsync({getPath("release.jpg")}, ReleaseType::Model, {queuedAsset});
    const auto statementImport = Macros::AddStatements().ImportAsync({getPath("statement.txt")});
    Macros::ReImportAsset().Request(assetWithOldFile->ID(), getPath("new file.jpg"));
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));

    // Quit, and measure how long the user waits. The clock only advances while nothing is being saved. Otherwise, a
    // save on a busy computer would seem to take many seconds.
    const auto closing = Env::HandleApplicationClosing();
    const qint64 start = clock.MonotonicMs();
    EXPECT_TRUE(RunUntil([&] {
        if (!Dbs::IsSaving() && !Dbs::Batches().DiskDirty())
            clock.Advance(20);
        return closing.isReady();
    })) << "the program doesn't quit";
    EXPECT_GE(clock.MonotonicMs() - start, 5'000) << "the program has abandoned the imports too early";
    EXPECT_LT(clock.MonotonicMs() - start, 10'000) << "the user had to wait too long";
    EXPECT_FALSE(assetImport.isReady()) << "this test should have made the import hang";

    // There is one alert for each kind of import. The release belongs to a queued asset. Without it, the asset must not
    // be submitted, so the asset has left the upload queue.
    EXPECT_EQ(Platform().alerts, (QStringList{Env::rsc(Phrase::FilesNotAdded, 3) + "\n\n• a.jpg, b.jpg, c.jpg",
                                              Env::rsc(Phrase::FilesNotAdded, 1) + "\n\n• release.jpg\n\n"
                                                  + Env::rsc(Phrase::UnqueuedForMissingRelease, 1),
                                              Env::rsc(Phrase::FilesNotAdded, 1) + "\n\n• statement.txt",
                                              Env::rsc(Phrase::NotReplacedBecauseClosed, "old file.jpg")}));

    // If the drive responds before the process has ended, the imports continue. They must finish without an error. Wait
    // for a while, since they may start more work.
    drive.Resume();
    int rounds = 0;
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(20);
        return assetImport.isReady() && !ThreadPool::HasUnfinishedWork() && ++rounds > 100;
    })) << "an abandoned import doesn't finish";
}

TEST_F(Storing, OnAFullDiskTheProgramQuitsEvenWhileAnImportHangs) {
    // Before the program quits, it waits for a running import until nothing has made progress for five seconds. Each
    // save counts as progress, even if it fails. So if the program repeated the failed save while it waits, it would
    // never quit.
    ManualClock clock;
    Start();
    AddBatch("first");
    AllowCommonFields(); // Without any rules for fields, the program would refuse the import.
    HungDrive drive(GetTempPath("network"));
    const auto import =
        Macros::AddAssets().ImportAsync(Dbs::Batches().AsList().front(), {GetTempPath("network/a.jpg")});
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));

    const FullDisk disk;
    Platform().logged.clear();
    // The user agrees to quit without saving.
    Platform().answers = {true};
    const auto closing = Env::HandleApplicationClosing();
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(100);
        return closing.isReady();
    })) << "the program doesn't quit";
    EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskQuitUnsaved, Dbs::GetErrorOfLastSave())));
    EXPECT_EQ(Platform().logged.count("Saving Batches"), 2)
        << "the program should try to save only twice: at once, and after it has abandoned the import";

    // Let the hung import finish.
    drive.Resume();
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(20);
        return import.isReady();
    }));
}

TEST_F(Storing, QuittingWaitsForAnExportWhileTheUserReadsItsMessage) {
    // Before the program quits, it waits until all exports are finished, but at most a minute if a drive doesn't
    // respond. Here, no thread is working, so the export doesn't wait for a drive, but until the user has read a
    // message. That may take any time.
    ManualClock clock;
    Start();
    auto pendingExport = std::make_unique<PendingExport>("all.csv");
    const auto closing = Env::HandleApplicationClosing();
    constexpr int MoreThanAMinute = 200;
    int seconds = 0;
    RunUntil([&] {
        clock.Advance(1000);
        return ++seconds > MoreThanAMinute;
    });
    EXPECT_FALSE(closing.isReady()) << "the program has quit before the export was finished";

    pendingExport.reset();
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(20);
        return closing.isReady();
    })) << "the program doesn't quit although the export is finished";
}

TEST_F(Storing, IfAnExportHangsTheProgramAsksWhetherToQuitEvenIfBackupsFail) {
    // Before the program quits, it waits for a running export. If no thread has made any progress for a minute, a drive
    // doesn't respond. The program then saves once more, and asks the user whether to quit without the export. This
    // save begins with a backup. If the backup fails, that must not count as progress, or the program would wait for
    // another minute, again and again.
    ManualClock clock;
    // The program makes its first backup a minute after its start. Start it again, so that the manual clock measures
    // this minute.
    Restart();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    // No backup can be made, because there is a file in place of the folder for backups.
    const QString backups = Env::DataPathAccountBackups();
    ASSERT_TRUE(QDir().rmdir(backups) && QFile(backups).open(QFile::WriteOnly));

    // Begin an export. The thread that should write its file hangs.
    const PendingExport pendingExport("all.csv");
    std::promise<void> resume;
    const auto hungTask = OnPool([resumed = resume.get_future().share()] { resumed.wait(); });
    Platform().answers = {true};
    const auto closing = Env::HandleApplicationClosing();
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(1000);
        return closing.isReady();
    })) << "the program doesn't quit";
    EXPECT_EQ(Platform().questions.size(), 1) << "the user wasn't asked whether to quit without the export";
    EXPECT_GT(CountEvents(AppEvent::BackupFailed), 0) << "this test should have made the backup fail";
    resume.set_value();
}

TEST_F(Storing, IfAnImportFinishesDuringTheLastSaveAnotherSaveFollows) {
    Start();
    ASSERT_TRUE(QImage(200, 200, QImage::Format_RGB32).save(GetTempPath("release.jpg")));
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    // This drive makes each save wait until the test calls Resume.
    HungDrive drive(Env::DataPathAccountDbs(), HungDrive::Kind::Slow);
    const auto import = Macros::AddReleases().ImportAsync({GetTempPath("release.jpg")}, ReleaseType::Model);
    const auto closing = Env::HandleApplicationClosing();
    ASSERT_TRUE(RunUntil([&] { return import.isReady() && HungDrive::GetWaitingCount() > 0; }));
    drive.Resume();
    ASSERT_TRUE(RunUntil([&] { return closing.isReady(); }));
    Restart();
    EXPECT_EQ(Dbs::Releases().Count(), 1) << "the added release is lost";
}

TEST_F(Storing, ChangesMadeDuringTheLastSaveAreSavedToo) {
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    // This drive makes each save wait until the test calls Resume.
    HungDrive drive(Env::DataPathAccountDbs(), HungDrive::Kind::Slow);
    const auto closing = Env::HandleApplicationClosing();
    ASSERT_TRUE(RunUntil([&] { return HungDrive::GetWaitingCount() > 0; }));
    AddBatch("second");
    drive.Resume();
    ASSERT_TRUE(RunUntil([&] { return closing.isReady(); }));
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 2);
}

TEST_F(Storing, QuittingStopsAMoveWhileItCopiesALongVideo) {
    // An uploaded video moves to another batch as a copy, and its file of 2 GB is copied, too.
    Start();
    AddBatch("old");
    AddBatch("new");
    const auto batches = Dbs::Batches().AsList();
    const auto video = std::make_shared<Asset>(*batches[0]);
    video->Change([](AssetFields& f) { f.KRTID = "7"; });
    Dbs::Assets().AddOrUpdate(video, true);
    QFile file(video->LocalCopyFilePath());
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.resize(2LL << 30));
    const auto move = Macros::MoveAssets().MoveAsync({video}, batches[1]);
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_TRUE(move.isReady());
    EXPECT_EQ(Dbs::Assets().Count(), 1) << "the video was moved, although its file wasn't copied";
    EXPECT_FALSE(video->IsDeleted());
    EXPECT_EQ(QDir(Env::DataPathAccountAssets() + "/Full").entryList(QDir::Files).size(), 1)
        << "the incomplete copy wasn't deleted";
}

TEST_F(Storing, TheNextStartDeletesFilesOfAKilledImportUnlessTheyBelongToARecord) {
    // An import writes a marker for the files of each new asset, which stays until the asset is saved.
    Start();
    AddBatch("first");
    const auto savedPhoto = std::make_shared<Asset>(*Dbs::Batches().AsList().front());
    Dbs::Assets().AddOrUpdate(savedPhoto, true);
    const QUuid unsavedPhotoID = QUuid::createUuid(), idWithoutMarker;
    // Don't delete these objects before the end of the test. They would delete the markers, but a killed program can't.
    const std::array markers = {std::make_unique<FilesOfUnsavedRecords>(savedPhoto->ID()),
                                std::make_unique<FilesOfUnsavedRecords>(unsavedPhotoID)};
    const auto getPath = [](const QUuid& id) { return Img::GetFilePathForImage(ImgSize::Full, id, ImgType::jpg); };
    for (const QUuid& id : {savedPhoto->ID(), unsavedPhotoID, idWithoutMarker})
        WriteFileAtomically(getPath(id), "photo");
    WaitFor(Dbs::PersistIfDirtyAsync(true));

    Restart();
    WaitForPoolWork();
    EXPECT_FALSE(QFile::exists(getPath(unsavedPhotoID))) << "the file of the killed import remains";
    EXPECT_TRUE(QFile::exists(getPath(Dbs::Assets().AsList().front()->ID())))
        << "the file of a saved photo was deleted";
    EXPECT_TRUE(QFile::exists(getPath(idWithoutMarker)))
        << "a file without a marker was deleted, but it may belong to a record of another catalogue";
    EXPECT_TRUE(QDir(Env::DataPathAccountAssets()).entryList(QDir::Files).isEmpty()) << "the markers remain";
}

TEST_F(Storing, ANewAccountGetsTheNextFreeNumber) {
    // The folder of the first account is always called Account3, even if it doesn't exist yet. So the numbers of
    // further accounts begin with 4.
    EXPECT_EQ(Env::FindNextFreeAccountDirName(), "Account4");
    for (const char* name : {"Account3", "Account4", "Account6"})
        Env::CreateAccountDir(name);
    EXPECT_EQ(Env::FindNextFreeAccountDirName(), "Account5");
}

TEST_F(Storing, TheDataOfVersion2AndOtherFoldersAreNotListedAsAccounts) {
    // Version 2 of the program stored its data in the folder "Account".
    for (const char* name : {"Account", "Account3", "Account6", "Other"})
        Env::CreateAccountDir(name);
    auto names = Env::ListAccountDirNames();
    names.sort();
    EXPECT_EQ(names, (QStringList{"Account3", "Account6"}));
}

// The following tests kill a program while it saves. Each program starts with the files that the previous one has left.
// It reports through a pipe how many batches it has loaded or saved. A process of its own starts these programs,
// because only a process without threads can be copied with fork().

class Killing : public Storing {
protected:
    [[noreturn]] void AddAndSaveUntilKilled(int pipe) {
        Start();
        for (;;) {
            const auto savedCount = qint32(Dbs::Batches().Count());
            if (!Events().empty() || ::write(pipe, &savedCount, sizeof savedCount) != sizeof savedCount)
                ::_exit(1);
            AddBatch("another");
            Dbs::Options().NotifyChanged();
            WaitFor(Dbs::PersistIfDirtyAsync(true));
        }
    }

    /// Starts a program and kills it after this number of saves and microseconds. Returns the last number of batches
    /// that it has reported, or -1.
    int StartAndKill(int saves, int microseconds) {
        int pipeEnds[2];
        if (::pipe(pipeEnds) != 0)
            return -1;
        const pid_t processID = ::fork();
        if (processID == 0)
            AddAndSaveUntilKilled(pipeEnds[1]);
        ::close(pipeEnds[1]);
        qint32 savedCount = -1;
        for (int i = 0; i <= saves && ::read(pipeEnds[0], &savedCount, sizeof savedCount) == sizeof savedCount; ++i) {
        }
        ::usleep(microseconds);
        ::kill(processID, SIGKILL);
        while (::read(pipeEnds[0], &savedCount, sizeof savedCount) == sizeof savedCount) {
        }
        ::close(pipeEnds[0]);
        ::waitpid(processID, nullptr, 0);
        return savedCount;
    }
};

TEST_F(Killing, DISABLED_KillAProgramWhileItSaves) {
    // AProgramKilledWhileItSavesLosesNothingThatWasSaved starts this in a process of its own.
    std::mt19937 random(1);
    int savedCount = 0;
    for (int start = 0; start < 100; ++start) {
        const int saves = int(random() % 4), microseconds = int(random() % 20'000);
        const int countAfterKill = StartAndKill(saves, microseconds);
        ASSERT_GE(countAfterKill, savedCount) << "after start " << start << ", saved batches are missing";
        savedCount = countAfterKill;
    }
    EXPECT_GT(savedCount, 100) << "most programs were killed before they saved anything";
}

TEST_F(Killing, AProgramKilledWhileItSavesLosesNothingThatWasSaved) {
    // Run only the test DISABLED_KillAProgramWhileItSaves, in a new process. It starts a program that saves new batches
    // all the time, kills it after a random time, and checks with the next start that no saved batch is missing.
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.start(QCoreApplication::applicationFilePath(),
                  {"--gtest_also_run_disabled_tests", "--gtest_filter=Killing.DISABLED_KillAProgramWhileItSaves"});
    // Wait without a limit, because the computer may be busy.
    ASSERT_TRUE(process.waitForFinished(-1));
    EXPECT_EQ(process.exitCode(), 0) << "the output above says what is missing";
}

} // namespace

} // namespace Velmora
