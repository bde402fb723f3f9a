#include "store/Backup.h"

#include "runtime/AppEvent.h"
#include "support/FullDisk.h"
#include "support/TestWorld.h"

#include <QDir>

namespace Velmora {

namespace {

class BackupTest : public TestWorld {
protected:
    BackupTest() { Env::Init("Account3"); }

    static void ChangeDatabase(const QString& name) {
        QFile file(Env::DataPathAccountDbs() + '/' + name);
        ASSERT_TRUE(file.open(QIODevice::Append));
        file.write("x");
    }

    static QStringList ListBackups() {
        return QDir(Env::DataPathAccountBackups()).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
    }

    static void MakeBackupFolder(const QString& name) { QDir(Env::DataPathAccountBackups()).mkpath(name); }

    /// 2021-06-01 12:00 here.
    ManualClock clock_{DateTime(2021, 6, 1, 10).Ticks()};
    Backup backup_;
};

TEST_F(BackupTest, ChangedDatabasesAreCopiedOnceAnHour) {
    ChangeDatabase("Assets.db");
    ChangeDatabase("Assets.db.old");
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), QStringList()) << "the program has only just started";

    clock_.Advance(60'000);
    WaitFor(backup_.BackupIfNeeded());
    ASSERT_EQ(ListBackups(), QStringList{"2021-06-01 12.01.00"});
    EXPECT_EQ(QDir(Env::DataPathAccountBackups() + "/2021-06-01 12.01.00").entryList(QDir::Files),
              QStringList{"Assets.db"});

    clock_.Advance(7'200'000);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1) << "nothing changed";
    ChangeDatabase("Terms.db");
    WaitFor(backup_.BackupIfNeeded());
    ChangeDatabase("Tags.db");
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), (QStringList{"2021-06-01 12.01.00", "2021-06-01 14.01.00"}));
}

TEST_F(BackupTest, OldBackupsAreDeletedSoThatTheOthersAreSpreadOverTime) {
    for (const char* name : {"2020-01-01 00.00.00", "2021-01-01 00.00.00", "2021-02-01 00.00.00", "2021-03-01 00.00.00",
                             "2021-03-02 00.00.00", "2021-04-01 00.00.00", "2021-04-01 01.00.00", "2021-04-20 00.00.00",
                             "2021-04-20 00.10.00", "holiday pictures", "2021-05-01 00.00.00.unfinished"})
        MakeBackupFolder(name);
    ChangeDatabase("Assets.db");
    clock_.Advance(60'000);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups(), (QStringList{"2020-01-01 00.00.00", "2021-01-01 00.00.00", "2021-02-01 00.00.00",
                                          "2021-03-02 00.00.00", "2021-04-01 00.00.00", "2021-04-01 01.00.00",
                                          "2021-04-20 00.10.00", "2021-06-01 12.01.00", "holiday pictures"}));
    EXPECT_EQ(Events(), std::vector{AppEvent::UnknownBackupFolder});
}

TEST_F(BackupTest, AfterAYearOfUseOneBackupIsStillFromTheLastTwoWeeks) {
    std::vector<DateTime> kept;
    for (int hour = 0; hour < 365 * 24; ++hour) {
        const DateTime now = DateTime(2021, 1, 1).AddHours(hour);
        if (hour % 24 < 10 || hour % 24 > 17)
            continue;
        while (kept.size() > 7)
            kept.erase(kept.begin() + Backup::FindPruneCandidate(now, kept));
        const bool isRecent = std::ranges::any_of(
            kept, [&](const DateTime& date) { return date > now.AddDays(-14) && date < now.AddHours(-12); });
        ASSERT_TRUE(isRecent || hour < 48) << hour / 24;
        kept.push_back(now);
    }
    EXPECT_EQ(kept.front().Date(), QDate(2021, 1, 1));
}

TEST_F(BackupTest, SettingTheClockBackDelaysNoBackup) {
    const ManualClock ahead(DateTime(2031, 1, 1).Ticks());
    Backup backup;
    ManualClock right;
    ChangeDatabase("Assets.db");
    right.Advance(60'000);
    WaitFor(backup.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1);
}

TEST_F(BackupTest, IfTheDriveIsDisconnectedNoBackupFolderIsCreated) {
    ASSERT_TRUE(QDir(Env::DataPathAccount()).removeRecursively());
    clock_.Advance(60'000);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_FALSE(QFile::exists(Env::DataPathAccount()));
}

TEST_F(BackupTest, AFailedBackupIsDeletedAndTriedAgainAfterAMinute) {
    for (int i = 0; i < 10; ++i)
        ChangeDatabase("Assets.db");
    clock_.Advance(60'000);
    {
        const FullDisk full(5);
        WaitFor(backup_.BackupIfNeeded());
        WaitFor(backup_.BackupIfNeeded());
    }
    EXPECT_EQ(Events(), std::vector{AppEvent::BackupFailed});
    EXPECT_EQ(ListBackups(), QStringList());
    clock_.Advance(60'000);
    WaitFor(backup_.BackupIfNeeded());
    EXPECT_EQ(ListBackups().size(), 1);
}

} // namespace

} // namespace Velmora
