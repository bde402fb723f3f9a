#pragma once

#include "runtime/Enum.h"
#include "store/Records.h"

#include <map>

namespace Velmora {

/// The charts that show sales statistics. Don't change the numbers: the script that draws the charts (kinds.js) uses
/// them, too, and settings files contain them.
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

/// The values that a chart can show, group by or sort by.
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

/// The settings of one chart. The members of ChartOptions and StatsOption have the names that the HTML page with the
/// charts uses.
struct ChartOptions : PersistableObject {
    bool show = false;
    ChartMetricID xMetricID = ChartMetricID::None;
    std::vector<ChartMetricID> yMetricIDs = {};
    ChartMetricID zMetricID = ChartMetricID::None;
    ChartMetricID sortMetricID = ChartMetricID::None;
    ChartSortDirection sortDirection = ChartSortDirection::Rising;
    /// The maximum number of bars or rows. There is no limit if it is negative.
    qint32 maxItems = -1;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ChartOptions&) const = default;
};

/// A preset: named settings for all charts. So far, each pane has only one preset. It stores what the user has last
/// chosen.
struct StatsOption : PersistableObject {
    StatsOptionType type = StatsOptionType::Standard;
    QString name = {};
    std::map<ChartID, ChartOptions> charts = {};

    /// Sets all charts to their defaults. With `showExtraCharts`, two more of them are visible.
    void CreateDefaults(bool showExtraCharts);

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const StatsOption&) const = default;
};

/// The settings of the sales charts in one pane of the main window. Each preset has settings for all charts.
struct StatsOptions : PersistableObject {
    std::vector<StatsOption> Presets = {};
    qint32 ActiveIndex = 0;

    /// Returns the chosen preset. Only call this for a pane with charts, because other panes have no presets.
    const StatsOption& Active() const { return Presets[GetActivePresetIndex()]; }

    StatsOption& Active() { return Presets[GetActivePresetIndex()]; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const StatsOptions&) const = default;

private:
    size_t GetActivePresetIndex() const;
};

} // namespace Velmora
