#include "shell/MainWindowController.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "shell/NSVLViewController.h"
#include "shell/Sections.h"
#include "ui_MainWindow.h"

namespace Velmora {

namespace {

MainWindowController* instance = nullptr;

} // namespace

MainWindowController* MainWindowController::Instance() {
    return instance;
}

MainWindowController::MainWindowController()
    : window_(std::make_unique<QMainWindow>()), ui_(std::make_unique<Ui::MainWindow>()) {
    instance = this;
    ui_->setupUi(window_.get());
    window_->setWindowTitle(Env::SoftName());
    menu_ = std::make_unique<MainMenu>(*ui_->menuBar);

    ui_->toolAddAssets->SetImage(QStringLiteral("AddFiles"));
    ui_->toolAddModelReleases->SetImage(QStringLiteral("AddModelRelease"));
    ui_->toolAddPropertyReleases->SetImage(QStringLiteral("AddPropertyRelease"));
    ui_->toolCreateBatch->SetImage(QStringLiteral("CreateBatch"));
    ui_->searchField->Activated.connect([this] { Search(); });
    // The sidebar keeps its width when the window grows.
    ui_->mainSplitter->setStretchFactor(1, 1);
    ui_->mainSplitter->setSizes({200, 1000});
    InitSourceList();
}

MainWindowController::~MainWindowController() {
    if (pane_)
        pane_->Unload();
    instance = nullptr;
}

void MainWindowController::InitSourceList() {
    SourceListItem* group = nullptr;
    int groupTitleID = 0;
    for (const Section& section : Sections()) {
        if (section.groupTitleID != groupTitleID)
            group = &ui_->sourceList->Data().AddGroup(groupTitleID = section.groupTitleID);
        group->AddItem(section.titleID, section.icon, [this, id = section.id] { SelectTab(id); });
    }
    ui_->sourceList->ShowAll();
}

void MainWindowController::Activate() {
    active_ = true;
    Localize();
}

void MainWindowController::Localize() {
    const auto title = [](int phrase, QStringView suffix = {}) { return Env::rsc(phrase) + suffix.toString(); };
    menu_->Localize();
    ui_->toolAddAssets->SetLabel(title(192, Literals::Ellipsis));
    ui_->toolAddModelReleases->SetLabel(title(424, Literals::Ellipsis));
    ui_->toolAddPropertyReleases->SetLabel(title(425, Literals::Ellipsis));
    ui_->toolCreateBatch->SetLabel(title(417));
    ui_->batches->setToolTip(title(418).toHtmlEscaped());
    ui_->batches->setAccessibleName(title(418));
    ui_->searchField->setAccessibleName(title(419));
    ui_->toolbar->FitItems();
    ui_->sourceList->ReloadData();
    GoToUISection(section_.value_or(UISection::Batches));
    if (pane_)
        pane_->Localize();
    LocalizeSearchField();
}

void MainWindowController::LocalizeSearchField() {
    const int phrase = section_ ? Sections()[size_t(*section_)].searchID : 0;
    ui_->searchField->setPlaceholderText(Env::rsc(phrase ? phrase : 434));
    ui_->searchField->setVisible(phrase != 0);
}

void MainWindowController::GoToUISection(UISection section, const QUuid& item) {
    int row = 0;
    int groupTitleID = 0;
    for (const Section& each : Sections()) {
        row += each.groupTitleID != groupTitleID ? 1 : 0;
        groupTitleID = each.groupTitleID;
        if (each.id == section)
            break;
        ++row;
    }
    // Selecting a row is a click on it, but for one that was selected before its pane could be shown.
    if (ui_->sourceList->SelectedRow() == row)
        SelectTab(section);
    else
        ui_->sourceList->SelectRow(row);
    if (!item.isNull() && pane_)
        pane_->SelectItem(item);
}

void MainWindowController::SelectTab(UISection section) {
    if (!active_) {
        Env::Platform().ShowAlertDialog(Env::rsc(987), AlertStyle::Warning);
        return;
    }
    if (section == section_)
        return;
    if (pane_) {
        pane_->Unload();
        pane_.reset();
    }
    section_.reset();
    const Section& next = Sections()[size_t(section)];
    pane_ = next.makePane();
    ui_->mainAreaLayout->addWidget(pane_->View());
    pane_->Load();
    section_ = section;
    LocalizeSearchField();
}

QString MainWindowController::SearchText() const {
    return ui_->searchField->text();
}

void MainWindowController::FocusSearchField() {
    ui_->searchField->setFocus(Qt::ShortcutFocusReason);
    ui_->searchField->selectAll();
}

void MainWindowController::Search() {
    if (pane_)
        pane_->Refresh();
}

} // namespace Velmora
