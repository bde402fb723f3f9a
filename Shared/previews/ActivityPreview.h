#pragma once

#include "agency/Activities.h"
#include "base/Task.h"
#include "previews/Html.h"

namespace Velmora {

/// The page of this year's downloads, of the activity at every sync, and of the keywords that customers look at.
class ActivityPreview {
public:
    /// Shows made-up figures in place of the account's. Nothing in the program turns it on.
    static inline bool DemoStatistics = false;

    /// `size` is where the slider stands, `date` the time of the last sync. A failure is reported, and the page ends
    /// there.
    static Task<Html> AppendHTML(int size, DateTime date);

    static std::vector<ActivityFields> FakeStatsForDemo(bool newestFirst);
};

} // namespace Velmora
