#include "catalogue/Asset.h"

#include "catalogue/Assets.h"
#include "catalogue/UploadingAssets.h"
#include "runtime/Dbs.h"
#include "submission/Batch.h"

namespace Velmora {

namespace {

/// The program waits RequestTimeoutSeconds for the portal's answer to a request for a new contribution. The request may
/// be delayed on its way, so the portal may still create the contribution during the next MaxDelaySeconds.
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

void Asset::SetStatusAndNotify(AssetStatus status) {
    ChangeAndNotify([&](AssetFields& f) { f.Status = status; });
}

void Asset::SetKRTIDAndNotify(const QString& id) {
    ChangeAndNotify([&](AssetFields& f) { f.KRTID = id; });
}

void Asset::SetMasterIDAndNotify(const QString& id) {
    ChangeAndNotify([&](AssetFields& f) { f.MasterID = id; });
}

void Asset::SetLumbreIDAndNotify(qint64 id) {
    ChangeAndNotify([&](AssetFields& f) { f.LumbreID = id; });
}

void Asset::SetUploadOrderAndNotify(qint32 order) {
    ChangeAndNotify([&](AssetFields& f) { f.UploadOrder = order; });
}

void Asset::SetIsDeletedAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::IsDeleted, on); });
}

void Asset::SetReImportedAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::ReImported, on); });
}

void Asset::RequireSendingAllFieldsAndNotify() {
    ChangeAndNotify([](AssetFields& f) { f.RequireSendingAllFields(); });
}

void Asset::MarkFileSent() {
    ChangeAndNotify([](AssetFields& f) {
        f.Set(AssetFlag::ReImported, false);
        f.RequireSendingAllFields();
    });
}

void Asset::SetSubmittedByThisProgramAndNotify(bool byThisProgram) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::SubmittedWithVL, byThisProgram); });
}

void Asset::SetPartlyUploadedAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::PartlyUploaded, on); });
}

void Asset::SetAddedFileAndNotify(const AddedFile& file, bool isRaster) {
    ChangeAndNotify([&](AssetFields& f) { (isRaster ? f.Raster.Edit().File : f.File) = file; });
}

void Asset::SetUnqueuedByEditAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::UnqueuedByEdit, on); });
}

void Asset::SetFileBeingReplacedAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::FileBeingReplaced, on); });
}

void Asset::SetSubmissionInDoubtAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::SubmissionInDoubt, on); });
}

void Asset::SetEditsMayBeTooLateAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::EditsMayBeTooLate, on); });
}

void Asset::SetAutoSubmitQueuedAndNotify(bool on) {
    ChangeAndNotify([&](AssetFields& f) { f.Set(AssetFlag::AutoSubmitQueued, on); });
}

void Asset::MarkMovedToOtherBatch() {
    ChangeAndNotify([](AssetFields& f) {
        f.Set(AssetFlag::IsDeleted, true);
        f.Set(AssetFlag::MovedAway, true);
        f.Origin = f.OriginOrID();
    });
}

void Asset::SetLinkedReleasesAndNotify(const QStringList& names) {
    ChangeAndNotify([&](AssetFields& f) { f.Contribution.Edit().LinkedReleases = names; });
}

void Asset::MarkContributionCreationRequested(const DateTime& now) {
    ChangeAndNotify([&](AssetFields& f) {
        auto& contribution = f.Contribution.Edit();
        // AskedForAfter is the earliest time at which the portal can have created a contribution for this asset. Set it
        // only if no earlier request can still reach the portal. Otherwise, also keep the file names of that request.
        if (!f.Has(AssetFlag::PartlyUploaded) || now > contribution.AskedForUntil) {
            contribution.AskedForAfter = now.AddSeconds(-1);
            contribution.AskedForFileNames.clear();
        }
        for (const QString& name : {FileOrigName(), RasterOrigName()})
            if (!contribution.AskedForFileNames.contains(name))
                contribution.AskedForFileNames << name;
        contribution.AskedForUntil = now.AddSeconds(RequestTimeoutSeconds + MaxDelaySeconds);
        f.Set(AssetFlag::PartlyUploaded, true);
    });
}

void Asset::MarkContributionCreationInDoubt(const DateTime& now) {
    ChangeAndNotify([&](AssetFields& f) { f.Contribution.Edit().AskedForUntil = now.AddSeconds(MaxDelaySeconds); });
}

void Asset::StoreIDOfNewContribution(const QString& idOnPortal, const QStringList& releaseKeys) {
    ChangeAndNotify([&](AssetFields& f) {
        f.ClearUploadData();
        f.KRTID = idOnPortal;
        f.Contribution.Edit().LinkedReleases = releaseKeys;
        f.Set(AssetFlag::PartlyUploaded, true);
        f.RequireSendingAllFields();
        // PortalVersion is a copy of the values on the portal. Delete it, because the new contribution has no values
        // yet.
        f.PortalState.Edit().PortalVersion = {};
    });
}

void Asset::ForgetContribution() {
    ChangeAndNotify([](AssetFields& f) { f.ClearUploadData(); });
}

void Asset::ApplySubmissionResult(AssetStatus status, std::optional<DateTime> submittedAt) {
    ChangeAndNotify([&](AssetFields& f) {
        f.Status = status;
        f.Set(AssetFlag::PartlyUploaded, false);
        f.Set(AssetFlag::SubmissionInDoubt, false);
        // If the reviewers send the asset back, undoing an earlier edit must not queue it again.
        f.Set(AssetFlag::UnqueuedByEdit, false);
        // RevisedSubmission is the time of the submission that the reviewers have sent back. Keep it after the
        // resubmission, because the portal may still report the old submission for a while. The sync compares the times
        // to recognize it.
        if (status != AssetStatus::Resubmitted)
            f.Contribution.Edit().RevisedSubmission = status == AssetStatus::Revise ? submittedAt : std::nullopt;
    });
}

void Asset::SetUploadPercentageAndNotify(qint32 percentage) {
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
