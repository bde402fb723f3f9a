/*
 * Plans and starts the move of assets to a new or an existing batch. ModelToView takes the assets,
 * proposes a new batch and starts a background search for missing files. Each change in the form
 * leads to UpdateUI, which shows the result of MakePlan. To keep this fast, the assets are grouped
 * by the properties that matter for a move, and one example stands for its whole group. The groups
 * are a cache that must be reset whenever the assets or the search results change. On OK,
 * StartMove checks every asset again and works without the view model, so it can outlive the
 * dialog.
 */
#include "viewmodels/MoveFormVM.h"

#include "base/TimeSlice.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "grids/MissingFiles.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"

#include <set>

namespace Velmora {

namespace {

/// Returns why an asset can't be moved. `target` is null for a new batch.
Phrase GetReasonToStay(const Asset& asset, const std::shared_ptr<Batch>& target) {
    // The first matching reason wins, so the order counts. An asset whose status is unknown gets
    // the request to sync, even if a later check would match too.
    if (asset.NeedsSyncToKnowStatus())
        return Phrase::MoveNeedsSync;
    if (const Phrase reason = asset.GetUploadHoldReason(); reason != Phrase::NoText)
        return reason;
    if (!asset.AllowMove())
        return asset.IsInQueue() && !asset.IsDeleted() ? Phrase::MoveNotWhileUploading
                                                       : Phrase::SubmittedAssetsNotMovable;
    // The test for a null target is needed here: an asset without a batch would otherwise seem to
    // be in the new batch already.
    if (target && target == asset.Batch())
        return Phrase::MoveAlreadyInBatch;
    if (target && target->IsPortfolio() && !asset.IsPortfolio())
        return Phrase::BatchAcceptsPortfolioOnly;
    // This is what remains if no check above matched. The function doesn't test whether the move
    // is possible, so call it only for assets that CanMove has refused.
    return Phrase::AssetTypeDoesNotFitBatch;
}

/// True if the asset can be moved to `target`. If `target` is null, true if it can be moved to a new batch of this
/// type.
bool CanMove(const Asset& asset, const std::shared_ptr<Batch>& target, BatchType type) {
    return target ? asset.AllowMoveToBatch(target) : asset.AllowMove() && asset.AllowMoveToBatchType(type);
}

/// Moves the assets to the batch, except those that can't be moved. Stores the batch if it is new. For many assets,
/// this continues in the background after the dialog has closed.
Task<> StartMove(SharedList<Asset> assets, std::shared_ptr<Batch> batch, bool makeActive) {
    constexpr size_t MaxAssetsAtOnce = 1000;
    // `target` stays null for a new batch even after `batch` has been stored below. The later
    // steps rely on it to tell both cases apart.
    const auto target = batch->IsStored() ? batch : nullptr;
    MoveFormVM::Assets allowed;
    qsizetype slotsNeeded = 0;
    bool arePortfolio = true;
    TimeSlice timeSlice;
    for (const auto& asset : *assets) {
        // Up to 1000 assets are checked without a pause. A longer list gives way to other work
        // whenever the time slice is over.
        if (assets->size() > MaxAssetsAtOnce && timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        // The dialog's plan may be outdated, because assets can change after the click and during
        // the pauses of this loop.
        if (!asset->IsStored() || !CanMove(*asset, target, batch->Type()))
            continue;
        allowed.push_back(asset);
        slotsNeeded += asset->TakesUpVirtualSlot();
        arePortfolio = arePortfolio && asset->IsPortfolio();
    }
    // The status can be set only after the loop, because a single asset outside the portfolio
    // makes the new batch Ready instead of Closed.
    if (!target)
        batch->Change([&](BatchFields& f) { f.Status = arePortfolio ? BatchStatus::Closed : BatchStatus::Ready; });
    // It's all or nothing. If a batch with a maximum of 100 has 95 assets, 5 more make 100 and
    // pass, but 6 make 101, and then none is moved. A new batch hasn't been stored yet at this
    // point, so nothing is left behind.
    if (slotsNeeded + batch->VirtualAssetCount() > batch->MaxAssetCount()) {
        Env::Platform().ShowAlertDialog(batch->WarningInsufficientSlots(), AlertStyle::Warning);
        co_return;
    }
    // The active batch is read before the new batch is stored or activated. For an existing batch,
    // the value stays empty.
    std::optional<QUuid> activeBefore;
    if (!target) {
        activeBefore = Dbs::Admin().ActiveBatchID();
        // From here on, use the object that the collection returns, both for the move and for the
        // activation.
        batch = Dbs::Batches().AddOrUpdate(batch);
    }
    Forget(Macros::MoveAssets().MoveAsync(std::move(allowed), batch, activeBefore));
    if (makeActive)
        Dbs::Admin().SetActiveBatch(batch);
}

} // namespace

void MoveFormVM::OnLoad() {
    controls_.batchForm.Load();
    // SelectedBatch reads just the first selected item.
    controls_.batchList.SetAllowMultiSelect(false);
    listeners_.emplace_back(controls_.ok.Clicked.connect([this] { OnMoveAssetsToBatchClicked(); }));
    // Dropping the groups is cheap, so this can follow every single change. They are built again
    // when they are needed next.
    listeners_.emplace_back(
        Dbs::Assets().CollectionChangedUnthrottled.connect([this](const auto&) { groups_.reset(); }));
    for (auto* change : {&controls_.actionTabs.SelectionChanged, &controls_.batchForm.Changed,
                         &controls_.batchList.SelectionChanged, &controls_.batchList.Changed})
        listeners_.emplace_back(change->connect([this] { UpdateUI(); }));
}

void MoveFormVM::OnUnload() {
    // The search may still be running. Without this request, it would update the controls after
    // the form was unloaded.
    findFilesStop_.request_stop();
    listeners_.clear();
    controls_.batchForm.Unload();
}

void MoveFormVM::ModelToView(Assets assets) {
    // ShowAssetsToMove and ProposeBatch read the first asset, so the list must not be empty.
    if (assets.empty())
        return;
    assets_ = MakeSharedList(std::move(assets));
    groups_.reset();
    // Filling the controls raises the same events as the user's input. UpdateUI ignores them while
    // the form is silent, and is called once below when everything is in place.
    DoSilent([this] {
        ShowAssetsToMove();
        ProposeBatch();
        controls_.batchList.UpdateContent();
    });
    controls_.setBatchActive.SetSilentCheckedState(Dbs::Options().Is(MiscFlag::MakeNewBatchActive));
    Localize();
    UpdateUI();
    // A stop source can't be used again after a stop request. So a new one takes its place, and
    // the old one stops the search for the previous assets.
    std::exchange(findFilesStop_, {}).request_stop();
    Forget(FindAssetsWithMissingFilesAsync(findFilesStop_.get_token()));
}

Task<> MoveFormVM::FindAssetsWithMissingFilesAsync(std::stop_token stop) {
    const auto found = co_await Velmora::FindAssetsWithMissingFilesAsync(assets_, IsMovedByCopying);
    // After the wait, the form may be unloaded or show other assets. Check this before storing the
    // result.
    if (stop.stop_requested())
        co_return;
    assetsWithoutFiles_ = found;
    // The result is part of each Kind (willNeedFiles), so the groups built before the search are
    // outdated.
    groups_.reset();
    UpdateUI();
}

// Callers get a reference into the cache. It becomes invalid when groups_ is reset, so don't keep
// it.
auto MoveFormVM::GroupAssetsToMove() const -> const std::map<Kind, Group>& {
    if (groups_)
        return *groups_;
    groups_.emplace();
    for (const auto& asset : *assets_) {
        if (!asset->IsStored())
            continue;
        const auto batch = asset->Batch();
        // A Kind must contain every property that CanMove, GetReasonToStay and MakePlan depend on,
        // apart from the asset's batch, which byBatch covers. If one is missing, the example no
        // longer speaks for all assets of its group.
        Group& group = (*groups_)[{.type = asset->Type(),
                                   .allowsMove = asset->AllowMove(),
                                   .isInQueue = asset->IsInQueue() && !asset->IsDeleted(),
                                   .needsSyncToKnowStatus = asset->NeedsSyncToKnowStatus(),
                                   .holdReason = asset->GetUploadHoldReason(),
                                   .awaitsSubmissionOnPortal = asset->CanStillBeSubmittedOnPortal(),
                                   .isPortfolio = asset->IsPortfolio(),
                                   .isInPortfolioBatch = batch && batch->IsPortfolio(),
                                   .isEPSIllustration = asset->IsEPSIllustration(),
                                   .willNeedFiles = assetsWithoutFiles_.contains(asset->ID())}];
        Group::Member& member = group.byBatch[asset->BatchID()];
        if (!member.example)
            member.example = asset;
        ++member.count;
        ++group.count;
    }
    return *groups_;
}

template <typename Action>
void MoveFormVM::ForEachGroupOfAssetsToMove(const std::shared_ptr<Batch>& targetBatch, Action action) const {
    for (const auto& [kind, group] : GroupAssetsToMove()) {
        // If 5 assets of a Kind include 2 in the target batch, the action is called with one of
        // these and 2, and then with one of the others and 3. If the target is null or has none of
        // them, there is a single call with 5.
        const auto groupInTarget = targetBatch ? group.byBatch.constFind(targetBatch->ID()) : group.byBatch.cend();
        const size_t countInTarget = groupInTarget == group.byBatch.cend() ? 0 : groupInTarget->count;
        if (countInTarget > 0)
            action(*groupInTarget->example, countInTarget);
        // The example must come from outside the target batch. If the target is the first entry,
        // the next one is taken. It exists, because the group has more assets than the target
        // holds.
        if (group.count > countInTarget)
            action(
                *(groupInTarget == group.byBatch.cbegin() ? std::next(groupInTarget) : group.byBatch.cbegin())->example,
                group.count - countInTarget);
    }
}

void MoveFormVM::ShowAssetsToMove() {
    const size_t all = assets_->size();
    size_t movable = 0;
    // This counts what can be moved at all, whatever the target is. If 7 of 10 assets can be
    // moved, the texts get 7 and 10, and then 3 for the rest.
    for (const auto& [kind, group] : GroupAssetsToMove())
        movable += kind.allowsMove ? group.count : 0;
    if (all == 1)
        controls_.source.Show(*assets_->front());
    else if (movable == all)
        controls_.source.ShowSeveral(Env::rsc(Phrase::AssetsWithCount, all));
    else
        controls_.source.ShowSeveral(Env::rsc(Phrase::SomeCanBeMoved, movable, all),
                                     Env::rsc(Phrase::SomeCannotBeMoved, all - movable));
}

void MoveFormVM::ProposeBatch() {
    const Asset& firstAsset = *assets_->front();
    const auto sourceBatch = firstAsset.Batch();
    // True if all assets come from the first asset's batch. If 3 come from batch A and 1 from
    // batch B, the proposal still takes its type and name from A, but leaves out the note and the
    // brief, which may not suit the asset from B.
    const bool isOnlySource =
        sourceBatch && std::ranges::all_of(GroupAssetsToMove(), [&](const auto& entry) {
            return entry.second.byBatch.size() == 1 && entry.second.byBatch.contains(sourceBatch->ID());
        });
    Batch proposal;
    proposal.Change([&](BatchFields& f) {
        f.Type = sourceBatch ? sourceBatch->Type() : Batch::TypeForAssetType(firstAsset.Type());
        f.Name = sourceBatch ? Dbs::Batches().MakeUniqueName(sourceBatch->Name()) : QString();
        f.Note = isOnlySource ? sourceBatch->Note() : QString();
    });
    if (isOnlySource)
        proposal.SetBriefOrEventID(sourceBatch->BriefOrEventID());
    controls_.batchForm.ModelToView(proposal);
}

void MoveFormVM::Localize() {
    controls_.window.SetText(Env::rsc(Phrase::MoveAssets));
    controls_.source.caption.SetText(Env::rsc(Phrase::MoveAssets));
    controls_.toNew.SetText(Env::rsc(Phrase::NewBatch));
    controls_.toExisting.SetText(Env::rsc(Phrase::ExistingBatch));
    controls_.noTargetBatches.SetText(Env::rsc(Phrase::NoBatchAcceptsAssets) + ' '
                                      + Env::rsc(Phrase::UseToCreateBatch, Env::rsc(Phrase::NewBatch)));
    controls_.setBatchActive.SetText(Env::rsc(Phrase::MakeThisActiveBatch));
    controls_.cancel.SetText(Env::rsc(Phrase::Cancel));
}

bool MoveFormVM::BatchMayShowInList(const Batch& batch) const {
    // AllowMoveToBatch needs the shared pointer from the collection, so the batch is looked up by
    // its ID. A batch that isn't found there is not shown.
    const auto target = Dbs::Batches()[batch.ID()];
    bool mayShow = false;
    if (target)
        ForEachGroupOfAssetsToMove(target,
                                   [&](const Asset& asset, size_t) { mayShow |= asset.AllowMoveToBatch(target); });
    return mayShow;
}

std::shared_ptr<Batch> MoveFormVM::SelectedBatch() const {
    const auto selected = controls_.batchList.SelectedItems();
    return selected.empty() ? nullptr : Dbs::Batches()[selected.front()->ID()];
}

auto MoveFormVM::MakePlan() const -> Plan {
    const auto target = IsMoveToNew() ? nullptr : SelectedBatch();
    // This early return and the next one leave `allowed` at 0, so UpdateUI disables the OK button
    // and shows the note as an error.
    if (!IsMoveToNew() && !target)
        return {.notes = {Env::rsc(Phrase::SelectBatch)}};
    if (const QString error = controls_.batchForm.GetBatchTypeError(); !target && !error.isEmpty())
        return {.notes = {error}};

    const BatchType type = target ? target->Type() : controls_.batchForm.SelectedBatchType();
    Plan plan;
    // The set keeps each pair of reason and asset type once, however many groups share it.
    std::set<std::pair<Phrase, AssetType>> reasons;
    bool leavesUploads = false, lacksFiles = false;
    ForEachGroupOfAssetsToMove(target, [&](const Asset& asset, size_t count) {
        plan.total += count;
        if (!CanMove(asset, target, type)) {
            reasons.emplace(GetReasonToStay(asset, target), asset.Type());
            return;
        }
        plan.allowed += count;
        // Consequences count only for assets that will really move, so this comes after the return
        // for the others.
        leavesUploads |= asset.CanStillBeSubmittedOnPortal();
        lacksFiles |= assetsWithoutFiles_.contains(asset.ID());
    });
    for (const auto& [reason, assetType] : reasons)
        plan.notes << Env::rsc(reason, Asset::TypeAsStr(assetType), Batch::TypeAsStr(type));
    // Different pairs can still give the same text, for example if a phrase doesn't mention the
    // asset type.
    plan.notes.removeDuplicates();
    if (leavesUploads)
        plan.notes << Env::rsc(Phrase::PortalKeepsUploads);
    if (lacksFiles)
        plan.notes << Env::rsc(Phrase::FilesNeededAfterMove);
    return plan;
}

void MoveFormVM::UpdateUI() {
    if (Silent())
        return;
    const Plan plan = MakePlan();
    const bool isAllowed = plan.allowed > 0;
    const QString notes = plan.notes.join('\n');
    controls_.noTargetBatches.SetVisible(controls_.batchList.ItemCount() == 0);
    controls_.moveCount.SetText(isAllowed ? Env::rsc(Phrase::AssetsToMove, plan.allowed, plan.total) : QString());
    controls_.errors.SetText(notes);
    // The notes are an error only if nothing can be moved. If 7 of 10 assets can, the reasons for
    // the other 3 appear in the plain colour and OK stays enabled.
    controls_.errors.SetColor((isAllowed ? ColorName::Plain : ColorName::Error).toString());
    controls_.batchForm.SetTypeStatusStr(isAllowed ? QString() : notes);
    controls_.ok.SetText(Env::rsc(IsMoveToNew() ? Phrase::CreateAndMove : Phrase::Move));
    controls_.ok.SetEnabled(isAllowed);
}

void MoveFormVM::OnMoveAssetsToBatchClicked() {
    // While the dialog was open, an upload may have changed the assets so that none can be moved any more.
    if (MakePlan().allowed == 0)
        return UpdateUI();
    // A new batch is filled from the form but not stored here. StartMove recognizes it by this and
    // stores it once the slots have been checked.
    auto batch = IsMoveToNew() ? std::make_shared<Batch>() : SelectedBatch();
    if (IsMoveToNew())
        controls_.batchForm.ViewToModel(*batch);
    const bool makeActive = controls_.setBatchActive.Checked();
    // ModelToView reads this option to preset the check box the next time.
    Dbs::Options().Set(MiscFlag::MakeNewBatchActive, makeActive);
    Dbs::Admin().CountUse(IsMoveToNew() ? UIEvent::MoveToNewBatch : UIEvent::MoveToExistingBatch);
    // The task gets its own references to the list and the batch, so it doesn't depend on the form
    // after Done.
    Forget(StartMove(assets_, std::move(batch), makeActive));
    Done();
}

} // namespace Velmora
