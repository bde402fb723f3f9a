#pragma once

#include "submission/Batch.h"

namespace Velmora {

/// What the portal changed about a batch. Make one of the stored batch, if there is one, before reading the portal's
/// answer into a copy.
class BatchChanges {
public:
    explicit BatchChanges(const std::shared_ptr<Batch>& before);

    /// Whether the batch as it is now is worth storing and telling.
    bool SetNewAndHasChanged(const Batch& now);

    /// For the job history.
    QString WhatHasChanged() const;

private:
    std::shared_ptr<const BatchFields> before_;
    std::shared_ptr<const BatchFields> now_;
    int localAssetsBefore_ = 0;
};

} // namespace Velmora
