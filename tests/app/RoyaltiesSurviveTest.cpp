#include "StandIn/SampleStatement.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "media/Img.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "support/TestWorld.h"

#include <QFile>
#include <QProcess>
#include <QThread>

#include <random>

namespace Velmora {

namespace {

/// A statement that is imported again and again, each time in place of the one before.
class RoyaltiesSurviveTest : public TestWorld {
protected:
    RoyaltiesSurviveTest() {
        Env::Current().RootPath = qEnvironmentVariable("VELMORA_VICTIM", GetTempPath());
        Env::Init(Env::Current().AccountDirName);
        Start();
    }

    ~RoyaltiesSurviveTest() override { Macros::Close(); }

    /// Forgets all that is not on the disk.
    void Start() {
        WaitForPoolWork();
        Macros::Close();
        Dbs::Close();
        WaitFor(Dbs::Admin().UnpersistFromFile());
        ASSERT_EQ(WaitFor(Dbs::UnpersistFromFileAsync()), LoadResult::Loaded);
        Macros::Init();
    }

    void Import(int sales, const QString& month = "Jul-21") {
        SampleStatement july;
        for (int i = 0; i < sales; ++i)
            july.AddSale({{"RoyaltyMonth", month}});
        WaitFor(Macros::AddStatements().ImportAsync({july.WriteTo(Env::Current().RootPath + "/july.txt")}));
        WaitFor(Dbs::PersistIfDirtyAsync(true));
    }

    /// The sales that the next start finds, if they are those of the statement and its lines are there too. Else -1.
    int SalesAfterRestart() {
        Start();
        if (Dbs::Statements().Count() != 1)
            return -1;
        const auto statement = *Dbs::Statements().begin();
        const bool isWhole = Dbs::Sales().Count() == statement->Data().ItemCount
                             && Img::ImageExists(ImgSize::Statement, statement->ID(), ImgType::dat);
        return isWhole ? statement->Data().ItemCount : -1;
    }

    static QString File(const QString& name) { return Env::DataPathAccountDbs() + '/' + name; }
};

TEST_F(RoyaltiesSurviveTest, AFullDiskDuringASaveLosesNoSales) {
    Import(2);
    for (const char* name : {"Sales.db.new", "Statements.db.new"}) {
        SCOPED_TRACE(name);
        SampleStatement july;
        july.AddSale({});
        ASSERT_TRUE(QFile::link("/dev/full", File(name)));
        WaitFor(Macros::AddStatements().ImportAsync({july.WriteTo(GetTempPath("july.txt"))}));
        EXPECT_TRUE(Dbs::SaveError().contains("No space"));
        EXPECT_EQ(SalesAfterRestart(), 2);
    }
}

TEST_F(RoyaltiesSurviveTest, AKillBetweenReplacingTheTwoFilesLosesNoSales) {
    const auto takeBack = [](const QString& name) {
        EXPECT_TRUE(QFile::rename(File(name), File(name + ".new")) && QFile::rename(File(name + ".old"), File(name)));
    };
    Import(2);
    Import(3);
    takeBack("Statements.db");
    EXPECT_EQ(SalesAfterRestart(), 3) << "the sales had taken their place";

    Import(4);
    takeBack("Statements.db");
    takeBack("Sales.db");
    Start();
    EXPECT_EQ(Dbs::Sales().Count(), 3) << "both were only written";
    EXPECT_FALSE(QFile::exists(File("Statements.db.new")));
}

TEST_F(RoyaltiesSurviveTest, AfterADamagedFileIncompleteStatementsAreRemovedAndNamed) {
    const auto cutShort = [](const QString& name) {
        QFile file(File(name));
        ASSERT_TRUE(file.resize(file.size() / 2));
    };
    const auto left = [this] {
        Start();
        QStringList months;
        for (const auto& statement : Dbs::Statements()) {
            months << statement->PeriodStr();
            EXPECT_EQ(
                std::ranges::count(Dbs::Sales(), statement->ID(), [](const auto& s) { return s->Data().StatementID; }),
                statement->Data().ItemCount);
        }
        return months.join(' ');
    };
    Import(2);
    Import(3, "Aug-21");
    cutShort("Sales.db");
    EXPECT_EQ(left(), "2021-07");
    EXPECT_EQ(Dbs::Sales().IncompleteStatements(), QStringList("4711 2021-08"));
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_EQ(left(), "2021-07");
    EXPECT_TRUE(Dbs::Sales().IncompleteStatements().isEmpty());

    Import(4);
    cutShort("Statements.db");
    EXPECT_EQ(left(), "");
    EXPECT_EQ(Dbs::Sales().IncompleteStatements(), QStringList("4711 2021-07"));
    EXPECT_EQ(Dbs::Sales().Count(), 0);

    Import(4);
    const int told = CountEvents(AppEvent::RecordDamaged);
    for (const char* name : {"Statements.db", "Statements.db.old"})
        QFile::remove(File(name));
    EXPECT_EQ(left(), "");
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), told + 1);
}

TEST_F(RoyaltiesSurviveTest, AKillDuringADeletionIsNotReportedAsDamage) {
    Import(2);
    WaitFor((*Dbs::Statements().begin())->Delete());
    ASSERT_TRUE(QFile::remove(File("Sales.db")) && QFile::rename(File("Sales.db.old"), File("Sales.db")));
    Start();
    EXPECT_EQ(Dbs::Sales().Count(), 0);
    EXPECT_EQ(CountEvents(AppEvent::RecordsRefused), 1);
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), 0);
}

/// The program that the next test kills.
TEST_F(RoyaltiesSurviveTest, DISABLED_Victim) {
    std::fputs("!", stderr);
    for (int round = 0; round < 1000; ++round)
        Import(1 + round % 7);
}

TEST_F(RoyaltiesSurviveTest, AKillAtAnyMomentLosesNoSales) {
    Import(2);
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("VELMORA_VICTIM", GetTempPath());
    // What it cannot clear away goes with this test's folder.
    environment.insert("TMPDIR", GetTempPath());
    std::mt19937 random(1);
    for (int kill = 0; kill < 150; ++kill) {
        QProcess victim;
        victim.setProcessEnvironment(environment);
        victim.setReadChannel(QProcess::StandardError);
        victim.start(QCoreApplication::applicationFilePath(),
                     {"--gtest_also_run_disabled_tests", "--gtest_filter=*.DISABLED_Victim"});
        ASSERT_TRUE(victim.waitForReadyRead(60'000));
        // Nothing is waited for: any moment will do.
        QThread::usleep(random() % 40'000);
        victim.kill();
        ASSERT_TRUE(victim.waitForFinished(60'000));
        ASSERT_GT(SalesAfterRestart(), 0) << "kill " << kill;
    }
}

} // namespace

} // namespace Velmora
