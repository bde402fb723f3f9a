#pragma once

#include "base/DateTime.h"

#include <QString>

#include <optional>
#include <variant>

namespace Velmora {

struct Country;

/// The value of any metadata field, for code that gets the FieldDef of the field at run time. A field always uses the
/// same type.
using FieldValue = std::variant<QString, qint32, bool, std::optional<DateTime>, const Country*>;

} // namespace Velmora
