#pragma once

#include "backend/API.h"
#include "portal/KRT_Response.h"

namespace Velmora {

class Reason;
class Review;

/// A reason why contributions were rejected or need a revision.
struct KRT_Reason {
    qint32 id = 0;
    qint32 contribution_review_id = 0;
    QString title, description;
    std::optional<DateTime> created_at, updated_at;

    QString Id() const { return QString::number(id); }

    QString ContributionReviewId() const { return QString::number(contribution_review_id); }

    template <class V>
    void Fields(V& v) {
        v("id", id)("contribution_review_id", contribution_review_id)("title", title)("description", description);
        v("created_at", created_at)("updated_at", updated_at);
    }
};

/// A reviewer's decision about some contributions of a batch.
struct KRT_Review : KRT_Response {
    QString id, status, note;
    std::vector<QString> contribution_ids;
    std::optional<std::vector<KRT_Reason>> review_rejection_reasons, review_revision_reasons;
    std::optional<DateTime> updated_at;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("id", id)("status", status)("note", note)("contribution_ids", contribution_ids);
        v("review_rejection_reasons", review_rejection_reasons)("review_revision_reasons", review_revision_reasons);
        v("updated_at", updated_at);
    }
};

using KRT_Reviews = std::vector<KRT_Review>;

template <>
inline constexpr bool CanBeReplacedByMessage<KRT_Reviews> = true;

/// Copies the portal's values to `review`. Skips contributions that have no asset in the catalogue.
void ReadFromKRT(Review& review, const KRT_Review& from);

/// Copies the portal's values to `reason`, except its type (revision or rejection). The review to which the reason
/// belongs must already be in the catalogue.
void ReadFromKRT(Reason& reason, const KRT_Reason& from);

} // namespace Velmora
