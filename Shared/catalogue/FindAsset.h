#pragma once

#include "catalogue/Asset.h"

namespace Velmora {

/// Tells the two lists of the upload pane apart, which show the same catalogue:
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
