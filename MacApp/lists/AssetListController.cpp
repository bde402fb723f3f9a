#include "lists/AssetListController.h"

#include "runtime/Phrase.h"

namespace Velmora {

AssetListController::AssetListController()
    : ListController(
          {.section = UISection::Assets,
           .view = ViewSectionID::Assets,
           .singular = Phrase::Asset,
           .plural = Phrase::Assets,
           .events = {AppEvent::AssetListNotLoaded, AppEvent::AssetListNotUnloaded, AppEvent::AssetListNotRefreshed,
                      AppEvent::AssetViewNotChanged, AppEvent::AssetListNotRetitled}}) {}

QWidget* AssetListController::MakeView() {
    auto* view = ListController::MakeView();
    AddFilter<AssetListStatusVM>(*Outlets().status, 5);
    AddFilter<AssetListTypeVM>(*Outlets().type, 4);
    ShowMediaKinds(*Outlets().type);
    AddViews<AssetViewSelectorVM>(3, UIEvent::AssetView);
    return view;
}

void AssetListController::OnLoad() {
    ListController::OnLoad();
    if (List())
        PreviewPaneVM().ListGridVM = List()->Weak();
}

void AssetListController::SelectItem(const QUuid& asset) {
    if (List())
        List()->SelectItem(Dbs::Assets()[asset]);
}

bool AssetListController::KeyDown(const QKeyEvent& event) {
    using enum AssetGridCommand;
    return List()->KeyDown(event, {{Qt::Key_Return, Qt::NoModifier, Edit},
                                   {Qt::Key_Backspace, Qt::NoModifier, Delete},
                                   {Qt::Key_Delete, Qt::NoModifier, Delete},
                                   {Qt::Key_C, Qt::ControlModifier | Qt::AltModifier, CopyKeywords},
                                   {Qt::Key_C, Qt::ControlModifier, Copy},
                                   {Qt::Key_V, Qt::ControlModifier, Paste},
                                   {Qt::Key_U, Qt::ControlModifier, QueueUpload},
                                   {Qt::Key_B, Qt::ControlModifier, ViewOnKRTSite}});
}

} // namespace Velmora
