#pragma once

#include "base/DateTime.h"

#include <QString>

#include <optional>

namespace Velmora {

struct Country;

/// Where and when, as press captions begin: "PARIS, FRANCE - JULY 14, 2019: Fireworks over the river".
struct Dateline {
    QString City;
    /// None when the place isn't known.
    const Velmora::Country* Country = nullptr;
    std::optional<DateTime> Date;
    /// Whether the text itself had the day and the year, and nobody can take the day for the month.
    bool DateIsCertain = false;
    /// What follows.
    QString Caption;

    /// None for a text without a dateline, or with several. Where neither the country nor the date is understood, it
    /// was none.
    static std::optional<Dateline> Parse(const QString& text);
};

} // namespace Velmora
