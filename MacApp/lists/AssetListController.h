#pragma once

#include "lists/CatalogueGrids.h"
#include "lists/ListController.h"
#include "previews/AssetPreviewVM.h"

#include <QShortcut>

namespace Velmora {

class AssetForm;

/// The list of assets: those of the active batch, or all if no batch is active. The preview beside it can switch to a
/// form in which the user edits the selected assets.
class AssetListController final : public ListController<AssetGridVM, AssetPreviewVM> {
public:
    AssetListController();

    void SelectItem(const QUuid& asset) override;

    /// Shows the form and opens one of its tabs: 0 for general fields, 1 for keywords, 2 for releases.
    void SetEditMode(int mode);

protected:
    QWidget* MakeView() override;
    void OnLoad() override;
    void OnUnload() override;

    qsizetype RecordCount() const override { return Dbs::Assets().Count(); }

private:
    /// Creates the form only when the user first needs it, since many users open the list without editing.
    AssetForm& GetOrCreateForm();
    void ToggleEditMode();
    /// Queues the selected assets with the text and the keywords that the user has just typed in the form.
    void QueueSelectedAssets();

    AssetForm* form_ = nullptr;
    /// These keys work in the whole window, even while a field of the form has the focus.
    std::vector<std::unique_ptr<QShortcut>> shortcuts_;
};

} // namespace Velmora
