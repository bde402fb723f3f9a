#include "operations/Macro_GenerateThumbs.h"

#include "backend/RuntimeItems.h"
#include "catalogue/Assets.h"
#include "catalogue/FileChange.h"
#include "media/ImageFiles.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "undo/UndoAssetPosterTimecode.h"

namespace Velmora {

Macro_GenerateThumbs::Macro_GenerateThumbs()
    : QueueMacro(AppEvent::VideoThumbNotMade),
      onFrameChosen_(
          UndoAssetPosterTimecode::PosterFrameChanged.connect([this](const Asset& asset) { Request(asset); })) {}

void Macro_GenerateThumbs::Request(const Asset& asset) {
    if (asset.AssetMediaType() != MediaType::Video)
        return;
    Enqueue(asset.ID());
    Start();
}

Task<> Macro_GenerateThumbs::HandleAsync(QUuid assetID) {
    auto& assets = Dbs::Assets();
    const auto asset = assets[assetID];
    if (!asset)
        co_return;
    // Check that the file is still the same. Another video may have its path by now, for example after the user has
    // changed the camera's memory card.
    for (const ChangedFile& file : co_await FindAndStoreChangesAsync({asset->SharedData()}, {}))
        if (!file.HasCopy && file.Change != FileChange::Metadata)
            throw Exception(Env::rsc(Phrase::NotTheAddedFile));
    const QByteArray hash = asset->FileHash();
    const auto result = co_await ImageFiles::ExtractVideoThumb(
        Singleton<RuntimeItems>::Instance().CreateFFMpeg(), asset->FilePath(), assetID, asset->PosterTimecodeAsSpan());
    if (result && !result->Error.isEmpty())
        throw Exception(result->Error);
    if (!result || !assets.ContainsKey(assetID))
        co_return;
    // If the asset's file was replaced meanwhile, the frame is from the old file. Then make the previews again.
    if (asset->FileHash() != hash)
        Enqueue(assetID);
    Env::Platform().InvalidateForAssetID(assetID);
    const auto copy = std::make_shared<Asset>(*assets[assetID]);
    copy->SetUpdatedAt(DateTime::Now());
    assets.AddOrUpdate(copy, true, Assets::BackgroundChangeID);
}

} // namespace Velmora
