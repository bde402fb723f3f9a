#include "base/Pool.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "export/ExportFile.h"
#include "media/Img.h"
#include "media/PendingFiles.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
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
        Env::StartHousekeeping();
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

    /// Saves many times in a row, as an upload may do while it stops.
    static Task<> SaveRepeatedly() {
        for (int step = 0; step < 20; ++step) {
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
    AddBatch("first");
    clock.Advance(1000);
    EXPECT_TRUE(RunUntil([] { return !Dbs::Batches().DiskDirty() && !Dbs::IsSaving(); }));
    AddBatch("second");
    clock.Advance(1000);
    EXPECT_TRUE(RunUntil([] { return !Dbs::Batches().DiskDirty() && !Dbs::IsSaving(); }));
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 2);
}

TEST_F(Storing, DamagedFilesDoNotBecomeTheNewestBackup) {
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

TEST_F(Storing, CountingACommandWritesNothing) {
    Dbs::Admin().SetDiskDirty(false);
    Dbs::Admin().CountUse(UIEvent::Search);
    EXPECT_FALSE(Dbs::Admin().DiskDirty());
}

TEST_F(Storing, QuittingSavesChangesMadeDuringARunningSave) {
    Start();
    AddBatch("first");
    auto runningSave = Dbs::PersistIfDirtyAsync(false);
    AddBatch("second");
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_TRUE(runningSave.isReady());
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 2);
    EXPECT_TRUE(Dbs::Admin().Data().Session.StoppedOn);
}

TEST_F(Storing, QuittingDoesNotMistakeRepeatedSavesForAHungSave) {
    Start();
    const auto upload = SaveRepeatedly();
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList()) << "the program asks whether to quit without saving";
    EXPECT_TRUE(upload.isReady());
    EXPECT_FALSE(Dbs::Batches().DiskDirty());
}

TEST_F(Storing, WithoutItsFoldersTheProgramContinuesAndSavesLater) {
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    AddBatch("first");
    // Simulate a drive that isn't mounted: its folder is empty, but files can be written there.
    const QString folder = Env::DataPathAccount();
    ASSERT_TRUE(QDir().rename(folder, folder + ".away") && QDir().mkdir(folder));
    int eventCount = 0;
    const Connection onSaveErrorChanged = Dbs::SaveErrorChanged.connect([&] { ++eventCount; });
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    EXPECT_NE(Dbs::SaveError(), "");
    EXPECT_EQ(eventCount, 1) << "the event isn't raised exactly once for two failed saves";

    // The user first wants to free some space, and then quits without saving.
    Platform().answers = {false, true};
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions.size(), 2);

    ASSERT_TRUE(QDir().rmdir(folder)) << "the program has saved files in the folder of the missing drive";
    ASSERT_TRUE(QDir().rename(folder + ".away", folder));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    EXPECT_EQ(Dbs::SaveError(), "");
    EXPECT_EQ(eventCount, 2);
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 1);
}

TEST_F(Storing, ACatalogueThatWasOpenedElsewhereIsNotOverwritten) {
    const QString warning = Env::rsc(Phrase::CatalogueOpenedElsewhere);
    const QString markerName = QStringLiteral("/OpenedBy");
    Start();
    for (const char* suffix : {"", " (Anna's conflicted copy)"}) {
        Dbs::Batches().NotifyChanged();
        ASSERT_TRUE(WaitFor(Dbs::SaveAsync())) << "the marker of an earlier run prevents saving";
        AddBatch("here");
        WriteFileAtomically(Env::DataPathAccountDbs() + markerName + suffix, "another run");
        const QByteArray savedBatches = ReadWholeFile(Dbs::Batches().CurPath());
        Dbs::Options().NotifyChanged();
        EXPECT_FALSE(WaitFor(Dbs::SaveAsync()));
        EXPECT_EQ(Dbs::SaveError(), warning);
        EXPECT_FALSE(Dbs::Options().DiskDirty());

        // Some cloud drives restore the older marker. The program must still remember that it has seen the other one.
        QFile::remove(Env::DataPathAccountDbs() + markerName + suffix);
        Platform().questions.clear();
        Platform().answers = {true};
        WaitFor(Env::HandleApplicationClosing());
        EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskQuitUnsaved, warning)));
        EXPECT_EQ(ReadWholeFile(Dbs::Batches().CurPath()), savedBatches);
        Restart();
        EXPECT_EQ(Dbs::Batches().Count(), 0);
    }
}

TEST_F(Storing, QuittingWithoutChangesAsksNothingAboutACatalogueOpenedElsewhere) {
    Start();
    AddBatch("saved");
    ASSERT_TRUE(WaitFor(Dbs::SaveAsync()));
    WriteFileAtomically(Env::DataPathAccountDbs() + "/OpenedBy", "another run");
    const QByteArray savedAccount = ReadWholeFile(Dbs::Admin().CurPath());
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_EQ(ReadWholeFile(Dbs::Admin().CurPath()), savedAccount) << "the account's record was overwritten";
}

TEST_F(Storing, AMissingMarkerOrAFailedStartCausesNoWarningOfACatalogueOpenedElsewhere) {
    const QString markerPath = Env::DataPath() + "/Account3/Dbs/OpenedBy";
    Start();
    AddBatch("first");
    ASSERT_TRUE(QFile::remove(markerPath));
    EXPECT_TRUE(WaitFor(Dbs::SaveAsync())) << "a missing marker prevents saving";
    AddBatch("second");
    WriteFileAtomically(markerPath, "");
    EXPECT_TRUE(WaitFor(Dbs::SaveAsync())) << "an incomplete marker prevents saving";

    // A run that can't load the catalogue never saves it, so it needn't care about other runs.
    WriteFileAtomically(markerPath, "another run");
    WriteFileAtomically(Dbs::Batches().CurPath(), "damaged");
    QFile::remove(Dbs::Batches().OldPath());
    EXPECT_THROW(Restart(), AccountUnreadable);
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_EQ(ReadWholeFile(markerPath), "another run") << "the marker of the other run was replaced";
}

TEST_F(Storing, HungTasksDoNotPreventSaving) {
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
    // Nothing reads from this pipe yet, so the save waits when it writes there.
    const QByteArray pipe = QFile::encodeName(Dbs::Batches().NewPath());
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    const PendingExport hungExport("all.csv");
    auto closing = Env::HandleApplicationClosing();
    ProcessDueEvents();
    EXPECT_EQ(Platform().questions.size(), 0);
    Platform().answers = {true};
    clock.Advance(10'000);
    EXPECT_EQ(Platform().questions.size(), 0) << "the program gives up after only ten seconds";
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(10'000);
        return closing.isReady();
    }));
    const QString reason = Env::rsc(Phrase::DiskDoesNotRespond);
    EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskQuitUnsaved, reason) + "\n\n"
                                                + Env::rsc(Phrase::ExportNotWritten, "all.csv", reason)));
    const int reader = ::open(pipe.constData(), O_RDONLY | O_NONBLOCK);
    WaitForPoolWork();
    ::close(reader);
}

TEST_F(Storing, AnUnreadableFileEndsTheStartAndIsNotChanged) {
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    const QString path = Dbs::Batches().CurPath();
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("damaged");
    file.close();

    try {
        Restart();
        ADD_FAILURE() << "the program has started with a damaged file";
    } catch (const Exception& e) {
        EXPECT_TRUE(e.Message().contains(path) && e.Message().contains(Env::DataPathAccountBackups()));
    }
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(ReadWholeFile(path), "damaged");
}

TEST_F(Storing, DeletingAllDataLeavesAnEmptyAccount) {
    ManualClock clock;
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    auto deleting = Dbs::DeleteAll();
    clock.Advance(DeletionDelayMs);
    WaitFor(std::move(deleting));
    EXPECT_EQ(Dbs::Batches().Count(), 0);
    EXPECT_EQ(QDir(Env::DataPathAccountDbs()).entryList(QDir::Files), QStringList("OpenedBy"));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 0);
}

TEST_F(Storing, DeletingAllDataReportsRemainingFilesAndTheAccountStillWorks) {
    ManualClock clock;
    Start();
    // Some users move the folder to another disk and replace it by a link.
    ASSERT_TRUE(QDir().rename(Env::DataPathAccount(), GetTempPath("elsewhere")));
    ASSERT_TRUE(QFile::link(GetTempPath("elsewhere"), Env::DataPathAccount()));
    QFile file(Env::DataPathAccountDbs() + "/kept");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    const auto setAttributes = [&](int attributes) {
        return ::ioctl(file.handle(), FS_IOC_SETFLAGS, &attributes) == 0;
    };
    // Only root can make a file undeletable.
    const bool isUndeletable = setAttributes(FS_IMMUTABLE_FL);
    auto deleting = Dbs::DeleteAll();
    clock.Advance(DeletionDelayMs);
    const QString message = WaitFor(std::move(deleting));
    EXPECT_EQ(message.contains("/kept"), isUndeletable) << "the message doesn't fit the remaining file";
    EXPECT_EQ(message.isEmpty(), !isUndeletable);
    EXPECT_TRUE(QDir(Img::GetFilePathForImgSize(ImgSize::Full)).exists());
    setAttributes(0);
}

TEST_F(Storing, QuittingWaitsUntilAllDataIsDeleted) {
    ManualClock clock;
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    const auto deleting = Dbs::DeleteAll();
    auto closing = Env::HandleApplicationClosing();
    ProcessDueEvents();
    EXPECT_FALSE(closing.isReady());
    clock.Advance(DeletionDelayMs);
    WaitFor(std::move(closing));
    EXPECT_TRUE(deleting.isReady());
    Restart();
    EXPECT_EQ(Dbs::Batches().Count(), 0);
}

TEST_F(Storing, QuittingWaitsUntilACancelledImportHasCleanedUp) {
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
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith(Env::rsc(Phrase::FilesNotAdded, missingCount)))
        << Platform().alerts[0].toStdString();
    Restart();
    EXPECT_GT(missingCount, 0);
    for (const char* size : {"Full", "Large", "Small"})
        EXPECT_EQ(QDir(Env::DataPathAccountAssets() + '/' + size).entryList(QDir::Files).size(), Dbs::Assets().Count())
            << size;
}

TEST_F(Storing, ACancelledReleaseImportLinksFinishedReleasesAndUnqueuesThePhoto) {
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
    const auto stored = Dbs::Assets().AsList().front();
    EXPECT_LT(stored->ReleaseCount(), scans.size());
    EXPECT_EQ(stored->ReleaseCount(), Dbs::Releases().Count()) << "an imported release isn't linked to the photo";
    EXPECT_EQ(stored->Status(), AssetStatus::Ready) << "the next upload would submit the photo without all releases";
}

TEST_F(Storing, QuittingSavesAndThenAbandonsImportsFromAHungDrive) {
    ManualClock clock;
    Start();
    AddBatch("first");
    AllowCommonFields();
    HungDrive drive(GetTempPath("network"));
    const auto import = Macros::AddAssets().ImportAsync(Dbs::Batches().AsList().front(),
                                                        {GetTempPath("network/a.jpg"), GetTempPath("network/b.jpg")});
    const auto nextImport =
        Macros::AddAssets().ImportAsync(Dbs::Batches().AsList().front(), {GetTempPath("network/c.jpg")});
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*Dbs::Batches().AsList().front()), false);
    photo->SetCoreStatus(AssetStatus::Queued);
    const auto releaseImport =
        Macros::AddReleases().ImportAsync({GetTempPath("network/d.jpg")}, ReleaseType::Model, {photo});
    const auto statementImport = Macros::AddStatements().ImportAsync({GetTempPath("network/e.txt")});
    const auto replacedAsset =
        Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*Dbs::Batches().AsList().front()), false);
    Macros::ReImportAsset().Request(replacedAsset->ID(), GetTempPath("network/f.jpg"));
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    const auto closing = Env::HandleApplicationClosing();
    const qint64 start = clock.MonotonicMs();
    EXPECT_TRUE(RunUntil([&] {
        // Advance the clock in small steps, and not during a save. Otherwise, the save would seem to take many seconds.
        if (!Dbs::IsSaving() && !Dbs::Batches().DiskDirty())
            clock.Advance(20);
        return closing.isReady();
    }));
    EXPECT_GE(clock.MonotonicMs() - start, 5'000);
    EXPECT_LT(clock.MonotonicMs() - start, 10'000);
    EXPECT_FALSE(import.isReady());
    EXPECT_EQ(Platform().alerts, (QStringList{Env::rsc(Phrase::FilesNotAdded, 3) + "\n\n• a.jpg, b.jpg, c.jpg",
                                              Env::rsc(Phrase::FilesNotAdded, 1) + "\n\n• d.jpg\n\n"
                                                  + Env::rsc(Phrase::UnqueuedForMissingRelease, 1),
                                              Env::rsc(Phrase::FilesNotAdded, 1) + "\n\n• e.txt",
                                              Env::rsc(Phrase::FilesNotAdded, 1) + "\n\n• f.jpg"}));
    drive.Resume();
    // The abandoned import must also finish without an error.
    int rounds = 0;
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(20);
        return import.isReady() && !Pool::IsBusy() && ++rounds > 100;
    }));
}

TEST_F(Storing, QuittingReportsAFullDiskEvenWhileAnImportHangs) {
    ManualClock clock;
    Start();
    AddBatch("first");
    AllowCommonFields();
    HungDrive drive(GetTempPath("network"));
    const auto import =
        Macros::AddAssets().ImportAsync(Dbs::Batches().AsList().front(), {GetTempPath("network/a.jpg")});
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    const FullDisk full;
    Platform().answers = {true};
    Platform().logged.clear();
    const auto closing = Env::HandleApplicationClosing();
    EXPECT_TRUE(RunUntil(
        [&] {
            clock.Advance(100);
            return closing.isReady();
        },
        60));
    ASSERT_EQ(Platform().questions.size(), 1);
    EXPECT_EQ(Platform().questions[0], Env::rsc(Phrase::AskQuitUnsaved, Dbs::SaveError()));
    // Each further save would count as progress, so the program would never quit.
    EXPECT_EQ(Platform().logged.count("Saving Batches"), 2);
    drive.Resume();
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(20);
        return import.isReady();
    }));
}

TEST_F(Storing, QuittingReportsAHungExportEvenIfBackupsFail) {
    ManualClock clock;
    Restart();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    const QString backups = Env::DataPathAccountBackups();
    ASSERT_TRUE(QDir().rmdir(backups) && QFile(backups).open(QFile::WriteOnly));
    const PendingExport hungExport("all.csv");
    const auto closing = Env::HandleApplicationClosing();
    int seconds = 0;
    const auto advanceOneSecond = [&] {
        clock.Advance(1000);
        ++seconds;
    };
    // While the thread pool has nothing to do, the export is only waiting until the user has read a message.
    RunUntil([&] {
        advanceOneSecond();
        return seconds > 200;
    });
    EXPECT_FALSE(closing.isReady()) << "the program has quit before the export was finished";

    std::promise<void> resume;
    const auto hungTask = OnPool([resumed = resume.get_future().share()] { resumed.wait(); });
    Platform().answers = {true};
    EXPECT_TRUE(RunUntil(
        [&] {
            advanceOneSecond();
            return closing.isReady();
        },
        20));
    EXPECT_EQ(Platform().questions.size(), 1);
    resume.set_value();
}

TEST_F(Storing, AnImportThatFinishesDuringASaveIsSavedToo) {
    Start();
    ASSERT_TRUE(QImage(200, 200, QImage::Format_RGB32).save(GetTempPath("release.jpg")));
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    HungDrive drive(Env::DataPathAccountDbs(), HungDrive::Kind::Slow);
    const auto import = Macros::AddReleases().ImportAsync({GetTempPath("release.jpg")}, ReleaseType::Model);
    const auto closing = Env::HandleApplicationClosing();
    ASSERT_TRUE(RunUntil([&] { return import.isReady() && HungDrive::GetWaitingCount() > 0; }));
    drive.Resume();
    ASSERT_TRUE(RunUntil([&] { return closing.isReady(); }));
    Restart();
    EXPECT_EQ(Dbs::Releases().Count(), 1);
}

TEST_F(Storing, ChangesMadeDuringTheLastSaveAreSavedToo) {
    Start();
    AddBatch("first");
    WaitFor(Dbs::PersistIfDirtyAsync(true));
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
    Start();
    AddBatch("first");
    AddBatch("second");
    const auto batches = Dbs::Batches().AsList();
    const auto video = std::make_shared<Asset>(*batches[0]);
    video->Change([](AssetFields& f) { f.KRTID = "7"; });
    Dbs::Assets().AddOrUpdate(video, true);
    QFile file(video->LocalCopyFilePath());
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.resize(2LL << 30));
    const auto move = Macros::MoveAssets().MoveAsync({video}, batches[1]);
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_TRUE(move.isReady());
    EXPECT_FALSE(video->IsDeleted());
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(QDir(Env::DataPathAccountAssets() + "/Full").entryList(QDir::Files).size(), 1);
}

TEST_F(Storing, TheNextStartDeletesFilesOfAKilledImportUnlessTheyBelongToARecord) {
    Start();
    AddBatch("first");
    const auto photo = std::make_shared<Asset>(*Dbs::Batches().AsList().front());
    Dbs::Assets().AddOrUpdate(photo, true);
    const QUuid idWithoutRecord = QUuid::createUuid();
    // Don't delete these objects now. After a kill, their files would also remain.
    const std::array markers = {std::make_unique<PendingFiles>(photo->ID()),
                                std::make_unique<PendingFiles>(idWithoutRecord)};
    const auto getPath = [](const QUuid& id) { return Img::GetFilePathForImage(ImgSize::Full, id, ImgType::jpg); };
    for (const QUuid& id : {photo->ID(), idWithoutRecord, QUuid()})
        WriteFileAtomically(getPath(id), "photo");
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    Restart();
    WaitForPoolWork();
    EXPECT_TRUE(QFile::exists(getPath(Dbs::Assets().AsList().front()->ID())));
    EXPECT_TRUE(QFile::exists(getPath({})))
        << "a file without a marker was deleted, but it may belong to a record of another catalogue";
    EXPECT_FALSE(QFile::exists(getPath(idWithoutRecord))) << "the file of the killed import remains";
    EXPECT_TRUE(QDir(Env::DataPathAccountAssets()).entryList(QDir::Files).isEmpty()) << "the markers remain";
}

TEST_F(Storing, ANewAccountGetsTheNextFreeNumber) {
    EXPECT_EQ(Env::FindNextFreeAccountDirName(), "Account4");
    for (const char* name : {"Account", "Account3", "Account4", "Account6", "Other"})
        Env::CreateAccountDir(name);
    EXPECT_EQ(Env::FindNextFreeAccountDirName(), "Account5");
    auto names = Env::ListAccountDirNames();
    names.sort();
    EXPECT_EQ(names, (QStringList{"Account3", "Account4", "Account6"}));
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

TEST_F(Killing, DISABLED_Run) {
    std::mt19937 random(1);
    int savedCount = 0;
    for (int i = 0; i < 100; ++i) {
        const int countAfterKill = StartAndKill(int(random() % 4), int(random() % 20'000));
        ASSERT_GE(countAfterKill, savedCount) << "start " << i;
        savedCount = countAfterKill;
    }
    EXPECT_GT(savedCount, 100);
}

TEST_F(Killing, AProgramKilledWhileItSavesLosesNothingThatWasSaved) {
    QProcess killing;
    killing.setProcessChannelMode(QProcess::ForwardedChannels);
    killing.start(QCoreApplication::applicationFilePath(),
                  {"--gtest_also_run_disabled_tests", "--gtest_filter=Killing.DISABLED_Run"});
    // Wait without a limit, because the computer may be busy.
    ASSERT_TRUE(killing.waitForFinished(-1));
    EXPECT_EQ(killing.exitCode(), 0);
}

} // namespace

} // namespace Velmora
