/*
 * Counts the assets for the page of uploads in one pass over the catalogue. Each asset adds to its
 * status and, if it has an upload date, to its month; only active assets go on to the other
 * counts. Names are gathered in NamedCounter and sorted after the pass.
 */
#include "previews/UploadCounts.h"

#include "catalogue/Asset.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

// The groups stand in the order in which their names first appeared. The hash stores positions,
// not pointers, because the vector moves its elements when it grows.
class NamedCounter {
public:
    void Count(const QString& name, AssetType type) {
        auto index = indexes_.constFind(name);
        if (index == indexes_.cend()) {
            index = indexes_.insert(name, groups_.size());
            groups_.emplace_back(name, CountsPerType());
        }
        groups_[*index].second.IncrementForType(type);
    }

    UploadCounts::NamedCounts TakeSortedGroups(bool largestFirst) && {
        // False sorts before true, so the empty name comes first. Totals are negated to put large
        // ones first: 40 and 7 become -40 and -7. Groups with equal keys keep their order of first
        // appearance.
        std::ranges::stable_sort(groups_, {}, [&](const auto& group) {
            return std::pair(!group.first.isEmpty(), largestFirst ? -group.second.Total : 0);
        });
        return std::move(groups_);
    }

private:
    QHash<QString, size_t> indexes_;
    UploadCounts::NamedCounts groups_;
};

} // namespace

void CountsPerType::IncrementForType(AssetType type) {
    // An unknown type raises only the total, so the sum of ByType can be less than Total.
    if (const auto found = std::ranges::find(Types, type); found != Types.end())
        ++ByType[size_t(found - Types.begin())];
    ++Total;
}

CountsPerType& CountsPerType::operator+=(const CountsPerType& other) {
    std::ranges::transform(ByType, other.ByType, ByType.begin(), std::plus());
    Total += other.Total;
    Active += other.Active;
    return *this;
}

UploadCounts::UploadCounts(const RecordTable<AssetFields>& assets) {
    NamedCounter collections, artists, countries;
    assets.ForEach([&](const auto& fields) {
        const Asset asset(fields);
        const AssetType type = asset.Type();
        const bool isActive = asset.Status() == AssetStatus::Active;
        if (const auto uploaded = asset.UploadedAt()) {
            CountsPerType& month = Months[Util::MonthsSince2000(*uploaded)];
            month.IncrementForType(type);
            month.Active += isActive;
        }
        Statuses[asset.Status()].IncrementForType(type);
        if (!isActive)
            return;
        LumbreCollections[asset.LumbreCollection()].IncrementForType(type);
        collections.Count(asset.CollectionCode(), type);
        countries.Count(asset.ShootCountryName(), type);
        if (asset.PublishedLUMBRE())
            OnLumbre.IncrementForType(type);
        if (asset.PublishedQUARRIN())
            OnQuarrin.IncrementForType(type);
        if (asset.PublishedValid() && (asset.PublishedLUMBRE() || asset.PublishedQUARRIN()))
            artists.Count(asset.ArtistName(), type);
    });
    // Adds the months without uploads: with uploads only in months 290 and 293, 291 and 292 get
    // zero counts. The check is needed because an empty map has no first or last element.
    if (!Months.empty())
        for (int month = Months.begin()->first; month < Months.rbegin()->first; ++month)
            Months.try_emplace(month);
    QuarrinCollections = std::move(collections).TakeSortedGroups(false);
    Artists = std::move(artists).TakeSortedGroups(false);
    Countries = std::move(countries).TakeSortedGroups(true);
}

} // namespace Velmora
