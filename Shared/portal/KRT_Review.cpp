/*
 * Copies the portal's reviews and their reasons into the catalogue's records. The portal's IDs are
 * looked up in Dbs and replaced by the catalogue's own, so assets must be stored before the
 * reviews that name them, or the links are left out.
 */
#include "portal/KRT_Review.h"

#include "catalogue/Assets.h"
#include "portal/PortalProtocol.h"
#include "runtime/Dbs.h"
#include "submission/Reason.h"
#include "submission/Reviews.h"

namespace Velmora {

// A text that matches no known state gives Unknown.
static ReviewStatus ParseStatus(const QString& text) {
    namespace State = PortalProtocol::ReviewState;
    return text == State::Approved         ? ReviewStatus::Accepted
           : text == State::ToRevise       ? ReviewStatus::ToRevise
           : text == State::AwaitingReview ? ReviewStatus::InReview
           : text == State::Rejected       ? ReviewStatus::Rejected
                                           : ReviewStatus::Unknown;
}

void ReadFromKRT(Review& review, const KRT_Review& from) {
    review.Change([&](ReviewFields& f) {
        f.KRTID = from.id;
        f.Note = from.note;
        f.UpdatedAt = API::DateAsUnspecifiedKind(from.updated_at);
        f.Status = ParseStatus(from.status);
        // The list is rebuilt each time. Without this, reading the same review twice would list
        // its assets twice.
        f.AssetIDs.clear();
        for (const QString& id : from.contribution_ids)
            if (const auto asset = Dbs::Assets().GetForKRTID(id))
                f.AssetIDs.push_back(asset->ID());
    });
}

void ReadFromKRT(Reason& reason, const KRT_Reason& from) {
    const auto review = Dbs::Reviews().GetForKRTID(from.ContributionReviewId());
    reason.Change([&](ReasonFields& f) {
        // If the review isn't found, the reason is still filled in, but with a null ID in place of
        // the link.
        f.ReviewID = review ? review->ID() : QUuid();
        f.KRTID = from.Id();
        f.Title = from.title;
        f.Description = from.description;
        f.CreatedAt = API::DateAsUnspecifiedKind(from.created_at);
        f.UpdatedAt = API::DateAsUnspecifiedKind(from.updated_at);
    });
}

} // namespace Velmora
