#pragma once

#include "catalogue/AssetFields.h"
#include "store/RecordTable.h"

#include <map>

namespace Velmora {

/// The number of assets of each type.
struct CountsPerType {
    /// The asset types, in the order in which the tables on the page of uploads have columns for them.
    static constexpr std::array Types = {AssetType::Photo, AssetType::Illustration, AssetType::Video,
                                         AssetType::EditorialPhoto, AssetType::EditorialVideo};

    std::array<int, Types.size()> ByType = {};
    /// Includes assets of an unknown type.
    int Total = 0;
    /// How many of these assets are active. Only set for the counts in UploadCounts::Months.
    int Active = 0;

    void IncrementForType(AssetType type);
    CountsPerType& operator+=(const CountsPerType& other);
};

/// All numbers on the page of uploads. The constructor goes through the catalogue once. Any thread may call it.
struct UploadCounts {
    /// The number of assets for each artist, collection or country, with its name. Assets without an artist, collection
    /// or country come first, under an empty name.
    using NamedCounts = std::vector<std::pair<QString, CountsPerType>>;

    explicit UploadCounts(const RecordTable<AssetFields>& assets);

    /// The uploads of each month, from the first upload to the last. The key is Util::MonthsSince2000.
    std::map<int, CountsPerType> Months;
    std::map<AssetStatus, CountsPerType> Statuses;

    // The following members count only active assets.

    std::map<AssetLumbreCollection, CountsPerType> LumbreCollections;
    /// Contains the codes of the collections, such as "ATL", instead of their names.
    NamedCounts QuarrinCollections;
    CountsPerType OnLumbre;
    CountsPerType OnQuarrin;
    NamedCounts Artists;
    /// Countries with the most assets come first, after the assets without a country.
    NamedCounts Countries;
};

} // namespace Velmora
