#pragma once

#include "base/DateTime.h"

#include <QDateTime>

#include <optional>

/// Converts between QDateTime, which Qt's controls use, and DateTime, which the rest of the program uses.
namespace Velmora::NSDateExtensions {

/// Returns the date in local time, or nothing if it is invalid. A date outside the years 1 to 9999 also returns
/// nothing, and is reported to the backend.
std::optional<DateTime> ToDateTime(const QDateTime& date);

/// Returns the date in local time. If its kind is Unspecified, it is local time already.
QDateTime ToNSDate(const DateTime& value);

} // namespace Velmora::NSDateExtensions
