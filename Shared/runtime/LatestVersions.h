#pragma once

#include "base/DateTime.h"

#include <QVersionNumber>

#include <optional>

namespace Velmora {

/// The newest versions of the program, according to our backend. They are null until the backend has answered.
struct VL_LatestVersions {
    QVersionNumber ReleaseVersion;
    std::optional<DateTime> ReleaseDate;
    QVersionNumber BetaVersion;
    std::optional<DateTime> BetaDate;
};

} // namespace Velmora
