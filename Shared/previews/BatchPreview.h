#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Asset;
class Batch;

/// The pages of the batch list. Main thread.
class BatchPreview {
public:
    static Task<Html> SingleInfo(std::shared_ptr<Batch> batch);
    static Task<Html> MultiInfo(SharedList<Batch> batches);
    static Task<Html> SingleStats(std::shared_ptr<Batch> batch);
    static Task<Html> MultiStats(SharedList<Batch> batches);

    /// One batch may hold a whole portfolio.
    static Task<SharedList<Asset>> CollectAssets(SharedList<Batch> batches);
};

} // namespace Velmora
