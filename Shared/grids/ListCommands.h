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

/// Allows the command if any records are selected. The title says how many, unless a single record is exported.
CommandState AllowCopy(size_t selectedCount);
CommandState AllowExport(size_t selectedCount);

/// Returns the title of a command that deletes records. It says how many they are, unless there is only one.
QString GetDeleteTitle(size_t selectedCount);

/// Returns a line with the record's name for the question whether to delete it. The list may have scrolled under the
/// mouse pointer, so the user must see which record was clicked.
QString MakeNameLine(const QString& name);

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

/// Returns the first asset that is in a batch. Returns null if a later record has no asset, or if its asset is in
/// another batch or in none.
template <typename Records, typename GetAsset>
std::shared_ptr<Asset> FindAssetInCommonBatch(const Records& records, GetAsset getAsset) {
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

/// Allows the command unless there is no batch. The title names the batch.
CommandState AllowGoToBatch(const std::shared_ptr<Batch>& batch);
CommandState AllowGoToBatch(const std::shared_ptr<Asset>& asset);

/// Makes the asset's batch the active one, and selects the asset in the list of assets. Does nothing if there is no
/// asset or no batch.
void GoToBatch(const std::shared_ptr<Asset>& asset);

/// Makes this batch the active one and shows its assets. Does nothing if there is no batch.
void GoToBatch(const std::shared_ptr<Batch>& batch);

} // namespace Velmora::ListCommands
