#pragma once

#include "backend/API.h"
#include "portal/KRT_Response.h"
#include "submission/Batch.h"

namespace Velmora {

/// The portal's record of a batch.
struct KRT_SubmissionBatch : KRT_Response {
    QString id, status, submission_name, submission_type, note, brief_id, event_id, event_type;
    QString assignment_id, created_by, creator_name, creator_lumbre_username, profile_id, user_id;
    bool is_quarrin = false, is_lumbre = false;
    qint32 contributions_count = 0, contributions_awaiting_review_count = 0, reviewed_contributions_count = 0,
           revisable_contributions_count = 0, submitted_contributions_count = 0;
    std::optional<DateTime> created_at, updated_at, last_contribution_submitted_at, last_submitted_at;

    /// Status returns New for an unknown status, and Type returns Photo for an unknown type. Both report the unknown
    /// value to our backend. EventType returns None for an unknown event type.
    BatchStatus Status() const;
    BatchType Type() const;
    BatchEventType EventType() const;

    /// Returns a copy of the batch with the portal's values in all fields that can be edited both here and on the
    /// portal's web site (Batch::SyncedFields).
    Batch CopyWithPortalValues(const Batch& batch) const;

    std::optional<DateTime> UpdatedAt() const { return API::DateAsUnspecifiedKind(updated_at); }

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("assignment_id", assignment_id)("contributions_awaiting_review_count", contributions_awaiting_review_count);
        v("contributions_count", contributions_count)("created_by", created_by)("creator_name", creator_name);
        v("creator_lumbre_username", creator_lumbre_username)("brief_id", brief_id)("event_id", event_id);
        v("event_type", event_type)("id", id)("is_quarrin", is_quarrin)("is_lumbre", is_lumbre)("note", note);
        v("profile_id", profile_id)("reviewed_contributions_count", reviewed_contributions_count);
        v("revisable_contributions_count", revisable_contributions_count)("status", status);
        v("submission_name", submission_name)("submission_type", submission_type);
        v("submitted_contributions_count", submitted_contributions_count)("user_id", user_id);
        v("created_at", created_at)("updated_at", updated_at);
        v("last_contribution_submitted_at", last_contribution_submitted_at)("last_submitted_at", last_submitted_at);
    }
};

struct KRT_SubmissionBatchMeta {
    /// The number of batches on all pages together.
    qint32 total_items = 0;

    template <class V>
    void Fields(V& v) {
        v("total_items", total_items);
    }
};

/// One page of the account's batches.
struct KRT_SubmissionBatches : KRT_Response {
    std::vector<KRT_SubmissionBatch> items;
    std::optional<KRT_SubmissionBatchMeta> meta;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("items", items)("meta", meta);
    }
};

struct KRT_SubmissionBatchUpdate {
    /// Sets the fields with edits that the portal doesn't have yet. If the program doesn't know which values the portal
    /// has, sets all fields that aren't empty. The portal keeps the old value of a field that is left out.
    explicit KRT_SubmissionBatchUpdate(const Batch& batch);

    std::optional<QString> submission_name, note, brief_id, event_id, event_type;

    template <class V>
    void Fields(V& v) {
        v("submission_name", submission_name)("note", note)("brief_id", brief_id)("event_id", event_id);
        v("event_type", event_type);
    }
};

struct KRT_SubmissionBatchCreate : KRT_SubmissionBatchUpdate {
    explicit KRT_SubmissionBatchCreate(const Batch& batch);

    QString submission_type;
    bool save_extracted_metadata = false;

    /// Returns the portal's name for this type of batch. The name depends on the site to which the account belongs,
    /// Quarrin or Lumbre. If this site has no such batches, returns an empty text and reports this to our backend.
    static QString BatchTypeToString(BatchType type);

    template <class V>
    void Fields(V& v) {
        KRT_SubmissionBatchUpdate::Fields(v);
        v("submission_type", submission_type)("save_extracted_metadata", save_extracted_metadata);
    }
};

/// Copies the portal's values to `batch`. Keeps edits that the portal doesn't have yet, unless the portal has closed
/// the batch.
void ReadFromKRT(Batch& batch, const KRT_SubmissionBatch& from);

} // namespace Velmora
