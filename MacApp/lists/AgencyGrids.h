/*
 * Defines the view models of five agency lists with one template, which takes the record type, the
 * function that returns the collection, and the grid, command and sort types. The constructor
 * connects the list to its collection, and each record then decides about the filter. A further
 * list of this kind needs only another alias, if its record type has a PassesFilter.
 */
#pragma once

#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Terms.h"
#include "grids/BoardGrid.h"
#include "grids/BriefGrid.h"
#include "grids/SaleGrid.h"
#include "grids/Sorts.h"
#include "grids/StatementGrid.h"
#include "grids/TermGrid.h"
#include "lists/CommandGridVM.h"
#include "runtime/Dbs.h"

namespace Velmora {

/// Lists the records of one collection. Each record's own PassesFilter decides whether the list shows it.
template <typename T, auto Collection, typename Grid, typename Command, typename Sort>
class CollectionGridVM final : public CommandGridVM<T, Grid, Command, Sort> {
public:
    CollectionGridVM(NSVLTableView& table, ViewSectionID section, GridVM<T>::FilterCallback filter)
        : CommandGridVM<T, Grid, Command, Sort>(table, section, std::move(filter)) {
        // Collection is a function pointer, such as &Dbs::Terms, so the collection is fetched only
        // when a list is constructed.
        this->SetRecordSource(Collection());
    }

protected:
    bool PassesFilter(const T& record, const FilterData& filter) const override { return record.PassesFilter(filter); }
};

using TermGridVM = CollectionGridVM<Term, &Dbs::Terms, TermGrid, TermGridCommand, TermSort>;
using BoardGridVM = CollectionGridVM<Board, &Dbs::Boards, BoardGrid, BoardGridCommand, BoardSort>;
using BriefGridVM = CollectionGridVM<Brief, &Dbs::Briefs, BriefGrid, BriefGridCommand, BriefSort>;
using StatementGridVM =
    CollectionGridVM<Statement, &Dbs::Statements, StatementGrid, StatementGridCommand, StatementSort>;
using SaleGridVM = CollectionGridVM<Sale, &Dbs::Sales, SaleGrid, SaleGridCommand, SaleSort>;

} // namespace Velmora
