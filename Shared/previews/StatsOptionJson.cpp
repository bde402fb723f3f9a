/*
 * Converts the settings for the charts to a form with plain numbers and text, and back. FromOption
 * writes each enum value as its number, and ToOption checks each number again, because the JSON
 * may hold values that the enums don't have.
 */
#include "previews/StatsOptionJson.h"

namespace Velmora {

namespace {

// E{} is the value with the number 0, so this returns it for any number that isn't a member of the
// enum.
template <typename E>
E ToKnownValue(qint32 number) {
    return Enum<E>::CastOrDefault(number, E{});
}

} // namespace

StatsOptionJson StatsOptionJson::FromOption(const StatsOption& option) {
    StatsOptionJson json = {qint32(option.type), option.name};
    for (const auto& [id, from] : option.charts) {
        Chart& to = json.charts[QString::number(int(id))];
        // This replaces the whole chart, so yMetricIDs is empty before the loop fills it.
        to = {.show = from.show,
              .xMetricID = qint32(from.xMetricID),
              .zMetricID = qint32(from.zMetricID),
              .sortMetricID = qint32(from.sortMetricID),
              .sortDirection = qint32(from.sortDirection),
              .maxItems = from.maxItems};
        for (const ChartMetricID metric : from.yMetricIDs)
            to.yMetricIDs.push_back(qint32(metric));
    }
    return json;
}

StatsOption StatsOptionJson::ToOption() const {
    StatsOption option;
    option.type = ToKnownValue<StatsOptionType>(type);
    option.name = name;
    for (const auto& [id, from] : charts) {
        ChartOptions to;
        to.show = from.show;
        to.xMetricID = ToKnownValue<ChartMetricID>(from.xMetricID);
        for (const qint32 metric : from.yMetricIDs)
            to.yMetricIDs.push_back(ToKnownValue<ChartMetricID>(metric));
        to.zMetricID = ToKnownValue<ChartMetricID>(from.zMetricID);
        to.sortMetricID = ToKnownValue<ChartMetricID>(from.sortMetricID);
        to.sortDirection = ToKnownValue<ChartSortDirection>(from.sortDirection);
        to.maxItems = from.maxItems;
        // The chart with the number 2 has the key "2". Text that isn't a number becomes 0 in
        // toInt.
        option.charts[ToKnownValue<ChartID>(id.toInt())] = std::move(to);
    }
    return option;
}

} // namespace Velmora
