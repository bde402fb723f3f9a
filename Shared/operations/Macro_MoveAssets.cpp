#include "operations/Macro_MoveAssets.h"

#include "base/Failure.h"
#include "base/Turns.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "upload/Attempts.h"

namespace Velmora {

namespace {

std::stop_token Stopped() {
    std::stop_source stop;
    stop.request_stop();
    return stop.get_token();
}

void TakeAway(const std::shared_ptr<Batch>& batch, const QUuid& activeBefore) {
    const QUuid active = Dbs::Admin().ActiveBatchID();
    Dbs::Batches().Remove(batch);
    // None is active then, whichever it was.
    Dbs::Admin().SetActiveBatchID(active == batch->ID() ? activeBefore : active);
}

/// Keeps the batches of these assets while they move.
class Moving {
public:
    explicit Moving(Macro_MoveAssets::Assets assets) : assets_(std::move(assets)) {
        for (const auto& asset : assets_)
            MovingAssets().insert(asset->ID());
    }

    ~Moving() {
        for (const auto& asset : assets_)
            MovingAssets().remove(asset->ID());
    }

    Q_DISABLE_COPY_MOVE(Moving)

private:
    const Macro_MoveAssets::Assets assets_;
};

/// Whether it can have been submitted on another computer, or on the web site, since the last sync.
bool MayBeSubmittedElsewhere(const Asset& asset) {
    const auto batch = asset.IsOnKRT() && asset.AllowEdit() ? asset.Batch() : nullptr;
    return batch && batch->IsOnKRT() && asset.AllowMove();
}

/// Asks the portal what was submitted elsewhere: once for each batch, and no more when no answer comes.
class Inquiry {
public:
    /// Leaves it in doubt whether an asset was submitted, if it was. The next sync ends that.
    Task<> AskAbout(std::shared_ptr<Asset> asset, std::stop_token stop) {
        ThrowIfStopped(stop);
        const auto batch = asset->Batch();
        if (!isAnswered_ || !batch || asked_.contains(batch->KRTID()))
            co_return;
        asked_.insert(batch->KRTID());
        try {
            for (const auto& contribution : co_await KRTCmd::GetContributionsAsync(batch->KRTID(), stop))
                if (const auto found = Dbs::Assets().GetForKRTID(contribution.id);
                    found && MayBeSubmittedElsewhere(*found) && contribution.HasSubmissionUnknownTo(*found))
                    found->SetCoreSubmissionInDoubt(true);
        } catch (const TaskCancelled&) {
            throw;
        } catch (const std::exception&) {
            // The client has reported it.
            isAnswered_ = IsNotFound(std::current_exception());
        }
    }

private:
    QSet<QString> asked_;
    bool isAnswered_ = true;
};

} // namespace

Task<> Macro_MoveAssets::MoveAsync(Assets assets, std::shared_ptr<Batch> batch, std::optional<QUuid> activeBefore) {
    const auto made = batch->Shared();
    Assets now;
    qsizetype left = 0, submitted = 0;
    std::exception_ptr failure;
    {
        const Run run(*this);
        const Moving moving(assets);
        Turns turns;
        Begun(assets);
        std::stop_token stop = stop_.get_token();
        Inquiry inquiry;
        // What the portal is asked about goes last, so that nothing else waits for its answers.
        Assets inTurn = assets;
        for (size_t i = 0; i < inTurn.size(); ++i) {
            if (turns.IsOver())
                co_await turns.Next();
            const auto asset = inTurn[i];
            const bool isLast = i >= assets.size();
            if (!isLast && MayBeSubmittedElsewhere(*asset)) {
                inTurn.push_back(asset);
                continue;
            }
            std::shared_ptr<Asset> moved;
            try {
                if (isLast) {
                    co_await inquiry.AskAbout(asset, stop);
                    submitted += asset->SubmissionInDoubt();
                }
                // An upload may have submitted it meanwhile. One that is there already only follows its batch's type.
                if (asset->AllowMove() || batch->IsPortfolio() || asset->BatchID() == batch->ID())
                    moved = co_await MoveAsset(asset->ID(), batch->ID(), stop);
            } catch (const TaskCancelled&) {
                ++left;
            } catch (...) {
                ++left;
                failure = std::current_exception();
                // A full disk has no room for the next video either.
                stop = Stopped();
            }
            if (moved || asset->IsStored())
                now.push_back(moved ? moved : asset);
        }
        // The user may have worked with it meanwhile, and files may be on their way into it.
        if (activeBefore && batch->IsStored() && batch->AssetIDs().isEmpty() && batch->Shared() == made
            && !Macros::AddAssets().HasRun())
            TakeAway(batch, *activeBefore);
        Ended(assets, now);
    }
    QStringList messages;
    if (submitted > 0)
        messages << Env::rsc(Phrase::SubmittedElsewhereStay, submitted);
    if (failure) {
        VL::ReportAppEvent(AppEvent::ImagesNotCopied, failure);
        messages << Env::rsc(Phrase::AssetsNotMoved, left) << ReasonOf(failure);
    }
    if (!messages.isEmpty())
        Env::Platform().ShowAlertDialog(messages.join("\n\n"), AlertStyle::Warning);
}

} // namespace Velmora
