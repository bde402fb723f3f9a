/*
 * Turns a year's activity records into chart data. The constructor collects the counts, extends
 * them to 31 December by linear regression, and passes the current and the projected count to
 * GetApplicableTargets, which shortens the list from GetTargets. Counts are treated as running
 * totals, so the last entry gives the current one.
 */
#include "previews/YearChart.h"

#include "previews/ChartPage.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Roles.h"

#include <cmath>

namespace Velmora {

namespace {

// Within a media type, thresholds must ascend, because GetApplicableTargets cuts the list at the
// first one that is too high.
constexpr struct {
    MediaType type;
    int level;
    int threshold;
} TargetLevels[] = {
    {MediaType::Photo, 1, 0},
    {MediaType::Photo, 2, 1'000},
    {MediaType::Photo, 3, 10'700},
    {MediaType::Photo, 4, 43'500},
    {MediaType::Photo, 5, 648'650},
    {MediaType::Illustration, 2, 0},
    {MediaType::Illustration, 3, 9'100},
    {MediaType::Illustration, 4, 32'800},
    {MediaType::Illustration, 5, 216'200},
    {MediaType::Video, 1, 0},
    {MediaType::Video, 2, 400},
    {MediaType::Video, 3, 2'500},
    {MediaType::Video, 4, 5'800},
    {MediaType::Video, 5, 43'500},
};

} // namespace

YearChart::YearChart(const std::vector<ActivityFields>& entries, const DateTime& date, MediaType type,
                     const Roles& roles)
    : year(date.Year()), today(ChartPage::DateToJSON(date)) {
    std::vector<double> days, counts;
    const auto add = [&](const DateTime& day, int count) {
        actual.push_back({ChartPage::DateToJSON(day), count});
        days.push_back(day.Date().dayOfYear());
        counts.push_back(count);
    };
    // Anchors the regression at zero, and keeps actual.back() valid if there are no entries.
    add(DateTime(year, 1, 1), 0);
    for (const ActivityFields& entry : entries)
        add(entry.Date, GetDownloadCount(entry, type));

    const int current = actual.back().count;
    int projected = 0;
    // Needs two entries besides the starting point. With 20 on 11 January and 40 on 21 January,
    // the slope is 2 and 344 days remain in a 365-day year: 40 + 688 = 728.
    if (actual.size() >= 3) {
        projection.push_back(actual.back());
        const DateTime end(year, 12, 31);
        const double expectedGrowth =
            Util::LinearRegression(days, counts).Slope * (end.Date().dayOfYear() - days.back());
        // Converting an out-of-range double to int is undefined. If the test fails, also for NaN,
        // projected stays 0.
        if (const double sum = current + std::trunc(expectedGrowth);
            sum >= 0 && sum <= std::numeric_limits<int>::max()) {
            projected = int(sum);
            projection.push_back({ChartPage::DateToJSON(end), projected});
        }
    }

    const auto applicable = GetApplicableTargets(GetTargets(type, roles), current, projected);
    if (!applicable.empty())
        maxY = std::max({current, applicable.back().Threshold, projected, 10});
    if (DateTime::Now().Year() == TargetYear)
        targets = applicable;
}

int YearChart::GetDownloadCount(const ActivityFields& entry, MediaType type) {
    return type == MediaType::Photo          ? entry.ImageDownloads
           : type == MediaType::Illustration ? entry.IllustrationDownloads
           : type == MediaType::Video        ? entry.VideoDownloads
                                             : 0;
}

std::vector<YearChart::Target> YearChart::GetTargets(MediaType type, const Roles& roles) {
    std::vector<Target> all;
    if (roles.UserIsExclusiveToLumbre(type)) {
        for (const auto& level : TargetLevels)
            if (level.type == type)
                all.push_back({Env::rsc(Phrase::TargetLevel, level.level), level.threshold});
    } else if (roles.UserIsNonExclusiveToLumbre(type)) {
        all.push_back({Env::rsc(Phrase::NonExclusive), 0});
    }
    return all;
}

// For photos with current = 1'500 and projected = 12'000, the first search stops at 10'700 and the
// second at 43'500, so levels 1 to 3 remain.
std::vector<YearChart::Target> YearChart::GetApplicableTargets(std::vector<Target> targets, int current,
                                                               int projected) {
    auto end = std::ranges::find_if(targets, [&](const Target& target) { return target.Threshold > current; });
    // The second search starts behind the next target, so that one stays even if the projection is
    // lower.
    if (end != targets.end())
        end = std::find_if(end + 1, targets.end(), [&](const Target& target) { return target.Threshold > projected; });
    targets.erase(end, targets.end());
    return targets;
}

} // namespace Velmora
