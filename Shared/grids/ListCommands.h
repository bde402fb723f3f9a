#pragma once

#include "grids/GridCommand.h"

/// What the lists' commands have in common, whatever their records are.
namespace Velmora::ListCommands {

/// Titles that say how many records are selected, and whether there are any.
CommandState AllowCopy(size_t selected);
CommandState AllowExport(size_t selected);

/// The title of deleting: always allowed, as the question before it tells what will happen.
QString DeleteTitle(size_t selected);

} // namespace Velmora::ListCommands
