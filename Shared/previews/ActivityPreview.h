#pragma once

#include "agency/Activities.h"
#include "base/Task.h"
#include "previews/Html.h"

namespace Velmora {

/// The statistics page about customers' activity: this year's downloads, the views and interactions recorded at each
/// sync, and the keywords whose assets get the most views and interactions.
class ActivityPreview {
public:
    /// Shows made-up numbers instead of the account's, for demonstrations. No code of the program turns this on.
    static inline bool DemoStatistics = false;

    /// Builds the page. `size` is the position of the size slider, from 0 to 100, and `date` the time of the last sync.
    /// If a part fails, the backend gets a report, and the page ends before that part.
    static Task<Html> AppendHTML(int size, DateTime date);

    static std::vector<ActivityFields> FakeStatsForDemo(bool newestFirst);
};

} // namespace Velmora
