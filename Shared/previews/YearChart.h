#pragma once

#include "agency/Activities.h"
#include "catalogue/AssetEnums.h"

namespace Velmora {

struct Roles;

/// The downloads of one kind of media through a year, where they are heading, and the targets on their way.
struct YearChart {
    /// The only year for which the levels of the targets are known.
    static constexpr int TargetYear = 2022;

    struct Target {
        QString Label;
        int Threshold;

        template <class V>
        void Fields(V& v) {
            v("Label", Label)("Threshold", Threshold);
        }
    };

    struct Point {
        std::vector<int> date;
        int count;

        template <class V>
        void Fields(V& v) {
            v("date", date)("count", count);
        }
    };

    /// Of the year of `date`, from its entries in the order of their days.
    YearChart(const std::vector<ActivityFields>& entries, const DateTime& date, MediaType type, const Roles& roles);

    static int GetDownloadCount(const ActivityFields& entry, MediaType type);
    static std::vector<Target> GetTargets(MediaType type, const Roles& roles);

    /// All that are reached, the next one, and those that the projection reaches.
    static std::vector<Target> GetApplicableTargets(std::vector<Target> targets, int current, int projected);

    // As trends.js names them.

    int year;
    std::vector<int> today;
    std::vector<Point> actual;
    std::vector<Point> projection;
    int maxY = 0;
    std::vector<Target> targets;
    int colour = 0;

    template <class V>
    void Fields(V& v) {
        v("year", year)("today", today)("actual", actual)("projection", projection);
        v("maxY", maxY)("targets", targets)("colour", colour);
    }
};

} // namespace Velmora
