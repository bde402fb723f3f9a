#include "grids/MissingFiles.h"

#include "catalogue/Asset.h"

namespace Velmora {

Task<QSet<QUuid>> FindAssetsWithMissingFilesAsync(SharedList<Asset> assets,
                                                  std::function<bool(const Asset&)> needsFiles) {
    std::vector<std::shared_ptr<const AssetFields>> candidates;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) {
        if (needsFiles(*asset))
            candidates.push_back(asset->SharedData());
    });
    co_return co_await OnPool([candidates = std::move(candidates)] {
        QSet<QUuid> found;
        for (const auto& fields : candidates)
            if (!Asset(fields).PhysicalUploadFilesFound())
                found.insert(fields->ID);
        return found;
    });
}

} // namespace Velmora
