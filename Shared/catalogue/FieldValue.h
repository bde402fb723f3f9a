#pragma once

#include "base/DateTime.h"

#include <QString>

#include <optional>
#include <variant>

namespace Velmora {

struct Country;

/// The value of a metadata field that is chosen at run time. Which kind a field has never changes.
using FieldValue = std::variant<QString, qint32, bool, std::optional<DateTime>, const Country*>;

} // namespace Velmora
