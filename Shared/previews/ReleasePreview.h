#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Release;

/// Builds the pages beside the list of releases. Main thread only.
class ReleasePreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Release>& release);
    static void AppendMultiInfo(Html& page, const SharedList<Release>& releases);
};

} // namespace Velmora
