#include "undo/UndoEntry.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Nouns.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "undo/UndoHandler.h"

#include <QLocale>

namespace Velmora {

namespace {

/// Returns the asset from the catalogue. Null if it is gone or can't be edited any more.
std::shared_ptr<Asset> FindEditableAsset(const QUuid& id) {
    const auto asset = Dbs::Assets()[id];
    return asset && asset->AllowEdit() ? asset : nullptr;
}

/// Sets the status. If the asset thereby leaves the upload queue, notes that an edit is the reason. Compares with
/// `before`, because the edit may have changed the status of `copy` already.
void SetEditedStatus(Asset& copy, const Asset& before, AssetStatus status) {
    const bool wasInQueue = before.IsInQueue();
    copy.SetStatus(status);
    if (wasInQueue != copy.IsInQueue())
        copy.SetUnqueuedByEdit(wasInQueue);
}

QString FormatAssetCount(qsizetype count) {
    return Env::rsc(Phrase::NumberAndNoun, QLocale().toString(count),
                    Util::PlurifyLabel(int(count), Phrase::Asset, Phrase::Assets, true));
}

} // namespace

QString UndoEntry::Steps::RunEditStepsAndGetSummary() const {
    for (size_t step = 0; step < count; ++step)
        runStep(step);
    return finish();
}

UndoAssetsEntry::UndoAssetsEntry(const AssetList& assets) {
    // The new edit may depend on the result of the running one, so finish that first.
    Dbs::UndoHandler().FinishRunningEditNow();
    targets_.reserve(assets.size());
    for (const auto& asset : assets)
        targets_.push_back({asset->ID()});
}

auto UndoAssetsEntry::PrepareStepsToDoOrRedoEdit(std::optional<QUuid> changeIDForEvents) -> Steps {
    // When the user types more letters, this function runs again for the same edit. Then keep the IDs of the assets
    // that have changed so far, because one undo reverts all letters.
    if (!isDone_)
        changedIDs_.clear();
    return {targets_.size(),
            [this, changeIDForEvents](size_t step) { ApplyEditToAsset(targets_[step], changeIDForEvents); },
            [this] {
                isDone_ = true;
                if (!changedIDs_.isEmpty())
                    description_ = DescribeEdit(false);
                return GetResultText(false);
            }};
}

void UndoAssetsEntry::ApplyEditToAsset(Target& target, std::optional<QUuid> changeID) {
    const auto asset = FindEditableAsset(target.id);
    if (!asset)
        return;
    const auto copy = std::make_shared<Asset>(*asset);
    if (!Apply(*copy))
        return;
    // Store the asset's values for an undo. If the user types more letters in the same edit, keep the values from
    // before the first letter, unless a sync, for example, has changed the field in between. In that case, Restore
    // finds a difference from the typed value and returns true.
    if (Asset current(*asset); !isDone_ || !target.after || Restore(current, Asset(target.after)))
        target.before = asset->SharedData();
    copy->SetUpdatedAt(DateTime::Now());
    copy->TrackEditForPortal(*asset);
    const AssetStatus status = asset->Status();
    if (UpdatesStatus())
        SetEditedStatus(*copy, *asset, copy->CalcStatusAfterEdit(EditsReleases()));
    const bool continuesEdit = target.status && target.status->to == status;
    if (!continuesEdit)
        target.status = {status, status};
    target.status->to = copy->Status();
    target.after = copy->SharedData();
    PostDo(*Dbs::Assets().AddOrUpdate(copy, true, changeID));
    changedIDs_.insert(copy->ID());
}

auto UndoAssetsEntry::PrepareStepsToUndoEdit() -> Steps {
    const auto restoredIDs = std::make_shared<QSet<QUuid>>();
    return {targets_.size(),
            [this, restoredIDs](size_t step) {
                if (RevertAsset(targets_[step]))
                    restoredIDs->insert(targets_[step].id);
            },
            [this, restoredIDs] {
                isDone_ = false;
                changedIDs_ = *restoredIDs;
                if (DescribesUndo())
                    description_ = DescribeEdit(true);
                return GetResultText(true);
            }};
}

bool UndoAssetsEntry::RevertAsset(Target& target) {
    const auto asset = FindEditableAsset(target.id);
    if (!asset || !target.status)
        return false;
    const Asset before(target.before);
    const auto change = *std::exchange(target.status, {});
    const auto copy = std::make_shared<Asset>(*asset);
    const bool changed = Restore(*copy, before);
    copy->TrackEditForPortal(*asset);
    copy->SetUpdatedAt(before.UpdatedAt());
    // True if this edit corrected an asset that the reviewers had sent back, and the user has queued it to be submitted
    // again. The undo removes the correction, so the asset must leave the queue.
    const bool isQueuedAsRevised = change.from == AssetStatus::Revise && asset->Status() == AssetStatus::QueuedResubmit;
    if (asset->Status() == change.to || isQueuedAsRevised)
        SetEditedStatus(*copy, *asset, GetStatusToRestore(*copy, change));
    else if (UpdatesStatus())
        SetEditedStatus(*copy, *asset, copy->CalcStatusAfterEdit(EditsReleases()));
    PostUndo(*Dbs::Assets().AddOrUpdate(copy, true));
    return changed || change.from != change.to;
}

AssetStatus UndoAssetsEntry::GetStatusToRestore(Asset restored, const StatusChange& change) const {
    // Restore the old status as it is if the edit hasn't changed it, or if it was New or Revise. CalcStatusAfterEdit
    // treats an undo like any other edit. So an asset that the reviewers have sent back (Revise) would count as
    // corrected, although the undo has just removed the correction.
    if (change.from == change.to || IsOneOf(change.from, {AssetStatus::New, AssetStatus::Revise}))
        return change.from;
    // An asset that wasn't in the upload queue may have got errors since, so calculate its status anew.
    Asset before(restored);
    before.SetStatus(change.from);
    if (!before.IsInQueue())
        return before.CalcStatusAfterEdit(false);
    // Before the edit, the asset was in the upload queue. Put it back if an edit has removed it and it has no errors.
    // Its file may be uploaded by now, so first calculate which step comes next.
    restored.SetStatus(restored.CalcStatusAfterEdit(EditsReleases()));
    if (restored.HasErrors() || !restored.UnqueuedByEdit())
        return restored.Status();
    // Queue the asset for the same step as before the edit. MoveToUploadQueue could choose another step, and submit an
    // asset for which the user has queued only the upload of its releases.
    if (change.from != AssetStatus::Queued
        && IsOneOf(restored.Status(), {AssetStatus::ReadyReleases, AssetStatus::ReadySubmit}))
        return change.from;
    restored.MoveToUploadQueue(false);
    return restored.Status();
}

QString UndoAssetsEntry::GetResultText(bool undone) const {
    return changedIDs_.isEmpty() ? Env::rsc(Phrase::NothingChanged) : DescribeEdit(undone);
}

QString UndoAssetsEntry::DescribeFieldEdit(bool undone, QString label) const {
    // Within a sentence, the label begins with a small letter, unless it is an abbreviation or the language capitalizes
    // nouns.
    if (label.size() > 1 && label[1].isLower() && !AreNounsCapitalized())
        label[0] = label[0].toLower();
    return Env::rsc(undone ? Phrase::RestoredField : Phrase::ChangedField, label, FormatAssetCount(changedIDs_.size()));
}

QString UndoAssetsEntry::FormatWithAssetCounts(Phrase phrase) const {
    return Env::rsc(phrase, changedIDs_.size(), FormatAssetCount(qsizetype(targets_.size())));
}

bool UndoAssetsEntry::HasSameAssets(const UndoAssetsEntry& next) const {
    auto nextTarget = next.targets_.begin();
    for (const Target& target : targets_)
        if (nextTarget != next.targets_.end() && nextTarget->id == target.id)
            ++nextTarget;
        else if (FindEditableAsset(target.id))
            return false;
    return nextTarget == next.targets_.end();
}

} // namespace Velmora
