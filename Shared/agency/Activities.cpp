/*
 * Keeps counts of downloads, views and interactions by day, and stores and selects them.
 * RegisterNewEntry gets the downloads from its caller, sums the views and interactions over
 * Dbs::Assets() and hands the finished entry to the collection. GetForYear picks the entries of a
 * year and relies on MoreDownloadsThan to drop an outdated first one. Saving, loading and
 * Difference all walk the table Counts.
 */
#include "agency/Activities.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"

namespace Velmora {

namespace {

using Fields = ActivityFields;

// The order here is the order of the numbers in the file. Moving an entry would load existing
// files into the wrong fields, and adding one would make UnpersistData read more numbers than
// those files contain.
constexpr qint32 Fields::* Counts[] = {
    &Fields::ImageDownloads,        &Fields::ImageViews,        &Fields::ImageInteractions,
    &Fields::IllustrationDownloads, &Fields::IllustrationViews, &Fields::IllustrationInteractions,
    &Fields::VideoDownloads,        &Fields::VideoViews,        &Fields::VideoInteractions,
};

} // namespace

void ActivityFields::PersistData(BinaryWriter& to) const {
    to.WriteDate(Date);
    for (const auto count : Counts)
        to.WriteInt32(this->*count);
}

bool ActivityFields::UnpersistData(BinaryReader& from) {
    Date = from.ReadDate();
    for (const auto count : Counts)
        this->*count = from.ReadInt32();
    return true;
}

bool Activity::IsValidForYear(int year, bool skipSpurious) const {
    return Data().Date.Year() == year && !(skipSpurious && Data().IsSpurious());
}

// One kind with more downloads is enough, so this isn't an ordering: with 5 photos and 0 videos
// against 3 and 9, each day has more than the other.
bool Activity::MoreDownloadsThan(const Activity& other) const {
    return Data().ImageDownloads > other.Data().ImageDownloads
           || Data().IllustrationDownloads > other.Data().IllustrationDownloads
           || Data().VideoDownloads > other.Data().VideoDownloads;
}

std::shared_ptr<Activity> Activity::Difference(const Activity* other) const {
    auto difference = std::make_shared<Activity>();
    if (other)
        difference->Change([&](Fields& f) {
            for (const auto count : Counts)
                f.*count = Data().*count - other->Data().*count;
        });
    return difference;
}

bool Activities::DateExists(const DateTime& date) const {
    return std::any_of(begin(), end(),
                       [&](const Item& activity) { return activity->Data().Date.Date() == date.Date(); });
}

std::vector<Activities::Item> Activities::GetForYear(int year, bool skipSpurious, bool descending) const {
    std::vector<Item> found;
    std::copy_if(begin(), end(), std::back_inserter(found),
                 [&](const Item& activity) { return activity->IsValidForYear(year, skipSpurious); });
    const auto date = [](const Item& activity) { return activity->Data().Date; };
    // The check below compares the two earliest entries, so this must sort by ascending date even
    // if the caller wants the opposite. With 900 photo downloads on 2 January and 4 on 3 January,
    // the first entry goes. A single entry has nothing to be compared with and stays.
    std::ranges::stable_sort(found, {}, date);
    // The agency counts downloads from the beginning of each year. So if the second entry has fewer downloads than the
    // first, the first one still has the numbers of the previous year.
    if (found.size() >= 2 && found[0]->MoreDownloadsThan(*found[1]))
        found.erase(found.begin());
    if (descending)
        std::ranges::stable_sort(found, std::greater(), date);
    return found;
}

void Activities::RegisterNewEntry(const DateTime& date, int imageDownloads, int illustrationDownloads,
                                  int videoDownloads) {
    if (DateExists(date))
        return;
    const auto entry = std::make_shared<Activity>();
    entry->Change([&](Fields& f) {
        f.Date = date;
        f.ImageDownloads = imageDownloads;
        f.IllustrationDownloads = illustrationDownloads;
        f.VideoDownloads = videoDownloads;
        const auto increase = [](qint32& sum, qint64 amount) {
            // Adds in 64 bits and stops at the 32-bit maximum: 2147483640 + 100 gives 2147483647
            // instead of a negative number.
            sum = qint32(std::min<qint64>(sum + amount, std::numeric_limits<qint32>::max()));
        };
        const auto add = [&](const AssetFields& asset, qint32 Fields::* views, qint32 Fields::* interactions) {
            increase(f.*views, asset.Statistics->RecentViews);
            increase(f.*interactions, asset.Statistics->RecentInteractions);
        };
        Dbs::Assets().Values().ForEach([&](const auto& asset) {
            switch (Asset::MediaTypeFromType(asset->Type)) {
            case MediaType::Photo:
                add(*asset, &Fields::ImageViews, &Fields::ImageInteractions);
                break;
            case MediaType::Illustration:
                add(*asset, &Fields::IllustrationViews, &Fields::IllustrationInteractions);
                break;
            case MediaType::Video:
                add(*asset, &Fields::VideoViews, &Fields::VideoInteractions);
                break;
            case MediaType::None:
                break;
            }
        });
    });
    AddOrUpdate(entry);
}

} // namespace Velmora
