#pragma once

#include "base/DateTime.h"

#include <optional>
#include <vector>

namespace Velmora {

/// Finds the day on which an asset was uploaded to Lumbre, the site of the agency's second brand. Until February 2017,
/// Lumbre gave its assets ascending IDs in the order of their upload.
class DateMap {
public:
    /// Returns the first ID that Lumbre gave out on each day, beginning with 2000-01-01.
    static const std::vector<qint32>& FirstIDs();

    /// Returns the day on which Lumbre gave out this ID. Returns nullopt if the ID is negative or was given out after
    /// February 2017.
    static std::optional<DateTime> GetUploadDay(qint64 lumbreID);
};

} // namespace Velmora
