#pragma once

#include "operations/AggregateMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// Adds up what the assets with each keyword sold, from the totals of the assets: of the active batch, or of all when
/// there is none.
class Macro_AggregateTermSales final : public AggregateMacro {
public:
    Macro_AggregateTermSales() : AggregateMacro(AppEvent::TermSalesNotAdded) {}

protected:
    Task<> AddUpSalesAsync() override;
};

} // namespace Velmora
