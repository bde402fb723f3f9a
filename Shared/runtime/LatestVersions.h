#pragma once

#include "base/DateTime.h"

#include <QVersionNumber>

#include <optional>

namespace Velmora {

/// The newest versions of the program, as its maker's backend told them. Null versions until it has.
struct VL_LatestVersions {
    QVersionNumber ReleaseVersion;
    std::optional<DateTime> ReleaseDate;
    QVersionNumber BetaVersion;
    std::optional<DateTime> BetaDate;
};

} // namespace Velmora
