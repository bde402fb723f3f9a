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

/// These tests import a royalty statement several times. Each import replaces the statement of the previous one.
class RoyaltiesSurviveTest : public TestWorld {
protected:
    RoyaltiesSurviveTest() {
        Env::Current().RootPath = qEnvironmentVariable("VELMORA_VICTIM", GetTempPath());
        Env::Init(Env::Current().AccountDirName);
        Start();
    }

    ~RoyaltiesSurviveTest() override { Macros::Close(); }

    /// Starts the program again. Changes that aren't saved are lost.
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

    /// Restarts the program and returns the number of sales. Returns -1 if there isn't exactly one statement, or if
    /// some of its sales or its copied file are missing.
    int CountSalesAfterRestart() {
        Start();
        if (Dbs::Statements().Count() != 1)
            return -1;
        const auto statement = *Dbs::Statements().begin();
        const bool isComplete = Dbs::Sales().Count() == statement->Data().ItemCount
                                && Img::ImageExists(ImgSize::Statement, statement->ID(), ImgType::dat);
        return isComplete ? statement->Data().ItemCount : -1;
    }

    static QString GetDbPath(const QString& name) { return Env::DataPathAccountDbs() + '/' + name; }
};

TEST_F(RoyaltiesSurviveTest, AFullDiskDuringASaveLosesNoSales) {
    Import(2);
    for (const char* name : {"Sales.db.new", "Statements.db.new"}) {
        SCOPED_TRACE(name);
        SampleStatement july;
        july.AddSale({});
        ASSERT_TRUE(QFile::link("/dev/full", GetDbPath(name)));
        WaitFor(Macros::AddStatements().ImportAsync({july.WriteTo(GetTempPath("july.txt"))}));
        EXPECT_TRUE(Dbs::SaveError().contains("No space"));
        EXPECT_EQ(CountSalesAfterRestart(), 2);
    }
}

TEST_F(RoyaltiesSurviveTest, AKillBetweenReplacingTheTwoFilesLosesNoSales) {
    const auto undoReplacement = [](const QString& name) {
        EXPECT_TRUE(QFile::rename(GetDbPath(name), GetDbPath(name + ".new"))
                    && QFile::rename(GetDbPath(name + ".old"), GetDbPath(name)));
    };
    Import(2);
    Import(3);
    undoReplacement("Statements.db");
    EXPECT_EQ(CountSalesAfterRestart(), 3)
        << "the start has kept the old statement, although the new sales were already in place";

    Import(4);
    undoReplacement("Statements.db");
    undoReplacement("Sales.db");
    Start();
    EXPECT_EQ(Dbs::Sales().Count(), 3) << "the start has used the new files, although none of them was in place";
    EXPECT_FALSE(QFile::exists(GetDbPath("Statements.db.new")));
}

TEST_F(RoyaltiesSurviveTest, AfterADamagedFileIncompleteStatementsAreRemovedAndNamed) {
    const auto truncate = [](const QString& name) {
        QFile file(GetDbPath(name));
        ASSERT_TRUE(file.resize(file.size() / 2));
    };
    const auto getMonthsAfterRestart = [this] {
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
    truncate("Sales.db");
    EXPECT_EQ(getMonthsAfterRestart(), "2021-07");
    EXPECT_EQ(Dbs::Sales().IncompleteStatements(), QStringList("4711 2021-08"));
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_EQ(getMonthsAfterRestart(), "2021-07");
    EXPECT_TRUE(Dbs::Sales().IncompleteStatements().isEmpty());

    Import(4);
    truncate("Statements.db");
    EXPECT_EQ(getMonthsAfterRestart(), "");
    EXPECT_EQ(Dbs::Sales().IncompleteStatements(), QStringList("4711 2021-07"));
    EXPECT_EQ(Dbs::Sales().Count(), 0);

    Import(4);
    const int reportCount = CountEvents(AppEvent::RecordDamaged);
    for (const char* name : {"Statements.db", "Statements.db.old"})
        QFile::remove(GetDbPath(name));
    EXPECT_EQ(getMonthsAfterRestart(), "");
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), reportCount + 1);
}

TEST_F(RoyaltiesSurviveTest, AKillDuringADeletionIsNotReportedAsDamage) {
    Import(2);
    WaitFor((*Dbs::Statements().begin())->Delete());
    // Restore the old file of sales, as if the program had been killed before it replaced that file.
    ASSERT_TRUE(QFile::remove(GetDbPath("Sales.db"))
                && QFile::rename(GetDbPath("Sales.db.old"), GetDbPath("Sales.db")));
    Start();
    EXPECT_EQ(Dbs::Sales().Count(), 0);
    EXPECT_EQ(CountEvents(AppEvent::RecordsRefused), 1);
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), 0);
}

/// This isn't a test, but the program that the next test kills.
TEST_F(RoyaltiesSurviveTest, DISABLED_Victim) {
    std::fputs("!", stderr);
    for (int round = 0; round < 1000; ++round)
        Import(1 + round % 7);
}

TEST_F(RoyaltiesSurviveTest, AKillAtAnyMomentLosesNoSales) {
    Import(2);
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("VELMORA_VICTIM", GetTempPath());
    // The killed program can't delete its temporary files. So let it write them into this test's folder.
    environment.insert("TMPDIR", GetTempPath());
    std::mt19937 random(1);
    for (int kill = 0; kill < 150; ++kill) {
        QProcess victim;
        victim.setProcessEnvironment(environment);
        victim.setReadChannel(QProcess::StandardError);
        victim.start(QCoreApplication::applicationFilePath(),
                     {"--gtest_also_run_disabled_tests", "--gtest_filter=*.DISABLED_Victim"});
        ASSERT_TRUE(victim.waitForReadyRead(60'000));
        // Kill the program at any moment.
        QThread::usleep(random() % 40'000);
        victim.kill();
        ASSERT_TRUE(victim.waitForFinished(60'000));
        ASSERT_GT(CountSalesAfterRestart(), 0) << "kill " << kill;
    }
}

} // namespace

} // namespace Velmora
