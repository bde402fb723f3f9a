#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of batches. Selecting one makes it the active batch, whose assets the list of assets shows. When another
/// one becomes active elsewhere, this list selects it.
class BatchListController final : public ListController<BatchGridVM> {
public:
    BatchListController();

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;
    void OnSelectionChanged() override;

    qsizetype RecordCount() const override { return Dbs::Batches().Count(); }

private:
    void ShowActiveBatch();

    Connection onActiveBatch_;
};

} // namespace Velmora
