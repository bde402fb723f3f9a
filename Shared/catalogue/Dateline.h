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
    /// What follows.
    QString Caption;

    /// None for a text without a dateline, or with several.
    static std::optional<Dateline> Parse(const QString& text);

    /// An English date. Without a year it is the latest such day.
    static std::optional<DateTime> ParseDate(QString text);
};

} // namespace Velmora
