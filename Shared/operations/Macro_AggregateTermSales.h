#pragma once

#include "operations/AggregateMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// Adds up the sales of each keyword from the totals of the assets that have it. Only assets of the active batch count,
/// or all assets if no batch is active.
class Macro_AggregateTermSales final : public AggregateMacro {
public:
    Macro_AggregateTermSales() : AggregateMacro(AppEvent::TermSalesNotAdded) {}

protected:
    Task<> AddUpSalesAsync() override;
};

} // namespace Velmora
