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

    /// Starts at 10:00 UTC. In the time zone of the tests, this is 12:00.
    ManualClock clock_{DateTime(2021, 6, 1, 10).Ticks()};
    Backup backup_;
};

TEST_F(BackupTest, ChangedDatabasesAreCopiedOnceAnHour) {
    ChangeDatabase("Assets.db");
    ChangeDatabase("Assets.db.old");
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), QStringList()) << "a backup was made less than a minute after the start";

    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    ASSERT_EQ(ListBackups(), QStringList{"2021-06-01 12.01.00"});
    EXPECT_EQ(QDir(Env::DataPathAccountBackups() + "/2021-06-01 12.01.00").entryList(QDir::Files),
              QStringList{"Assets.db"});

    clock_.Advance(2 * HourMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1) << "a backup was made although nothing had changed";
    ChangeDatabase("Terms.db");
    WaitFor(backup_.BackupIfNeeded());
    // The last backup was made just now, so this change has to wait.
    ChangeDatabase("Tags.db");
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), (QStringList{"2021-06-01 12.01.00", "2021-06-01 14.01.00"}));
}

TEST_F(BackupTest, OldBackupsAreDeletedSoThatTheOthersAreSpreadOverTime) {
    // There are also a folder of the user's, and a backup that an earlier run didn't finish.
    for (const char* name : {"2020-01-01 00.00.00", "2021-01-01 00.00.00", "2021-02-01 00.00.00", "2021-03-01 00.00.00",
                             "2021-03-02 00.00.00", "2021-04-01 00.00.00", "2021-04-01 01.00.00", "2021-04-20 00.00.00",
                             "2021-04-20 00.10.00", "holiday pictures", "2021-05-01 00.00.00.unfinished"})
        MakeBackupFolder(name);
    ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), (QStringList{"2020-01-01 00.00.00", "2021-01-01 00.00.00", "2021-02-01 00.00.00",
                                          "2021-03-02 00.00.00", "2021-04-01 00.00.00", "2021-04-01 01.00.00",
                                          "2021-04-20 00.10.00", "2021-06-01 12.01.00", "holiday pictures"}));
    EXPECT_EQ(Events(), std::vector{AppEvent::UnknownBackupFolder});
}

TEST_F(BackupTest, OneOfTheOlderBackupsIsAlwaysFromTheLastTwoWeeks) {
    constexpr size_t MaxOlderBackups = 7;
    std::vector<DateTime> kept;
    for (int hour = 0; hour < 365 * 24; ++hour) {
        const DateTime now = DateTime(2021, 1, 1).AddHours(hour);
        // The program runs, and makes backups, from 10 to 17 o'clock.
        if (hour % 24 < 10 || hour % 24 > 17)
            continue;
        while (kept.size() > MaxOlderBackups)
            kept.erase(kept.begin() + Backup::FindPruneCandidate(now, kept));
        const bool isRecent = std::ranges::any_of(
            kept, [&](const DateTime& date) { return date > now.AddDays(-14) && date < now.AddHours(-12); });
        ASSERT_TRUE(isRecent || hour < 48) << "no backup is from the two weeks before day " << hour / 24;
        kept.push_back(now);
    }
    EXPECT_EQ(kept.front().Date(), QDate(2021, 1, 1)) << "the oldest backup was deleted";
}

TEST_F(BackupTest, SettingTheClockBackDelaysNoBackup) {
    const ManualClock clockTenYearsAhead(DateTime(2031, 1, 1).Ticks());
    Backup backup;
    ManualClock correctClock;
    ChangeDatabase("Assets.db");
    correctClock.Advance(MinuteMs);
    WaitFor(backup.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1);
}

TEST_F(BackupTest, IfTheDriveIsDisconnectedNoBackupFolderIsCreated) {
    ASSERT_TRUE(QDir(Env::DataPathAccount()).removeRecursively());
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_FALSE(QFile::exists(Env::DataPathAccount()));
}

TEST_F(BackupTest, AFailedBackupIsDeletedAndTriedAgainAfterAMinute) {
    for (int i = 0; i < 10; ++i)
        ChangeDatabase("Assets.db");
    clock_.Advance(MinuteMs);
    {
        // Only a half of the file fits on the disk.
        const FullDisk full(5);
        WaitFor(backup_.BackupIfNeeded());
        WaitFor(backup_.BackupIfNeeded());
    }
    EXPECT_EQ(Events(), std::vector{AppEvent::BackupFailed}) << "the second attempt didn't wait";
    EXPECT_EQ(ListBackups(), QStringList());
    clock_.Advance(MinuteMs);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1);
}

} // namespace

} // namespace Velmora
