#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Asset;
class Batch;

/// Builds the pages beside the batch list. Main thread only.
class BatchPreview {
public:
    static Task<Html> SingleInfo(std::shared_ptr<Batch> batch);
    static Task<Html> MultiInfo(SharedList<Batch> batches);
    static Task<Html> SingleStats(std::shared_ptr<Batch> batch);
    static Task<Html> MultiStats(SharedList<Batch> batches);

    /// Returns the assets of these batches. Runs in time slices, because a batch may contain the user's whole
    /// portfolio.
    static Task<SharedList<Asset>> CollectAssets(SharedList<Batch> batches);
};

} // namespace Velmora
