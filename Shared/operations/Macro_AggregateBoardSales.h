#pragma once

#include "operations/AggregateMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// Adds up the sales of each board from the totals of its assets.
class Macro_AggregateBoardSales final : public AggregateMacro {
public:
    Macro_AggregateBoardSales() : AggregateMacro(AppEvent::BoardSalesNotAdded) {}

protected:
    Task<> AddUpSalesAsync() override;
};

} // namespace Velmora
