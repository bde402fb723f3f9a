#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Brief;

/// The page of a brief. Main thread.
class BriefPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Brief>& brief);
    static Html ConstructRewardSnippet(const Brief& brief);
};

} // namespace Velmora
