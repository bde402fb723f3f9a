/*
 * Joins a preview pane with the view-model for statistics. MakeView creates both, so it must run
 * before the other methods use the view-model. Exceptions from loading and unloading end here as
 * app events.
 */
#include "previews/StatsPanelController.h"

#include "previews/PreviewPane.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"
#include "settings/ViewSections.h"

namespace Velmora {

QWidget* StatsPanelController::MakeView() {
    auto* pane = new PreviewPane(ViewSectionID::Stats);
    auto* type = new NSSegmentedControl;
    type->setObjectName("type");
    type->SetSegmentCount(2);
    pane->AddControl(type);
    types_ = std::make_unique<SegmentsMultiVM>(*type);
    // The view-model gets a reference to the type adapter, so the adapter is created first.
    preview_ = std::make_unique<StatsPreviewVM>(pane->Controls(), *types_);
    return pane;
}

void StatsPanelController::OnLoad() {
    try {
        preview_->Load();
        // This is skipped if Load throws, so a preview that failed to load isn't activated.
        preview_->OnActivate();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::StatsPaneNotLoaded, std::current_exception());
    }
}

void StatsPanelController::OnUnload() {
    try {
        preview_->Unload();
        preview_->OnDeactivate();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::StatsPaneNotUnloaded, std::current_exception());
    }
}

} // namespace Velmora
