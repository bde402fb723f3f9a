#pragma once

#include "base/DateTime.h"

#include <optional>
#include <vector>

namespace Velmora {

/// Tells from an asset's number on the second brand's site when it came there. Numbers grew from 2000 to 2017 day by
/// day.
class DateMap {
public:
    /// The first number of each day from 2000-01-01 on.
    static const std::vector<qint32>& FirstIDs();

    /// The day of a number. None for one of a later time, or for none.
    static std::optional<DateTime> GetUploadDay(qint64 lumbreID);
};

} // namespace Velmora
