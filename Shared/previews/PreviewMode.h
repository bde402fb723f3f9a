#pragma once

namespace Velmora {

/// What a preview pane shows. PreviewModeSelectorVM lists the modes that each section offers.
enum class PreviewMode {
    Info = 0,
    Stats = 1,
    Charts = 2,
    /// A form to edit the selected assets.
    Edit = 3,
    SyncReviewQueue = 4,
    SyncReviews = 5,
    SyncLatestViews = 6,
    SyncLatestInteractions = 7,
    SyncPortfolio = 8,
    StatsUploads = 9,
    StatsActivity = 10,
    StatsCharts = 11,
};

} // namespace Velmora
