#pragma once

#include "base/Task.h"
#include "previews/Html.h"
#include "previews/PreviewMode.h"

namespace Velmora {

/// Builds the pages of the statistics section, which are about the whole catalogue. Main thread only.
class StatsPreview {
public:
    /// Returns the body of the page, or a text that explains why the page has no data.
    static Task<Html> AppendHTML(PreviewMode mode);
};

} // namespace Velmora
