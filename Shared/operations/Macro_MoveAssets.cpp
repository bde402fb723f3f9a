#include "operations/Macro_MoveAssets.h"

#include "base/Failure.h"
#include "base/TimeSlice.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "catalogue/PendingUserDecision.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "upload/RetrySchedule.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr qint64 PollIntervalMs = 100;

std::stop_token GetStoppedToken() {
    std::stop_source stop;
    stop.request_stop();
    return stop.get_token();
}

void RemoveBatch(const std::shared_ptr<Batch>& batch, const QUuid& activeBefore) {
    const QUuid active = Dbs::Admin().ActiveBatchID();
    Dbs::Batches().Remove(batch);
    // Dbs::Batches().Remove has also reset the setting that stores which batch is active. Restore it.
    Dbs::Admin().SetActiveBatchID(active == batch->ID() ? activeBefore : active);
}

/// True if the asset may have been submitted on another computer, or on the portal's web site, since the last sync.
bool MayBeSubmittedElsewhere(const Asset& asset) {
    const auto batch = asset.IsOnKRT() && asset.AllowEdit() ? asset.Batch() : nullptr;
    return batch && batch->IsOnKRT() && asset.MayLeaveBatch();
}

/// True if the user is still deciding something for an uploaded asset, for example choosing its releases. Then the
/// asset can't move yet: its copy in the new batch would lack the user's choice.
bool IsWaitingForUser(const std::shared_ptr<Asset>& asset) {
    return !asset->IsLocal()
           && (PendingUserDecision::BlocksUploadOf(*asset) || Macros::AddReleases().IsAddingFor(asset->ID()));
}

/// Carries out one call of MoveAsync. It moves the assets one after the other.
class AssetMover {
public:
    AssetMover(std::shared_ptr<Batch> batch, std::stop_token stop) : batch_(std::move(batch)), stop_(std::move(stop)) {}

    /// Waits while none of the assets can move, because the user is still deciding something for each of them. Ends
    /// early if the move is cancelled.
    Task<> WaitWhileUserIsBusy(Macro_MoveAssets::Assets assets) {
        while (!stop_.stop_requested() && std::ranges::all_of(assets, IsWaitingForUser))
            co_await CatchFailure(Delay(PollIntervalMs, stop_));
        // During the wait, assets may have been submitted on another computer or on the portal's web site. So ask the
        // portal again.
        askedBatchIDs_.clear();
        isPortalAnswering_ = true;
    }

    /// Moves the asset. Returns false if it has to wait for the user.
    Task<bool> MoveOrPostpone(std::shared_ptr<Asset> asset) {
        std::shared_ptr<Asset> moved;
        try {
            if (MayBeSubmittedElsewhere(*asset))
                co_await MarkSubmittedElsewhere(asset->Batch()->KRTID());
            const auto isWaitingForUser = [asset] { return IsWaitingForUser(asset); };
            if (!isWaitingForUser()) {
                submittedCount_ += asset->SubmissionInDoubt();
                // An upload may have submitted the asset meanwhile, so check again whether it may leave its batch. Two
                // moves are always allowed: to a batch that only groups published assets, and to the asset's own batch.
                // The second one gives the asset a new type after the user has changed the type of the batch.
                if (asset->MayLeaveBatch() || batch_->IsPortfolio() || asset->BatchID() == batch_->ID())
                    moved = co_await MoveAsset(asset->ID(), batch_->ID(), stop_, isWaitingForUser);
            }
            if (!moved && isWaitingForUser()) {
                ThrowIfStopped(stop_);
                co_return false;
            }
        } catch (const TaskCancelled&) {
            ++unmovedCount_;
        } catch (...) {
            ++unmovedCount_;
            failure_ = std::current_exception();
            // The disk is probably full, so copy no further files.
            stop_ = GetStoppedToken();
        }
        MovingAssets().remove(asset->ID());
        if (moved || asset->IsStored())
            currentAssets_.push_back(moved ? moved : asset);
        co_return true;
    }

    /// The assets that still exist: the moved ones in their new batch, the others in their old one.
    const Macro_MoveAssets::Assets& CurrentAssets() const { return currentAssets_; }

    /// How many assets were not moved because the move was cancelled.
    qsizetype CountStopped() const { return failure_ ? 0 : unmovedCount_; }

    void ShowProblems() const {
        QStringList messages;
        if (submittedCount_ > 0)
            messages << Env::rsc(Phrase::NotMovedSubmittedElsewhere, submittedCount_);
        if (failure_) {
            VL::ReportAppEvent(AppEvent::ImagesNotCopied, failure_);
            messages << Env::rsc(Phrase::AssetsNotMoved, unmovedCount_) << GetUserReason(failure_);
        }
        if (!messages.isEmpty())
            Env::Platform().ShowAlertDialog(messages.join("\n\n"), AlertStyle::Warning);
    }

private:
    /// Asks the portal whether assets of this batch were submitted on another computer or on the portal's web site.
    /// Marks these assets, so that they stay in the batch until the next sync shows their status. Asks once for each
    /// batch, and no more after the portal has failed to answer.
    Task<> MarkSubmittedElsewhere(QString batchID) {
        ThrowIfStopped(stop_);
        if (!isPortalAnswering_ || askedBatchIDs_.contains(batchID))
            co_return;
        askedBatchIDs_.insert(batchID);
        try {
            for (const auto& contribution : co_await KRTCmd::GetContributionsAsync(batchID, stop_))
                if (const auto asset = Dbs::Assets().GetForKRTID(contribution.id);
                    asset && MayBeSubmittedElsewhere(*asset) && contribution.HasUnrecordedSubmission(*asset))
                    asset->SetSubmissionInDoubtAndNotify(true);
        } catch (const TaskCancelled&) {
            throw;
        } catch (const std::exception&) {
            // KRTCmd has already reported the failure. If only this batch is missing on the portal, continue to ask
            // about others.
            isPortalAnswering_ = IsNotFound(std::current_exception());
        }
    }

    const std::shared_ptr<Batch> batch_;
    std::stop_token stop_;
    Macro_MoveAssets::Assets currentAssets_;
    qsizetype unmovedCount_ = 0, submittedCount_ = 0;
    std::exception_ptr failure_;
    QSet<QString> askedBatchIDs_;
    bool isPortalAnswering_ = true;
};

} // namespace

Task<> Macro_MoveAssets::MoveAsync(Assets assets, std::shared_ptr<Batch> batch,
                                   std::optional<QUuid> batchToReactivateOnFailure) {
    const auto batchAtStart = batch->SharedData();
    AssetMover mover(batch, stop_.get_token());
    {
        const Run run(*this);
        ReportAction(Env::rsc(Phrase::MovingAssetsNow) % Literals::Ellipsis);
        TimeSlice timeSlice;
        Begun(assets);
        for (const auto& asset : assets) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            MovingAssets().insert(asset->ID());
        }
        // Move the assets first that need neither the portal nor the user. The others would delay them.
        Assets postponed;
        for (const auto& asset : assets) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            if (MayBeSubmittedElsewhere(*asset) || !co_await mover.MoveOrPostpone(asset))
                postponed.push_back(asset);
        }
        while (!postponed.empty()) {
            co_await mover.WaitWhileUserIsBusy(postponed);
            for (const auto& asset : std::exchange(postponed, {})) {
                if (timeSlice.IsOver())
                    co_await timeSlice.YieldAsync();
                if (!co_await mover.MoveOrPostpone(asset))
                    postponed.push_back(asset);
            }
        }
        // Remove the new batch only if it is still empty, the user hasn't changed it, and no files are being added.
        if (batchToReactivateOnFailure && batch->IsStored() && batch->AssetIDs().isEmpty()
            && batch->SharedData() == batchAtStart && !Macros::AddAssets().HasActiveRun())
            RemoveBatch(batch, *batchToReactivateOnFailure);
        Ended(assets, mover.CurrentAssets());
    }
    stoppedCount_ += mover.CountStopped();
    mover.ShowProblems();
}

void Macro_MoveAssets::ShowFailures() {
    // Also count the assets that are still in MovingAssets: their move hasn't finished, because their drive doesn't
    // respond.
    const qsizetype count = std::exchange(stoppedCount_, 0) + MovingAssets().size();
    if (count > 0)
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::MoveInterrupted, count), AlertStyle::Warning);
}

} // namespace Velmora
