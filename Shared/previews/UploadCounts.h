#pragma once

#include "catalogue/AssetFields.h"
#include "store/RecordTable.h"

#include <map>

namespace Velmora {

struct CountsPerType {
    /// In the order of the columns.
    static constexpr std::array Types = {AssetType::Photo, AssetType::Illustration, AssetType::Video,
                                         AssetType::EditorialPhoto, AssetType::EditorialVideo};

    std::array<int, Types.size()> ByType = {};
    /// Also those of no known type.
    int Total = 0;
    /// Counted for months alone.
    int Active = 0;

    void IncrementForType(AssetType type);
    CountsPerType& operator+=(const CountsPerType& other);
};

/// All that the page of uploads counts, from one walk through the catalogue. Any thread may make it.
struct UploadCounts {
    /// The group without a name first, then the others as they were met.
    using NamedCounts = std::vector<std::pair<QString, CountsPerType>>;

    explicit UploadCounts(const RecordTable<AssetFields>& assets);

    /// By Util::MonthsSince2000, with every month from the first upload to the last.
    std::map<int, CountsPerType> Months;
    std::map<AssetStatus, CountsPerType> Statuses;

    // Of active assets.

    std::map<AssetLumbreCollection, CountsPerType> LumbreCollections;
    /// By their codes.
    NamedCounts QuarrinCollections;
    CountsPerType OnLumbre;
    CountsPerType OnQuarrin;
    NamedCounts Artists;
    /// Those with the most assets first.
    NamedCounts Countries;
};

} // namespace Velmora
