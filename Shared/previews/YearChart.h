#pragma once

#include "agency/Activities.h"
#include "catalogue/AssetEnums.h"

namespace Velmora {

struct Roles;

/// The data of a chart that shows the downloads of one media type in a year, a projection up to the end of the year,
/// and the download targets.
struct YearChart {
    /// The program knows only the download targets of 2022. In any other year, charts show no targets.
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

    /// Creates the chart for the year of `date`. `entries` must belong to this year and be sorted by date.
    YearChart(const std::vector<ActivityFields>& entries, const DateTime& date, MediaType type, const Roles& roles);

    static int GetDownloadCount(const ActivityFields& entry, MediaType type);
    static std::vector<Target> GetTargets(MediaType type, const Roles& roles);

    /// Returns the targets that are already reached, the next one, and all others that the projection reaches.
    static std::vector<Target> GetApplicableTargets(std::vector<Target> targets, int current, int projected);

    // trends.js reads the following members by their names.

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
