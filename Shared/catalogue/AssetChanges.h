#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// Tells in a line what a sync changed about an asset. Make it before, then ask it.
class AssetChanges {
public:
    /// None for an asset that the catalogue doesn't have yet.
    explicit AssetChanges(const std::shared_ptr<Asset>& before);

    /// What is different now. Empty when nothing is.
    QString WhatHasChanged(const Asset& now) const;

private:
    std::optional<Asset> before_;
};

} // namespace Velmora
