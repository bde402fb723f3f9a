#include "catalogue/Assets.h"
#include "grids/AssetGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batch.h"

namespace Velmora {

using Selection = AssetGrid::Selection;

namespace {

void Warn(const QStringList& lines) {
    Env::Platform().ShowAlertDialog(lines.join(Literals::AlertLineBreak), AlertStyle::Warning);
}

/// Only an asset that was never uploaded needs its files here.
bool LacksFiles(const Asset& asset) {
    return IsOneOf(asset.Status(), {AssetStatus::New, AssetStatus::Ready}) && !asset.PhysicalUploadFilesFound();
}

/// What the batches have no room for, a line a batch.
QStringList FindFullBatches(const Selection& assets) {
    std::vector<std::pair<std::shared_ptr<Batch>, int>> counts;
    for (const auto& asset : assets) {
        const auto batch = asset->IsLocal() ? asset->Batch() : nullptr;
        if (!batch)
            continue;
        const auto found = std::ranges::find(counts, batch, [](const auto& entry) { return entry.first; });
        if (found == counts.end())
            counts.emplace_back(batch, 1);
        else
            ++found->second;
    }
    QStringList warnings;
    for (const auto& [batch, count] : counts)
        if (batch->VirtualAssetCount() + count > Batch::Slots)
            warnings << batch->WarningInsufficientSlots();
    return warnings;
}

} // namespace

int AssetGrid::ExecQueueUpload(const Selection& assets) {
    Dbs::Admin().CountUse(UIEvent::QueueAssets);
    Selection fit;
    bool filesMissing = false;
    for (const auto& asset : assets)
        if (LacksFiles(*asset))
            filesMissing = true;
        else if (asset->AllowMoveToQueue() && std::ranges::find(fit, asset) == fit.end())
            fit.push_back(asset);
    if (filesMissing)
        Warn({Env::rsc(Phrase::NotQueuedFilesMissing), Env::rsc(Phrase::UseReplaceFile)});
    if (fit.empty())
        Warn({Env::rsc(Phrase::NothingQueued), Env::rsc(Phrase::QueueNeedsNoErrors),
              Env::rsc(Phrase::CorrectErrorsAndTryAgain)});
    if (const QStringList full = FindFullBatches(fit); !full.isEmpty()) {
        Warn(QStringList(Env::rsc(Phrase::NothingQueued)) + full + QStringList(Env::rsc(Phrase::MoveSomeAssetsFirst)));
        return 0;
    }
    for (const auto& asset : fit)
        asset->MoveToUploadQueue(true);
    return int(fit.size());
}

int AssetGrid::ExecUnqueueUpload(const Selection& assets) {
    Dbs::Admin().CountUse(UIEvent::UnqueueAssets);
    int count = 0;
    for (const auto& asset : assets)
        if (asset->AllowMoveToNew()) {
            asset->RemoveFromUploadQueue();
            ++count;
        }
    if (count == 0 && assets.size() == 1 && assets.front()->IsUploading())
        Warn({Env::rsc(Phrase::ThisAssetIsBeingUploaded), Env::rsc(Phrase::CancelUploadToUnqueue)});
    return count;
}

} // namespace Velmora
