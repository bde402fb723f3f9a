#pragma once

#include "grids/Selected.h"
#include "previews/Html.h"

namespace Velmora {

class Asset;
class Batch;

/// The pages of the batch list. Main thread.
class BatchPreview {
public:
    static Task<Html> SingleInfo(std::shared_ptr<Batch> batch);
    static Task<Html> MultiInfo(Selected<Batch> batches);
    static Task<Html> SingleStats(std::shared_ptr<Batch> batch);
    static Task<Html> MultiStats(Selected<Batch> batches);

    /// One batch may hold a whole portfolio.
    static Task<Selected<Asset>> AssetsOf(Selected<Batch> batches);
};

} // namespace Velmora
