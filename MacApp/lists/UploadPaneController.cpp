/*
 * Builds the upload section around three grids: assets not yet queued, the queue, and past
 * uploads. OnLoad creates a ViewModels object on top of the widgets from MakeView, and OnUnload
 * destroys it. While it exists, keys pressed in a table go to that table's view-model, the end of
 * an upload updates the queue, and a change of the application's state has the queue's warnings
 * checked again. Exceptions from loading and unloading are caught and reported as app events.
 */
#include "lists/UploadPaneController.h"

#include "appkit/NSImage.h"
#include "catalogue/FindAsset.h"
#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "interface/ui_UploadPane.h"
#include "lists/CatalogueGrids.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "upload/Macro_UploadAssets.h"
#include "viewmodels/UploadControlVM.h"
#include "viewmodels/UploadVM.h"

#include <QApplication>

namespace Velmora {

namespace {

// The upload section has no search field. So unlike in other sections, the filters of its lists contain no search text.

AssetGridVM::FilterCallback MakeAssetFilter(FindAsset::EnumWhat list) {
    // Captures the list by value, because the callback is used after this function has returned.
    // Each call builds a new filter.
    return [list] {
        FilterData filter;
        filter.AssetPredicate = FindAsset(list);
        return filter;
    };
}

FilterData HistoryFilter() {
    FilterData filter;
    filter.HistoryPredicate = [](const HistoryItem& item) { return item.Type == HistoryItemType::Upload; };
    return filter;
}

} // namespace

struct UploadPaneController::ViewModels {
    // The body runs after the members below are initialised, so the handlers can use the grids and
    // the control although these are declared further down.
    explicit ViewModels(Ui::UploadPane& widgets) : ui(widgets) {
        newGrid.SetAlwaysVisibleColumn(ColumnID::AssetStatusStr);
        queueGrid.SetAlwaysVisibleColumn(ColumnID::AssetStatusStr);
        UpdateQueueAdvice();
        onUploadStatus = Macros::UploadAssets().StatusChanged.connect([this](bool running) {
            if (running)
                return;
            UpdateQueueAdvice();
            queueGrid.UpdateContent();
        });
        ui.newGrid->KeyDown = [this](const QKeyEvent& event) { return newGrid.KeyDown(event); };
        ui.queueGrid->KeyDown = [this](const QKeyEvent& event) { return queueGrid.KeyDown(event); };
        ui.historyGrid->KeyDown = [this](const QKeyEvent& event) { return historyGrid.KeyDown(event); };
        // The user may return from another program that has just changed a queued file. So check the queue again.
        QObject::connect(qApp, &QApplication::applicationStateChanged, &eventContext,
                         [this] { control.UpdateQueueWarningsSoon(); });
    }

    // The tables outlive this object, and their handlers capture `this`. The destructor's body
    // runs before the members are destroyed, so no key can reach a grid that is gone.
    ~ViewModels() {
        for (auto* table : {ui.newGrid, ui.queueGrid, ui.historyGrid})
            table->KeyDown = nullptr;
    }

    /// Chooses the text for an empty queue. After an upload it says that the agency reviews the assets now, because new
    /// users don't know this.
    void UpdateQueueAdvice() {
        // The state is read at the time of the call. So the text only changes when this runs
        // again, which happens on loading and at the end of an upload.
        queueGrid.SetEmptyPhrase(Macros::UploadAssets().HasSubmittedSinceSync() ? Phrase::AgencyReviewsSubmitted
                                                                                : Phrase::EmptyQueueAdvice);
    }

    Ui::UploadPane& ui;
    AssetGridVM newGrid{*ui.newGrid, ViewSectionID::UploadNew, MakeAssetFilter(FindAsset::NotYetQueued)};
    AssetGridVM queueGrid{*ui.queueGrid, ViewSectionID::UploadQueue, MakeAssetFilter(FindAsset::Queue)};
    HistoryGridVM historyGrid{*ui.historyGrid, ViewSectionID::UploadHistory, HistoryFilter};
    LabelVM newLabel{*ui.newGridLabel}, queueLabel{*ui.queueGridLabel}, progressText{*ui.uploadProgressText};
    ButtonVM moveToQueue{*ui.moveToQueue}, moveToNew{*ui.moveToNew}, upload{*ui.upload};
    ProgressBarVM progress{*ui.uploadProgress};
    CheckBoxVM shutdown{*ui.shutdownAfterUpload};

    // Pairs each grid with the button that moves assets out of it: moveToQueue belongs to the new
    // assets, moveToNew to the queue.
    UploadVM lists{{.grid = newGrid, .label = newLabel, .move = moveToQueue},
                   {.grid = queueGrid, .label = queueLabel, .move = moveToNew}};
    UploadControlVM control{{.uploadButton = upload,
                             .uploadButtonImage = upload,
                             .progress = progress,
                             .progressText = progressText,
                             .shutdownAfterUpload = shutdown}};
    Connection onUploadStatus;
    // Qt drops the connection to qApp when this context object is destroyed. As the last member it
    // is destroyed first, so the lambda can't reach a control that is already gone.
    QObject eventContext;
};

UploadPaneController::UploadPaneController() : ui_(std::make_unique<Ui::UploadPane>()) {}

UploadPaneController::~UploadPaneController() = default;

QWidget* UploadPaneController::MakeView() {
    auto* view = new QWidget;
    ui_->setupUi(view);
    for (auto* table : {ui_->newGrid, ui_->queueGrid, ui_->historyGrid})
        table->LetTabReachHeader();
    ui_->moveToQueue->setIcon(NSImage::Named(QStringLiteral("Next")));
    ui_->moveToNew->setIcon(NSImage::Named(QStringLiteral("Previous")));
    ui_->splitView->SetMinSizes(300, 300);
    ui_->splitView->SetAutosaveName(QStringLiteral("UploadLists"), 0.5);
    ui_->mainSplitter->SetMinSizes(140, 100);
    ui_->mainSplitter->SetAutosaveName(QStringLiteral("Upload"), 0.6);
    return view;
}

void UploadPaneController::OnLoad() {
    try {
        // If this constructor throws, viewModels_ stays null. If a later step throws, it stays
        // set, and OnUnload still unloads it.
        viewModels_ = std::make_unique<ViewModels>(*ui_);
        viewModels_->control.Load();
        viewModels_->lists.Load();
        viewModels_->historyGrid.SetAllowMultiSelect(true);
        viewModels_->historyGrid.UpdateContent();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::UploadPaneNotLoaded, std::current_exception());
    }
}

void UploadPaneController::OnUnload() {
    try {
        // Takes over the view-models, so that Refresh and Localize find null from here on, even if
        // unloading throws.
        if (const auto viewModels = std::move(viewModels_)) {
            viewModels->control.Unload();
            viewModels->lists.Unload();
        }
    } catch (...) {
        VL::ReportAppEvent(AppEvent::UploadPaneNotUnloaded, std::current_exception());
    }
}

// Refreshes the two asset lists but not the history. Does nothing while the section isn't loaded.
void UploadPaneController::Refresh() {
    if (viewModels_)
        viewModels_->lists.Refresh();
}

void UploadPaneController::Localize() {
    // The other view-models update their texts themselves.
    if (viewModels_)
        viewModels_->historyGrid.LocalizeColumns();
}

} // namespace Velmora
