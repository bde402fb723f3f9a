#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "catalogue/PendingUserDecision.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batch.h"

namespace Velmora {

using enum AssetStatus;

bool Asset::AllowShowInNewList() const {
    return IsOneOf(Status(), {New, Ready, ReadyReleases, ReadySubmit, Revise, ReadyResubmit});
}

bool Asset::MayAppearInUploadNewList() const {
    const auto batch = Batch();
    if (!batch)
        return false;
    const auto active = Dbs::Admin().ActiveBatch();
    return (!active || active == batch) && AllowShowInNewList();
}

bool Asset::IsPortfolio() const {
    const auto batch = Batch();
    return (batch && batch->IsPortfolio()) || (Status() == Active && KRTID().isEmpty());
}

bool Asset::IsEPSIllustration() const {
    return AssetMediaType() == MediaType::Illustration && !FilePath().isEmpty();
}

Phrase Asset::GetUploadHoldReason() const {
    if (PendingUserDecision::BlocksUploadOf(*this))
        return Phrase::FileBeingReplaced;
    return MovingAssets().contains(ID()) ? Phrase::AssetBeingMoved : Phrase::NoText;
}

Phrase Asset::GetUploadQueueObstacle() const {
    if (!AllowShowInNewList())
        return Phrase::QueueNeedsNoErrors;
    if (const Phrase reason = GetUploadHoldReason(); reason != Phrase::NoText)
        return reason;
    if (HasErrors())
        return Phrase::CorrectErrorsAndTryAgain;
    return Status() == Revise ? Phrase::ReviseNeedsChange : Phrase::NoText;
}

bool Asset::AllowMoveToQueue() const {
    return GetUploadQueueObstacle() == Phrase::NoText;
}

bool Asset::AllowedUpdateToKRT() const {
    const auto batch = Batch();
    return !IsLocal() && !PartlyUploaded() && !SubmissionInDoubt() && !(batch && batch->Status() == BatchStatus::Closed)
           && !IsOneOf(Status(), {Submitted, Resubmitted, Active, Rejected, Withdrawn, Deleted}) && !HasErrors();
}

AssetStatus Asset::CalcStatusAfterEdit(bool releasesChanged) const {
    const AssetStatus status = Status();
    switch (status) {
    case New:
        if (HasErrors())
            return New;
        if (IsLocal() || PartlyUploaded())
            return Ready;
        // The asset is uploaded, but errors in its metadata may have kept its releases from being uploaded. With
        // ReadyReleases, the next upload sends them.
        return releasesChanged || HasLocalReleases() ? ReadyReleases : ReadySubmit;
    case Ready:
    case Queued:
        return HasErrors() ? New : status;
    case ReadyReleases:
    case QueuedReleases:
        if (HasErrors())
            return New;
        return releasesChanged && !HasLocalReleases() ? ReadySubmit : status;
    case ReadySubmit:
        if (releasesChanged)
            return ReadyReleases;
        return HasErrors() ? New : status;
    case QueuedSubmit:
        // If releases have changed, the asset needs no separate step to upload them: its submission sends them, too.
        return HasErrors() ? New : status;
    case Revise:
        return HasErrors() ? Revise : ReadyResubmit;
    case ReadyResubmit:
    case QueuedResubmit:
        return HasErrors() ? Revise : status;
    default:
        return status;
    }
}

bool Asset::UpdateStatusAfterEdit(bool releasesChanged) {
    const AssetStatus before = Status();
    // A deleted asset keeps its stored status, so that it has the same status again when it is restored.
    SetStatusAndNotify(IsDeleted() ? Data().Status : CalcStatusAfterEdit(releasesChanged));
    return Status() != before;
}

bool Asset::AllowSoftDelete() const {
    // A local asset can't be marked as deleted, only deleted for good. But while it is being uploaded, the portal may
    // already have it.
    return (!IsLocal() || IsUploading()) && !IsDeleted() && !IsOneOf(Status(), {Submitted, Active});
}

bool Asset::AllowUndelete() const {
    return IsDeleted() && !(MovedAway() && Dbs::Assets().HasCopyInOtherBatch(*this));
}

bool Asset::NeedsSyncToKnowStatus() const {
    return SubmissionInDoubt() || (IsOnKRT() && StoredStatus() == Unknown);
}

bool Asset::CanStillBeSubmittedOnPortal() const {
    // If the upload was interrupted after it had sent the files, the asset can be submitted on the portal's web site.
    return HasFilesOnPortal()
           && !IsOneOf(StoredStatus(), {Submitted, Resubmitted, Active, Rejected, Withdrawn, Invalid});
}

bool Asset::AllowViewOnKRTSite() const {
    const auto batch = Batch();
    return batch && batch->IsOnKRT();
}

bool Asset::AllowViewOnLumbreSite() const {
    return Status() == Active && (!MasterID().isEmpty() || LumbreID() != -1);
}

bool Asset::AllowGoogleSearch() const {
    return Status() == Active && !MasterID().isEmpty();
}

bool Asset::AllowReImport() const {
    return IsOneOf(Status(), {New, Ready, Queued, Revise, ReadyResubmit}) && !MovingAssets().contains(ID());
}

int Asset::StatusGroup() const {
    const AssetStatus status = Status();
    if (IsOneOf(status, {New, Revise}))
        return 0;
    if (AllowEdit())
        return 1;
    if (IsOneOf(status, {Submitted, Resubmitted}))
        return 2;
    return status == Active ? 3 : 4;
}

bool Asset::AllowShowStatusInList() const {
    return Dbs::Options().IsFlagSet(FlagBank::AssetListStatus, 1 << StatusGroup());
}

bool Asset::AllowShowTypeInList() const {
    const auto shows = [](qint32 flag) { return Dbs::Options().IsFlagSet(FlagBank::AssetListType, flag); };
    switch (Type()) {
    case AssetType::Photo:
        return shows(0x1);
    case AssetType::EditorialPhoto:
        return shows(0x8);
    case AssetType::Illustration:
        return shows(0x2);
    case AssetType::Video:
        return shows(0x4);
    case AssetType::EditorialVideo:
        return shows(0x10);
    case AssetType::None:
        break;
    }
    return true;
}

} // namespace Velmora
