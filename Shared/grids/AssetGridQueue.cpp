#include "catalogue/Assets.h"
#include "grids/AssetGrid.h"
#include "grids/MissingFiles.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "submission/Batch.h"
#include "undo/UndoHandler.h"

#include <set>

namespace Velmora {

using Selection = AssetGrid::Selection;

namespace {

void ShowWarning(const QStringList& lines) {
    Env::Platform().ShowAlertDialog(lines.join(Literals::AlertLineBreak), AlertStyle::Warning);
}

/// Returns a warning for each batch that would get more assets than the portal accepts.
QStringList GetFullBatchWarnings(const Selection& assets) {
    std::vector<std::shared_ptr<Batch>> batches;
    QHash<QUuid, int> counts;
    for (const auto& asset : assets)
        if (asset->IsLocal() && counts[asset->BatchID()]++ == 0)
            if (auto batch = asset->Batch())
                batches.push_back(std::move(batch));
    QStringList warnings;
    for (const auto& batch : batches)
        if (batch->VirtualAssetCount() + counts[batch->ID()] > batch->MaxAssetCount())
            warnings << batch->WarningInsufficientSlots();
    return warnings;
}

} // namespace

Task<> AssetGrid::ExecQueueUpload(SharedList<Asset> assets) {
    Dbs::Admin().CountUse(UIEvent::QueueAssets);
    // The user may still be typing a text, because a click on a button or a menu doesn't take the keyboard focus. Store
    // the text before the assets are queued.
    Dbs::UndoHandler().CommitTypedTextAndEndEdit();
    // Only assets that were never uploaded need their files on this computer.
    const auto withoutFiles = co_await FindAssetsWithMissingFilesAsync(assets, std::mem_fn(&Asset::IsLocal));
    // Lock the mutex, because two calls at the same time would both fill the last free places of a batch.
    static AsyncMutex mutex;
    const auto lock = co_await mutex.LockAsync();
    Selection queueable;
    std::set<Phrase> reasons;
    QStringList namesWithoutFiles;
    QSet<QUuid> checkedIDs;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) {
        const auto checkedCount = checkedIDs.size();
        checkedIDs.insert(asset->ID());
        // Skip assets that are selected twice, and those in the queue. If the user presses Ctrl+U twice, the first call
        // has already queued the assets.
        if (checkedIDs.size() == checkedCount || asset->IsInQueue())
            return;
        if (withoutFiles.contains(asset->ID()))
            namesWithoutFiles << withoutFiles.value(asset->ID());
        else if (const Phrase reason = asset->GetUploadQueueObstacle(); reason != Phrase::NoText)
            reasons.insert(reason);
        else
            queueable.push_back(asset);
    });
    if (!namesWithoutFiles.isEmpty())
        ShowWarning({Env::rsc(Phrase::NotQueuedFilesMissing), Util::JoinNamesUpToLimit(std::move(namesWithoutFiles)),
                     Env::rsc(Phrase::ConnectDriveOrReplaceFiles)});
    if (queueable.empty() && !reasons.empty()) {
        QStringList lines(Env::rsc(Phrase::NothingQueued));
        for (const Phrase reason : reasons)
            lines << Env::rsc(reason);
        ShowWarning(lines);
    }
    if (const QStringList fullBatchWarnings = GetFullBatchWarnings(queueable); !fullBatchWarnings.isEmpty()) {
        ShowWarning(QStringList(Env::rsc(Phrase::NothingQueued)) + fullBatchWarnings
                    + QStringList(Env::rsc(Phrase::MoveSomeAssetsFirst)));
        co_return;
    }
    int queuedCount = 0;
    co_await ForEachInTimeSlices(MakeSharedList(std::move(queueable)), [&](const auto& asset) {
        // The asset may have been edited or deleted since the check above.
        if (!asset->IsStored() || !asset->AllowMoveToQueue())
            return;
        asset->MoveToUploadQueue(true);
        ++queuedCount;
    });
    if (queuedCount > 0)
        Env::Platform().ShowNoteInMainWindow(Env::rsc(
            Util::PlurifyRscIndex(queuedCount, Phrase::OneAssetQueued, Phrase::ManyAssetsQueued), queuedCount));
}

Task<> AssetGrid::ExecUnqueueUpload(SharedList<Asset> assets) {
    Dbs::Admin().CountUse(UIEvent::UnqueueAssets);
    bool hasRemovedAny = false;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) {
        if (!asset->AllowMoveToNew())
            return;
        asset->RemoveFromUploadQueue();
        hasRemovedAny = true;
    });
    if (!hasRemovedAny && assets->size() == 1 && assets->front()->IsUploading())
        ShowWarning({Env::rsc(Phrase::ThisAssetIsBeingUploaded), Env::rsc(Phrase::CancelUploadToUnqueue)});
}

} // namespace Velmora
