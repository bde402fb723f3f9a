#pragma once

#include "operations/AggregateMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// Adds up what the assets on each board sold, from the totals of the assets.
class Macro_AggregateBoardSales final : public AggregateMacro {
public:
    Macro_AggregateBoardSales() : AggregateMacro(AppEvent::BoardSalesNotAdded) {}

protected:
    Task<> AddUpSalesAsync() override;
};

} // namespace Velmora
