#pragma once

#include "operations/AggregateMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// Adds up the sales of each asset, for the lists of assets and batches.
class Macro_AggregateAssetSales final : public AggregateMacro {
public:
    Macro_AggregateAssetSales() : AggregateMacro(AppEvent::AssetSalesNotAdded) {}

    /// Starts to add up the sales of the assets, and after them those of the boards.
    void Aggregate() override;

    /// Adds up the sales of the assets first, and then those of boards and keywords, which are calculated from them.
    static Task<> AggregateAllAsync();

protected:
    Task<> AddUpSalesAsync() override;

private:
    Task<> AggregateAssetsThenBoardsAsync();
};

} // namespace Velmora
