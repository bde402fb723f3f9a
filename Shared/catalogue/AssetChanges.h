#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// Describes for the history what a sync has changed in an asset. Create the object before the change.
class AssetChanges {
public:
    /// `before` is null if the catalogue doesn't have the asset yet.
    explicit AssetChanges(const std::shared_ptr<Asset>& before);

    /// Returns how the status, the title, the description and the number of keywords have changed. Empty if they
    /// haven't.
    QString WhatHasChanged(const Asset& now) const;

private:
    std::optional<Asset> before_;
};

} // namespace Velmora
