/*
 * Chooses how releases are sorted: by their selection state if a handler is given and the check
 * box column is asked for, otherwise by the column.
 */
#include "grids/Sorts.h"

#include "submission/Release.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

namespace {

FastSort<Release>::KeyReader MakeSelectionKeyReader(const ISelectionHandler<Release>& selection) {
    // The reader keeps a reference, so the handler must outlive it.
    return [&selection](const Release& release) {
        const auto selected = selection.IsSelected(release);
        // No value means that the state is mixed, which ranks between false (0) and true (2).
        return SortKey(!selected ? 1 : *selected ? 2 : 0).ThenBy(release.Data().AddedAt);
    };
}

} // namespace

ReleaseSort::ReleaseSort(int direction, QStringView property, const ISelectionHandler<Release>* selection)
    : FastSort(selection && property == ColumnDefs::Find(ColumnID::ReleaseSelectedImg)->Property
                   ? FastSort(direction, MakeSelectionKeyReader(*selection))
                   : ColumnSort<Release>(direction, property)) {}

} // namespace Velmora
