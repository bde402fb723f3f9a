#pragma once

#include "base/DateTime.h"

#include <QDateTime>

#include <optional>

/// Between the dates of Qt's controls and those of the core.
namespace Velmora::NSDateExtensions {

/// In local time. None for a date that isn't set, and, after a report, for one outside the years 1 to 9999.
std::optional<DateTime> ToDateTime(const QDateTime& date);

/// In local time. A value of no kind is that already.
QDateTime ToNSDate(const DateTime& value);

} // namespace Velmora::NSDateExtensions
