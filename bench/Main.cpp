#include "Cases.h"
#include "Measure.h"
#include "runtime/Dbs.h"
#include "shell/OpenFiles.h"
#include "support/CommonFieldRules.h"
#include "support/SampleCatalogue.h"
#include "support/TestWorld.h"

#include <QApplication>
#include <QProcess>
#include <QScopedValueRollback>
#include <QSet>

#include <chrono>
#include <cstdio>
#include <ctime>
#include <mutex>

namespace Velmora {

namespace {

/// Returns the processor time that this thread has used. Unlike the elapsed time, it doesn't include other programs'
/// work.
double GetThreadCpuMs() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

/// Measures how long each event blocks the main thread.
class BenchApplication : public QApplication {
public:
    using QApplication::QApplication;

    double longestFreezeMs = 0;
    bool isCounting = false;

protected:
    bool notify(QObject* receiver, QEvent* event) override {
        // The stand-in's thread also sends its events through this function.
        if (!IsMainThread())
            return QApplication::notify(receiver, event);
        bool accepted = false;
        const auto type = event->type();
        const char* receiverClass = receiver->metaObject()->className();
        const double busyBefore = GetThreadCpuMs();
        const double freeze = MeasureMs([&] { accepted = QApplication::notify(receiver, event); });
        longestFreezeMs = std::max(longestFreezeMs, freeze);
        if (reportAboveMs_ > 0 && isCounting && freeze > reportAboveMs_) {
            const std::chrono::duration<double> now = std::chrono::steady_clock::now().time_since_epoch();
            std::fprintf(stderr, "held %.1f ms, %.1f ms of them at work, until %.6f by event %d to %s\n", freeze,
                         GetThreadCpuMs() - busyBefore, now.count(), type, receiverClass);
        }
        return accepted;
    }

private:
    /// Freezes of more than this number of milliseconds are printed, with the time at which they ended. `perf record -k
    /// monotonic` uses the same clock, so you can find them in its profile.
    const int reportAboveMs_ = qEnvironmentVariableIntValue("BENCH_TELL_ABOVE_MS");
};

/// Prints only the first message of each kind. The program prints its failures when it can't reach the backend, and
/// with a large catalogue it may print the same one a thousand times.
void PrintBriefly(QtMsgType, const QMessageLogContext&, const QString& message) {
    static std::mutex mutex;
    static QSet<QString> printed;
    const std::scoped_lock lock(mutex);
    const auto previousCount = printed.size();
    // The kind of a message is its beginning, such as "Not sent: event 1236".
    printed << message.section(u':', 0, 1);
    if (printed.size() > previousCount)
        std::fprintf(stderr, "%s\n", qPrintable(message.section(u'\n', 0, 0).left(100)));
}

int MakeCatalogue() {
    OpenCatalogue();
    SampleCatalogue({.assets = 100'000, .terms = 20'000, .sales = 1'000'000}).Fill();
    WaitFor(Env::HandleApplicationClosing());
    return Dbs::GetErrorOfLastSave().isEmpty() ? 0 : 1;
}

int MeasureCase(const QString& name) {
    const auto benchmark = std::ranges::find(Cases, name, &Case::name);
    if (benchmark == std::end(Cases)) {
        std::fprintf(stderr, "There is no case %s\n", qPrintable(name));
        return 1;
    }
    std::printf("%s: %s\n", benchmark->name, qPrintable(benchmark->measure()));
    return 0;
}

int RunInOwnProcess(const QStringList& arguments) {
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.start(QCoreApplication::applicationFilePath(), arguments);
    process.waitForFinished(-1);
    return process.exitStatus() == QProcess::NormalExit ? process.exitCode() : 1;
}

int RunAll(QStringList names) {
    if (names.isEmpty())
        for (const Case& benchmark : Cases)
            names << benchmark.name;
    const QTemporaryDir folder;
    int failures = RunInOwnProcess({"--make", folder.path()});
    for (const QString& name : names)
        failures += RunInOwnProcess({"--measure", folder.path(), name});
    return failures == 0 ? 0 : 1;
}

} // namespace

void UseAccountFolder(const QString& folder) {
    auto& environment = Env::Current();
    environment.RootPath = folder;
    environment.SecretsPath.clear();
    environment.ResourcePath = VELMORA_SOURCE "/MacApp/resources";
    environment.PlatformName = "Linux";
    environment.SoftVersion = QVersionNumber({1, 0, 0, 0});
    environment.Platform = std::make_shared<TestPlatform>();
}

void OpenCatalogue() {
    WaitFor(Env::Start());
    AllowCommonFields();
    WaitFor(Dbs::UnpersistFromFileAsync());
}

double MeasureLongestFreeze(const std::function<Task<>()>& start) {
    auto& application = static_cast<BenchApplication&>(*QCoreApplication::instance());
    ProcessDueEvents();
    application.longestFreezeMs = 0;
    const QScopedValueRollback counting(application.isCounting, true);
    std::optional<Task<>> task;
    PostToMainThread([&] { task = start(); });
    RunUntil([&] { return task && task->isReady(); }, 600);
    ProcessDueEvents();
    return application.longestFreezeMs;
}

QString FormatMs(double milliseconds) {
    return QString::number(milliseconds, 'f', milliseconds < 10 ? 1 : 0) + " ms";
}

QString FormatComparison(double milliseconds, const char* baseline, double baselineMs) {
    return QStringLiteral("%1, %2 %3, ratio %4")
        .arg(FormatMs(milliseconds), QString::fromLatin1(baseline), FormatMs(baselineMs))
        .arg(milliseconds / baselineMs, 0, 'f', 1);
}

QString MeasureFreezeAndGrowth(const std::function<Task<>()>& quarter, const std::function<Task<>()>& whole) {
    const double quarterTime = MeasureMs([&] { MeasureLongestFreeze(quarter); });
    double freeze = 0;
    const double wholeTime = MeasureMs([&] { freeze = MeasureLongestFreeze(whole); });
    return QStringLiteral("%1, %2 times as long as a quarter of it")
        .arg(FormatMs(freeze))
        .arg(wholeTime / quarterTime, 0, 'f', 1);
}

} // namespace Velmora

int main(int argc, char** argv) {
    using namespace Velmora;
    EnlargeTableOfOpenFiles();
    // Show no windows, even if the machine has a screen.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qInstallMessageHandler(PrintBriefly);
    const BenchApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments().mid(1);
    if (!arguments.value(0).startsWith("--"))
        return RunAll(arguments);
    if (arguments[0] == "--launch")
        LaunchUntilFirstList(arguments.value(1));
    UseAccountFolder(arguments.value(1));
    const int result = arguments[0] == "--make" ? MakeCatalogue() : MeasureCase(arguments.value(2));
    std::fflush(stdout);
    // Exit without destroying the catalogue's records, which would take long.
    std::_Exit(result);
}
