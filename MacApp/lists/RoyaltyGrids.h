/*
 * Connects the collections of statements and sales to the grids that show them. Both view-models
 * pass their table, section and filter callback to the shared base and then start it with their
 * collection. Their overrides supply the records as a list and leave it to the record itself
 * whether it passes a filter.
 */
#pragma once

#include "agency/Sales.h"
#include "agency/Statements.h"
#include "grids/SaleGrid.h"
#include "grids/Sorts.h"
#include "grids/StatementGrid.h"
#include "lists/CommandGridVM.h"
#include "runtime/Dbs.h"

namespace Velmora {

class StatementGridVM final : public CommandGridVM<Statement, StatementGrid, StatementGridCommand, StatementSort> {
public:
    StatementGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter)
        : CommandGridVM(table, section, std::move(filter)) {
        // While the base constructor runs, virtual calls can't reach the overrides below yet. From
        // here on they can.
        Start(Dbs::Statements());
    }

protected:
    std::vector<Item> Records() const override { return Dbs::Statements().AsList(); }

    bool PassesFilter(const Statement& statement, const Velmora::FilterData& filter) const override {
        return statement.PassesFilter(filter);
    }
};

class SaleGridVM final : public CommandGridVM<Sale, SaleGrid, SaleGridCommand, SaleSort> {
public:
    SaleGridVM(NSVLTableView& table, ViewSectionID section, FilterCallback filter)
        : CommandGridVM(table, section, std::move(filter)) {
        Start(Dbs::Sales());
    }

protected:
    std::vector<Item> Records() const override { return Dbs::Sales().AsList(); }

    bool PassesFilter(const Sale& sale, const Velmora::FilterData& filter) const override {
        return sale.PassesFilter(filter);
    }
};

} // namespace Velmora
