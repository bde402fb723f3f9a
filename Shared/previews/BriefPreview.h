#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Brief;

/// Builds the page beside the list of briefs. Main thread only.
class BriefPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Brief>& brief);
    static Html ConstructRewardSnippet(const Brief& brief);
};

} // namespace Velmora
