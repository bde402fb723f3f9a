/*
 * Converts batches between the portal's records and the catalogue. ReadFromKRT drops outdated
 * answers, merges the fields that can be edited on both sides, and then overwrites those that only
 * the portal decides. In the other direction, KRT_SubmissionBatchUpdate collects the unsent edits,
 * and KRT_SubmissionBatchCreate adds the name of the batch type. BatchTypeNames serves both
 * directions, so a new type needs just one row there.
 */
#include "portal/KRT_SubmissionBatch.h"

#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

namespace SubmissionType = PortalProtocol::SubmissionType;

// The names of a batch type on the two sites. An empty name means that the site has no such
// batches: illustrations exist only on Lumbre, editorial videos only on Quarrin.
struct TypeNames {
    BatchType type;
    QStringView onQuarrin;
    QStringView onLumbre;
};

constexpr TypeNames BatchTypeNames[] = {
    {BatchType::Photo, SubmissionType::Photo, SubmissionType::LumbrePhoto},
    {BatchType::EditorialPhoto, SubmissionType::Editorial, SubmissionType::LumbreEditorial},
    {BatchType::Illustration, {}, SubmissionType::LumbreIllustration},
    {BatchType::Video, SubmissionType::Video, SubmissionType::LumbreVideo},
    {BatchType::EditorialVideo, SubmissionType::EditorialVideo, {}},
};

} // namespace

// The portal knows only open and closed batches here, so an open one is split by its count: with 0
// revisable contributions it is Active, with 3 it is ToRevise.
BatchStatus KRT_SubmissionBatch::Status() const {
    if (status == PortalProtocol::BatchState::Open)
        return revisable_contributions_count == 0 ? BatchStatus::Active : BatchStatus::ToRevise;
    if (status == PortalProtocol::BatchState::Closed)
        return BatchStatus::Closed;
    VL::ReportAppEvent(AppEvent::UnknownBatchStatus, nullptr, "Status " + status + " of batch " + id);
    return BatchStatus::New;
}

BatchType KRT_SubmissionBatch::Type() const {
    // The check for an empty type is needed because the table has empty names. Without it, a batch
    // without a type would match the missing Quarrin name of Illustration.
    for (const TypeNames& names : BatchTypeNames)
        if (!submission_type.isEmpty() && (submission_type == names.onQuarrin || submission_type == names.onLumbre))
            return names.type;
    VL::ReportAppEvent(AppEvent::UnknownBatchType, nullptr,
                       "Type " + submission_type + " of batch " + id + " on " + Dbs::Admin().Data().Domain);
    return BatchType::Photo;
}

BatchEventType KRT_SubmissionBatch::EventType() const {
    // The position in EventTypes is the number of the BatchEventType, so both must keep the same
    // order. The constructor of KRT_SubmissionBatchUpdate relies on this, too.
    const auto found = std::ranges::find(PortalProtocol::EventTypes, QStringView(event_type));
    return Enum<BatchEventType>::CastOrDefault(found - PortalProtocol::EventTypes.begin(), BatchEventType::None);
}

Batch KRT_SubmissionBatch::CopyWithPortalValues(const Batch& batch) const {
    // Starting from a copy leaves all other fields equal to those of `batch`, so the two versions
    // can differ only in the five fields set here.
    Batch portalVersion(batch);
    portalVersion.Change([this](BatchFields& f) {
        f.BriefID = brief_id;
        f.EventID = event_id;
        f.Name = submission_name;
        f.Note = note;
        f.EventType = EventType();
    });
    return portalVersion;
}

KRT_SubmissionBatchUpdate::KRT_SubmissionBatchUpdate(const Batch& batch) {
    const BatchFields& f = batch.Data();
    // An empty text clears the field on the portal, so send it only if the user has cleared the field. The program
    // knows that only if it has stored the earlier values, as PortalVersion or UnconfirmedVersion.
    const auto getUnsentText = [&](QString BatchFields::* field) {
        // For example, a name that is empty and has no stored earlier version is left out. If
        // PortalVersion exists and the user has cleared the name, the empty text is sent.
        const bool isSent = batch.IsUnsent(field) && (f.PortalVersion || f.UnconfirmedVersion || !(f.*field).isEmpty());
        return isSent ? std::optional(f.*field) : std::nullopt;
    };
    submission_name = getUnsentText(&BatchFields::Name);
    note = getUnsentText(&BatchFields::Note);
    brief_id = getUnsentText(&BatchFields::BriefID);
    event_id = getUnsentText(&BatchFields::EventID);
    // An event type is sent only if it is unsent, the batch allows one and the list has a name for
    // it. The cast makes a negative number too large for the list.
    if (const auto index = size_t(f.EventType);
        batch.IsUnsent(&BatchFields::EventType) && batch.AllowEventType() && index < PortalProtocol::EventTypes.size())
        event_type = PortalProtocol::EventTypes[index].toString();
}

// The base class fills in the edited fields by the same rules as for an update.
KRT_SubmissionBatchCreate::KRT_SubmissionBatchCreate(const Batch& batch)
    : KRT_SubmissionBatchUpdate(batch), submission_type(BatchTypeToString(batch.Type())) {}

QString KRT_SubmissionBatchCreate::BatchTypeToString(BatchType type) {
    QStringView name;
    // The search gives the end of the table for a type without a row, so this must be checked
    // before `names` is used. The name then stays empty, as it does for a type that the site
    // lacks, and both cases are reported below.
    if (const auto* names = std::ranges::find(BatchTypeNames, type, &TypeNames::type);
        names != std::end(BatchTypeNames))
        name = Dbs::Admin().DomainIsQUARRIN() ? names->onQuarrin : names->onLumbre;
    if (name.isEmpty())
        VL::ReportAppEvent(AppEvent::BatchTypeWithoutName, nullptr,
                           "Type " + QString::number(int(type)) + " on " + Dbs::Admin().Data().Domain);
    return name.toString();
}

// An answer with the same date as the stored one, or with no date, is still applied.
void ReadFromKRT(Batch& batch, const KRT_SubmissionBatch& from) {
    // Ignore this answer if it is older than the data of the batch: a newer answer may have arrived first.
    if (const auto updated = from.UpdatedAt(); updated && updated < batch.Data().KRTUpdatedAt)
        return;
    // Status is called once and its result kept, since each call with an unknown status sends a
    // report.
    const BatchStatus status = from.Status();
    // A closed batch takes no more edits, so the mark for unsent ones and the count of failures
    // are reset before the merge.
    if (batch.StockDirty() && status == BatchStatus::Closed)
        batch.SetStockDirtyAndFailCount(false);
    // Only the fields set by CopyWithPortalValues need merging, as the user can edit them here.
    // The values below are simply replaced.
    batch.MergePortalChanges(from.CopyWithPortalValues(batch));
    batch.Change([&](BatchFields& f) {
        f.Type = from.Type();
        f.Status = status;
        f.KRTID = from.id;
        f.AssetCount = from.contributions_count;
        f.PendingCount = from.contributions_awaiting_review_count;
        f.ReviewedCount = from.reviewed_contributions_count;
        f.RevisableCount = from.revisable_contributions_count;
        f.KRTCreatedAt = API::DateAsUnspecifiedKind(from.created_at);
        // The dates must be compared before the new one is stored. If the same answer arrives
        // again, the dates are equal and no further fetch is requested.
        if (const auto updated = from.UpdatedAt(); f.KRTUpdatedAt != updated) {
            // The batch has changed on the portal, so the next sync must fetch its contributions and reviews.
            f.KRTUpdatedAt = updated;
            f.Flags |= BatchFields::NeedsPullFlag;
        }
        // An answer with this batch shows that the portal still has it, so an earlier mark as gone
        // no longer holds.
        f.Flags &= ~BatchFields::GoneFromKRTFlag;
        f.KRTLastSubmittedAt = API::DateAsUnspecifiedKind(from.last_submitted_at);
        f.KRTLastContributionSubmittedAt = API::DateAsUnspecifiedKind(from.last_contribution_submitted_at);
    });
}

} // namespace Velmora
