#pragma once

#include "base/DateTime.h"

#include <QString>

#include <optional>

namespace Velmora {

struct Country;

/// The place and date at the beginning of a press caption: "PARIS, FRANCE - JULY 14, 2019: Fireworks over the river".
struct Dateline {
    QString City;
    /// Null if the text names no known country.
    const Velmora::Country* Country = nullptr;
    std::optional<DateTime> Date;
    /// True if the text has a day and a year, and can't mean another date. "07/08/2019" is uncertain: it may be in July
    /// or in August.
    bool DateIsCertain = false;
    /// The text after the dateline.
    QString Caption;

    /// Reads the dateline at the beginning of the text. Returns nullopt if the text has no dateline or several, or if
    /// neither the country nor the date is understood.
    static std::optional<Dateline> Parse(const QString& text);
};

} // namespace Velmora
