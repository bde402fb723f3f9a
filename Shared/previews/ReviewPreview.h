#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Review;

/// The page of a review. Main thread.
class ReviewPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Review>& review);

    /// The review's reasons and its note, in the color of its status. With details, each reason tells its kind and its
    /// date.
    static Html ReviewPanel(const Review& review, const Html& heading, bool withDetails);
};

} // namespace Velmora
