/*
 * Measures a start by running this program again as a child process with `--launch`. The child
 * opens the main window as the program does, and writes a line once its list of batches is filled
 * and drawn. The parent stops its clock when the first output arrives.
 */
#include "Cases.h"
#include "Measure.h"
#include "appkit/Theme.h"
#include "lists/BatchListController.h"
#include "shell/AppDelegate.h"
#include "shell/MainWindowController.h"
#include "support/WaitFor.h"

#include <QProcess>

#include <cstdio>

namespace Velmora {

namespace {

// Returns null until the list is complete and has rows, so it serves both as the condition to wait
// for and to get the table.
NSVLTableView* FindFilledList() {
    auto* mainWindow = MainWindowController::Instance();
    auto* pane = mainWindow ? dynamic_cast<BatchListController*>(mainWindow->CurrentPane()) : nullptr;
    return pane && pane->List()->IsComplete() && pane->List()->ItemCount() > 0 ? &pane->List()->Table() : nullptr;
}

double MeasureTimeToFirstList() {
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    const double time = MeasureMs([&] {
        program.start(QCoreApplication::applicationFilePath(), {"--launch", Env::Current().RootPath});
        if (!program.waitForReadyRead(-1))
            qFatal("The program has shown no list");
    });
    // Wait outside the timed part, so that the next launch doesn't compete with this one.
    program.waitForFinished(-1);
    return time;
}

} // namespace

void LaunchUntilFirstList(const QString& folder) {
    Theme::Install();
    AppDelegate delegate;
    UseAccountFolder(folder);
    if (!delegate.WillFinishLaunching())
        std::_Exit(1);
    delegate.DidFinishLaunching();
    if (!RunUntil(FindFilledList, 60))
        std::_Exit(1);
    // Unlike `update()`, this draws before it returns, so the line below is written only after the
    // list is drawn.
    FindFilledList()->window()->repaint();
    std::puts("listed");
    // `_Exit` doesn't flush the buffer, and without this the parent would get no output.
    std::fflush(stdout);
    std::_Exit(0);
}

/// Measures the time from the start of the process until the first list is drawn.
QString MeasureStart() {
    WaitFor(Env::Start());
    return FormatComparison(MeasureMedian(MeasureTimeToFirstList), "plain decompression", MeasurePlainDecompression());
}

} // namespace Velmora
