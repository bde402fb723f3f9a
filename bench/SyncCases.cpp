/*
 * Measures what the first sync of a large portfolio costs, both as the longest freeze of the main
 * window and as the growth of processor time. Both benchmarks rely on FirstSync, which points the
 * program at a new temporary folder and a simulated agency, fills that agency with batches and
 * then signs in. The state it changes is global, so one FirstSync has to be gone before the next
 * is created.
 */
#include "Cases.h"
#include "Measure.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "shell/MainWindowController.h"
#include "support/SignedIn.h"
#include "sync/Macro_Sync.h"

#include <QTemporaryDir>

#include <ctime>

namespace Velmora {

namespace {

constexpr int BatchCount = 200, ContributionsPerBatch = 100;

double ReadClockMs(clockid_t clock) {
    timespec time = {};
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

/// A contributor with a large portfolio at the agency, who signs in on a new computer.
class FirstSync {
public:
    explicit FirstSync(int batches) : assetCount_(batches * ContributionsPerBatch) {
        Macros::Close();
        Dbs::Close();
        Env::Current().RootPath = folder_.path();
        agency_.RedirectProgramHere();
        agency_.GetService<SimulatedPortal>()->AddSampleBatches(AgencySite::Lumbre, batches, ContributionsPerBatch,
                                                                Verdict::Accept);
        OpenCatalogue();
        SignIn(agency_);
    }

    // Runs before the members are destroyed, so the macros are closed while the agency and the
    // folder still exist.
    ~FirstSync() { Macros::Close(); }
    Q_DISABLE_COPY_MOVE(FirstSync)

    Task<> SyncAsync() const {
        Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::ImportFullPortfolio, true); });
        co_await Macros::Sync().StartAsync();
        if (std::ranges::count_if(Dbs::Assets(), &Asset::PublishedLUMBRE) != assetCount_)
            qFatal("The sync did not bring the whole portfolio");
    }

    /// Returns the processor time for the sync and for downloading all pictures. Excludes the thread of the stand-in.
    double MeasureCpuTime() {
        const double before = GetCpuTimeWithoutStandIn();
        const Task<> sync = SyncAsync();
        // Pictures may still be downloading when the sync itself is ready, so both must be
        // finished before the second reading.
        RunUntil([&] { return sync.isReady() && !Macros::ThumbsAreDownloading(); }, 3600);
        return GetCpuTimeWithoutStandIn() - before;
    }

private:
    double GetCpuTimeWithoutStandIn() {
        // This answer is created on the stand-in's thread, so it can contain the processor time of that thread.
        agency_.SetAnswer("time", [](const AgencyRequest&) {
            return AgencyAnswer{.body = QByteArray::number(ReadClockMs(CLOCK_THREAD_CPUTIME_ID), 'f')};
        });
        const HttpResponse standInTime = WaitFor(HttpClient({}).Send({.address = agency_.Address("time")}));
        return ReadClockMs(CLOCK_PROCESS_CPUTIME_ID) - standInTime.body.toDouble();
    }

    const int assetCount_;
    const QTemporaryDir folder_;
    SimulatedAgency agency_;
};

} // namespace

QString MeasureSyncFreeze() {
    Theme::Install();
    const FirstSync firstSync(BatchCount);
    MainWindowController mainWindow;
    mainWindow.Window().resize(1440, 900);
    mainWindow.Window().show();
    mainWindow.Activate();
    mainWindow.GoToUISection(UISection::Sync);
    WaitFor(Delay(500));
    return FormatMs(MeasureLongestFreeze([&] { return firstSync.SyncAsync(); }));
}

QString MeasureSyncGrowth() {
    // This run has 50 batches with 5,000 assets, the next one 20,000. The temporary object is
    // destroyed at the end of this statement, before the second one is created.
    const double quarter = FirstSync(BatchCount / 4).MeasureCpuTime();
    return FormatComparison(FirstSync(BatchCount).MeasureCpuTime(), "a quarter of its size", quarter);
}

} // namespace Velmora
