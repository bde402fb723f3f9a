/*
 * Sets up the common list controller for briefs, with one filter for the type of brief and one for
 * the media type, but without adding a view selector.
 */
#include "lists/BriefListController.h"

#include "grids/Icons.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

BriefListController::BriefListController()
    : ListController(
          {.section = UISection::Briefs,
           .view = ViewSectionID::Briefs,
           .singular = Phrase::CountOfOneBrief,
           .plural = Phrase::CountOfBriefs,
           .events = {AppEvent::BriefListNotLoaded, AppEvent::BriefListNotUnloaded, AppEvent::BriefListNotRefreshed,
                      AppEvent::BriefListNotRefreshed, AppEvent::BriefListNotLocalized}}) {}

QWidget* BriefListController::MakeView() {
    auto* view = ListController::MakeView();
    // The brief type uses the status widget, because the media type occupies the type widget.
    AddFilter<BriefListTypeVM>(*Widgets().status, 2);
    AddFilter<BriefListMediaTypeVM>(*Widgets().type, 3);
    // The order of the types decides which segment gets which icon: Photo 0, Video 1, Illustration
    // 2.
    int segment = 0;
    for (const auto type : {AssetType::Photo, AssetType::Video, AssetType::Illustration})
        Widgets().type->SetImage(segment++, Icons::ForType(type).toString());
    return view;
}

} // namespace Velmora
