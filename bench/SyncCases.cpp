#include "Cases.h"
#include "Measure.h"
#include "StandIn/portal/Portal.h"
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

constexpr int AllBatches = 200, ContributionsEach = 100;

double MillisecondsOf(clockid_t clock) {
    timespec time = {};
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

/// Somebody with a large portfolio at the agency, signed in on an empty computer.
class Newcomer {
public:
    explicit Newcomer(int batches) : assets_(batches * ContributionsEach) {
        Macros::Close();
        Dbs::Close();
        Env::Current().RootPath = folder_.path();
        agency_.Deploy();
        agency_.The<Portal>()->Seed(AgencySite::Lumbre, batches, ContributionsEach, Verdict::Accept);
        OpenCatalogue();
        SignIn(agency_);
    }

    ~Newcomer() { Macros::Close(); }
    Q_DISABLE_COPY_MOVE(Newcomer)

    Task<> SyncAsync() const {
        Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::ImportFullPortfolio, true); });
        co_await Macros::Sync().StartAsync();
        if (std::ranges::count_if(Dbs::Assets(), &Asset::PublishedLUMBRE) != assets_)
            qFatal("The sync did not bring the whole portfolio");
    }

    /// Of the sync and all its pictures, on all threads but the stand-in's.
    double ProcessorTime() {
        const double before = OwnTime();
        const Task<> sync = SyncAsync();
        RunUntil([&] { return sync.isReady() && !Macros::ThumbsAreDownloading(); }, 3600);
        return OwnTime() - before;
    }

private:
    double OwnTime() {
        agency_.Answer("time", [](const AgencyRequest&) {
            return AgencyAnswer{.body = QByteArray::number(MillisecondsOf(CLOCK_THREAD_CPUTIME_ID), 'f')};
        });
        const HttpResponse standIns = Await(HttpClient({}).Send({.address = agency_.Address("time")}));
        return MillisecondsOf(CLOCK_PROCESS_CPUTIME_ID) - standIns.body.toDouble();
    }

    const int assets_;
    const QTemporaryDir folder_;
    AgencyServer agency_;
};

} // namespace

QString SyncHold() {
    Theme::Install();
    const Newcomer newcomer(AllBatches);
    MainWindowController main;
    main.Window().resize(1440, 900);
    main.Window().show();
    main.Activate();
    main.GoToUISection(UISection::Sync);
    Await(Delay(500));
    return AsText(LongestHold([&] { return newcomer.SyncAsync(); }));
}

QString SyncGrowth() {
    const double quarter = Newcomer(AllBatches / 4).ProcessorTime();
    return Compared(Newcomer(AllBatches).ProcessorTime(), "a quarter of its size", quarter);
}

} // namespace Velmora
