// Kills the program, or cuts its line, at one moment of an upload, starts it again, and looks at what became of it:
//
//     kills kill-after 1200     milliseconds after the start of the upload
//     kills kill-at 35          when the portal has done the 35th request, but not answered it
//     kills cut-after 1200, kills cut-at 35      the line is back soon, or the program is killed while it waits for it
//
// tests/kills/run plays some hundred moments.

#include "StandIn/ServiceOptions.h"
#include "StandIn/portal/Portal.h"
#include "catalogue/Assets.h"
#include "kills/InterruptibleProxy.h"
#include "kills/TestProgram.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <iostream>

namespace Velmora {
namespace {

/// Each request takes so long, or an upload would be over before the first save.
constexpr int LatencyMs = 20;
constexpr int MaxRunSeconds = 120;
constexpr int OutageSeconds = 5;

class Trial {
public:
    Trial() {
        TestProgram::SetEnvironment(folder_.path());
        agency_.RedirectClients();
        ServiceOption::EnableFromEnvironment(agency_);
        agency_.GetService<Portal>()->AddSampleBatches(AgencySite::Lumbre, 1, 2, Verdict::Revise);
        const auto signIn = agency_.GetService<SignInRelay>()->SignInDirectly(AgencySite::Lumbre);
        arguments_ = {folder_.path(), agency_.Address(), signIn.apiKey, signIn.refreshToken};
        program_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    }

    /// What went wrong.
    QStringList RunAndFindFaults(const QString& mode, int moment) {
        StartUpload(mode, moment);
        if (mode.startsWith("cut")) {
            proxy_.Disconnect();
            RunUntil([] { return false; }, OutageSeconds);
            // The upload waits for the line and goes on. But somebody may turn the computer off meanwhile.
            if (moment % 2 == 0) {
                proxy_.Reconnect();
                WaitUntil([&] { return HasPrinted("done"); });
            }
        }
        program_.kill();
        program_.waitForFinished();
        agency_.ClearAnswersAndFaults();
        agency_.SendHeldAnswers();
        agency_.Throttle(0, 0);
        if (mode.startsWith("cut") && moment % 2 != 0)
            proxy_.Reconnect();
        Start("finish");
        WaitUntil([&] { return program_.state() == QProcess::NotRunning; });
        const QString history = program_.readAllStandardOutput();
        if (program_.exitStatus() != QProcess::NormalExit || program_.exitCode() != 0)
            return {"it doesn't start or end well again"};
        QStringList faults = FindPortalFaults() + FindCatalogueFaults();
        if (!faults.isEmpty() && !history.isEmpty())
            faults << "its history:\n" + history;
        return faults;
    }

    /// The requests and milliseconds of an upload that nothing disturbs.
    std::pair<int, qint64> Measure() {
        StartUpload({}, 0);
        const int before = agency_.CountRequests("");
        QElapsedTimer timer;
        timer.start();
        WaitUntil([&] { return HasPrinted("done"); });
        program_.kill();
        program_.waitForFinished();
        return {agency_.CountRequests("") - before, timer.elapsed()};
    }

private:
    static void WaitUntil(auto condition) {
        if (!RunUntil(condition, MaxRunSeconds))
            throw Exception("The program hangs");
    }

    void Start(const QString& role) {
        output_.clear();
        program_.start(QCoreApplication::applicationFilePath(), QStringList(role) + arguments_);
    }

    bool HasPrinted(const QByteArray& word) {
        output_ += program_.readAllStandardOutput();
        if (program_.state() == QProcess::NotRunning)
            throw Exception("The program ended by itself");
        return output_.contains(word);
    }

    /// Returns at the moment.
    void StartUpload(const QString& mode, int moment) {
        Start("begin");
        WaitUntil([&] { return HasPrinted("ready"); });
        agency_.Throttle(0, LatencyMs);
        if (mode.endsWith("at"))
            agency_.InjectFault(moment, ServiceFault::Stall);
        program_.write("\n");
        if (mode.endsWith("at"))
            WaitUntil([&] { return !agency_.GetFaultyRequest().isEmpty() || HasPrinted("done"); });
        else if (moment > 0)
            RunUntil([&, start = DateTime::UtcNow()] { return DateTime::UtcNow().MillisecondsSince(start) >= moment; });
    }

    QStringList FindPortalFaults() {
        QStringList faults;
        std::map<QString, int> counts;
        const auto portal = agency_.GetService<Portal>();
        for (const PortalContribution& contribution : portal->Contributions()) {
            const QString title = contribution.fields["headline"].toString();
            const auto expected = TestProgram::GetPhotos().find(title);
            if (expected == TestProgram::GetPhotos().end()) {
                faults << "the portal has a contribution \"" + title + "\" too many";
                continue;
            }
            ++counts[title];
            QStringList releases;
            for (const QString& id : contribution.releaseIDs)
                releases << QString(portal->File(id));
            releases.sort();
            if (releases != expected->second)
                faults << title + " has the releases: " + releases.join(", ");
            if (contribution.timesSubmitted != 1 + title.startsWith(TestProgram::Revised))
                faults << QStringLiteral("%1 was submitted %2 times").arg(title).arg(contribution.timesSubmitted);
            if (contribution.WasUploaded() && !portal->File(contribution.id).endsWith(title.toUtf8()))
                faults << title + " has another file";
        }
        for (const auto& [title, releases] : TestProgram::GetPhotos())
            if (counts[title] != 1)
                faults << QStringLiteral("the portal has %1 %2 times").arg(title).arg(counts[title]);
        return faults;
    }

    QStringList FindCatalogueFaults() {
        TestProgram::OpenCatalogue(folder_.path());
        QStringList faults;
        std::map<QString, int> counts;
        for (const auto& asset : Dbs::Assets()) {
            ++counts[asset->Title()];
            if (!IsOneOf(asset->Status(), {AssetStatus::Submitted, AssetStatus::Resubmitted}))
                faults << QStringLiteral("%1 is stuck in %2").arg(asset->Title()).arg(int(asset->Status()));
        }
        for (const auto& [title, releases] : TestProgram::GetPhotos())
            if (counts[title] != 1)
                faults << QStringLiteral("the catalogue has %1 %2 times").arg(title).arg(counts[title]);
        if (size_t(Dbs::Assets().Count()) > TestProgram::GetPhotos().size())
            faults << "the catalogue has assets too many";
        Macros::Close();
        Dbs::Close();
        return faults;
    }

    QTemporaryDir folder_;
    AgencyServer agency_;
    InterruptibleProxy proxy_{agency_};
    QStringList arguments_;
    QProcess program_;
    QByteArray output_;
};

int Run(const QStringList& arguments) {
    const QString mode = arguments.value(1);
    if (mode == "begin")
        return TestProgram::UploadUntilKilled(arguments.mid(2));
    if (mode == "finish")
        return TestProgram::RestartAndFinish(arguments.mid(2));
    if (mode == "measure") {
        const auto [requests, milliseconds] = Trial().Measure();
        std::cout << requests << ' ' << milliseconds << std::endl;
        return 0;
    }
    if (!QStringList{"kill-after", "kill-at", "cut-after", "cut-at"}.contains(mode) || arguments.size() != 3) {
        std::cerr << "Usage: kills kill-after|kill-at|cut-after|cut-at MOMENT\n";
        return 2;
    }
    const QStringList faults = Trial().RunAndFindFaults(mode, arguments[2].toInt());
    std::cout << qPrintable(mode + ' ' + arguments[2] + ": " + (faults.isEmpty() ? "well" : faults.join("\n  ")))
              << std::endl;
    return faults.isEmpty() ? 0 : 1;
}

} // namespace
} // namespace Velmora

/// What the sanitizers' runtime asks for before anything runs.
extern "C" const char* __asan_default_options() {
    // The program ends while it still reports what went wrong.
    return "detect_leaks=0";
}

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    try {
        return Velmora::Run(QCoreApplication::arguments());
    } catch (const std::exception&) {
        std::cerr << qPrintable(Velmora::GetMessage(std::current_exception())) << '\n';
        return 3;
    }
}
