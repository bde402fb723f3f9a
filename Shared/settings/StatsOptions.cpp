/*
 * Saves and restores chart settings at three nested levels: the presets of a pane, the charts of a
 * preset and the options of a chart. Each level handles its own fields and hands the level below
 * to the shared persist functions, so both methods of a pair must keep the same fields in the same
 * order. A preset's defaults come from a table. The active index is stored as it is and only
 * brought into range when it is used.
 */
#include "settings/StatsOptions.h"

namespace Velmora {

void ChartOptions::PersistData(BinaryWriter& to) const {
    to.WriteBool(show);
    to.WriteEnum(xMetricID);
    to.WriteInt32(qint32(yMetricIDs.size()));
    for (const ChartMetricID metric : yMetricIDs)
        to.WriteEnum(metric);
    to.WriteEnum(zMetricID);
    to.WriteEnum(sortMetricID);
    to.WriteEnum(sortDirection);
    to.WriteInt32(maxItems);
}

bool ChartOptions::UnpersistData(BinaryReader& from) {
    // A number that isn't a known metric becomes None, and reading goes on with the next field.
    const auto readMetric = [&] { return Enum<ChartMetricID>::CastOrDefault(from.ReadInt32(), ChartMetricID::None); };
    // Before minor version 15, nothing is read, and the chart keeps the values that it has.
    if (from.MinorVersion() < 15)
        return true;
    show = from.ReadBool();
    xMetricID = readMetric();
    yMetricIDs.clear();
    for (qint32 count = from.ReadCount(4); count > 0; --count)
        yMetricIDs.push_back(readMetric());
    zMetricID = readMetric();
    sortMetricID = readMetric();
    sortDirection = Enum<ChartSortDirection>::CastOrDefault(from.ReadInt32(), ChartSortDirection::Rising);
    maxItems = from.ReadInt32();
    return true;
}

void StatsOption::CreateDefaults(bool showExtraCharts) {
    using enum ChartMetricID;
    constexpr auto Rising = ChartSortDirection::Rising;
    constexpr auto Falling = ChartSortDirection::Falling;

    static const struct {
        ChartID id;
        bool show;
        ChartMetricID x;
        std::vector<ChartMetricID> y;
        ChartMetricID z;
        ChartMetricID sort;
        ChartSortDirection direction;
        qint32 maxItems;
    } BuiltIn[] = {
        {ChartID::DownloadsOverTime, true, SalesMonth, {Downloads}, {}, X, Rising, -1},
        {ChartID::RoyaltiesStacked, false, SalesMonth, {Royalties}, AssetType, X, Rising, -1},
        {ChartID::SeveralLines, true, SalesMonth, {Royalties, Downloads, RoyaltyPerDownload}, {}, X, Rising, -1},
        {ChartID::BestValues, true, SalesMonth, {Royalties}, {}, FirstY, Falling, 50},
        {ChartID::Countries, false, CountryOrState, {Royalties}, {}, FirstY, Falling, 50},
        {ChartID::AssetTypes, true, AssetType, {Royalties}, {}, FirstY, Falling, 10},
        {ChartID::CountriesPie, false, CountryOrState, {Royalties}, {}, FirstY, Falling, 10},
        {ChartID::Collections, false, Collection, {Royalties}, {}, FirstY, Falling, 10},
        {ChartID::RoyaltyRates, false, RoyaltyRate, {Royalties}, {}, {}, Rising, -1},
        {ChartID::BestAssets, false, Asset, {Royalties, Downloads}, {}, Royalties, Falling, 25},
        {ChartID::AssetTable,
         false,
         Asset,
         {Thumbnail, Asset, UploadDate, AssetType, Release, RoyaltyPerDownload, Royalties, Downloads},
         {},
         Royalties,
         Falling,
         25},
        {ChartID::WorldMap, true, MapPlace, {Royalties}, {}, {}, Rising, -1},
    };

    // The values follow the order of the members in ChartOptions, after an empty initializer for
    // the base class. Several members have the same type, so the compiler wouldn't notice if two
    // of them were swapped.
    for (const auto& [id, show, x, y, z, sort, direction, maxItems] : BuiltIn)
        charts[id] = {{}, show, x, y, z, sort, direction, maxItems};
    // This has to come after the loop, which sets both charts to hidden.
    if (showExtraCharts)
        charts[ChartID::CountriesPie].show = charts[ChartID::BestAssets].show = true;
}

void StatsOption::PersistData(BinaryWriter& to) const {
    to.WriteEnum(type);
    to.WriteString(name);
    to.WriteInt32(qint32(charts.size()));
    for (const auto& [id, chart] : charts) {
        to.WriteEnum(id);
        Persist(to, chart);
    }
}

bool StatsOption::UnpersistData(BinaryReader& from) {
    if (from.MinorVersion() < 15)
        return true;
    type = Enum<StatsOptionType>::CastOrDefault(from.ReadInt32(), StatsOptionType::Standard);
    name = from.ReadString();
    charts.clear();
    for (qint32 count = from.ReadCount(8); count > 0; --count) {
        const auto id = Enum<ChartID>::CastOrDefault(from.ReadInt32(), ChartID::None);
        // A chart with an unknown ID is read, too, to get to the next one. All of these share the
        // key None, so the last one replaces the others.
        ChartOptions chart;
        Unpersist(from, chart);
        charts[id] = std::move(chart);
    }
    return true;
}

// With 3 presets, an ActiveIndex of 7 gives 2, and -1 gives 0. There must be at least one preset,
// because std::clamp doesn't allow an upper limit of -1 with a lower limit of 0.
size_t StatsOptions::GetActivePresetIndex() const {
    return size_t(std::clamp<qsizetype>(ActiveIndex, 0, qsizetype(Presets.size()) - 1));
}

void StatsOptions::PersistData(BinaryWriter& to) const {
    PersistCollection(to, Presets);
    to.WriteInt32(ActiveIndex);
}

bool StatsOptions::UnpersistData(BinaryReader& from) {
    Presets = UnpersistList<StatsOption>(from);
    ActiveIndex = from.ReadInt32();
    return true;
}

} // namespace Velmora
