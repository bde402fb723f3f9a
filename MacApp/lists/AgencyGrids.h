#pragma once

#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "catalogue/Terms.h"
#include "grids/BoardGrid.h"
#include "grids/BriefGrid.h"
#include "grids/Sorts.h"
#include "grids/TermGrid.h"
#include "lists/CommandGridVM.h"
#include "runtime/Dbs.h"

namespace Velmora {

/// A list of what its collection has and what its records' own filter leaves.
template <typename T, auto Collection, typename Grid, typename Command, typename Sort>
class CollectionGridVM final : public CommandGridVM<T, Grid, Command, Sort> {
public:
    CollectionGridVM(NSVLTableView& table, ViewSectionID section, GridVM<T>::FilterCallback filter)
        : CommandGridVM<T, Grid, Command, Sort>(table, section, std::move(filter)) {
        this->Start(Collection());
    }

protected:
    std::vector<std::shared_ptr<T>> Records() const override { return Collection().AsList(); }

    bool PassesFilter(const T& record, const FilterData& filter) const override { return record.PassesFilter(filter); }
};

using TermGridVM = CollectionGridVM<Term, &Dbs::Terms, TermGrid, TermGridCommand, TermSort>;
using BoardGridVM = CollectionGridVM<Board, &Dbs::Boards, BoardGrid, BoardGridCommand, BoardSort>;
using BriefGridVM = CollectionGridVM<Brief, &Dbs::Briefs, BriefGrid, BriefGridCommand, BriefSort>;

} // namespace Velmora
