#pragma once

#include "base/Task.h"

#include <QUuid>

#include <vector>

namespace Velmora {

/// Batch::Delete for any number: their assets are looked up in the reviews, and their pictures deleted, in one go.
Task<> DeleteBatches(std::vector<QUuid> ids);

} // namespace Velmora
