#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Review;

/// Builds the page beside the list of reviews. Main thread only.
class ReviewPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Review>& review);

    /// Returns a panel with the reasons and the note of the review, in the color of its status. With `withDetails`,
    /// each reason also shows its type and date.
    static Html ReviewPanel(const Review& review, const Html& heading, bool withDetails);
};

} // namespace Velmora
