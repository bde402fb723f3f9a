#pragma once

#include "exchange/ExportText.h"
#include "grids/GridCommand.h"

/// What the lists' commands have in common, whatever their records are.
namespace Velmora::ListCommands {

/// Titles that say how many records are selected, and whether there are any.
CommandState AllowCopy(size_t selected);
CommandState AllowExport(size_t selected);

/// The title of deleting: always allowed, as the question before it tells what will happen.
QString DeleteTitle(size_t selected);

/// Puts the selected records on the clipboard, with the columns that the list shows: for spreadsheets.
template <typename T>
void Copy(UIEvent event, ViewSectionID list, const std::vector<std::shared_ptr<T>>& selected) {
    Dbs::Admin().CountUse(event);
    if (!selected.empty())
        Env::Platform().StoreToClipboard(ExportColumns(list, selected));
}

} // namespace Velmora::ListCommands
