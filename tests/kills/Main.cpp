// Interrupts an upload at one moment, starts the program again, and checks that each photo was submitted exactly once:
//
//     kills kill-after 1200    Kills the program 1200 ms after the upload has started.
//     kills kill-at 35         Kills it when the stand-in has handled the 35th request, but not answered it.
//     kills cut-after 1200     Breaks the connection after 1200 ms.
//     kills cut-at 35          Breaks it at the 35th request.
//     kills measure            Prints how many requests and milliseconds an undisturbed upload takes.
//
// If cut-after or cut-at get an even number, the connection comes back and the upload goes on. If the number is odd,
// the program is killed while it waits for the connection. tests/kills/run tries several hundred moments.

#include "StandIn/ServiceOptions.h"
#include "StandIn/portal/SimulatedPortal.h"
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

/// How long the stand-in takes for each answer. Without a delay, the upload would be finished before the program first
/// saves its data.
constexpr int LatencyMs = 20;
constexpr int MaxRunSeconds = 120;
constexpr int OutageSeconds = 5;

/// Uploads with a program that is interrupted, and checks the result.
class Trial {
public:
    Trial() {
        TestProgram::SetEnvironment(folder_.path());
        agency_.RedirectProgramHere();
        ServiceOption::EnableFromEnvironment(agency_);
        agency_.GetService<SimulatedPortal>()->AddSampleBatches(AgencySite::Lumbre, 1, 2, Verdict::Revise);
        const auto signIn = agency_.GetService<SimulatedSignInRelay>()->SignInWithoutWebPage(AgencySite::Lumbre);
        arguments_ = {folder_.path(), agency_.Address(), signIn.apiKey, signIn.refreshToken};
        program_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    }

    /// Interrupts an upload as `mode` says, and returns what is wrong afterwards.
    QStringList RunAndFindFaults(const QString& mode, int moment) {
        StartUpload(mode, moment);
        if (mode.startsWith("cut")) {
            proxy_.Disconnect();
            RunUntil([] { return false; }, OutageSeconds);
            // If `moment` is an even number, the connection comes back and the upload goes on. If it is odd, the
            // program is killed below, while it waits for the connection.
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
            return {"the program crashes or fails after its restart"};
        QStringList faults = FindPortalFaults() + FindCatalogueFaults();
        if (!faults.isEmpty() && !history.isEmpty())
            faults << "the history after the restart:\n" + history;
        return faults;
    }

    /// Returns the number of requests and milliseconds that an undisturbed upload takes.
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
            throw Exception("The program doesn't answer");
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

    /// Starts the upload, and returns at the moment when it is to be interrupted.
    void StartUpload(const QString& mode, int moment) {
        Start("begin");
        WaitUntil([&] { return HasPrinted("ready"); });
        agency_.Throttle(0, LatencyMs);
        if (mode.endsWith("at"))
            agency_.InjectFault(moment, ServiceFault::Stall);
        program_.write("\n");
        if (mode.endsWith("at"))
            WaitUntil([&] { return !agency_.GetRequestHitByInjectedFault().isEmpty() || HasPrinted("done"); });
        else if (moment > 0)
            RunUntil([&, start = DateTime::UtcNow()] { return DateTime::UtcNow().MillisecondsSince(start) >= moment; });
    }

    QStringList FindPortalFaults() {
        QStringList faults;
        std::map<QString, int> counts;
        const auto portal = agency_.GetService<SimulatedPortal>();
        for (const PortalContribution& contribution : portal->Contributions()) {
            const QString title = contribution.fields["headline"].toString();
            const auto expected = TestProgram::GetPhotos().find(title);
            if (expected == TestProgram::GetPhotos().end()) {
                faults << "the portal has an unexpected contribution \"" + title + "\"";
                continue;
            }
            ++counts[title];
            QStringList releases;
            for (const QString& id : contribution.releaseIDs)
                releases << QString(portal->GetUploadedFile(id));
            releases.sort();
            if (releases != expected->second)
                faults << title + " has the releases: " + releases.join(", ");
            if (contribution.timesSubmitted != 1 + title.startsWith(TestProgram::Revised))
                faults << QStringLiteral("%1 was submitted %2 times").arg(title).arg(contribution.timesSubmitted);
            if (contribution.WasUploaded() && !portal->GetUploadedFile(contribution.id).endsWith(title.toUtf8()))
                faults << title + " has the wrong file";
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
                faults << QStringLiteral("%1 is stuck with status %2").arg(asset->Title()).arg(int(asset->Status()));
        }
        for (const auto& [title, releases] : TestProgram::GetPhotos())
            if (counts[title] != 1)
                faults << QStringLiteral("the catalogue has %1 %2 times").arg(title).arg(counts[title]);
        if (size_t(Dbs::Assets().Count()) > TestProgram::GetPhotos().size())
            faults << "the catalogue has too many assets";
        Macros::Close();
        Dbs::Close();
        return faults;
    }

    QTemporaryDir folder_;
    SimulatedAgency agency_;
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

/// The address sanitizer reads its options from this function when the process starts.
extern "C" const char* __asan_default_options() {
    // The program may quit while it still sends failure reports, which would count as leaks.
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
