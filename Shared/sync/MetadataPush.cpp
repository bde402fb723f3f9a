#include "sync/MetadataPush.h"

#include "base/Turns.h"
#include "catalogue/Assets.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "submission/Batch.h"
#include "upload/AssetMetadata.h"

#include <QStringBuilder>

namespace Velmora {

bool WaitsForPush(const Asset& asset) {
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
    Turns turns;
    for (const QUuid& id : edited) {
        if (turns.IsOver())
            co_await turns.Next();
        if (const auto asset = Dbs::Assets()[id]; asset && WaitsForPush(*asset))
            waiting << id;
    }
    co_return waiting;
}

Task<bool> SendAssetsAsync(SyncRun run) {
    StepEntry entry(Phrase::SendingChangesToPortal);
    try {
        const QList<QUuid> waiting = co_await FindAssetsToPushAsync();
        int sent = 0;
        bool allSent = true;
        for (const QUuid& id : waiting) {
            const auto asset = Dbs::Assets()[id];
            // An upload writes them itself.
            if (!asset || !WaitsForPush(*asset) || asset->IsUploading())
                continue;
            StepEntry own(Env::rsc(Phrase::SendChangesToPortal) % Literals::LabelSeparator % asset->Title(),
                          asset->BatchName());
            try {
                co_await AssetMetadata::PushAsync(asset, run.Token);
                sent += own.Succeeded();
            } catch (...) {
                allSent = own.Failed(AppEvent::AssetMetadataNotSent);
                ThrowIfStopped(run.Token);
            }
        }
        const QString count = Env::rsc(Phrase::AssetsWithCount, sent);
        co_return allSent ? entry.Succeeded(Env::rsc(Phrase::OK) % Literals::LabelSeparator % count)
                          : entry.Failed(Env::rsc(Phrase::SomeNotSynced));
    } catch (...) {
        co_return entry.Failed(AppEvent::SyncMetadataFailed);
    }
}

} // namespace Velmora
