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

void Asset::SetCoreStatus(AssetStatus status) {
    ChangeCore([&](AssetFields& f) { f.Status = status; });
}

void Asset::SetCoreKRTID(const QString& id) {
    ChangeCore([&](AssetFields& f) { f.KRTID = id; });
}

void Asset::SetCoreMasterID(const QString& id) {
    ChangeCore([&](AssetFields& f) { f.MasterID = id; });
}

void Asset::SetCoreLumbreID(qint64 id) {
    ChangeCore([&](AssetFields& f) { f.LumbreID = id; });
}

void Asset::SetCoreUploadOrder(qint32 order) {
    ChangeCore([&](AssetFields& f) { f.UploadOrder = order; });
}

void Asset::SetCoreIsDeleted(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::IsDeleted, on); });
}

void Asset::SetCoreReImported(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::ReImported, on); });
}

void Asset::MarkFileForReplacement() {
    ChangeCore([](AssetFields& f) { f.RequireSendingAllFields(); });
}

void Asset::MarkFileSent() {
    ChangeCore([](AssetFields& f) {
        f.Set(AssetFlag::ReImported, false);
        f.RequireSendingAllFields();
    });
}

void Asset::SetCoreSubmittedWithVL(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::SubmittedWithVL, on); });
}

void Asset::SetCorePartlyUploaded(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::PartlyUploaded, on); });
}

void Asset::SetCoreUnqueuedByEdit(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::UnqueuedByEdit, on); });
}

void Asset::SetCoreSubmissionInDoubt(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::SubmissionInDoubt, on); });
}

void Asset::SetCoreLateEditsUnreported(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::LateEditsUnreported, on); });
}

void Asset::SetCoreQueuedByUpload(bool on) {
    ChangeCore([&](AssetFields& f) { f.Set(AssetFlag::QueuedByUpload, on); });
}

void Asset::MarkMovedToOtherBatch() {
    ChangeCore([](AssetFields& f) {
        f.Set(AssetFlag::IsDeleted, true);
        f.Set(AssetFlag::MovedAway, true);
        f.Origin = f.OriginOrID();
    });
}

void Asset::SetCoreLinkedReleases(const QStringList& names) {
    ChangeCore([&](AssetFields& f) { f.Contribution.Edit().LinkedReleases = names; });
}

void Asset::MarkContributionCreationRequested(const DateTime& now) {
    ChangeCore([&](AssetFields& f) {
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
    ChangeCore([&](AssetFields& f) { f.Contribution.Edit().AskedForUntil = now.AddSeconds(MaxDelaySeconds); });
}

void Asset::SetNewContribution(const QString& krtID, const QStringList& releases) {
    ChangeCore([&](AssetFields& f) {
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
    ChangeCore([](AssetFields& f) { f.ClearUploadData(); });
}

void Asset::ApplySubmissionResult(AssetStatus status, std::optional<DateTime> submittedAt) {
    ChangeCore([&](AssetFields& f) {
        f.Status = status;
        f.Set(AssetFlag::PartlyUploaded, false);
        f.Set(AssetFlag::SubmissionInDoubt, false);
        // After a resubmission, the portal may go on reporting the submission before it for a while. So keep the time
        // of that earlier submission, to recognise it.
        if (status != AssetStatus::Resubmitted)
            f.Contribution.Edit().RevisedSubmission = status == AssetStatus::Revise ? submittedAt : std::nullopt;
    });
}

void Asset::SetCoreUploadPercentage(qint32 percentage) {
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
