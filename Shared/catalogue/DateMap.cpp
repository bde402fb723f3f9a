#include "catalogue/DateMap.h"

#include <algorithm>

namespace Velmora {

namespace {

struct KnownDay {
    qint32 day;
    qint32 firstID;
};

/// Days for which the first ID that Lumbre gave out is known. `day` counts from 2000-01-01. Between two of these days,
/// assume that Lumbre gave out the same number of IDs each day.
constexpr KnownDay KnownDays[] = {
    {920, 0},         {921, 41794},      {1096, 67449},     {1461, 153103},    {1827, 387468},
    {2192, 1157383},  {2557, 2649120},   {2922, 5005037},   {3288, 8141606},   {3653, 11568958},
    {4018, 15250265}, {4383, 18807346},  {4749, 22705104},  {5114, 32472750},  {5479, 54947988},
    {5844, 82316272}, {6210, 113336320}, {6265, 130365736}, {6266, 132048616}, {6267, 133864104},
};

/// Periods in which Lumbre got no uploads: the first day, and the day after the last one.
constexpr std::pair<qint32, qint32> PeriodsWithoutUploads[] = {
    {922, 926}, {928, 934}, {1222, 1239}, {1250, 1255}, {2289, 2290}, {2450, 2451}, {3751, 3753},
};

/// True if Lumbre got uploads on the day before. The first ID of this day is then higher than that of the day before.
bool HadUploadsOnDayBefore(qint32 day) {
    return std::ranges::none_of(PeriodsWithoutUploads,
                                [day](const auto& period) { return period.first < day && day <= period.second; });
}

std::vector<qint32> MakeFirstIDs() {
    std::vector<qint32> ids(size_t(KnownDays[0].day + 1), 0);
    for (size_t i = 1; i < std::size(KnownDays); ++i) {
        const auto [day, id] = KnownDays[i - 1];
        const auto [nextDay, nextID] = KnownDays[i];
        qint32 uploadDayCount = 0;
        for (qint32 currentDay = day + 1; currentDay <= nextDay; ++currentDay)
            uploadDayCount += HadUploadsOnDayBefore(currentDay);
        qint64 uploadDaysSoFar = 0;
        for (qint32 currentDay = day + 1; currentDay <= nextDay; ++currentDay) {
            uploadDaysSoFar += HadUploadsOnDayBefore(currentDay);
            ids.push_back(qint32(id + (nextID - id) * uploadDaysSoFar / uploadDayCount));
        }
    }
    return ids;
}

} // namespace

const std::vector<qint32>& DateMap::FirstIDs() {
    static const std::vector<qint32> ids = MakeFirstIDs();
    return ids;
}

std::optional<DateTime> DateMap::GetUploadDay(qint64 lumbreID) {
    const auto& ids = FirstIDs();
    const auto next = std::ranges::upper_bound(ids, lumbreID);
    // From the last known ID on, the day is unknown: the asset may have been uploaded on the last day of the table or
    // later.
    if (lumbreID < 0 || next == ids.end())
        return {};
    return DateTime(2000, 1, 1).AddDays(double(next - ids.begin() - 1));
}

} // namespace Velmora
