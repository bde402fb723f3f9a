/*
 * Stores the sample boards and briefs, one record for each row of two fixed tables. Boards draw on
 * the assets that already have a master ID, found through the sample photo they show, so the
 * assets must be stored first. Briefs need no assets. Their IDs are kept in table order, which is
 * how a brief is later matched to the photo that illustrates it. Board dates are fixed, whereas
 * brief dates count from today.
 */
#include "StandIn/SamplePhotos.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "support/SampleCatalogue.h"

namespace Velmora {

namespace {

/// A board with assets that show some of the sample photos. `photoIndexes` are positions in SamplePhoto::All().
struct SampleBoard {
    const char* name;
    const char* description;
    // Must not be empty, because MakeBoards takes a remainder by its size. Each position must be
    // less than the number of sample photos.
    std::vector<size_t> photoIndexes;
    // How often MakeBoards tries to add an asset. This is an upper limit: the board gets fewer if
    // the same asset comes up again or a photo has no published assets.
    int assetCount;
    BoardType type = BoardType::Own;
    BoardSource source = BoardSource::Quarrin;
};

const SampleBoard SampleBoards[] = {
    {"Above the tree line", "Ridges, passes and footpaths, all in side light", {1, 2, 3}, 34},
    {"Autumn campaign", "Shared with the editors: warm colours, room for text", {3, 15, 17}, 18, BoardType::Shared},
    {"Backgrounds", "Surfaces without a subject, for designers", {20, 21, 23}, 41, BoardType::Own, BoardSource::Lumbre},
    {"Book covers", "Quiet pictures with an empty upper third", {10, 13, 16, 12}, 22},
    {"Calendar 2021", "One picture for each month, chosen with Elin", {0, 4, 12, 15}, 12, BoardType::Shared},
    {"Coast and weather", "From Domburg to Reine, mostly before breakfast", {12, 13}, 27},
    {"Dogs at home", "", {5}, 11, BoardType::Own, BoardSource::Lumbre},
    {"Insects, very close", "Tack sharp at 100% only", {9, 14}, 19},
    {"Kitchen table", "Fruit, wine and whatever else stood there", {6, 8}, 15},
    {"Looks like paint", "Colour first, subject second", {7, 17, 22}, 24, BoardType::Own, BoardSource::Lumbre},
    {"New beginnings", "Seeds, sprouts, first light", {0, 18, 1}, 30, BoardType::Shared},
    {"Rain", "Drops, puddles, clouds that mean it", {19, 13, 22}, 26},
    {"Time and deadlines", "For the business desk", {11}, 8, BoardType::Own, BoardSource::Lumbre},
    {"To show at the fair", "", {2, 9, 16, 22}, 16, BoardType::Own, BoardSource::Local},
};

using enum BriefFlag;

// Combines the flags with a bitwise OR, so the order and repetition of flags don't matter and an
// empty list gives 0.
constexpr qint32 Flags(std::initializer_list<BriefFlag> flags) {
    qint32 all = 0;
    for (const BriefFlag flag : flags)
        all |= qint32(flag);
    return all;
}

// A row may end after `flags`. It then describes a creative brief that asks for no models and
// offers no points.
struct SampleBrief {
    const char* title;
    const char* regions;
    /// When the brief starts and ends, in days from today. `endDay` is ignored if the brief is always needed.
    int startDay;
    int endDay;
    /// The sample photo that illustrates the brief.
    size_t photoIndex;
    qint32 flags;
    BriefType type = BriefType::Creative;
    ModelType modelType = ModelType::None;
    int points = 0;
};

constexpr auto People = ModelType::Required;

const SampleBrief SampleBriefs[] = {
    {"A garden through the year", "Worldwide", -400, 0, 15, Flags({IsStills, IsVideo, AlwaysNeeded})},
    {"Breakfast in a mountain hut", "Alps, Pyrenees, Tatra", -20, 12, 2, Flags({IsStills, Interested}),
     BriefType::Custom, People, 40},
    {"Bridges that people love", "Europe", -45, 30, 10, Flags({IsStills, IsVideo})},
    {"Craft workshops, hands at work", "Worldwide", -12, 46, 7, Flags({IsStills, IsVideo, Interested}),
     BriefType::Creative, People, 20},
    {"Dogs who travel by train", "Netherlands, Germany, Denmark", -8, 5, 5, Flags({IsStills, IsVideo}),
     BriefType::Custom, People, 60},
    {"Evenings at home without screens", "Nordic countries", 6, 66, 8, Flags({IsStills}), BriefType::Creative, People},
    {"Extreme weather and those who clear up after it", "Worldwide", -300, 0, 13,
     Flags({IsStills, IsVideo, AlwaysNeeded, Interested}), BriefType::Creative, ModelType::Optional},
    {"Fruit and vegetables, imperfect", "Worldwide", -30, 21, 6, Flags({IsStills, IsIllustration})},
    {"Hand-drawn maps of small places", "United Kingdom, Ireland", -15, 75, 3, Flags({IsIllustration})},
    {"Icons for meadow plants", "Worldwide", -70, -6, 14, Flags({IsIllustration, ExclusivesOnly}), BriefType::Custom},
    {"Insects at work", "Worldwide", -25, 40, 9, Flags({IsStills, IsVideo, ExclusivesOnly, Interested}),
     BriefType::Creative, ModelType::None, 15},
    {"Old wood, new houses", "Scandinavia, Baltic states", -90, -20, 23, Flags({IsStills}), BriefType::Creative,
     ModelType::Optional},
    {"Slow motion: water in everyday life", "Worldwide", -5, 55, 22, Flags({IsVideo})},
    {"Spring is late", "Northern hemisphere", 20, 110, 0, Flags({IsStills, IsVideo, IsIllustration})},
    {"Walking to work along the sea", "Portugal, Spain, France", -33, 2, 12, Flags({IsStills, Interested}),
     BriefType::Custom, People, 80},
};

} // namespace

void SampleCatalogue::MakeBoards() {
    // Collects the master IDs by sample photo. MakeAsset gives asset `number` the photo at
    // `number` modulo the photo count, and assets_ is in the order of these numbers, so the same
    // remainder finds the photo here.
    std::vector<QStringList> published(SamplePhoto::All().size());
    for (size_t i = 0; i < assets_.size(); ++i)
        if (const QString id = Dbs::Assets()[assets_[i]]->MasterID(); !id.isEmpty())
            published[i % published.size()] << id;

    int number = 0;
    for (const SampleBoard& sample : SampleBoards) {
        const auto board = std::make_shared<Board>();
        const bool isLocal = sample.source == BoardSource::Local;
        board->Change([&](BoardFields& f) {
            f.ID = NewID();
            // Boards from an agency site get distinct numbers, such as 84397 for the second row.
            // Local boards have neither a number nor API dates.
            f.APIID = isLocal ? QString() : QString::number(84'000 + 397 * number);
            f.Source = sample.source;
            f.Type = sample.type;
            f.Name = sample.name;
            f.Description = sample.description;
            f.AddedAt = DateTime(2018, 3, 4, 20, 15).AddDays(61 * number);
            // The interval shrinks by 9 days per board, from 200 days to 83 for the last of the 14
            // rows. It must stay positive, or a board would be updated before it was added.
            f.UpdatedAt = f.AddedAt.AddDays(200 - 9 * number);
            if (!isLocal) {
                f.APIDateCreated = f.AddedAt.AddDays(-40 - 7 * (number % 4));
                f.APIDateLastUpdated = f.UpdatedAt;
            }
            // Takes the photos in turn. With the photos {1, 2, 3}, step 4 looks at photo 2 and
            // takes the ID at 4 modulo the number of its IDs. The check for an empty list also
            // prevents a remainder by zero, and the check for duplicates keeps each asset on the
            // board once.
            for (int i = 0; i < sample.assetCount; ++i)
                if (const auto& ids = published[sample.photoIndexes[size_t(i) % sample.photoIndexes.size()]];
                    !ids.isEmpty())
                    if (const QString& id = ids[i % ids.size()]; !f.AssetMasterIDs.contains(id))
                        f.AssetMasterIDs << id;
            // Counts what was really added, so that the count and the list agree even if the table
            // asks for more.
            f.AssetCount = qint32(f.AssetMasterIDs.size());
        });
        Dbs::Boards().AddOrUpdate(board);
        ++number;
    }
}

void SampleCatalogue::MakeBriefs() {
    const DateTime today = DateTime::Today();
    int number = 0;
    for (const SampleBrief& sample : SampleBriefs) {
        const auto brief = std::make_shared<Brief>();
        brief->Change([&](BriefFields& f) {
            f.ID = NewID();
            f.MEID = QString::number(7'720'417 + 38 * number);
            f.KRTID = QString::number(9'100 + number);
            // Must be set before f.Has(AlwaysNeeded) is asked below.
            f.Flags = sample.flags;
            f.Type = sample.type;
            f.Title = f.TitleInEnglish = sample.title;
            f.Regions = sample.regions;
            f.ModelType = sample.modelType;
            f.StartsAt = today.AddDays(sample.startDay);
            // A brief can't be added in the future. One that starts in 6 days was added yesterday,
            // while one that started 45 days ago was added on the day of its start.
            f.AddedAt = today.AddDays(std::min(sample.startDay, -1));
            // A brief that is always needed keeps its expiry date unset.
            if (!f.Has(AlwaysNeeded))
                f.ExpiresAt = today.AddDays(sample.endDay);
            f.RewardPoints = sample.points;
        });
        // One ID per row, in the order of SampleBriefs. FindBriefsWithPhoto depends on that.
        briefs_.push_back(Dbs::Briefs().AddOrUpdate(brief)->ID());
        ++number;
    }
}

// Pairs briefs_ with SampleBriefs by position, so the result is empty until MakeBriefs has run.
std::vector<QUuid> SampleCatalogue::FindBriefsWithPhoto(size_t photoIndex) const {
    std::vector<QUuid> found;
    for (size_t i = 0; i < briefs_.size(); ++i)
        if (SampleBriefs[i].photoIndex == photoIndex)
            found.push_back(briefs_[i]);
    return found;
}

} // namespace Velmora
