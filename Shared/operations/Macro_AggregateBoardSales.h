#pragma once

#include "operations/AggregateMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// Adds up the sales of the assets on each board. A board is a collection that the user keeps on one of the agency's
/// sites.
class Macro_AggregateBoardSales final : public AggregateMacro {
public:
    Macro_AggregateBoardSales() : AggregateMacro(AppEvent::BoardSalesNotAdded) {}

protected:
    Task<> AddUpSalesAsync() override;
};

} // namespace Velmora
