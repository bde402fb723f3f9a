#include "sync/MetadataPush.h"

#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "submission/Batch.h"
#include "upload/AssetMetadataWriter.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// How many assets are sent at the same time. Before each request the catalogue must be saved, which takes long if it
/// is large. Assets that are sent together share one save.
constexpr size_t MaxParallelPushes = 10;

/// The assets that still have to be sent. Several calls of PushWaitingAssetsAsync share one queue.
struct PushQueue {
    SyncRun Run;
    QList<QUuid> WaitingIDs;
    int SentCount = 0;
    bool HasFailed = false;
};

Task<> PushWaitingAssetsAsync(PushQueue* queue) {
    while (!queue->WaitingIDs.isEmpty()) {
        const auto asset = Dbs::Assets()[queue->WaitingIDs.takeFirst()];
        // Skip an asset that is being uploaded: the upload sends its edits.
        if (!asset || !NeedsPush(*asset) || asset->IsUploading())
            continue;
        StepEntry assetEntry(Env::rsc(Phrase::SendChangesToPortal) % Literals::LabelSeparator % asset->Title(),
                             asset->BatchName());
        try {
            co_await AssetMetadataWriter::PushToPortalAsync(asset, queue->Run.Token);
            queue->SentCount += assetEntry.LogSuccess();
        } catch (...) {
            queue->HasFailed = !assetEntry.LogFailure(AppEvent::AssetMetadataNotSent);
            if (queue->Run.Cancelled())
                queue->WaitingIDs.clear();
        }
    }
}

} // namespace

bool NeedsPush(const Asset& asset) {
    const auto batch = asset.Batch();
    return asset.StockDirty() && asset.IsOnKRT() && asset.AllowedUpdateToKRT() && !(batch && batch->IsGoneFromKRT());
}

Task<QList<QUuid>> FindAssetsToPushAsync() {
    const auto editedIDs = co_await OnPool([assets = Dbs::Assets().Values()] {
        QList<QUuid> ids;
        assets.ForEach([&ids](const auto& asset) {
            if (asset->Has(AssetFlag::StockDirty) && !asset->KRTID.isEmpty())
                ids << asset->ID;
        });
        return ids;
    });
    QList<QUuid> idsToPush;
    TimeSlice timeSlice;
    for (const QUuid& id : editedIDs) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (const auto asset = Dbs::Assets()[id]; asset && NeedsPush(*asset))
            idsToPush << id;
    }
    co_return idsToPush;
}

Task<bool> SendAssetsAsync(SyncRun run) {
    StepEntry entry(Phrase::SendingChangesToPortal);
    try {
        PushQueue queue{.Run = run, .WaitingIDs = co_await FindAssetsToPushAsync()};
        std::vector<Task<>> pushes;
        while (pushes.size() < MaxParallelPushes)
            pushes.push_back(PushWaitingAssetsAsync(&queue));
        for (auto& push : pushes)
            co_await push;
        if (queue.HasFailed)
            ThrowIfStopped(run.Token);
        const QString count = Env::rsc(Phrase::AssetsWithCount, queue.SentCount);
        co_return queue.HasFailed ? entry.LogFailure(Env::rsc(Phrase::SomeNotSynced))
                                  : entry.LogSuccess(Env::rsc(Phrase::OK) % Literals::LabelSeparator % count);
    } catch (...) {
        co_return entry.LogFailure(AppEvent::SyncMetadataFailed);
    }
}

} // namespace Velmora
