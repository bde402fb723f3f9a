#include "catalogue/Asset.h"

#include "catalogue/Assets.h"
#include "catalogue/UploadingAssets.h"
#include "runtime/Dbs.h"
#include "submission/Batch.h"

namespace Velmora {

namespace {

/// A request fails if no answer comes within RequestTimeoutSeconds. During the next MaxDelaySeconds it may still reach
/// the portal.
constexpr int RequestTimeoutSeconds = 60, MaxDelaySeconds = 60;

std::shared_ptr<AssetFields> NewAssetFields() {
    auto fields = std::make_shared<AssetFields>();
    fields->ID = QUuid::createUuid();
    fields->AddedAt = DateTime::Now();
    return fields;
}

} // namespace

Asset::Asset() : AssetProperties(NewAssetFields()) {}

Asset::Asset(const Velmora::Batch& batch) : Asset() {
    SetBatchID(batch.ID());
    SetType(TypeForBatchType(batch.Type()));
}

void Asset::SetStoredStatus(AssetStatus status) {
    ChangeStored([&](AssetFields& f) { f.Status = status; });
}

void Asset::SetStoredKRTID(const QString& id) {
    ChangeStored([&](AssetFields& f) { f.KRTID = id; });
}

void Asset::SetStoredMasterID(const QString& id) {
    ChangeStored([&](AssetFields& f) { f.MasterID = id; });
}

void Asset::SetStoredLumbreID(qint64 id) {
    ChangeStored([&](AssetFields& f) { f.LumbreID = id; });
}

void Asset::SetStoredUploadOrder(qint32 order) {
    ChangeStored([&](AssetFields& f) { f.UploadOrder = order; });
}

void Asset::SetStoredIsDeleted(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::IsDeleted, on); });
}

void Asset::SetStoredReImported(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::ReImported, on); });
}

void Asset::MarkFileForReplacement() {
    ChangeStored([](AssetFields& f) { f.RequireSendingAllFields(); });
}

void Asset::MarkFileSent() {
    ChangeStored([](AssetFields& f) {
        f.Set(AssetFlag::ReImported, false);
        f.RequireSendingAllFields();
    });
}

void Asset::SetStoredSubmittedWithVL(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::SubmittedWithVL, on); });
}

void Asset::SetStoredPartlyUploaded(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::PartlyUploaded, on); });
}

void Asset::SetStoredUnqueuedByEdit(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::UnqueuedByEdit, on); });
}

void Asset::SetStoredSubmissionInDoubt(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::SubmissionInDoubt, on); });
}

void Asset::SetStoredLateEditsUnreported(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::LateEditsUnreported, on); });
}

void Asset::SetStoredQueuedByUpload(bool on) {
    ChangeStored([&](AssetFields& f) { f.Set(AssetFlag::QueuedByUpload, on); });
}

void Asset::MarkMovedToOtherBatch() {
    ChangeStored([](AssetFields& f) {
        f.Set(AssetFlag::IsDeleted, true);
        f.Set(AssetFlag::MovedAway, true);
        f.Origin = f.OriginOrID();
    });
}

void Asset::SetStoredLinkedReleases(const QStringList& names) {
    ChangeStored([&](AssetFields& f) { f.Contribution.Edit().LinkedReleases = names; });
}

void Asset::MarkContributionCreationRequested(const DateTime& now) {
    ChangeStored([&](AssetFields& f) {
        auto& contribution = f.Contribution.Edit();
        // The portal may create a contribution for this asset between AskedForAfter and AskedForUntil. If an earlier
        // request failed, it may still reach the portal. Then keep AskedForAfter, so that the time span includes both
        // requests.
        if (!f.Has(AssetFlag::PartlyUploaded) || now > contribution.AskedForUntil)
            contribution.AskedForAfter = now.AddSeconds(-1);
        contribution.AskedForUntil = now.AddSeconds(RequestTimeoutSeconds + MaxDelaySeconds);
        f.Set(AssetFlag::PartlyUploaded, true);
    });
}

void Asset::MarkContributionCreationInDoubt(const DateTime& now) {
    ChangeStored([&](AssetFields& f) { f.Contribution.Edit().AskedForUntil = now.AddSeconds(MaxDelaySeconds); });
}

void Asset::SetNewContribution(const QString& krtID, const QStringList& releases) {
    ChangeStored([&](AssetFields& f) {
        f.ClearUploadData();
        f.KRTID = krtID;
        f.Contribution.Edit().LinkedReleases = releases;
        f.Set(AssetFlag::PartlyUploaded, true);
        f.RequireSendingAllFields();
        // PortalVersion says which values the portal had, but the new contribution has none yet. So delete this
        // version. The next edit stores a new one.
        f.PortalState.Edit().PortalVersion = {};
    });
}

void Asset::ForgetContribution() {
    ChangeStored([](AssetFields& f) { f.ClearUploadData(); });
}

void Asset::ApplySubmissionResult(AssetStatus status, std::optional<DateTime> submittedAt) {
    ChangeStored([&](AssetFields& f) {
        f.Status = status;
        f.Set(AssetFlag::PartlyUploaded, false);
        f.Set(AssetFlag::SubmissionInDoubt, false);
        // After a resubmission, the portal may go on reporting the submission before it for a while. So keep the time
        // of that earlier submission, to recognise it.
        if (status != AssetStatus::Resubmitted)
            f.Contribution.Edit().RevisedSubmission = status == AssetStatus::Revise ? submittedAt : std::nullopt;
    });
}

void Asset::SetStoredUploadPercentage(qint32 percentage) {
    const qint32 before = std::exchange(uploadPercentage_, percentage);
    if (before > 0 && IsUploading()) {
        if (percentage != before)
            UploadProgressed()(ID());
        return;
    }
    if (IsUploading())
        UploadingAssets().insert(ID());
    else
        UploadingAssets().remove(ID());
    NotifyCoreItemChanged();
}

void Asset::NotifyCoreItemChanged() {
    if (const auto stored = Dbs::Assets()[ID()]; stored.get() == this)
        Dbs::Assets().NotifyItemChanged(stored, true);
}

void Asset::SetStatus(AssetStatus status) {
    if (status == AssetStatus::Deleted)
        throw Exception(QStringLiteral("Deleted is a flag, not a status to set"));
    Change([&](AssetFields& f) { f.Status = status; });
}

qint64 Asset::MasterIDAsNumber(const QString& id) {
    bool isNumber = false;
    const qint64 number = id.trimmed().toLongLong(&isNumber);
    return isNumber ? number : -1;
}

} // namespace Velmora
