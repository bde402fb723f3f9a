#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class HistoryItem;

/// Builds the page beside the history, which shows a finished job such as an upload. Main thread only.
class HistoryPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<const HistoryItem>& job);
};

} // namespace Velmora
