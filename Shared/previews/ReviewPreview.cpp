/*
 * Builds the HTML of a review from the inside out: the reasons and the note are collected first,
 * and the status then picks the panel around them. The page of a single review puts this panel,
 * with details, between the batch name and the thumbnails.
 */
#include "previews/ReviewPreview.h"

#include "previews/Preview.h"
#include "submission/Reason.h"
#include "submission/Review.h"

namespace Velmora {

void ReviewPreview::AppendSingleInfo(Html& page, const std::shared_ptr<Review>& review) {
    page << Preview::Title(review->BatchName()) << ReviewPanel(*review, review->StatusStr(), true);
    Preview::AppendThumbs(page, review->Assets(), true, Preview::MaxThumbs);
}

Html ReviewPreview::ReviewPanel(const Review& review, const Html& heading, bool withDetails) {
    Html content;
    for (const auto& reason : review.ReasonList()) {
        Html details;
        if (withDetails) {
            Html text = Enum<ReasonType>::GetName(reason->Type());
            // A reason without a date shows only its type, with no separator after it.
            if (reason->UpdatedAt())
                text << Html::Format(" · {}", Preview::ConstructDate(reason->UpdatedAt()->ToLocal()));
            Preview::AppendSmallPrint(details, text);
        }
        content << Html::Format(R"(<div class="reason">{}<h3>{}</h3>{}</div>)", details, reason->Title(),
                                Preview::Paragraph(reason->Description()));
    }
    if (!review.Note().isEmpty())
        content << Html::Format(R"(<blockquote class="text">{}</blockquote>)", review.Note());
    // The status changes only the look of the panel. Without reasons and note, the content is
    // empty and the heading stands alone.
    switch (review.Status()) {
    case ReviewStatus::Accepted:
        return Preview::Panel(u"good", u"FieldCorrect", heading, content);
    case ReviewStatus::ToRevise:
        return Preview::Panel(u"warning", u"Warning", heading, content);
    case ReviewStatus::Rejected:
        return Preview::Panel(u"bad", u"Critical", heading, content);
    default:
        return Preview::Panel(u"plain", u"Reviews", heading, content);
    }
}

} // namespace Velmora
