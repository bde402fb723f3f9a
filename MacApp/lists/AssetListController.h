#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"
#include "previews/AssetPreviewVM.h"

#include <QShortcut>

namespace Velmora {

class AssetForm;

/// The list of assets: those of the active batch, or all. Its preview can be the form that edits the selected ones.
class AssetListController final : public ListController<AssetGridVM, AssetPreviewVM> {
public:
    AssetListController();

    void SelectItem(const QUuid& asset) override;

    /// Shows the form with a pane in front: 0 general, 1 keywords, 2 releases.
    void SetEditMode(int mode);

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

    qsizetype RecordCount() const override { return Dbs::Assets().Count(); }

private:
    /// Made at its first use: many a visit to the list needs none.
    AssetForm& GetOrCreateForm();
    void ToggleEditMode();

    AssetForm* form_ = nullptr;
    /// Keys that work wherever the keyboard is, in the form too.
    std::vector<std::unique_ptr<QShortcut>> shortcuts_;
};

} // namespace Velmora
