#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"

namespace Velmora {

/// The list of assets: those of the active batch, or all.
class AssetListController final : public ListController<AssetGridVM, AssetPreviewVM> {
public:
    AssetListController();

    void SelectItem(const QUuid& asset) override;

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    bool KeyDown(const QKeyEvent& event) override;

    qsizetype RecordCount() const override { return Dbs::Assets().Count(); }
};

} // namespace Velmora
