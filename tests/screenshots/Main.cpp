/*
 * Fills a temporary catalogue with sample data, opens the program's windows, panes and dialogs on
 * it, and saves a picture of each state. main prepares the environment, captures the empty list
 * while there is no data yet, and then runs the other capture functions once per theme. They share
 * the output folder and the databases behind Dbs, so a change made for one picture can show up in
 * later ones and in the second theme. That is why account rules, options and undoable edits are
 * set back after use.
 */
#include "agency/Sales.h"
#include "appkit/NSAlert.h"
#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "desktop/DesktopTest.h"
#include "desktop/FileDrag.h"
#include "dialogs/AboutController.h"
#include "dialogs/AssetsWindowController.h"
#include "dialogs/BatchFormController.h"
#include "dialogs/ExportFormController.h"
#include "dialogs/MoveFormController.h"
#include "dialogs/PasteFormController.h"
#include "dialogs/ReleaseFormController.h"
#include "editing/AssetGeneralPane.h"
#include "editing/AssetReleasePane.h"
#include "editing/AssetThumbnails.h"
#include "lists/Thumbnails.h"
#include "operations/Macro_AddAssets.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/MainWindowController.h"
#include "shell/NSVLViewController.h"
#include "submission/Releases.h"
#include "support/SampleCatalogue.h"
#include "support/SampleVideo.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

#include <QDir>
#include <QMenu>
#include <QMenuBar>
#include <QTabWidget>
#include <QTableView>

using namespace Velmora;

namespace {

// main sets the path and creates the folder before the first capture, because saving a picture
// doesn't create folders.
QDir outputFolder;

/// Saves a picture of the window. The file name also tells the theme and the scale factor.
void Capture(QWidget& window, const QString& name) {
    // Changes to a window leave layout and paint events in the queue. They have to run first, or
    // the picture shows the state before.
    ProcessDueEvents();
    const auto theme = Theme::IsDark() ? QStringLiteral("dark") : QStringLiteral("light");
    const auto scaleSuffix = window.devicePixelRatio() > 1 ? QStringLiteral("@2x") : QString();
    window.grab().save(outputFolder.filePath(name + '-' + theme + scaleSuffix + ".png"));
}

/// Waits until the lists have loaded all thumbnails, which they do in the background.
void WaitForPictures() {
    // Starts as true so that there is at least one round of waiting.
    bool hasNewPictures = true;
    // The lambda writes to a local variable, so the connection must not outlive this function.
    const Connection onArrival = Thumbnails::Changed.connect([&] { hasNewPictures = true; });
    // The flag is cleared before each round, so a thumbnail that arrives during the round sets it
    // again and causes another. The condition for RunUntil is never true, so only the time limit
    // ends a round. If pictures arrive in rounds 1 and 2, round 3 is the quiet one that ends the
    // loop.
    while (std::exchange(hasNewPictures, false))
        RunUntil([] { return false; }, 1);
}

/// Captures the pictures in the asset form: a photo, a video, and several assets.
void CaptureThumbnails() {
    const auto assets = Dbs::Assets().AsList();
    AssetThumbnails pane;
    pane.resize(420, 300);
    pane.show();
    pane.Thumbnail().Load();
    pane.Thumbnail().ShowPicture(assets[3]->LargeThumbFilePath());
    Capture(pane, "thumbnail");
    const QString video = QDir(Env::DataPath()).filePath(QStringLiteral("film.mp4"));
    // The video stays in the data folder, so only the first theme has to make it.
    if (!QFile::exists(video)) {
        UseVideoTools();
        MakeVideo(video, assets[10]->LargeThumbFilePath());
    }
    pane.Thumbnail().ShowVideo(
        {.path = video, .picturePath = {}, .duration = 12'000, .frameRate = 25, .posterTimecode = 7'480});
    // The condition is never true, so this simply gives the video time to appear.
    RunUntil([] { return false; }, 2);
    Capture(pane, "thumbnail-video");
    pane.Thumbnail().SetEnabled(false);
    Capture(pane, "thumbnail-locked");

    pane.PageSelector().SetSelectedIndex(1);
    for (const int count : {2, 5, 12, 32}) {
        // Takes the first assets of the list without a check, so the catalogue needs at least 32.
        pane.Wall().SetItems({assets.begin(), assets.begin() + count});
        pane.SliderHandler().OnThumbCountChanged(count);
        RunUntil([] { return false; }, 1);
        Capture(pane, QStringLiteral("thumbnails-%1").arg(count));
    }
}

/// Captures the general fields for one asset, for several assets with different values, and for one with errors. The
/// pane is first as wide as in the editor window, and then as narrow as beside the asset list.
void CaptureGeneralPane() {
    // A copy of the whole account, written back at the end. Otherwise these rules would apply to
    // the editor window and to the second theme as well.
    const AdminFields originalAccount = Dbs::Admin().Data();
    Dbs::Admin().Change([](AdminFields& f) {
        f.Domain = "quarrin.example";
        f.FieldRestrictionsFetchedOn = DateTime::UtcNow();
        auto& rules = f.FieldRestrictions.ByType[AssetAPIType::QuarrinPhoto].Fields;
        for (const FieldDef field :
             {FieldDef::Title, FieldDef::Description, FieldDef::CameraShotDate, FieldDef::ShootCountry,
              FieldDef::EventID, FieldDef::ProvinceState, FieldDef::City, FieldDef::Copyright,
              FieldDef::PreferredLicenseModel, FieldDef::VisualColor, FieldDef::AlternateId, FieldDef::ParentSource,
              FieldDef::CreditLine, FieldDef::Rank, FieldDef::Collection, FieldDef::ExclusiveToQuarrin,
              FieldDef::ReadyForSale})
            rules[field] = {};
        rules[FieldDef::City].Flags = FieldRestriction::Required;
        rules[FieldDef::Copyright].Flags = FieldRestriction::Required;
    });
    // The code below takes the first element without a check, so at least one asset must allow
    // editing.
    AssetDigest::AssetList editable;
    for (const auto& asset : Dbs::Assets().AsList())
        if (asset->AllowEdit())
            editable.push_back(asset);
    editable.front()->SetExclusiveToQuarrin(true);
    editable.front()->SetCopyright(QStringLiteral("Ada Berg"));
    const auto unfinished = std::make_shared<Asset>(*editable.front());
    unfinished->SetCopyright({});
    unfinished->SetTitle({});
    unfinished->SetShootCountry(nullptr);
    unfinished->SetShootDate(DateTime(2071, 5, 4));
    unfinished->SetEventID(QStringLiteral("12"));

    AssetGeneralPane pane;
    pane.ViewModel().Load();
    pane.show();
    const auto capture = [&](const QString& name, const AssetDigest::AssetList& assets, QSize size) {
        pane.resize(size);
        // Passes the selection straight to the pane, so no asset list is needed.
        pane.ViewModel().ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(assets));
        Capture(pane, name);
    };
    capture(QStringLiteral("fields"), {editable.front()}, {560, 760});
    capture(QStringLiteral("fields-mixed"), editable, {560, 760});
    capture(QStringLiteral("fields-errors"), {unfinished}, {560, 760});
    capture(QStringLiteral("fields-narrow"), editable, {300, 900});
    // The fields aren't enabled again, so this has to be the last picture of the pane.
    pane.ViewModel().EnableFields(false);
    capture(QStringLiteral("fields-locked"), {editable.front()}, {560, 760});
    Dbs::Admin().Change([&](AdminFields& f) { f = originalAccount; });
}

/// Captures the releases of several assets. All assets have one of the releases, and some have another.
void CaptureReleasePane() {
    const auto assets = Dbs::Assets().AsList();
    AssetDigest::AssetList editable;
    std::ranges::copy_if(assets, std::back_inserter(editable), [](const auto& asset) { return asset->AllowEdit(); });
    AssetReleasePane pane(ViewSectionID::AssetsWindowReleases);
    pane.resize(460, 420);
    pane.show();
    pane.ViewModel().Load();
    const auto capture = [&](const QString& name, const AssetDigest::AssetList& selection) {
        pane.ViewModel().ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(selection));
        // The thumbnails of the releases load in the background after the pane gets its assets.
        WaitForPictures();
        Capture(pane, name);
    };
    capture("form-releases", editable);
    // The option is stored outside the pane. It applies to the next three pictures and is switched
    // off at the end, so that the second theme starts without it.
    Dbs::Options().Change([](OptionsFields& f) { f.ShowAllReleasesInEditor = true; });
    capture("form-releases-all", editable);
    pane.resize(300, 420);
    capture("form-releases-narrow", editable);
    // Comes from the whole list, since the filtered one has only assets that allow editing.
    capture("form-releases-locked", {assets[0]});
    Dbs::Options().Change([](OptionsFields& f) { f.ShowAllReleasesInEditor = false; });
}

/// Captures the editor window, with one asset and with many.
void CaptureAssetEditor() {
    AssetDigest::AssetList editable;
    for (const auto& asset : Dbs::Assets().AsList())
        if (asset->AllowEdit())
            editable.push_back(asset);
    // Add keywords with several meanings, so that the user has to choose.
    qint32 nextID = 90'000'000;
    Keywords tags;
    // The first text of each list is the keyword and the rest are its meanings: "bank" can be
    // "riverbank" or "bank building". The four meanings get the IDs 90'000'000 to 90'000'003, and
    // the second theme uses the same ones again.
    for (const QStringList& meanings :
         {QStringList{"bank", "riverbank", "bank building"}, QStringList{"spring", "springtime", "natural spring"}}) {
        TermRefs terms;
        for (const QString& meaning : meanings.mid(1))
            terms.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(nextID++, meaning))->ID());
        // One tag that refers to two terms is what makes the keyword ambiguous.
        Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(meanings.front(), terms));
        tags.Add(meanings.front(), false);
    }
    // Needs at least four assets that allow editing.
    editable[3]->SetKeywords(tags);
    AssetsWindowController editor;
    editor.Window().resize(1320, 820);
    editor.EditAssets({editable[3]}, {});
    WaitForPictures();
    Capture(editor.Window(), "editor");
    editor.EditAssets(editable, {});
    // Goes through the undo handler, so that one call can take the change back from all assets
    // after the picture.
    Dbs::UndoHandler().PushAndDo(
        std::make_unique<UndoAssetShootCountry>(editable, Refs::Countries().GetForIsoCode("PT")));
    WaitForPictures();
    Capture(editor.Window(), "editor-many");
    // Undo must come before Clear, which discards the history that Undo needs.
    Dbs::UndoHandler().Undo();
    Dbs::UndoHandler().Clear();
}

/// Captures an empty list, as a new user sees it.
void CaptureEmptyList() {
    MainWindowController main;
    main.Window().resize(1000, 640);
    main.Window().show();
    main.Activate();
    main.GoToUISection(UISection::Statements);
    Capture(main.Window(), "empty");
}

/// Captures a dialog. If it has tabs, captures each of them.
void CaptureDialog(DialogController&& dialog, const QString& name) {
    // The callers pass temporary dialogs, which live until this call returns. That is long enough
    // for all pictures.
    dialog.Window().show();
    auto* tabs = dialog.Window().findChild<QTabWidget*>();
    // Without tabs, the loop runs once and the name gets no number. With two tabs, "name" becomes
    // "name1" and "name2".
    for (int tab = 0; tab < (tabs ? tabs->count() : 1); ++tab) {
        if (tabs)
            tabs->setCurrentIndex(tab);
        WaitForPictures();
        Capture(dialog.Window(), tabs ? name + QString::number(tab + 1) : name);
    }
}

void CaptureListDialogs() {
    const auto assets = Dbs::Assets().AsList();
    CaptureDialog(PasteFormController(assets[3], {assets.begin() + 10, assets.begin() + 24}), "paste");
    // The first, the last and the last but one asset, so the list needs several.
    CaptureDialog(MoveFormController({assets.front(), assets.back(), assets[assets.size() - 2]}), "move");
    CaptureDialog(ExportFormController(ExportItems()), "export");
    CaptureDialog(ExportFormController(MakeSharedList(assets)), "export-selected");
    CaptureDialog(AboutController(), "about");
}

/// Captures the sections of the main window, its menu, an alert, and the forms for batches and releases.
void CaptureMainWindow() {
    MainWindowController main;
    main.MakeWebViews();
    main.Window().resize(1440, 900);
    main.Window().show();
    main.Activate();
    WaitForPictures();
    // This is the section that the window opens with, so it isn't in the list below.
    Capture(main.Window(), "batches");
    constexpr std::pair<UISection, const char*> lists[] = {
        {UISection::Assets, "assets"},         {UISection::Releases, "releases"}, {UISection::Reviews, "reviews"},
        {UISection::Briefs, "briefs"},         {UISection::Terms, "keywords"},    {UISection::Boards, "boards"},
        {UISection::Statements, "statements"}, {UISection::Sales, "sales"},       {UISection::Upload, "upload"},
    };
    for (const auto& [section, name] : lists) {
        main.GoToUISection(section);
        WaitForPictures();
        // Sections without a grid are captured without a selection. The selected row is the third,
        // and selecting it can load further pictures, so there is a second wait.
        if (auto* list = main.CurrentPane()->View()->findChild<QTableView*>("grid"))
            list->selectRow(2);
        WaitForPictures();
        Capture(main.Window(), name);
    }

    main.GoToUISection(UISection::Assets);
    const AssetDigest::AssetList edited(1, Dbs::Assets().AsList().back());
    // The edit is made only for this picture and is taken back before the next one.
    Dbs::UndoHandler().PushAndDo(
        std::make_unique<UndoAssetField>(edited, FieldDef::Title, QStringLiteral("Marigold in the morning")));
    Capture(main.Window(), "edited");
    Dbs::UndoHandler().Undo();
    Dbs::UndoHandler().Clear();

    main.GoToUISection(UISection::Stats);
    main.Window().resize(720, 480);
    Capture(main.Window(), "small");

    QMenu& file = *main.Window().menuBar()->actions().constFirst()->menu();
    // popup returns at once, while exec would block until the user closes the menu.
    file.popup({});
    file.setActiveAction(file.actions().constLast());
    Capture(file, "menu");
    file.close();

    NSAlert alert(Env::rsc(Phrase::Attention), Env::ErrorIncompatibleDbs(), AlertStyle::Critical, nullptr);
    alert.AddButton(Env::rsc(Phrase::OK));
    alert.AddButton(Env::rsc(Phrase::Cancel));
    // Shown without waiting for an answer, as nobody is there to press a button.
    alert.show();
    Capture(alert, "alert");
    alert.close();

    Dbs::Admin().Change([](AdminFields& f) { f.Roles.ReadFromKRT({"lumbre_photo", "lumbre_exclusive_photo"}); });
    BatchFormController batch(Batch::PrepareBatch(nullptr));
    batch.Window().show();
    Capture(batch.Window(), "batch");
    batch.Window().close();

    // Needs at least one release in the catalogue.
    ReleaseFormController release(Dbs::Releases().AsList().front());
    release.Window().show();
    Capture(release.Window(), "release");
    release.Window().close();

    main.Window().resize(1000, 640);
    // Only imitates an import: the state, the message and the progress are set by hand, and no
    // file is read.
    Macros::AddAssets().SetRunning(true);
    Macros::AddAssets().ReportAction(Env::rsc(Phrase::ImportingFile, "_DSC0815.JPG"));
    Macros::AddAssets().SetProgress(40);
    main.GoToUISection(UISection::Batches);
    Capture(main.Window(), "import");
    // Without this, the next picture would still show a running import.
    Macros::AddAssets().SetRunning(false);

    // The drag enters the window but never drops, so nothing is imported. The output folder serves
    // as a path that surely exists.
    FileDrag(main.Window(), {outputFolder.path()}).Enter();
    Capture(main.Window(), "drop");
}

} // namespace

/// Saves pictures of the program's windows in both themes. The first argument is the folder for the pictures. With
/// QT_SCALE_FACTOR=2, the pictures look as on a high-resolution screen.
int main(int argc, char** argv) {
    // Qt chooses its platform when the application object is created, so this has to come first. A
    // platform set by the user is kept.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    NSApplication application(argc, argv);
    // Between two captures, no window may be open, and closing the last one would otherwise quit
    // the application.
    NSApplication::setQuitOnLastWindowClosed(false);
    outputFolder.setPath(application.arguments().value(1, QStringLiteral("screenshots")));
    // The path "." creates the output folder itself, with its parent folders. An existing folder
    // is fine.
    outputFolder.mkpath(QStringLiteral("."));

    // The folder is deleted when this object is destroyed. It is declared before the catalogue, so
    // it outlives it.
    const QTemporaryDir data;
    Env::Current().RootPath = data.path();
    Env::Current().ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
    Env::Current().Platform = std::make_shared<TestPlatform>();
    // A fixed locale keeps dates and numbers in the pictures the same on every computer.
    QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates));
    Theme::Install();
    Macros::Init();
    OpenAccount();
    // Has to run before the catalogue is filled, or the list wouldn't be empty.
    CaptureEmptyList();
    SampleCatalogue catalogue({.assets = 400, .sales = 2000});
    catalogue.Fill();
    catalogue.MakePictures(400);
    // The totals are computed from the sample sales, so this must follow Fill and finish before
    // the pictures are taken.
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateBoardSales());
    // Both themes use the same catalogue, which is filled only once.
    for (const bool dark : {false, true}) {
        Theme::SetDark(dark);
        CaptureListDialogs();
        CaptureMainWindow();
        CaptureThumbnails();
        CaptureGeneralPane();
        CaptureReleasePane();
        CaptureAssetEditor();
    }
}
