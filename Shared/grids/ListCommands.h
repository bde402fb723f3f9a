#pragma once

#include "catalogue/Asset.h"
#include "export/ExportItems.h"
#include "export/ExportText.h"
#include "grids/GridCommand.h"

/// What the lists' commands have in common, whatever their records are.
namespace Velmora::ListCommands {

/// A command for a single record that allows it.
CommandState AllowIfSingle(const auto& selected, auto isAllowed) {
    return {selected.size() == 1 && isAllowed(*selected.front())};
}

/// Titles that say how many records are selected, and whether there are any.
CommandState AllowCopy(size_t selectedCount);
CommandState AllowExport(size_t selectedCount);

/// The title of deleting: always allowed, as the question before it tells what will happen.
QString GetDeleteTitle(size_t selectedCount);

/// Stands below the question whether to delete a record, since the list may have moved under the mouse.
QString MakeNameLine(const QString& name);

/// Shows the asset that a link names: in its batch, or among all assets when it has none.
void GoToAsset(const QString& id);

/// Puts a text on the clipboard once it is there, unless something else was copied since.
void Copy(Task<QString> text);

/// Puts the selected records on the clipboard, with the columns that the list shows: for spreadsheets.
template <typename T>
void Copy(UIEvent event, ViewSectionID list, SharedList<T> selected) {
    Dbs::Admin().CountUse(event);
    Copy(ExportColumns(list, std::move(selected)));
}

/// Opens the export dialog for the selected records.
void ExecExport(UIEvent event, const ExportItems& selected);

/// The first of the records' assets that has a batch, if all behind it are in the same one. A record may have no asset.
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

/// The title names the batch. There may be none.
CommandState AllowGoToBatch(const std::shared_ptr<Batch>& batch);
CommandState AllowGoToBatch(const std::shared_ptr<Asset>& asset);

/// Makes the asset's batch the active one and shows the asset in it, if it has one.
void GoToBatch(const std::shared_ptr<Asset>& asset);

/// Makes the batch, if there is one, the active one and shows its assets.
void GoToBatch(const std::shared_ptr<Batch>& batch);

} // namespace Velmora::ListCommands
