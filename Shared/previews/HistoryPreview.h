#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class HistoryItem;

/// The page of a job in the history. Main thread.
class HistoryPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<const HistoryItem>& job);
};

} // namespace Velmora
