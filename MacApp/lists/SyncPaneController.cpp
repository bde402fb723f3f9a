/*
 * Builds the sync section and ties its widgets to view-models. MakeView creates the widgets, which
 * stay when the section is unloaded. OnLoad creates a ViewModels object on top of them, and
 * OnUnload destroys it again, so Localize must check whether there is one. Exceptions from loading
 * and unloading are caught here and reported as app events.
 */
#include "lists/SyncPaneController.h"

#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "interface/ui_SyncPane.h"
#include "lists/CatalogueGrids.h"
#include "previews/PreviewPane.h"
#include "previews/SyncPreviewVM.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"
#include "viewmodels/SyncControlVM.h"

namespace Velmora {

namespace {

// Keeps downloads and leaves out items of other types, such as uploads.
FilterData HistoryFilter() {
    FilterData filter;
    filter.HistoryPredicate = [](const HistoryItem& item) { return item.Type == HistoryItemType::Download; };
    return filter;
}

} // namespace

// Members are initialised from top to bottom and destroyed in reverse. The control is built from
// the view-models above it, so it must stay below them.
struct SyncPaneController::ViewModels {
    ViewModels(Ui::SyncPane& widgets, PreviewPane& pane) : ui(widgets), preview(pane.Controls()) {
        ui.historyGrid->KeyDown = [this](const QKeyEvent& event) { return historyGrid.KeyDown(event); };
    }

    // The key handler captures `this`, and the widget outlives this object, so the handler must go
    // before the members do. A copied or moved object would leave it pointing at the old one.
    ~ViewModels() { ui.historyGrid->KeyDown = nullptr; }
    Q_DISABLE_COPY_MOVE(ViewModels)

    Ui::SyncPane& ui;
    SyncPreviewVM preview;
    HistoryGridVM historyGrid{*ui.historyGrid, ViewSectionID::SyncHistory, HistoryFilter};
    LabelVM status{*ui.syncStatus}, progressText{*ui.syncProgressText};
    ButtonVM sync{*ui.sync};
    ProgressBarVM progress{*ui.syncProgress};
    CheckBoxVM toKRT{*ui.syncToKRT}, portfolio{*ui.syncPortfolio}, briefs{*ui.syncBriefs}, autoSync{*ui.autoSync};

    SyncControlVM control{{.statusBox = status,
                           .syncButton = sync,
                           .syncButtonImage = sync,
                           .progress = progress,
                           .progressText = progressText,
                           .syncToKRT = toKRT,
                           .syncPortfolio = portfolio,
                           .syncBriefs = briefs,
                           .autoSync = autoSync},
                          preview};
};

SyncPaneController::SyncPaneController() : ui_(std::make_unique<Ui::SyncPane>()) {}

// Defined here because unique_ptr needs complete types to delete its objects, and the header only
// declares them.
SyncPaneController::~SyncPaneController() = default;

QWidget* SyncPaneController::MakeView() {
    auto* view = new QWidget;
    ui_->setupUi(view);
    ui_->historyGrid->LetTabReachHeader();
    preview_ = new PreviewPane(ViewSectionID::SyncHistory);
    ui_->mainSplitter->insertWidget(0, preview_);
    ui_->mainSplitter->SetMinSizes(100, 50);
    ui_->mainSplitter->SetAutosaveName(QStringLiteral("Sync"), 0.62);
    return view;
}

void SyncPaneController::OnLoad() {
    try {
        viewModels_ = std::make_unique<ViewModels>(*ui_, *preview_);
        viewModels_->control.Load();
        viewModels_->control.OnActivate();
        viewModels_->historyGrid.SetAllowMultiSelect(true);
        viewModels_->historyGrid.UpdateContent();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::SyncPaneNotLoaded, std::current_exception());
    }
}

void SyncPaneController::OnUnload() {
    try {
        // From here on viewModels_ is null, even if a call below throws. The local pointer
        // destroys the view-models when this block ends.
        if (const auto viewModels = std::move(viewModels_)) {
            viewModels->control.Unload();
            viewModels->control.OnDeactivate();
        }
    } catch (...) {
        VL::ReportAppEvent(AppEvent::SyncPaneNotUnloaded, std::current_exception());
    }
}

void SyncPaneController::Localize() {
    // The other view-models update their texts themselves.
    if (viewModels_)
        viewModels_->historyGrid.LocalizeColumns();
}

} // namespace Velmora
