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
    void Start() {
        WaitFor(Env::Start());
        WaitFor(Env::LoadCatalogue());
        Env::StartHousekeeping();
    }

    /// As if the program ended and began anew.
    void StartAgain() {
        ProcessDueEvents();
        Dbs::Close();
        auto& here = Env::Current();
        here.HousekeepingTimer.Stop();
        here.Initialized = false;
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

    /// As an upload does that has been stopped.
    static Task<> SaveAgainAndAgain() {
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
    StartAgain();
    EXPECT_EQ(Dbs::Batches().Count(), 2);
}

TEST_F(Storing, DamagedFilesDoNotBecomeTheNewestBackup) {
    ManualClock clock;
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    const QString terms = Dbs::Terms().CurPath();
    WriteFileAtomically(terms, "cut sho");
    QFile::remove(terms + ".old");
    EXPECT_THROW(StartAgain(), AccountUnreadable);
    clock.Advance(120'000);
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
    auto running = Dbs::PersistIfDirtyAsync(false);
    AddBatch("second");
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_TRUE(running.isReady());
    StartAgain();
    EXPECT_EQ(Dbs::Batches().Count(), 2);
    EXPECT_TRUE(Dbs::Admin().Data().Session.StoppedOn);
}

TEST_F(Storing, QuittingDoesNotMistakeRepeatedSavesForAHungSave) {
    Start();
    const auto upload = SaveAgainAndAgain();
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_TRUE(upload.isReady());
    EXPECT_FALSE(Dbs::Batches().DiskDirty());
}

TEST_F(Storing, WithoutItsFoldersTheProgramContinuesAndSavesLater) {
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    AddBatch("first");
    // As when a drive is away whose mount point can be written.
    const QString folder = Env::DataPathAccount();
    ASSERT_TRUE(QDir().rename(folder, folder + ".away") && QDir().mkdir(folder));
    int changes = 0;
    const Connection onChanged = Dbs::SaveErrorChanged.connect([&] { ++changes; });
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    EXPECT_NE(Dbs::SaveError(), "");
    EXPECT_EQ(changes, 1);

    // The user may still free some room before leaving.
    Platform().answers = {false, true};
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions.size(), 2);

    ASSERT_TRUE(QDir().rmdir(folder)) << "something was saved there";
    ASSERT_TRUE(QDir().rename(folder + ".away", folder));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    EXPECT_EQ(Dbs::SaveError(), "");
    EXPECT_EQ(changes, 2);
    StartAgain();
    EXPECT_EQ(Dbs::Batches().Count(), 1);
}

TEST_F(Storing, ACatalogueThatWasOpenedElsewhereIsNotOverwritten) {
    const QString alarm = Env::rsc(Phrase::CatalogueOpenedElsewhere);
    const QString mark = QStringLiteral("/OpenedBy");
    Start();
    for (const char* name : {"", " (Anna's conflicted copy)"}) {
        Dbs::Batches().NotifyChanged();
        ASSERT_TRUE(WaitFor(Dbs::SaveAsync())) << "the mark of the run before says nothing any more";
        AddBatch("here");
        WriteFileAtomically(Env::DataPathAccountDbs() + mark + name, "another run");
        const QByteArray before = ReadWholeFile(Dbs::Batches().CurPath());
        Dbs::Options().NotifyChanged();
        EXPECT_FALSE(WaitFor(Dbs::SaveAsync()));
        EXPECT_EQ(Dbs::SaveError(), alarm);
        EXPECT_FALSE(Dbs::Options().DiskDirty());

        // Some drives bring the older mark back.
        QFile::remove(Env::DataPathAccountDbs() + mark + name);
        Platform().questions.clear();
        Platform().answers = {true};
        WaitFor(Env::HandleApplicationClosing());
        EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskQuitUnsaved, alarm)));
        EXPECT_EQ(ReadWholeFile(Dbs::Batches().CurPath()), before);
        StartAgain();
        EXPECT_EQ(Dbs::Batches().Count(), 0);
    }
}

TEST_F(Storing, QuittingWithoutChangesAsksNothingAboutACatalogueOpenedElsewhere) {
    Start();
    AddBatch("saved");
    ASSERT_TRUE(WaitFor(Dbs::SaveAsync()));
    WriteFileAtomically(Env::DataPathAccountDbs() + "/OpenedBy", "another run");
    const QByteArray before = ReadWholeFile(Dbs::Admin().CurPath());
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_EQ(ReadWholeFile(Dbs::Admin().CurPath()), before);
}

TEST_F(Storing, AMissingMarkerOrAFailedStartCausesNoWarningOfACatalogueOpenedElsewhere) {
    const QString mark = Env::DataPath() + "/Account3/Dbs/OpenedBy";
    Start();
    AddBatch("first");
    ASSERT_TRUE(QFile::remove(mark));
    EXPECT_TRUE(WaitFor(Dbs::SaveAsync()));
    AddBatch("second");
    WriteFileAtomically(mark, "");
    EXPECT_TRUE(WaitFor(Dbs::SaveAsync())) << "a drive is just bringing it";

    WriteFileAtomically(mark, "another run");
    WriteFileAtomically(Dbs::Batches().CurPath(), "cut sho");
    QFile::remove(Dbs::Batches().OldPath());
    EXPECT_THROW(StartAgain(), AccountUnreadable);
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(Platform().questions, QStringList());
    EXPECT_EQ(ReadWholeFile(mark), "another run");
}

TEST_F(Storing, HungTasksDoNotPreventSaving) {
    Start();
    std::promise<void> end;
    const auto drive = end.get_future().share();
    std::vector<Task<>> hanging;
    for (int i = 0; i < QThread::idealThreadCount() + 2; ++i)
        hanging.push_back(OnPool([drive] { drive.wait(); }));
    AddBatch("first");
    const auto saving = Dbs::PersistIfDirtyAsync(true);
    EXPECT_TRUE(RunUntil([&] { return saving.isReady(); }));
    EXPECT_FALSE(Dbs::Batches().DiskDirty());
    end.set_value();
    for (auto& task : hanging)
        WaitFor(std::move(task));
}

TEST_F(Storing, IfASaveHangsTheUserIsAskedWhetherToQuitAnyway) {
    ManualClock clock;
    Start();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    AddBatch("first");
    // Nobody reads from it yet, so whoever writes to it waits.
    const QByteArray pipe = QFile::encodeName(Dbs::Batches().NewPath());
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    const PendingExport file("all.csv");
    auto closing = Env::HandleApplicationClosing();
    ProcessDueEvents();
    EXPECT_EQ(Platform().questions.size(), 0);
    Platform().answers = {true};
    clock.Advance(10'000);
    EXPECT_EQ(Platform().questions.size(), 0);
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
        StartAgain();
        ADD_FAILURE() << "The start must end here";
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
    clock.Advance(2000);
    WaitFor(std::move(deleting));
    EXPECT_EQ(Dbs::Batches().Count(), 0);
    EXPECT_EQ(QDir(Env::DataPathAccountDbs()).entryList(QDir::Files), QStringList("OpenedBy"));
    WaitFor(Dbs::PersistIfDirtyAsync(false));
    StartAgain();
    EXPECT_EQ(Dbs::Batches().Count(), 0);
}

TEST_F(Storing, DeletingAllDataReportsRemainingFilesAndTheAccountStillWorks) {
    ManualClock clock;
    Start();
    // Some keep their data on another disk.
    ASSERT_TRUE(QDir().rename(Env::DataPathAccount(), GetTempPath("elsewhere")));
    ASSERT_TRUE(QFile::link(GetTempPath("elsewhere"), Env::DataPathAccount()));
    QFile file(Env::DataPathAccountDbs() + "/kept");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    const auto setAttributes = [&](int attributes) {
        return ::ioctl(file.handle(), FS_IOC_SETFLAGS, &attributes) == 0;
    };
    const bool isKept = setAttributes(FS_IMMUTABLE_FL);
    auto deleting = Dbs::DeleteAll();
    clock.Advance(2000);
    const QString told = WaitFor(std::move(deleting));
    EXPECT_EQ(told.contains("/kept"), isKept) << "only root may keep a file so";
    EXPECT_EQ(told.isEmpty(), !isKept);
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
    clock.Advance(2000);
    WaitFor(std::move(closing));
    EXPECT_TRUE(deleting.isReady());
    StartAgain();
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
    const qsizetype left = photos.size() - qsizetype(Dbs::Assets().Count());
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith(Env::rsc(Phrase::FilesNotAdded, left)))
        << Platform().alerts[0].toStdString();
    StartAgain();
    EXPECT_GT(left, 0);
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
    StartAgain();
    const auto stored = Dbs::Assets().AsList().front();
    EXPECT_LT(stored->ReleaseCount(), scans.size());
    EXPECT_EQ(stored->ReleaseCount(), Dbs::Releases().Count());
    EXPECT_EQ(stored->Status(), AssetStatus::Ready);
}

TEST_F(Storing, QuittingSavesAndThenAbandonsImportsFromAHungDrive) {
    ManualClock clock;
    Start();
    AddBatch("first");
    AllowCommonFields();
    HungDrive drive(GetTempPath("network"));
    const auto import = Macros::AddAssets().ImportAsync(Dbs::Batches().AsList().front(),
                                                        {GetTempPath("network/a.jpg"), GetTempPath("network/b.jpg")});
    const auto next = Macros::AddAssets().ImportAsync(Dbs::Batches().AsList().front(), {GetTempPath("network/c.jpg")});
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*Dbs::Batches().AsList().front()), false);
    photo->SetCoreStatus(AssetStatus::Queued);
    const auto releases =
        Macros::AddReleases().ImportAsync({GetTempPath("network/d.jpg")}, ReleaseType::Model, {photo});
    const auto statements = Macros::AddStatements().ImportAsync({GetTempPath("network/e.txt")});
    const auto other = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*Dbs::Batches().AsList().front()), false);
    Macros::ReImportAsset().Request(other->ID(), GetTempPath("network/f.jpg"));
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    const auto closing = Env::HandleApplicationClosing();
    const qint64 start = clock.MonotonicMs();
    EXPECT_TRUE(RunUntil([&] {
        // In small steps, or the last save would seem to take seconds.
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
    // So does what was given up.
    int turns = 0;
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(20);
        return import.isReady() && !Pool::IsBusy() && ++turns > 100;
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
    // Each further try would pass for work that gets on, and the end would never come.
    EXPECT_EQ(Platform().logged.count("Saving Batches"), 2);
    drive.Resume();
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(20);
        return import.isReady();
    }));
}

TEST_F(Storing, QuittingReportsAHungExportEvenIfBackupsFail) {
    ManualClock clock;
    StartAgain();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    const QString backups = Env::DataPathAccountBackups();
    ASSERT_TRUE(QDir().rmdir(backups) && QFile(backups).open(QFile::WriteOnly));
    const PendingExport file("all.csv");
    const auto closing = Env::HandleApplicationClosing();
    int seconds = 0;
    const auto letPass = [&] {
        clock.Advance(1000);
        ++seconds;
    };
    // It only waits until the user has read that another file could not be written.
    RunUntil([&] {
        letPass();
        return seconds > 200;
    });
    EXPECT_FALSE(closing.isReady());

    std::promise<void> end;
    const auto writing = OnPool([drive = end.get_future().share()] { drive.wait(); });
    Platform().answers = {true};
    EXPECT_TRUE(RunUntil(
        [&] {
            letPass();
            return closing.isReady();
        },
        20));
    EXPECT_EQ(Platform().questions.size(), 1);
    end.set_value();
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
    StartAgain();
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
    StartAgain();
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
    const QUuid lost = QUuid::createUuid();
    // They live on, as after a kill.
    const std::array marks = {std::make_unique<PendingFiles>(photo->ID()), std::make_unique<PendingFiles>(lost)};
    const auto pathFor = [](const QUuid& id) { return Img::GetFilePathForImage(ImgSize::Full, id, ImgType::jpg); };
    for (const QUuid& id : {photo->ID(), lost, QUuid()})
        WriteFileAtomically(pathFor(id), "photo");
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    StartAgain();
    WaitForPoolWork();
    EXPECT_TRUE(QFile::exists(pathFor(Dbs::Assets().AsList().front()->ID())));
    EXPECT_TRUE(QFile::exists(pathFor({}))) << "the record may be in another catalogue, which comes back later";
    EXPECT_FALSE(QFile::exists(pathFor(lost)));
    EXPECT_TRUE(QDir(Env::DataPathAccountAssets()).entryList(QDir::Files).isEmpty());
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

// A program that is killed. Each one starts with what those before it left, and tells through a pipe how many batches
// it has found or made safe. The killing runs in a process of its own, since only one without threads can be copied.

class Killing : public Storing {
protected:
    [[noreturn]] void AddAndSaveUntilKilled(int pipe) {
        Start();
        for (;;) {
            const auto safe = qint32(Dbs::Batches().Count());
            if (!Events().empty() || ::write(pipe, &safe, sizeof safe) != sizeof safe)
                ::_exit(1);
            AddBatch("another");
            Dbs::Options().NotifyChanged();
            WaitFor(Dbs::PersistIfDirtyAsync(true));
        }
    }

    /// Lets the program save that often and kills it some time into the next save. Returns the last number that it
    /// told, or -1.
    int StartAndKill(int saves, int microseconds) {
        int ends[2];
        if (::pipe(ends) != 0)
            return -1;
        const pid_t program = ::fork();
        if (program == 0)
            AddAndSaveUntilKilled(ends[1]);
        ::close(ends[1]);
        qint32 safe = -1;
        for (int i = 0; i <= saves && ::read(ends[0], &safe, sizeof safe) == sizeof safe; ++i) {
        }
        ::usleep(microseconds);
        ::kill(program, SIGKILL);
        while (::read(ends[0], &safe, sizeof safe) == sizeof safe) {
        }
        ::close(ends[0]);
        ::waitpid(program, nullptr, 0);
        return safe;
    }
};

TEST_F(Killing, DISABLED_Run) {
    std::mt19937 random(1);
    int safe = 0;
    for (int i = 0; i < 100; ++i) {
        const int now = StartAndKill(int(random() % 4), int(random() % 20'000));
        ASSERT_GE(now, safe) << "start " << i;
        safe = now;
    }
    EXPECT_GT(safe, 100);
}

TEST_F(Killing, AProgramKilledWhileItSavesLosesNothingThatWasSaved) {
    QProcess killing;
    killing.setProcessChannelMode(QProcess::ForwardedChannels);
    killing.start(QCoreApplication::applicationFilePath(),
                  {"--gtest_also_run_disabled_tests", "--gtest_filter=Killing.DISABLED_Run"});
    // However busy the machine is.
    ASSERT_TRUE(killing.waitForFinished(-1));
    EXPECT_EQ(killing.exitCode(), 0);
}

} // namespace

} // namespace Velmora
