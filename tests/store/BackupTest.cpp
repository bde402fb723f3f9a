#include "store/Backup.h"

#include "runtime/AppEvent.h"
#include "support/FullDisk.h"
#include "support/TestWorld.h"

#include <QDir>

namespace Velmora {

namespace {

constexpr qint64 MinuteMs = 60'000;
constexpr qint64 HourMs = 60 * MinuteMs;

class BackupTest : public TestWorld {
protected:
    BackupTest() { Env::Init("Account3"); }

    /// Adds a byte to a database file, which may be a new one.
    static void ChangeDatabase(const QString& name) {
        QFile file(Env::DataPathAccountDbs() + '/' + name);
        ASSERT_TRUE(file.open(QIODevice::Append));
        file.write("x");
    }

    static QStringList ListBackups() {
        return QDir(Env::DataPathAccountBackups()).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
    }

    static void MakeBackupFolder(const QString& name) { QDir(Env::DataPathAccountBackups()).mkpath(name); }

    /// Returns the name of a backup that was made so many days before the first one of the test.
    static QString GetNameOfOlderBackup(int daysOld) {
        return QDate(2021, 6, 1).addDays(-daysOld).toString(Qt::ISODate) + " 12.01.00";
    }

    /// The program starts at 12:00 in the time zone of the tests.
    ManualClock clock_{DateTime(2021, 6, 1, 10).Ticks()};
    Backup backup_;
};

// The program calls BackupIfNeeded before each save of the catalogue, which may be every second.

TEST_F(BackupTest, TheFirstBackupIsMadeAMinuteAfterTheStart) {
    ChangeDatabase("Assets.db");
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), QStringList());
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), QStringList{"2021-06-01 12.01.00"});
}

TEST_F(BackupTest, ABackupHasTheCurrentFilesAndNotTheirPredecessors) {
    ChangeDatabase("Assets.db");
    ChangeDatabase("Assets.db.old");
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    ASSERT_EQ(ListBackups().size(), 1);
    const QDir backup(Env::DataPathAccountBackups() + '/' + ListBackups().front());
    EXPECT_EQ(backup.entryList(QDir::Files), QStringList{"Assets.db"});
}

TEST_F(BackupTest, WithoutAChangeNoFurtherBackupIsMade) {
    ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    clock_.Advance(2 * HourMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), QStringList{"2021-06-01 12.01.00"});
    ChangeDatabase("Terms.db");
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), (QStringList{"2021-06-01 12.01.00", "2021-06-01 14.01.00"}));
}

TEST_F(BackupTest, AtMostOneBackupIsMadeInAnHour) {
    ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    ChangeDatabase("Terms.db");
    clock_.Advance(HourMs - 1);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1);
    clock_.Advance(1);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 2);
}

TEST_F(BackupTest, OfMoreThanSevenOlderBackupsThoseThatLeaveTheSmallestGapsAreDeleted) {
    // A gap counts in relation to its age. Without the backup from 40 days ago, there is a gap from day 64 to day 32,
    // which is half of 64. Without the one from 3 days ago, there is a gap from day 4 to day 2, which is half of 4.
    // Without any other backup, the gap would be larger than half of its age.
    QStringList kept;
    for (const int daysOld : {128, 64, 32, 16, 15, 4, 2})
        kept << GetNameOfOlderBackup(daysOld);
    const QStringList deleted = {GetNameOfOlderBackup(40), GetNameOfOlderBackup(3)};
    for (const QString& name : kept + deleted)
        MakeBackupFolder(name);
    ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), kept + QStringList{"2021-06-01 12.01.00"});
}

TEST_F(BackupTest, ABackupThatAnEarlierRunDidNotFinishIsDeleted) {
    MakeBackupFolder("2021-05-01 00.00.00.unfinished");
    ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), QStringList{"2021-06-01 12.01.00"});
}

TEST_F(BackupTest, AFolderOfTheUserBesideTheBackupsIsKeptAndReported) {
    MakeBackupFolder("holiday pictures");
    ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_TRUE(ListBackups().contains("holiday pictures"));
    EXPECT_EQ(Events(), std::vector{AppEvent::UnknownBackupFolder});
}

TEST_F(BackupTest, DuringAYearOfDailyWorkThereIsAlwaysABackupFromTheLastTwoWeeks) {
    // The program runs from 10 to 17 o'clock, and makes a backup each hour. Then it keeps up to seven older ones.
    constexpr int FirstHour = 10, LastHour = 17;
    constexpr size_t MaxOlderBackups = 7;
    std::vector<DateTime> backups;
    for (int hour = 0; hour < 365 * 24; ++hour) {
        if (hour % 24 < FirstHour || hour % 24 > LastHour)
            continue;
        const DateTime now = DateTime(2021, 1, 1).AddHours(hour);
        while (backups.size() > MaxOlderBackups)
            backups.erase(backups.begin() + Backup::FindPruneCandidate(now, backups));
        // Backups of today don't help if a mistake is only noticed the next day.
        const bool hasRecentBackup = std::ranges::any_of(
            backups, [&](const DateTime& date) { return date > now.AddDays(-14) && date < now.AddHours(-12); });
        const bool isFirstTwoDays = hour < 48;
        ASSERT_TRUE(hasRecentBackup || isFirstTwoDays) << "no backup is from the two weeks before day " << hour / 24;
        backups.push_back(now);
    }
    EXPECT_EQ(backups.front().Date(), QDate(2021, 1, 1)) << "the oldest backup was deleted";
}

TEST_F(BackupTest, ABackupIsNotDelayedIfTheClockWasTenYearsAheadWhenTheProgramStarted) {
    const ManualClock wrongClock(DateTime(2031, 1, 1).Ticks());
    Backup backup;
    // The user corrects the clock.
    ManualClock correctClock(DateTime(2021, 1, 1).Ticks());
    ChangeDatabase("Assets.db");
    correctClock.Advance(MinuteMs);
    WaitFor(backup.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1);
}

TEST_F(BackupTest, IfTheDriveWithTheDataIsDisconnectedNoBackupFolderIsCreated) {
    // Without the drive, the folder of the account doesn't exist.
    ASSERT_TRUE(QDir(Env::DataPathAccount()).removeRecursively());
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_FALSE(QFile::exists(Env::DataPathAccount()));
}

TEST_F(BackupTest, AFailedBackupIsDeletedAndTriedAgainAfterAMinute) {
    // Each change adds a byte, so the file is too large for another copy on this disk.
    constexpr int FileSize = 10, FreeBytes = 5;
    for (int i = 0; i < FileSize; ++i)
        ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    {
        const FullDisk disk(FreeBytes);
        WaitFor(backup_.BackupIfNeeded());
        WaitFor(backup_.BackupIfNeeded());
    }
    EXPECT_EQ(Events(), std::vector{AppEvent::BackupFailed}) << "the second attempt didn't wait";
    EXPECT_EQ(ListBackups(), QStringList()) << "an incomplete backup was left";
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1);
}

} // namespace

} // namespace Velmora
