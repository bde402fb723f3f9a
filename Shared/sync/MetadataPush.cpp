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

/// So many assets are sent side by side. Each is saved before the portal hears of it, and they share their saves: one
/// takes as long as the catalogue is large.
constexpr size_t MaxParallelPushes = 10;

struct Outbox {
    SyncRun Run;
    QList<QUuid> Waiting;
    int Sent = 0;
    bool HasFailed = false;
};

Task<> PushWaitingAssetsAsync(Outbox* box) {
    while (!box->Waiting.isEmpty()) {
        const auto asset = Dbs::Assets()[box->Waiting.takeFirst()];
        // An upload writes them itself.
        if (!asset || !NeedsPush(*asset) || asset->IsUploading())
            continue;
        StepEntry own(Env::rsc(Phrase::SendChangesToPortal) % Literals::LabelSeparator % asset->Title(),
                      asset->BatchName());
        try {
            co_await AssetMetadataWriter::PushAsync(asset, box->Run.Token);
            box->Sent += own.LogSuccess();
        } catch (...) {
            box->HasFailed = !own.LogFailure(AppEvent::AssetMetadataNotSent);
            if (box->Run.Cancelled())
                box->Waiting.clear();
        }
    }
}

} // namespace

bool NeedsPush(const Asset& asset) {
    const auto batch = asset.Batch();
    return asset.StockDirty() && asset.IsOnKRT() && asset.AllowedUpdateToKRT() && !(batch && batch->IsGoneFromKRT());
}

Task<QList<QUuid>> FindAssetsToPushAsync() {
    const auto edited = co_await OnPool([assets = Dbs::Assets().Values()] {
        QList<QUuid> ids;
        assets.ForEach([&ids](const auto& asset) {
            if (asset->Has(AssetFlag::StockDirty) && !asset->KRTID.isEmpty())
                ids << asset->ID;
        });
        return ids;
    });
    QList<QUuid> waiting;
    TimeSlice turns;
    for (const QUuid& id : edited) {
        if (turns.IsOver())
            co_await turns.YieldAsync();
        if (const auto asset = Dbs::Assets()[id]; asset && NeedsPush(*asset))
            waiting << id;
    }
    co_return waiting;
}

Task<bool> SendAssetsAsync(SyncRun run) {
    StepEntry entry(Phrase::SendingChangesToPortal);
    try {
        Outbox box{.Run = run, .Waiting = co_await FindAssetsToPushAsync()};
        std::vector<Task<>> lanes;
        while (lanes.size() < MaxParallelPushes)
            lanes.push_back(PushWaitingAssetsAsync(&box));
        for (auto& lane : lanes)
            co_await lane;
        if (box.HasFailed)
            ThrowIfStopped(run.Token);
        const QString count = Env::rsc(Phrase::AssetsWithCount, box.Sent);
        co_return box.HasFailed ? entry.LogFailure(Env::rsc(Phrase::SomeNotSynced))
                                : entry.LogSuccess(Env::rsc(Phrase::OK) % Literals::LabelSeparator % count);
    } catch (...) {
        co_return entry.LogFailure(AppEvent::SyncMetadataFailed);
    }
}

} // namespace Velmora
