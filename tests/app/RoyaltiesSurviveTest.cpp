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

    /// Imports a royalty statement with so many sales. It replaces an earlier statement of the same month.
    void ImportSales(int sales, const QString& month = "Jul-21") {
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

    /// Cuts off the second half of a file in the data folder.
    static void Damage(const QString& name) {
        QFile file(GetDbPath(name));
        ASSERT_TRUE(file.resize(file.size() / 2));
    }

    /// Restores the state of a program that was killed during a save. The save had written the new file, but hadn't
    /// replaced the old one yet.
    static void SimulateKillBeforeReplacing(const QString& name) {
        EXPECT_TRUE(QFile::rename(GetDbPath(name), GetDbPath(name + ".new"))
                    && QFile::rename(GetDbPath(name + ".old"), GetDbPath(name)));
    }

    /// Restarts the program and returns the months of its statements. Fails the test if a statement lacks some of its
    /// sales.
    QStringList GetMonthsAfterRestart() {
        Start();
        QStringList months;
        for (const auto& statement : Dbs::Statements()) {
            months << statement->PeriodStr();
            const auto getStatementID = [](const auto& sale) { return sale->Data().StatementID; };
            EXPECT_EQ(std::ranges::count(Dbs::Sales(), statement->ID(), getStatementID), statement->Data().ItemCount)
                << "the statement lacks some of its sales";
        }
        return months;
    }
};

TEST_F(RoyaltiesSurviveTest, AFullDiskDuringASaveLosesNoSales) {
    // A save first writes each file under a new name. With this link, the disk seems to be full at that moment.
    ImportSales(2);
    for (const char* newFile : {"Sales.db.new", "Statements.db.new"}) {
        SCOPED_TRACE(newFile);
        SampleStatement july;
        july.AddSale({});
        ASSERT_TRUE(QFile::link("/dev/full", GetDbPath(newFile)));
        WaitFor(Macros::AddStatements().ImportAsync({july.WriteTo(GetTempPath("july.txt"))}));
        EXPECT_TRUE(Dbs::GetErrorOfLastSave().contains("No space")) << Dbs::GetErrorOfLastSave().toStdString();
        EXPECT_EQ(CountSalesAfterRestart(), 2) << "the sales of the earlier import are lost";
    }
}

TEST_F(RoyaltiesSurviveTest, AfterAKillBetweenReplacingTheTwoFilesTheNextStartReplacesTheSecond) {
    // A save writes new files of the sales and of the statements, and then replaces the old files one after the other.
    // Here, the program is killed when it has replaced only the file of the sales.
    ImportSales(2);
    // This import contains the same month, so its three sales replace the first two.
    ImportSales(3);
    SimulateKillBeforeReplacing("Statements.db");
    EXPECT_EQ(CountSalesAfterRestart(), 3) << "the old statement doesn't fit the new sales";
}

TEST_F(RoyaltiesSurviveTest, AfterAKillBeforeReplacingTheTwoFilesTheNextStartKeepsTheOldOnes) {
    // A save writes new files of the sales and of the statements, and then replaces the old files one after the other.
    // Here, the program is killed during the second import, when it hasn't replaced any file yet.
    ImportSales(3);
    ImportSales(4);
    SimulateKillBeforeReplacing("Statements.db");
    SimulateKillBeforeReplacing("Sales.db");
    Start();
    EXPECT_EQ(Dbs::Sales().Count(), 3) << "the sales of the first import aren't there";
    EXPECT_FALSE(QFile::exists(GetDbPath("Statements.db.new"))) << "the new file wasn't deleted";
}

TEST_F(RoyaltiesSurviveTest, IfTheSalesAreDamagedStatementsWithoutTheirSalesAreRemovedAndNamed) {
    // If the file of the sales is damaged, the program reads the one before. Here, that was saved before the import of
    // August. So the program removes the statement of August, and asks the user to import it again.
    ImportSales(2, "Jul-21");
    ImportSales(3, "Aug-21");
    Damage("Sales.db");
    EXPECT_EQ(GetMonthsAfterRestart(), QStringList("2021-07"));
    const QString contract = "4711";
    EXPECT_EQ(Dbs::Sales().IncompleteStatements(), QStringList(contract + " 2021-08"))
        << "the program doesn't ask the user to import August again";

    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_EQ(GetMonthsAfterRestart(), QStringList("2021-07"));
    EXPECT_EQ(Dbs::Sales().IncompleteStatements(), QStringList()) << "the program asks the user at each start";
}

TEST_F(RoyaltiesSurviveTest, IfTheStatementsAreDamagedAReplacedStatementIsRemovedAndNamed) {
    // Both imports contain July, so the second statement and its four sales replace the first statement and its two.
    ImportSales(2);
    ImportSales(4);
    // Each save keeps the previous version of a file. If the file of the statements is damaged, the program reads its
    // previous version, which contains the first statement. But there are only sales of the second one. So the program
    // removes this statement and these sales, and asks the user to import July again.
    Damage("Statements.db");
    EXPECT_EQ(GetMonthsAfterRestart(), QStringList());
    const QString contract = "4711";
    EXPECT_EQ(Dbs::Sales().IncompleteStatements(), QStringList(contract + " 2021-07"))
        << "the program doesn't ask the user to import July again";
    EXPECT_EQ(Dbs::Sales().Count(), 0) << "there are sales without a statement";
}

TEST_F(RoyaltiesSurviveTest, AMissingFileOfStatementsIsReportedAsDamage) {
    // The account's record says how many statements there were. So the program notices that the file is missing.
    ImportSales(4);
    for (const char* name : {"Statements.db", "Statements.db.old"})
        QFile::remove(GetDbPath(name));
    EXPECT_EQ(GetMonthsAfterRestart(), QStringList());
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), 1);
}

TEST_F(RoyaltiesSurviveTest, AKillDuringADeletionIsNotReportedAsDamage) {
    // The program first deletes the statement and then its sales. If it is killed in between, the next start finds
    // sales without a statement. To simulate that, restore the file of the sales from before the deletion.
    ImportSales(2);
    WaitFor((*Dbs::Statements().begin())->Delete());
    ASSERT_TRUE(QFile::remove(GetDbPath("Sales.db"))
                && QFile::rename(GetDbPath("Sales.db.old"), GetDbPath("Sales.db")));
    Start();
    EXPECT_EQ(Dbs::Sales().Count(), 0) << "the sales of the deleted statement are back";
    EXPECT_EQ(CountEvents(AppEvent::RecordsRefused), 1) << "the removal of these sales wasn't reported";
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), 0);
}

TEST_F(RoyaltiesSurviveTest, DISABLED_ImportStatementsUntilKilled) {
    // This isn't a test, but the program that AKillAtAnyMomentLosesNoSales kills. This character says that it runs.
    std::fputs("!", stderr);
    for (int round = 0; round < 1000; ++round)
        ImportSales(1 + round % 7);
}

TEST_F(RoyaltiesSurviveTest, AKillAtAnyMomentLosesNoSales) {
    constexpr int KillCount = 150;
    constexpr int MaxDelayMicroseconds = 40'000;
    // Start this test program again and again, to run only DISABLED_ImportStatementsUntilKilled. It imports a royalty
    // statement, replaces it by another one, and so on.
    ImportSales(2);
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("VELMORA_VICTIM", GetTempPath());
    // The killed program can't delete its temporary files. So let it write them into this test's folder.
    environment.insert("TMPDIR", GetTempPath());
    std::mt19937 random(1);
    for (int kill = 0; kill < KillCount; ++kill) {
        QProcess victim;
        victim.setProcessEnvironment(environment);
        victim.setReadChannel(QProcess::StandardError);
        victim.start(QCoreApplication::applicationFilePath(),
                     {"--gtest_also_run_disabled_tests", "--gtest_filter=*.DISABLED_ImportStatementsUntilKilled"});
        ASSERT_TRUE(victim.waitForReadyRead(60'000));
        QThread::usleep(random() % MaxDelayMicroseconds);
        victim.kill();
        ASSERT_TRUE(victim.waitForFinished(60'000));
        ASSERT_GT(CountSalesAfterRestart(), 0) << "after kill " << kill << ", the statement or some sales are missing";
    }
}

} // namespace

} // namespace Velmora
