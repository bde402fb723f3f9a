#include "shell/MainWindowController.h"

#include "appkit/Announcement.h"
#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "appkit/NSImage.h"
#include "appkit/NSVLTableView.h"
#include "appkit/WindowNote.h"
#include "catalogue/Refs.h"
#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/DropDownVM.h"
#include "controls/LabelVM.h"
#include "controls/ToolbarItemVM.h"
#include "interface/ui_MainWindow.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "previews/PreviewMode.h"
#include "previews/WebViews.h"
#include "runtime/BusyCursor.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/NSVLViewController.h"
#include "shell/Sections.h"
#include "sync/Macro_Sync.h"
#include "viewmodels/AccountStatusVM.h"
#include "viewmodels/ImportStatusStripVM.h"
#include "viewmodels/MainToolbarVM.h"
#include "viewmodels/NewVersionStripVM.h"
#include "viewmodels/UploadStatusStripVM.h"

#include <QApplication>
#include <QScreen>

namespace Velmora {

namespace {

/// The size of the window when a user starts the program for the first time.
constexpr QSize FirstWindowSize(1600, 950);
/// The value of WindowMetrics::State for a maximized window.
constexpr int MaximizedState = 2;
/// The approximate size of the frame that the window manager adds. The exact size is known only after the window is
/// shown.
constexpr int TitleBarHeight = 32;
constexpr int BorderWidth = 6;
/// How long after a search the program tells screen readers the number of results. A search starts when the user pauses
/// typing. This delay is longer than that pause, so that slow typists aren't interrupted after each letter.
constexpr int CountDelayMs = 1000;

MainWindowController* instance = nullptr;

} // namespace

/// The view-models of the toolbar, the sidebar's buttons and the status strips, with the adapters of their widgets.
struct MainWindowController::ViewModels {
    explicit ViewModels(Ui::MainWindow& ui)
        : createBatch(*ui.toolCreateBatch),
          showAllBatches(*ui.toolShowAllBatches),
          batches(*ui.batches),
          accountButton(*ui.account),
          newVersionButton(*ui.newVersion),
          importStatus(*ui.importStatus),
          importProgress(ui.importStatus->ProgressBar()),
          importAction(ui.importStatus->ActionLabel()),
          uploadStatus(*ui.uploadStatus),
          uploadProgress(ui.uploadStatus->ProgressBar()),
          uploadAction(ui.uploadStatus->ActionLabel()) {}

    ToolbarItemVM createBatch, showAllBatches;
    DropDownVM batches;
    MainToolbarVM toolbar{createBatch, batches, showAllBatches};

    ButtonVM accountButton, newVersionButton;
    AccountStatusVM account{accountButton};
    NewVersionStripVM newVersion{newVersionButton};

    ControlAdapter<StatusStrip> importStatus;
    ProgressBarVM importProgress;
    LabelVM importAction;
    ImportStatusStripVM import{
        importStatus,
        importProgress,
        importAction,
        {&Macros::AddAssets(), &Macros::AddReleases(), &Macros::ReImportAsset(), &Macros::MoveAssets()}};

    ControlAdapter<StatusStrip> uploadStatus;
    ProgressBarVM uploadProgress;
    LabelVM uploadAction;
    UploadStatusStripVM upload{uploadStatus, uploadProgress, uploadAction};
};

MainWindowController* MainWindowController::Instance() {
    return instance;
}

QWidget* MainWindowController::GetDialogParent() {
    // Check for an open dialog first. While another program is active, no window of ours is, and a new dialog must
    // still appear above the open one. Skip hidden windows, because Qt may still return one that has just been closed.
    for (auto* top : {QApplication::activeModalWidget(), QApplication::activeWindow()})
        if (top && top->isVisible())
            return top;
    return instance && instance->window_->isVisible() ? instance->window_.get() : nullptr;
}

MainWindowController::MainWindowController()
    : window_(std::make_unique<MainWindow>()), ui_(std::make_unique<Ui::MainWindow>()) {
    instance = this;
    ui_->setupUi(window_.get());
    window_->setWindowTitle(Env::SoftNameWithVersion());
    menu_ = std::make_unique<MainMenu>(*ui_->menuBar);

    ui_->toolAddAssets->SetImage(QStringLiteral("AddFiles"));
    ui_->toolAddModelReleases->SetImage(QStringLiteral("AddModelRelease"));
    ui_->toolAddPropertyReleases->SetImage(QStringLiteral("AddPropertyRelease"));
    ui_->toolCreateBatch->SetImage(QStringLiteral("CreateBatch"));
    ui_->toolShowAllBatches->SetImage(QStringLiteral("ShowAllBatches"));
    ui_->account->setIcon(NSImage::Named(QStringLiteral("Account")));
    ui_->searchField->Activated.connect([this] { OnSearchRequested(); });
    // Only the down arrow key moves the focus to the list. If the Return key did this, too, users who then press Delete
    // to change the search text would delete records.
    ui_->searchField->DownKeyPressed.connect([this] { FocusList(); });
    // Reserve the space of the search field in sections where it is hidden. Otherwise the widgets beside it would move.
    QSizePolicy sizePolicy = ui_->searchField->sizePolicy();
    sizePolicy.setRetainSizeWhenHidden(true);
    ui_->searchField->setSizePolicy(sizePolicy);
    ui_->mainArea->setBackgroundRole(QPalette::Base);
    ui_->mainArea->setAutoFillBackground(true);
    // The sidebar keeps its width when the window grows.
    ui_->mainSplitter->setStretchFactor(1, 1);
    ui_->mainSplitter->setSizes({200, 1000});
    note_ = new WindowNote(*ui_->mainSplitter);
    note_->setObjectName(QStringLiteral("note"));
    InitSourceList();
    Localize();
    ui_->sourceList->setFocus();
    onLanguage_ = Refs::Phrases().LanguageChanged.connect([this] { Localize(); });
    onSaveError_ = Dbs::SaveErrorChanged.connect([this] { ShowSaveError(); });
    onBusy_ = BusyCursor::ShownChanged.connect([](bool isShown) {
        if (isShown)
            QApplication::setOverrideCursor(Qt::BusyCursor);
        else
            QApplication::restoreOverrideCursor();
    });
}

MainWindowController::~MainWindowController() {
    if (pane_)
        pane_->Unload();
    instance = nullptr;
}

void MainWindowController::InitSourceList() {
    SourceListItem* group = nullptr;
    Phrase groupTitleID = Phrase::NoText;
    for (const Section& section : Sections()) {
        if (section.groupTitleID != groupTitleID)
            group = &ui_->sourceList->DataSource().AddGroup(groupTitleID = section.groupTitleID);
        group->AddItem(section.titleID, section.icon, [this, id = section.id] { SelectTab(id); });
    }
    ui_->sourceList->ReloadAndExpandAll();
}

void MainWindowController::MakeWebViews() {
    webViews_ = std::make_unique<WebViews>(*window_->centralWidget());
}

void MainWindowController::ShowWindow() {
    const WindowMetrics& saved = Dbs::Options().Data().Windows[0];
    QRect geometry(saved.Left, saved.Top, saved.Width, saved.Height);
    // The stored default is too small for the list of assets. So open the first window larger.
    if (saved == OptionsFields().Windows[0]) {
        geometry.setSize(FirstWindowSize);
        geometry.moveCenter(QGuiApplication::primaryScreen()->availableGeometry().center());
    }
    // Make sure that the whole window is on a screen. Since its position was saved, the screen may have been removed,
    // or its resolution reduced. The saved height doesn't include the title bar, so leave space for it.
    const QScreen* screen = QGuiApplication::screenAt(geometry.center());
    QRect area =
        (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry().adjusted(0, TitleBarHeight, 0, 0);
    if (!area.contains(geometry)) {
        // If the window has to be moved or made smaller, leave space for its borders, so that the user can still drag
        // them.
        area.adjust(BorderWidth, 0, -BorderWidth, -BorderWidth);
        geometry.setSize(geometry.size().boundedTo(area.size()));
        geometry.moveTo(std::clamp(geometry.left(), area.left(), area.right() - geometry.width() + 1),
                        std::clamp(geometry.top(), area.top(), area.bottom() - geometry.height() + 1));
    }
    // Like the saved geometry, setGeometry doesn't include the window's frame.
    window_->setGeometry(geometry);
    if (saved.State == MaximizedState)
        window_->showMaximized();
    else
        window_->show();
}

void MainWindowController::StoreWindowGeometry() {
    const QRect geometry = window_->normalGeometry();
    WindowMetrics metrics(geometry.left(), geometry.top(), geometry.width(), geometry.height());
    metrics.State = window_->isMaximized() ? MaximizedState : 0;
    if (Dbs::Options().Data().Windows[0] != metrics)
        Dbs::Options().Change([&](OptionsFields& f) { f.Windows[0] = metrics; });
}

void MainWindowController::Activate() {
    AttachToolbar();
    GoToUISection(UISection::Batches);
}

void MainWindowController::AttachToolbar() {
    const auto attach = [](NSToolbarItem& item, UIEvent event, std::function<void()> action) {
        item.setEnabled(true);
        item.Activated.connect([event, action = std::move(action)] {
            Dbs::Admin().CountUse(event);
            action();
        });
    };
    attach(*ui_->toolAddAssets, UIEvent::AddAssets, [] { Env::Platform().DoAddAssets(); });
    attach(*ui_->toolAddModelReleases, UIEvent::AddModelReleases,
           [] { Env::Platform().DoAddReleases(ReleaseType::Model); });
    attach(*ui_->toolAddPropertyReleases, UIEvent::AddPropertyReleases,
           [] { Env::Platform().DoAddReleases(ReleaseType::Property); });
    ui_->toolCreateBatch->setEnabled(true);
    ui_->batches->setEnabled(true);

    viewModels_ = std::make_unique<ViewModels>(*ui_);
    viewModels_->toolbar.Load();
    viewModels_->account.Load();
    viewModels_->newVersion.Load();
    ui_->account->setEnabled(true);
    LocalizeSidebarButtons();
    viewModels_->import.Load();
    viewModels_->upload.Load();
    onSyncAnnounced_ = Macros::Sync().Announced.connect(AnnounceToScreenReader);
    onUploadAnnounced_ = Macros::UploadAssets().Announced.connect(AnnounceToScreenReader);
    onSignedIn_ = Macros::AfterLogin().SignedIn.connect([this] { ReloadSectionIfAccountSiteChanged(); });
    onActiveBatch_ = Dbs::Admin().ActiveBatchChanged.connect([this] { UpdateBatchSelectorColor(); });
}

void MainWindowController::ReloadSectionIfAccountSiteChanged() {
    // Filters, columns and pages differ between the agency's sites Quarrin and Lumbre. The program learns only from the
    // first sign-in to which site a new user belongs.
    if (!section_ || isPaneForQuarrin_ == Dbs::Admin().DomainIsQUARRIN())
        return;
    const UISection section = *section_;
    ClosePane();
    GoToUISection(section);
}

void MainWindowController::EvaluateStartupResult() {
    if (Dbs::Options().ShowLicenseOnStart())
        Env::Platform().ShowAlertDialog(Env::LicenseText(), AlertStyle::Information);
    if (Dbs::Admin().MemberConfigNeeded()) {
        Dbs::Admin().CountUse(UIEvent::Preferences);
        Env::Platform().DoPreferences({});
    }
}

void MainWindowController::ShowSaveError() {
    const QString& error = Dbs::GetErrorOfLastSave();
    ui_->saveTrouble->SetText(error.isEmpty() ? QString() : Env::rsc(Phrase::ChangesNotSavedYet, error));
}

void MainWindowController::ShowNoteInMainWindow(const QString& text) {
    note_->ShowBriefly(text);
}

void MainWindowController::Localize() {
    const auto title = [](Phrase phrase, QStringView suffix = {}) { return Env::rsc(phrase) + suffix.toString(); };
    menu_->Localize();
    ui_->toolAddAssets->SetLabel(title(Phrase::AddFiles, Literals::Ellipsis));
    ui_->toolAddModelReleases->SetLabel(title(Phrase::AddModelReleases, Literals::Ellipsis));
    ui_->toolAddPropertyReleases->SetLabel(title(Phrase::AddPropertyReleases, Literals::Ellipsis));
    ui_->toolCreateBatch->SetLabel(title(Phrase::CreateBatch));
    ui_->batches->setToolTip(EscapeToolTip(title(Phrase::ActiveBatch)));
    // Screen readers get the name of a drop-down list only from its label. This label is never visible.
    ui_->batchesLabel->setText(title(Phrase::ActiveBatch));
    ui_->sourceList->setAccessibleName(title(Phrase::SectionList));
    if (viewModels_)
        viewModels_->toolbar.Localize();
    LocalizeSidebarButtons();
    ui_->undoStrip->Localize();
    ui_->toolbar->FitItems();
    ui_->sourceList->ReloadData();
    if (pane_)
        pane_->Localize();
    LocalizeSearchField();
    ShowSaveError();
}

void MainWindowController::LocalizeSidebarButtons() {
    ui_->account->setToolTip(EscapeToolTip(Env::rsc(Phrase::Preferences)));
    if (viewModels_) {
        viewModels_->account.Localize();
        viewModels_->newVersion.Localize();
    }
}

void MainWindowController::LocalizeSearchField() {
    const Phrase phrase = section_ ? Sections()[size_t(*section_)].searchPlaceholderID : Phrase::NoText;
    const QString text = Env::rsc(phrase != Phrase::NoText ? phrase : Phrase::SearchPlaceholder);
    ui_->searchField->setPlaceholderText(text);
    ui_->searchField->setAccessibleName(text);
    // By default, Qt uses the placeholder as the description, but doesn't tell screen readers when it changes. So set
    // the description explicitly.
    ui_->searchField->setAccessibleDescription(text);
    ui_->searchField->setVisible(phrase != Phrase::NoText);
}

void MainWindowController::GoToUISection(UISection section, const QUuid& item) {
    // Clear the search text when the section changes, because it might hide the record that this call is to show.
    const std::pair previous(section_, ui_->searchField->text());
    if (section_ && section_ != section)
        ui_->searchField->clear();
    int row = 0;
    Phrase groupTitleID = Phrase::NoText;
    for (const Section& candidate : Sections()) {
        row += candidate.groupTitleID != groupTitleID ? 1 : 0;
        groupTitleID = candidate.groupTitleID;
        if (candidate.id == section)
            break;
        ++row;
    }
    // Selecting a row opens its section. If the row is already selected, call SelectTab instead. For example, the user
    // may have clicked the row before the catalogue was loaded, when no section could be opened.
    if (ui_->sourceList->SelectedRow() == row)
        SelectTab(section);
    else
        ui_->sourceList->SelectRow(row);
    if (section_ != previous.first)
        previousSearch_ = previous;
    if (!item.isNull() && pane_)
        pane_->SelectItem(item);
    if (section == UISection::Stats && pane_)
        pane_->SetPreviewMode(PreviewMode::StatsUploads);
    // The focused widget may have been deleted with the previous pane. Qt would then send keys to the toolbar, so focus
    // the new list.
    if (window_->focusWidget() != ui_->sourceList)
        FocusList();
}

void MainWindowController::FocusList() {
    auto* list = pane_ ? pane_->View()->findChild<NSVLTableView*>() : nullptr;
    // An empty list is hidden, but Qt would still give it the focus. In that case, focus the sidebar.
    const bool isShown = list && list->isVisibleTo(pane_->View());
    (isShown ? static_cast<QWidget*>(list) : ui_->sourceList)->setFocus();
}

void MainWindowController::SelectTab(UISection section) {
    if (!Dbs::Loaded()) {
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::CatalogStillLoading), AlertStyle::Warning);
        return;
    }
    if (section == section_)
        return;
    ClosePane();
    isPaneForQuarrin_ = Dbs::Admin().DomainIsQUARRIN();
    Dbs::Options().SetAssetColumnsForSite(isPaneForQuarrin_);
    if (const auto [searchedSection, searchText] = std::exchange(previousSearch_, {});
        searchedSection == section && ui_->searchField->text().isEmpty())
        ui_->searchField->setText(searchText);
    const Section& next = Sections()[size_t(section)];
    pane_ = next.makePane();
    Dbs::Admin().CountUse(next.usageEvent);
    // Hide the strip with the upload's status in the upload section, whose pane shows the same. The strip would also
    // move the pane's Cancel button away from the mouse pointer.
    ui_->uploadStatusPlace->setVisible(section != UISection::Upload);
    ui_->mainAreaLayout->addWidget(pane_->View());
    pane_->ListState = std::move(listStates_[section]);
    pane_->Load();
    section_ = section;
    LocalizeSearchField();
    UpdateBatchSelectorColor();
}

void MainWindowController::ClosePane() {
    if (pane_) {
        pane_->Unload();
        if (section_)
            listStates_[*section_] = std::move(pane_->ListState);
        pane_.reset();
    }
    section_.reset();
}

void MainWindowController::UpdateBatchSelectorColor() {
    const bool isFilter = section_ && IsAffectedByActiveBatch(*section_);
    if (viewModels_)
        viewModels_->batches.SetBackgroundColor((isFilter ? ColorName::Filter : ColorName::Plain).toString());
}

FilterData MainWindowController::GetFilterData() const {
    FilterData filter(ui_->searchField->text());
    filter.ActiveBatch = Dbs::Admin().ActiveBatch();
    return filter;
}

void MainWindowController::FocusSidebar() {
    ui_->sourceList->setFocus();
}

void MainWindowController::FocusSearchField() {
    // Don't focus the field while it is hidden. Screen readers would announce it, but the previous widget would still
    // get the keys.
    if (!ui_->searchField->isVisible())
        return;
    // Don't use ShortcutFocusReason: Qt would select the text before it reports the focus, so screen readers wouldn't
    // say the text.
    ui_->searchField->setFocus(Qt::OtherFocusReason);
    ui_->searchField->selectAll();
}

void MainWindowController::OnSearchRequested() {
    Dbs::Admin().CountUse(UIEvent::Search);
    if (pane_)
        pane_->Refresh();
    announceCount_.Start(CountDelayMs);
}

void MainWindowController::AnnounceSearchResultCount() const {
    const auto* count = pane_ ? pane_->View()->findChild<QLabel*>(QStringLiteral("itemCount")) : nullptr;
    // Don't interrupt the screen reader if the user has left the search field. It is already speaking about another
    // widget.
    if (count && ui_->searchField->hasFocus())
        AnnounceToScreenReader(count->text());
}

} // namespace Velmora
