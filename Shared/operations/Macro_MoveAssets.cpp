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
    // None is active then, whichever it was.
    Dbs::Admin().SetActiveBatchID(active == batch->ID() ? activeBefore : active);
}

/// Whether it can have been submitted on another computer, or on the web site, since the last sync.
bool MayBeSubmittedElsewhere(const Asset& asset) {
    const auto batch = asset.IsOnKRT() && asset.AllowEdit() ? asset.Batch() : nullptr;
    return batch && batch->IsOnKRT() && asset.MayLeaveBatch();
}

/// Whether the asset is still to get what its user chooses for it. The copy of an uploaded one would not get that.
bool IsWaitingForUser(const std::shared_ptr<Asset>& asset) {
    return !asset->IsLocal()
           && (PendingUserDecision::Affects(*asset) || Macros::AddReleases().IsAddingFor(asset->ID()));
}

/// One move of several assets, one after the other.
class AssetMover {
public:
    AssetMover(std::shared_ptr<Batch> batch, std::stop_token stop) : batch_(std::move(batch)), stop_(std::move(stop)) {}

    /// Ends when the user is done with one of the assets, or at a stop.
    Task<> WaitForUser(Macro_MoveAssets::Assets assets) {
        while (!stop_.stop_requested() && std::ranges::all_of(assets, IsWaitingForUser))
            co_await CatchFailure(Delay(PollIntervalMs, stop_));
        // That may have taken long enough for them to be submitted elsewhere.
        askedBatchIDs_.clear();
        isPortalAnswering_ = true;
    }

    /// False when the asset has to wait for its user.
    Task<bool> MoveOrPostpone(std::shared_ptr<Asset> asset) {
        std::shared_ptr<Asset> moved;
        try {
            if (MayBeSubmittedElsewhere(*asset))
                co_await MarkSubmittedElsewhere(asset->Batch()->KRTID());
            const auto isWaitingForUser = [asset] { return IsWaitingForUser(asset); };
            if (!isWaitingForUser()) {
                submittedCount_ += asset->SubmissionInDoubt();
                // An upload may have submitted it meanwhile. One that is there already only follows its batch's type.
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
            // A full disk has no room for the next video either.
            stop_ = GetStoppedToken();
        }
        MovingAssets().remove(asset->ID());
        if (moved || asset->IsStored())
            currentAssets_.push_back(moved ? moved : asset);
        co_return true;
    }

    /// Those that are still there, each in its batch.
    const Macro_MoveAssets::Assets& CurrentAssets() const { return currentAssets_; }

    /// Those that a stop has left where they are.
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
    /// Leaves what was submitted elsewhere in doubt, which the next sync ends. The portal is asked once about each
    /// batch, and no more when no answer comes.
    Task<> MarkSubmittedElsewhere(QString batchID) {
        ThrowIfStopped(stop_);
        if (!isPortalAnswering_ || askedBatchIDs_.contains(batchID))
            co_return;
        askedBatchIDs_.insert(batchID);
        try {
            for (const auto& contribution : co_await KRTCmd::GetContributionsAsync(batchID, stop_))
                if (const auto asset = Dbs::Assets().GetForKRTID(contribution.id);
                    asset && MayBeSubmittedElsewhere(*asset) && contribution.HasUnrecordedSubmission(*asset))
                    asset->SetCoreSubmissionInDoubt(true);
        } catch (const TaskCancelled&) {
            throw;
        } catch (const std::exception&) {
            // The client has reported it.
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

Task<> Macro_MoveAssets::MoveAsync(Assets assets, std::shared_ptr<Batch> batch, std::optional<QUuid> activeBefore) {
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
        // Nothing else waits for the portal's answers, or for the user.
        Assets postponed;
        for (const auto& asset : assets) {
            if (timeSlice.IsOver())
                co_await timeSlice.YieldAsync();
            if (MayBeSubmittedElsewhere(*asset) || !co_await mover.MoveOrPostpone(asset))
                postponed.push_back(asset);
        }
        while (!postponed.empty()) {
            co_await mover.WaitForUser(postponed);
            for (const auto& asset : std::exchange(postponed, {})) {
                if (timeSlice.IsOver())
                    co_await timeSlice.YieldAsync();
                if (!co_await mover.MoveOrPostpone(asset))
                    postponed.push_back(asset);
            }
        }
        // The user may have worked with it meanwhile, and files may be on their way into it.
        if (activeBefore && batch->IsStored() && batch->AssetIDs().isEmpty() && batch->SharedData() == batchAtStart
            && !Macros::AddAssets().HasActiveRun())
            RemoveBatch(batch, *activeBefore);
        Ended(assets, mover.CurrentAssets());
    }
    stoppedCount_ += mover.CountStopped();
    mover.ShowProblems();
}

void Macro_MoveAssets::ShowFailures() {
    // A drive that doesn't answer still holds the others.
    const qsizetype count = std::exchange(stoppedCount_, 0) + MovingAssets().size();
    if (count > 0)
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::MoveInterrupted, count), AlertStyle::Warning);
}

} // namespace Velmora
