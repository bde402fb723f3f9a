#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of batches. The one selected in it becomes the active batch, which the list of assets shows.
class BatchListController final : public ListController<BatchGridVM> {
public:
    BatchListController();

protected:
    QWidget* MakeView() override;
    void SelectionChanged() override;
    bool KeyDown(const QKeyEvent& event) override;

    qsizetype RecordCount() const override { return Dbs::Batches().Count(); }
};

} // namespace Velmora
