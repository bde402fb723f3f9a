/*
 * Keeps running sums over assets for display. Adding and removing go through the same private
 * method with sign 1 or -1, so an asset has to be removed with the same values it was added with,
 * or the sums no longer match.
 */
#pragma once

#include "catalogue/Aggr.h"
#include "catalogue/Asset.h"

namespace Velmora {

/// Adds up the errors, nominations and releases of several assets. So far, only tests use it.
class AssetAggr final : public Aggr {
public:
    int ErrorCount() const { return errorCount_; }

    int NominatedCount() const { return nominatedCount_; }

    int ReleaseCount() const { return releaseCount_; }

    void Clear() override {
        Aggr::Clear();
        errorCount_ = nominatedCount_ = releaseCount_ = 0;
        PropertyChanged();
    }

    void AddAsset(const Asset& asset, bool notify) { AddOrSubtract(asset, 1, notify); }

    void RemoveAsset(const Asset& asset) { AddOrSubtract(asset, -1, true); }

    void ClearAndAddAssets(const std::vector<std::shared_ptr<Asset>>& assets) {
        RecalculateSums(assets, [this](const Asset& asset) { AddAsset(asset, false); });
    }

private:
    void AddOrSubtract(const Asset& asset, int sign, bool notify) {
        errorCount_ += sign * asset.ErrorCount();
        // A nomination is a yes or no, so an asset changes this sum by 1 at most.
        nominatedCount_ += asset.TPlusNominated() ? sign : 0;
        releaseCount_ += sign * asset.ReleaseCount();
        if (notify)
            PropertyChanged();
    }

    int errorCount_ = 0;
    int nominatedCount_ = 0;
    int releaseCount_ = 0;
};

} // namespace Velmora
