#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of batches. If the user selects a batch, it becomes the active one, whose assets the list of assets shows.
/// If another batch becomes active, for example through the toolbar, this list selects it.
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
    void SelectActiveBatch();

    Connection onActiveBatch_;
};

} // namespace Velmora
