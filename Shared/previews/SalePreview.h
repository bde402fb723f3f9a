#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Sale;

/// Builds the pages beside the list of sales. Main thread only.
class SalePreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Sale>& sale);
    static Task<Html> MultiInfo(SharedList<Sale> sales);
};

} // namespace Velmora
