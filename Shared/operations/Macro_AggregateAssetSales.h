#pragma once

#include "operations/AggregateMacro.h"
#include "runtime/AppEvent.h"

namespace Velmora {

/// Adds up what each asset sold, for the lists of assets and batches.
class Macro_AggregateAssetSales final : public AggregateMacro {
public:
    Macro_AggregateAssetSales() : AggregateMacro(AppEvent::AssetSalesNotAdded) {}

    /// The boards follow by themselves.
    void Aggregate() override;

    /// Ends when boards and keywords are added up too, which is done from the assets.
    static Task<> AggregateAllAsync();

protected:
    Task<> AddUpSalesAsync() override;

private:
    Task<> AggregateWithBoards();
};

} // namespace Velmora
