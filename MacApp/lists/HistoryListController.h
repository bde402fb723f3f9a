#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

/// The list of imports, uploads and other operations since the program was started.
class HistoryListController final : public ListController<HistoryGridVM> {
public:
    HistoryListController()
        : ListController({.section = UISection::History,
                          .view = ViewSectionID::History,
                          .singular = Phrase::History,
                          .plural = Phrase::History,
                          .events = {AppEvent::HistoryListNotRefreshed, AppEvent::HistoryListNotUnloaded,
                                     AppEvent::HistoryListNotRefreshed, AppEvent::HistoryListNotRefreshed,
                                     AppEvent::HistoryListNotLocalized}}) {}

protected:
    QWidget* MakeView() override {
        auto* view = ListController::MakeView();
        // The history has no filters and shows no count, so hide the strip above the list.
        Widgets().strip->setFixedHeight(0);
        return view;
    }

    qsizetype RecordCount() const override { return qsizetype(Dbs::History().AsList().size()); }
};

} // namespace Velmora
