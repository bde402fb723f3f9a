#include "monkey/Monkey.h"

#include "StandIn/SampleStatement.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBlobStore.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "agency/Activities.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Rewards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/HttpClient.h"
#include "catalogue/Assets.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "desktop/FileDrag.h"
#include "desktop/User.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/AppDelegate.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "support/SampleCatalogue.h"
#include "support/SampleUploads.h"
#include "sync/Macro_Sync.h"

#include <QDesktopServices>
#include <QScopeGuard>
#include <QTextBrowser>

#include <unistd.h>

namespace Velmora {

namespace {

/// Returns the names of the databases that have unsaved changes.
QStringList ListUnsavedDatabases() {
    QStringList names;
    for (const PersistableRootObject* each : std::initializer_list<const PersistableRootObject*>{
             &Dbs::Options(), &Dbs::Admin(), &Dbs::Terms(), &Dbs::Tags(), &Dbs::Batches(), &Dbs::Releases(),
             &Dbs::Assets(), &Dbs::Reviews(), &Dbs::Briefs(), &Dbs::Reasons(), &Dbs::Statements(), &Dbs::Sales(),
             &Dbs::Boards(), &Dbs::Activities(), &Dbs::Rewards()})
        if (each->DiskDirty())
            names << each->NameForFile();
    return names;
}

/// Runs the whole program once with random input. Each run needs a process of its own. For another run, set the
/// environment variables MONKEY_SEED and MONKEY_STEPS.
class MonkeyTest : public testing::Test {
protected:
    MonkeyTest() {
        // Don't use the settings and the desktop services of the user who runs this test.
        qputenv("HOME", QFile::encodeName(home_.path()));
        qputenv("XDG_DATA_HOME", QFile::encodeName(home_.filePath("data")));
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent");
        for (const char* scheme : {"http", "https", "file"})
            QDesktopServices::setUrlHandler(scheme, &browser_, "anchorClicked");
        QObject::connect(&browser_, &QTextBrowser::anchorClicked, [this](const QUrl& url) { Forget(OpenPage(url)); });
    }

    ~MonkeyTest() override {
        for (const char* scheme : {"http", "https", "file"})
            QDesktopServices::unsetUrlHandler(scheme);
    }

    void StartStandIn() {
        agency_.emplace();
        agency_->RedirectProgramHere();
        agency_->GetService<SimulatedBlobStore>()->PutSampleVocabulary();
        agency_->GetService<SimulatedPortal>()->AddSampleBatches(site_, 1, 3, Verdict::Accept);
        agency_->GetService<SimulatedPortal>()->AddSampleBatches(site_, 1, 2, Verdict::Revise);
        agency_->GetService<SimulatedPortal>()->options.autoReviewDelaySeconds = 3;
        const QStringList soldIDs{agency_->GetService<SimulatedPortal>()->Contributions().front().masterID};
        agency_->GetService<SimulatedBriefFeeds>()->Add(
            {.title = "Harbors", .start = QDateTime::currentDateTime(), .examples = soldIDs});
        agency_->GetService<SimulatedLibrary>()->Add(
            {.brand = site_, .user = SimulatedTokenService::User, .name = "Coast", .masterIDs = soldIDs});
        SampleStatement statement;
        statement.AddSale({{"AssetNumber", soldIDs[0]}, {"GrossRoyalty", "12.25"}});
        files_ << statement.WriteTo(home_.filePath("royalties.txt"));
        for (int i = 0; i < 16; ++i)
            files_ << PaintPhoto(home_.filePath(QString::number(i) + ".jpg"), {2048, 1536 + i}, QString::number(i));
    }

    /// Signs in, adds records to all sections, and starts the monkey.
    Task<> PrepareAccountAndStart() {
        co_await User::ConfirmAlert("Welcome");
        co_await User::Click("verifyCredentialsKRT");
        co_await User::WaitForText("Signed in as");
        co_await User::Click("ok");
        for (const auto site : {&AdminFields::LUMBRE, &AdminFields::QUARRIN})
            Dbs::Admin().SetCredentials(site, SimulatedTokenService::User, SimulatedTokenService::Password);
        Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::SyncBoards, true); });
        co_await Macros::Sync().StartAsync();
        // With long lists, the program works in time slices, between which anything can happen.
        if (seed_ % 3 == 0)
            SampleCatalogue({.assets = 2500, .sales = 5000}).Fill();
        const auto batch = SampleUploads::AddBatch("Harbor");
        co_await Macros::AddAssets().ImportAsync(batch, files_.sliced(1, 6));
        for (const auto& asset : batch->Assets())
            SampleUploads::FillInMetadata(asset, "Boats " + asset->Title());
        co_await Macros::AddReleases().ImportAsync(files_.last(1), ReleaseType::Model);
        Macros::AddStatements().Import(files_.first(1));

        // Slow down the connection, so that each transfer lasts for many steps of the monkey.
        agency_->Throttle(100'000, 40);
        monkey_.emplace(seed_, GetSetting("MONKEY_STEPS", 300), files_);
        monkey_->BeforeEachStep = [this] {
            if (monkey_->RandomBelow(100) == 0)
                agency_->InjectFault(1 + monkey_->RandomBelow(10),
                                     monkey_->RandomBelow(2) ? ServiceFault::Unauthorized : ServiceFault::Nonsense);
        };
        monkey_->Start();
    }

    void RunProgramUntilMonkeyQuits() {
        const auto stopAlarm = qScopeGuard([] { alarm(0); });
        AppDelegate program;
        StartStandIn();
        ASSERT_TRUE(program.WillFinishLaunching());
        program.DidFinishLaunching();
        // If the program hangs, the system kills it after five minutes.
        alarm(300);
        Forget(PrepareAccountAndStart());
        QApplication::exec();
        monkey_.reset();
    }

    static void CloseCatalogue() {
        Macros::Close();
        Singletons::DestroyAll();
        Dbs::Close();
    }

    /// True if no random input may cause this event.
    static bool IsUnexpectedFailure(AppEvent event) {
        // The events before LaunchFailed are failures of operations. They are expected, because the stand-in makes some
        // requests fail. The events from StartupUsage on are no failures.
        const bool isFailureOfProgram = event >= AppEvent::LaunchFailed && event < AppEvent::StartupUsage;
        // The computer can't be kept awake, because desktop/Main.cpp hides the system's D-Bus.
        return isFailureOfProgram && event != AppEvent::SleepNotPrevented;
    }

    static int GetSetting(const char* name, int defaultValue) {
        return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : defaultValue;
    }

    const int seed_ = GetSetting("MONKEY_SEED", 1);
    const AgencySite site_ = seed_ % 2 ? AgencySite::Lumbre : AgencySite::Quarrin;
    const QTemporaryDir home_;
    QStringList files_;
    std::optional<SimulatedAgency> agency_;
    std::optional<Monkey> monkey_;

private:
    /// Acts as the user's browser: signs in if this is the portal's sign-in page, and ignores other pages.
    Task<> OpenPage(QUrl page) {
        const HttpClient browser({});
        if (page.host() == "127.0.0.1")
            co_await browser.Send(
                {.address = page.toString() + (site_ == AgencySite::Lumbre ? "&as=lumbre" : "&as=quarrin")});
    }

    /// Receives the addresses that the program opens in the browser. QDesktopServices can only call a slot or signal by
    /// its name, so use a signal that the class QTextBrowser already has.
    QTextBrowser browser_;
};

TEST_F(MonkeyTest, RandomInputCausesNoFailureAndNoUnsavedChanges) {
    // The monkey simulates a hasty user: it clicks and types at random in the whole program, and finally quits it.
    const Connection onReport = VL::Reported.connect([](AppEvent event, const auto& failure, const QString& details) {
        if (IsUnexpectedFailure(event))
            ADD_FAILURE() << "The program has reported failure " << int(event) << ": "
                          << qPrintable(details + (failure ? GetMessage(failure) : QString()));
    });
    RunProgramUntilMonkeyQuits();
    EXPECT_EQ(ListUnsavedDatabases().join(", "), "") << "these databases have changed after the last save";
    CloseCatalogue();
}

} // namespace

} // namespace Velmora
