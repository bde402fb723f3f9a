#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// Describes for the history what a sync has changed in an asset. Create the object before the change.
class AssetChanges {
public:
    /// Null for an asset that the catalogue doesn't have yet.
    explicit AssetChanges(const std::shared_ptr<Asset>& before);

    /// Returns the differences between the asset before the sync and `now`. Empty if there are none.
    QString WhatHasChanged(const Asset& now) const;

private:
    std::optional<Asset> before_;
};

} // namespace Velmora
