#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// A filter for the two lists of the upload page: assets in the upload queue, and assets that aren't queued yet.
/// `filter.AssetPredicate = FindAsset(FindAsset::Queue);`
class FindAsset {
public:
    enum EnumWhat { Queue = 0, NotYetQueued = 1 };

    explicit FindAsset(EnumWhat list) : list_(list) {}

    bool operator()(const Asset& asset) const {
        return list_ == Queue ? asset.MayAppearInUploadQueueList() : asset.MayAppearInUploadNewList();
    }

private:
    EnumWhat list_;
};

} // namespace Velmora
