/*
 * Finds assets with missing files in two steps: `needsFiles` picks the candidates in time slices,
 * then the thread pool looks for their files. The pool gets the shared field data and builds its
 * own Asset objects from it.
 */
#include "grids/MissingFiles.h"

#include "catalogue/Asset.h"
#include "catalogue/AssetTexts.h"

#include <QFile>

namespace Velmora {

Task<QHash<QUuid, QString>> FindAssetsWithMissingFilesAsync(SharedList<Asset> assets,
                                                            std::function<bool(const Asset&)> needsFiles) {
    std::vector<std::shared_ptr<const AssetFields>> candidates;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) {
        if (needsFiles(*asset))
            candidates.push_back(asset->SharedData());
    });
    // The vector is moved into the lambda, so the work on the pool doesn't refer to local
    // variables of this coroutine.
    co_return co_await OnPool([candidates = std::move(candidates)] {
        QHash<QUuid, QString> found;
        for (const auto& fields : candidates)
            if (const Asset asset(fields); !asset.PhysicalUploadFilesFound())
                found.insert(asset.ID(), AssetTexts::GetLabel(asset, /*isRaster*/ QFile::exists(asset.FilePath())));
        return found;
    });
}

} // namespace Velmora
