#include "agency/Sales.h"
#include "appkit/NSAlert.h"
#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "desktop/FileDrag.h"
#include "dialogs/BatchFormController.h"
#include "editing/AssetThumbnails.h"
#include "lists/Thumbnails.h"
#include "operations/Macro_AddAssets.h"
#include "runtime/Dbs.h"
#include "shell/MainWindowController.h"
#include "support/MadeCatalogue.h"
#include "support/MadeVideo.h"

#include <QDir>
#include <QMenu>
#include <QMenuBar>

using namespace Velmora;

namespace {

QDir folder;

void Shoot(QWidget& window, const QString& name) {
    RunDue();
    const auto theme = Theme::IsDark() ? QStringLiteral("dark") : QStringLiteral("light");
    const auto density = window.devicePixelRatio() > 1 ? QStringLiteral("@2x") : QString();
    window.grab().save(folder.filePath(name + '-' + theme + density + ".png"));
}

/// Those that the lists read on the side.
void WaitForPictures() {
    bool arriving = true;
    const Connection onArrival = Thumbnails::Changed.connect([&] { arriving = true; });
    while (std::exchange(arriving, false))
        RunUntil([] { return false; }, 1);
}

/// The pictures in the asset form, as large as an editor shows them.
void ShootThumbnails() {
    const auto assets = Dbs::Assets().AsList();
    AssetThumbnails pane;
    pane.resize(420, 300);
    pane.show();
    pane.Thumbnail().Load();
    pane.Thumbnail().ShowPicture(assets[3]->LargeThumbFilePath());
    Shoot(pane, "thumbnail");
    const QString film = QDir(Env::DataPath()).filePath(QStringLiteral("film.mp4"));
    if (!QFile::exists(film)) {
        UseVideoTools();
        MakeVideo(film, assets[10]->LargeThumbFilePath());
    }
    pane.Thumbnail().ShowVideo(
        {.path = film, .picture = {}, .duration = 12'000, .frameRate = 25, .posterTimecode = 7'480});
    RunUntil([] { return false; }, 2);
    Shoot(pane, "thumbnail-video");
    pane.Thumbnail().SetEnabled(false);
    Shoot(pane, "thumbnail-locked");

    pane.Selector().SetSelectedIndex(1);
    for (const int count : {2, 5, 12, 32}) {
        pane.Wall().SetItems({assets.begin(), assets.begin() + count});
        pane.SliderHandler().OnThumbCountChanged(count);
        RunUntil([] { return false; }, 1);
        Shoot(pane, QStringLiteral("thumbnails-%1").arg(count));
    }
}

void ShootAll() {
    MainWindowController main;
    main.Window().resize(1440, 900);
    main.Window().show();
    main.Activate();
    WaitForPictures();
    Shoot(main.Window(), "batches");
    constexpr std::pair<UISection, const char*> lists[] = {
        {UISection::Assets, "assets"},         {UISection::Releases, "releases"}, {UISection::Reviews, "reviews"},
        {UISection::Briefs, "briefs"},         {UISection::Terms, "keywords"},    {UISection::Boards, "boards"},
        {UISection::Statements, "statements"}, {UISection::Sales, "sales"},
    };
    for (const auto& [section, name] : lists) {
        main.GoToUISection(section);
        WaitForPictures();
        Shoot(main.Window(), name);
    }

    main.GoToUISection(UISection::Stats);
    main.Window().resize(720, 480);
    Shoot(main.Window(), "small");

    QMenu& file = *main.Window().menuBar()->actions().constFirst()->menu();
    file.popup({});
    file.setActiveAction(file.actions().constLast());
    Shoot(file, "menu");
    file.close();

    NSAlert alert(Env::rsc(158), Env::ErrorIncompatibleDbs(), AlertStyle::Critical, nullptr);
    alert.AddButton(Env::rsc(144));
    alert.AddButton(Env::rsc(145));
    alert.show();
    Shoot(alert, "alert");
    alert.close();

    BatchFormController batch(Batch::PrepareBatch(nullptr));
    batch.Window().show();
    Shoot(batch.Window(), "batch");
    batch.Window().close();

    main.Window().resize(1000, 640);
    Macros::AddAssets().SetRunning(true);
    Macros::AddAssets().ReportAction(Env::rsc(448, "_DSC0815.JPG"));
    Macros::AddAssets().SetProgress(40);
    main.GoToUISection(UISection::Batches);
    Shoot(main.Window(), "import");
    Macros::AddAssets().SetRunning(false);

    FileDrag(main.Window(), {folder.path()}).Enter();
    Shoot(main.Window(), "drop");
}

} // namespace

/// Writes pictures of the program's windows, in both themes, to the folder that is named. With QT_SCALE_FACTOR=2 they
/// are as a dense screen shows them.
int main(int argc, char** argv) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    NSApplication application(argc, argv);
    NSApplication::setQuitOnLastWindowClosed(false);
    folder.setPath(application.arguments().value(1, QStringLiteral("screenshots")));
    folder.mkpath(QStringLiteral("."));

    const QTemporaryDir data;
    Env::Current().RootPath = data.path();
    Env::Current().ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
    Env::Current().Platform = std::make_shared<TestPlatform>();
    Theme::Install();
    Macros::Init();
    OpenNewAccount();
    MadeCatalogue catalogue({.assets = 400, .sales = 2000});
    catalogue.Fill();
    catalogue.MakePictures(400);
    Await(Dbs::Sales().AggregateAssetSales());
    Await(Dbs::Sales().AggregateBoardSales());
    Await(Dbs::Sales().AggregateTermSales());
    for (const bool dark : {false, true}) {
        Theme::SetDark(dark);
        ShootAll();
        ShootThumbnails();
    }
}
