#pragma once

#include "catalogue/Asset.h"
#include "export/ExportItems.h"
#include "export/ExportText.h"
#include "grids/GridCommand.h"

/// Functions that the commands of several lists share.
namespace Velmora::ListCommands {

/// Allows a command if exactly one record is selected and `isAllowed` returns true for it.
CommandState AllowIfSingle(const auto& selected, auto isAllowed) {
    return {selected.size() == 1 && isAllowed(*selected.front())};
}

/// Allows the command if any records are selected. Its title says how many.
CommandState AllowCopy(size_t selectedCount);
/// Allows the command if any records are selected. Its title says how many, unless there is only one.
CommandState AllowExport(size_t selectedCount);

/// Returns the title of a command that deletes the selected records. It contains their number, unless there is only
/// one.
QString GetDeleteTitle(size_t selectedCount);

/// Returns a line with the record's name for the question whether to delete it. The list may have scrolled under the
/// mouse pointer, so the user must see which record was clicked.
QString MakeNameLineForDeleteQuestion(const QString& name);

/// Selects the asset with this ID in the list of assets. The list then shows the asset's batch, or all assets if the
/// asset is in none.
void GoToAsset(const QString& id);

/// Copies the text to the clipboard when the task has finished, unless the user has copied something else meanwhile.
void Copy(Task<QString> text);

/// Copies the selected records to the clipboard, with the columns that the list shows. Spreadsheets can read the text.
template <typename T>
void Copy(UIEvent event, ViewSectionID list, SharedList<T> selected) {
    Dbs::Admin().CountUse(event);
    Copy(ExportColumns(list, std::move(selected)));
}

/// Opens the export dialog for the selected records.
void ExecExport(UIEvent event, const ExportItems& selected);

/// Returns the first asset that has a batch, and ignores the records before it. But if a later record belongs to
/// another batch or to none, returns null.
template <typename Records, typename GetAsset>
std::shared_ptr<Asset> FindFirstAssetIfAllInSameBatch(const Records& records, GetAsset getAsset) {
    std::shared_ptr<Asset> first;
    for (const auto& record : records) {
        const std::shared_ptr<Asset> asset = std::invoke(getAsset, record);
        const auto batch = asset ? asset->Batch() : nullptr;
        if (!first && batch)
            first = asset;
        else if (first && batch != first->Batch())
            return {};
    }
    return first;
}

/// Allows the command "Go to Batch" if `batch` isn't null. The menu entry then contains the name of the batch.
CommandState AllowGoToBatch(const std::shared_ptr<Batch>& batch);
CommandState AllowGoToBatch(const std::shared_ptr<Asset>& asset);

/// Shows the asset's batch in the list of assets, and selects the asset there. Does nothing if there is no asset or no
/// batch.
void GoToBatch(const std::shared_ptr<Asset>& asset);

/// Shows the assets of this batch in the list of assets. Does nothing if there is no batch.
void GoToBatch(const std::shared_ptr<Batch>& batch);

} // namespace Velmora::ListCommands
