#pragma once

#include "submission/Batch.h"

namespace Velmora {

/// Finds out what a sync changes in a batch. Create this object from the stored batch, or from null if the batch is
/// new. Then apply the portal's answer to a copy and pass it to SetNewAndHasChanged.
class BatchChanges {
public:
    explicit BatchChanges(const std::shared_ptr<Batch>& before);

    /// Returns true if the sync has to store the updated batch, mention it in the history and get its assets.
    bool SetNewAndHasChanged(const Batch& now);

    /// Returns a text for the history that describes the changes. Call SetNewAndHasChanged first.
    QString WhatHasChanged() const;

private:
    std::shared_ptr<const BatchFields> before_;
    std::shared_ptr<const BatchFields> now_;
    int localAssetsBefore_ = 0;
};

} // namespace Velmora
