#include "operations/Macro_MoveAssets.h"

#include "base/Failure.h"
#include "base/Turns.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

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

} // namespace

Task<> Macro_MoveAssets::MoveAsync(Assets assets, std::shared_ptr<Batch> batch, std::optional<QUuid> activeBefore) {
    const auto made = batch->Shared();
    Assets now;
    qsizetype left = 0;
    std::exception_ptr failure;
    {
        const Run run(*this);
        Turns turns;
        Begun(assets);
        std::stop_token stop = stop_.get_token();
        for (const auto& asset : assets) {
            if (turns.IsOver())
                co_await turns.Next();
            std::shared_ptr<Asset> moved;
            try {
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
    if (!failure)
        co_return;
    VL::ReportAppEvent(AppEvent::ImagesNotCopied, failure);
    Env::Platform().ShowAlertDialog(Env::rsc(Phrase::AssetsNotMoved, left) + "\n\n" + ReasonOf(failure),
                                    AlertStyle::Warning);
}

} // namespace Velmora
