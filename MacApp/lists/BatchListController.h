#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of batches. The one selected in it is the active batch, which the list of assets shows, whichever of the
/// two is chosen.
class BatchListController final : public ListController<BatchGridVM> {
public:
    BatchListController();

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;
    void SelectionChanged() override;

    qsizetype RecordCount() const override { return Dbs::Batches().Count(); }

private:
    void ShowActiveBatch();

    Connection onActiveBatch_;
};

} // namespace Velmora
