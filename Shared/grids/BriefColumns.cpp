/*
 * Builds the table from which lists of briefs read their cells and sort keys. Most entries show a
 * stored field or a text from the brief. The icon columns turn a yes-or-no property into a
 * picture, and their second function gives that property as the sort key. Columns<Brief> looks the
 * entries up by ID.
 */
#include "agency/Brief.h"
#include "grids/Columns.h"
#include "grids/Icons.h"

namespace Velmora {

using ID = ColumnID;

namespace {

// Sorts by the flag itself, so briefs with the icon and briefs without it form two groups.
template <BriefFlag Flag>
SortKey SortByFlag(const Brief& brief) {
    return brief.Is(Flag);
}

// Flag decides whether the icon appears, and Type only chooses which icon it is. The brief's own
// type isn't read.
template <BriefFlag Flag, AssetType Type>
ShownValue ShowTypeIcon(const Brief& brief) {
    return ShownValue::Icon(Icons::NameIf(brief.Is(Flag), Icons::ForType(Type)));
}

} // namespace

template <>
const std::vector<ColumnReader<Brief>>& Columns<Brief>::All() {
    using enum BriefFlag;
    // Briefs have no shared columns, so only their own entries are sorted by ID. A thumbnail has
    // no useful order of its own, so BriefThumb sorts by MEID, like the BriefMEID column.
    static const auto all = JoinColumnsSortedByID({
        {ID::BriefMEID, Show<&BriefFields::MEID>, SortAsNumber<&BriefFields::MEID>},
        {ID::BriefTypeStr, Show<&Brief::TypeStr>},
        {ID::BriefStatusStr, Show<&Brief::StatusStr>},
        {ID::BriefTitle, Show<&BriefFields::Title>},
        {ID::BriefAddedAt, Show<&BriefFields::AddedAt>},
        {ID::BriefUpdatedAt, Show<&BriefFields::UpdatedAt>},
        {ID::BriefStartsAt, Show<&BriefFields::StartsAt>},
        {ID::BriefExpiresAt, Show<&BriefFields::ExpiresAt>},
        {ID::BriefThumb, [](const Brief& b) { return ShownValue::Thumbnail(b.ID()); },
         SortAsNumber<&BriefFields::MEID>},
        {ID::BriefAlwaysNeededImg,
         [](const Brief& b) { return ShownValue::Icon(Icons::NameIf(b.Is(AlwaysNeeded), u"ImgInfinite")); },
         SortByFlag<AlwaysNeeded>},
        {ID::BriefIsStillsImg, ShowTypeIcon<IsStills, AssetType::Photo>, SortByFlag<IsStills>},
        {ID::BriefIsVideoImg, ShowTypeIcon<IsVideo, AssetType::Video>, SortByFlag<IsVideo>},
        {ID::BriefIsIllustrationImg, ShowTypeIcon<IsIllustration, AssetType::Illustration>, SortByFlag<IsIllustration>},
        {ID::BriefExclusivesOnlyImg,
         [](const Brief& b) { return ShownValue::Icon(Icons::NameIf(b.Is(ExclusivesOnly), u"ImgCrown")); },
         SortByFlag<ExclusivesOnly>},
        {ID::BriefModelsRequiredImg,
         [](const Brief& b) {
             // ModelsRequired is a member of Brief and not a BriefFlag, so ShowTypeIcon and
             // SortByFlag can't be used for this column.
             return ShownValue::Icon(Icons::NameIf(b.ModelsRequired(), Icons::ForType(ReleaseType::Model)));
         },
         SortBy<&Brief::ModelsRequired>},
        {ID::BriefRegions, Show<&BriefFields::Regions>},
        {ID::BriefInterestedImg,
         [](const Brief& b) { return ShownValue::Icon(Icons::NameIf(b.Is(Interested), u"ImgHeart")); },
         SortByFlag<Interested>},
        {ID::BriefRewardPoints, Show<&BriefFields::RewardPoints>},
    });
    return all;
}

} // namespace Velmora
