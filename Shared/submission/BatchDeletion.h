#pragma once

#include "base/Task.h"

#include <QUuid>

#include <vector>

namespace Velmora {

/// Deletes these batches with their assets. This is faster than calling Batch::Delete for each batch, because the
/// reviews are searched only once. A batch stays if one of its assets is being uploaded or moved to another batch.
Task<> DeleteBatches(std::vector<QUuid> ids);

} // namespace Velmora
