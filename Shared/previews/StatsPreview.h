#pragma once

#include "base/Task.h"
#include "previews/Html.h"
#include "previews/PreviewMode.h"

namespace Velmora {

/// The pages of the statistics section, which are about the whole catalogue. Main thread; the counting is on the pool.
class StatsPreview {
public:
    /// The body of the page, or of a notice that tells why there is none.
    static Task<Html> AppendHTML(PreviewMode mode);
};

} // namespace Velmora
