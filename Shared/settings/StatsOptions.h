#pragma once

#include "runtime/Enum.h"
#include "store/Records.h"

#include <map>

namespace Velmora {

/// The charts of a preset. The chart page knows them by the same numbers.
enum class ChartID {
    None = 0,
    DownloadsOverTime = 1,
    RoyaltiesStacked = 2,
    SeveralLines = 3,
    BestValues = 4,
    Countries = 5,
    AssetTypes = 6,
    CountriesPie = 7,
    Collections = 8,
    RoyaltyRates = 9,
    BestAssets = 10,
    AssetTable = 11,
    WorldMap = 12,
};

template <>
inline constexpr auto EnumMembers<ChartID> = EnumTable<ChartID>({
    {ChartID::None, u"None"},
    {ChartID::DownloadsOverTime, u"DownloadsOverTime"},
    {ChartID::RoyaltiesStacked, u"RoyaltiesStacked"},
    {ChartID::SeveralLines, u"SeveralLines"},
    {ChartID::BestValues, u"BestValues"},
    {ChartID::Countries, u"Countries"},
    {ChartID::AssetTypes, u"AssetTypes"},
    {ChartID::CountriesPie, u"CountriesPie"},
    {ChartID::Collections, u"Collections"},
    {ChartID::RoyaltyRates, u"RoyaltyRates"},
    {ChartID::BestAssets, u"BestAssets"},
    {ChartID::AssetTable, u"AssetTable"},
    {ChartID::WorldMap, u"WorldMap"},
});

/// What a chart measures, groups by or sorts by.
enum class ChartMetricID {
    None = 0,
    PayoutMonth = 2,
    MapPlace = 3,
    SalesMonth = 5,
    Asset = 11,
    CountryOrState = 12,
    Collection = 14,
    AssetType = 15,
    RoyaltyRate = 17,
    UploadDate = 19,
    Release = 21,
    Royalties = 23,
    Downloads = 24,
    RoyaltyPerDownload = 25,
    Thumbnail = 26,
    FirstY = 27,
    X = 28,
};

template <>
inline constexpr auto EnumMembers<ChartMetricID> = EnumTable<ChartMetricID>({
    {ChartMetricID::None, u"None"},
    {ChartMetricID::PayoutMonth, u"PayoutMonth"},
    {ChartMetricID::MapPlace, u"MapPlace"},
    {ChartMetricID::SalesMonth, u"SalesMonth"},
    {ChartMetricID::Asset, u"Asset"},
    {ChartMetricID::CountryOrState, u"CountryOrState"},
    {ChartMetricID::Collection, u"Collection"},
    {ChartMetricID::AssetType, u"AssetType"},
    {ChartMetricID::RoyaltyRate, u"RoyaltyRate"},
    {ChartMetricID::UploadDate, u"UploadDate"},
    {ChartMetricID::Release, u"Release"},
    {ChartMetricID::Royalties, u"Royalties"},
    {ChartMetricID::Downloads, u"Downloads"},
    {ChartMetricID::RoyaltyPerDownload, u"RoyaltyPerDownload"},
    {ChartMetricID::Thumbnail, u"Thumbnail"},
    {ChartMetricID::FirstY, u"FirstY"},
    {ChartMetricID::X, u"X"},
});

enum class ChartSortDirection { Rising = 0, Falling = 1 };

template <>
inline constexpr auto EnumMembers<ChartSortDirection> = EnumTable<ChartSortDirection>({
    {ChartSortDirection::Rising, u"Rising"},
    {ChartSortDirection::Falling, u"Falling"},
});

enum class StatsOptionType { Standard = 0 };

template <>
inline constexpr auto EnumMembers<StatsOptionType> = EnumTable<StatsOptionType>({
    {StatsOptionType::Standard, u"Standard"},
});

/// What one chart shows. The members of this and the next struct are named as the chart page names them.
struct ChartOptions : PersistableObject {
    bool show = false;
    ChartMetricID xMetricID = ChartMetricID::None;
    std::vector<ChartMetricID> yMetricIDs = {};
    ChartMetricID zMetricID = ChartMetricID::None;
    ChartMetricID sortMetricID = ChartMetricID::None;
    ChartSortDirection sortDirection = ChartSortDirection::Rising;
    /// No limit when negative.
    qint32 maxItems = -1;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ChartOptions&) const = default;
};

/// A named choice of charts.
struct StatsOption : PersistableObject {
    StatsOptionType type = StatsOptionType::Standard;
    QString name = {};
    std::map<ChartID, ChartOptions> charts = {};

    /// Sets all built-in charts to what they show at first; `more` shows two more of them.
    void CreateDefaults(bool showExtraCharts);

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const StatsOption&) const = default;
};

/// The presets of one pane.
struct StatsOptions : PersistableObject {
    std::vector<StatsOption> Presets = {};
    qint32 ActiveIndex = 0;

    /// There must be a preset. Every pane with charts has one.
    const StatsOption& Active() const { return Presets[GetValidActiveIndex()]; }

    StatsOption& Active() { return Presets[GetValidActiveIndex()]; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const StatsOptions&) const = default;

private:
    size_t GetValidActiveIndex() const;
};

} // namespace Velmora
