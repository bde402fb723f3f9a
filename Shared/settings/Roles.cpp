/*
 * Translates the role names that the portal sends into bits of RoleFlags, and answers from these
 * bits what the user may upload and where the user is exclusive. ReadFromKRT must have filled
 * RoleFlags before the answers mean anything. Questions about a media type use fixed masks,
 * whereas questions about a type of asset build their mask from RoleBitsByType. The overloads for
 * AssetType and BatchType first convert their argument and then ask the overload for AssetAPIType.
 */
#include "settings/Roles.h"

#include "base/Json.h"
#include "catalogue/Asset.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

#include <algorithm>

namespace Velmora {

namespace {

// `bit` is a position, not a mask: 5 means 0x20.
struct RoleBit {
    QStringView name;
    int bit;
};

// Rows are found by name, so their order doesn't matter, but their bits do: RoleBitsByType and the
// masks in the functions below repeat these numbers. Whoever moves a role to another bit must
// change them, too.
constexpr RoleBit RoleBits[] = {
    {u"contributor", 0},
    {u"create_batch", 34},
    {u"submit_batch", 35},
    {u"administrator", 13},
    {u"view_statements", 37},
    {u"view_statistics", 38},
    {u"lumbre_photo", 1},
    {u"lumbre_illustration", 2},
    {u"lumbre_video", 3},
    {u"lumbre_editorial_photo", 4},
    {u"lumbre_exclusive_photo", 5},
    {u"lumbre_exclusive_illustration", 6},
    {u"lumbre_exclusive_video", 7},
    {u"lumbre_exclusive_editorial_photo", 8},
    {u"lumbre_audio", 9},
    {u"lumbre_forum", 10},
    {u"lumbre_mentor", 11},
    {u"lumbre_trial", 12},
    {u"editor", 14},
    {u"senior_editor", 15},
    {u"reviewer", 16},
    {u"metadata_editor", 17},
    {u"release_reviewer", 18},
    {u"support", 19},
    {u"auditor", 20},
    {u"guest", 21},
    {u"nominate_photo", 36},
    {u"nominate_video", 53},
    {u"quarrin_photo", 22},
    {u"quarrin_editorial_video", 23},
    {u"quarrin_video", 24},
    {u"quarrin_editorial_photo", 25},
    {u"quarrin_archive", 30},
    {u"quarrin_news", 31},
    {u"quarrin_sport", 32},
    {u"quarrin_entertainment", 33},
    {u"creative_briefs", 39},
    {u"custom_briefs", 40},
    {u"events", 41},
    {u"rank", 42},
    {u"embargo", 43},
    {u"risk_category", 44},
    {u"source_code", 45},
    {u"special_instructions", 46},
    {u"site_destination", 54},
    {u"bulk_upload", 47},
    {u"csv_upload", 48},
    {u"api_access", 49},
    {u"mobile_app", 50},
    {u"beta", 51},
    {u"rewards", 52},
    {u"referrals", 55},
    {u"tax_interview", 56},
    {u"payout_choice", 57},
};

/// The two roles of a user for one type of asset at Quarrin or Lumbre: one allows uploads, and the other one means that
/// the user sells this type only there. The numbers are bits of Roles::RoleFlags.
struct TypeRoleBits {
    AssetAPIType apiType;
    // Not unique: Video, for example, has one row for Quarrin and one for Lumbre. A search by this
    // column can therefore find two rows, whereas apiType finds at most one.
    AssetType type;
    int uploadBit;
    int exclusiveBit;
};

constexpr TypeRoleBits RoleBitsByType[] = {
    {AssetAPIType::QuarrinVideo, AssetType::Video, 24, 28},
    {AssetAPIType::QuarrinPhoto, AssetType::Photo, 22, 26},
    {AssetAPIType::QuarrinEditorialVideo, AssetType::EditorialVideo, 23, 27},
    {AssetAPIType::QuarrinEditorialPhoto, AssetType::EditorialPhoto, 25, 29},
    {AssetAPIType::LumbreVideo, AssetType::Video, 3, 7},
    {AssetAPIType::LumbrePhoto, AssetType::Photo, 1, 5},
    {AssetAPIType::LumbreEditorialPhoto, AssetType::EditorialPhoto, 4, 8},
    {AssetAPIType::LumbreIllustration, AssetType::Illustration, 2, 6},
};

/// Finds all rows that have the value `key` in `column`, and returns a mask with their roles. `bit` selects uploadBit
/// or exclusiveBit. Returns 0 if there is no such row.
template <typename Key>
qint64 BuildRoleMask(int TypeRoleBits::* bit, Key TypeRoleBits::* column, Key key) {
    // For example, exclusiveBit with the type Photo finds bits 26 and 5, which gives 0x4000020.
    // With the API type LumbrePhoto, it is only 0x20.
    qint64 mask = 0;
    for (const TypeRoleBits& row : RoleBitsByType)
        if (row.*column == key)
            mask |= qint64(1) << row.*bit;
    return mask;
}

} // namespace

// Replaces the earlier roles, so a role that the portal no longer sends is lost. "contributor" and
// "lumbre_photo" give 0x3. An empty list leaves no roles.
void Roles::ReadFromKRT(const std::vector<QString>& roles) {
    RoleFlags = 0;
    bool allKnown = true;
    for (const QString& role : roles) {
        const auto* found = std::ranges::find(RoleBits, role, &RoleBit::name);
        // An unknown role doesn't stop the loop. The known ones still count, and one report at the
        // end contains the whole list.
        if (found == std::end(RoleBits))
            allKnown = false;
        else
            RoleFlags |= qint64(1) << found->bit;
    }
    if (!allKnown)
        VL::ReportAppEvent(AppEvent::UnknownAccountRole, nullptr, QString::fromUtf8(Json::Write(roles)));
}

bool Roles::UserIsExclusiveToLumbre(MediaType type) const {
    switch (type) {
    case MediaType::Photo:
        // Bits 5 and 8: exclusive photos and exclusive editorial photos.
        return IsRoleFlagSet(0x120);
    case MediaType::Illustration:
        return IsRoleFlagSet(0x40);
    case MediaType::Video:
        return IsRoleFlagSet(0x80);
    case MediaType::None:
        break;
    }
    // Without a media type, the overload without a parameter decides.
    return UserIsExclusiveToLumbre();
}

// Looks only at the roles for uploads to Lumbre and not at the exclusive ones. A user with both
// lumbre_video and lumbre_exclusive_video therefore gets true here and from
// UserIsExclusiveToLumbre.
bool Roles::UserIsNonExclusiveToLumbre(MediaType type) const {
    switch (type) {
    case MediaType::Photo:
        return IsRoleFlagSet(0x12);
    case MediaType::Illustration:
        return IsRoleFlagSet(0x4);
    case MediaType::Video:
        return IsRoleFlagSet(0x8);
    case MediaType::None:
        break;
    }
    return false;
}

bool Roles::UserCanUpload(MediaType type) const {
    switch (type) {
    case MediaType::Photo:
        // Bits 1 and 4 for Lumbre, and 22 and 25 for Quarrin: photos and editorial photos of each.
        return IsRoleFlagSet(0x2400012);
    case MediaType::Illustration:
        // Only Lumbre has an upload role for illustrations, bit 2.
        return IsRoleFlagSet(0x4);
    case MediaType::Video:
        // Bit 3 for Lumbre, and bits 23 and 24 for Quarrin's editorial and other videos.
        return IsRoleFlagSet(0x1800008);
    case MediaType::None:
        break;
    }
    // None means any media type. These calls pass a specific type, so they end in the switch and
    // don't come back here.
    return UserCanUpload(MediaType::Photo) || UserCanUpload(MediaType::Video) || UserCanUpload(MediaType::Illustration);
}

bool Roles::UserCanUpload(AssetAPIType type) const {
    return IsRoleFlagSet(BuildRoleMask(&TypeRoleBits::uploadBit, &TypeRoleBits::apiType, type));
}

bool Roles::UserCanUpload(AssetType type) const {
    return UserCanUpload(Asset::AssetAPITypeForType(type));
}

bool Roles::UserCanUpload(BatchType type) const {
    return UserCanUpload(Asset::TypeForBatchType(type));
}

bool Roles::UserIsExclusive(AssetAPIType type) const {
    const qint64 mask = BuildRoleMask(&TypeRoleBits::exclusiveBit, &TypeRoleBits::apiType, type);
    // A type without a row has no exclusive role that the user could lack, so it counts as
    // exclusive.
    return mask == 0 || IsRoleFlagSet(mask);
}

bool Roles::UserIsExclusive(AssetType type) const {
    return UserIsExclusive(Asset::AssetAPITypeForType(type));
}

bool Roles::UserIsExclusive(BatchType type) const {
    return UserIsExclusive(Asset::TypeForBatchType(type));
}

// Unlike UserIsExclusive(AssetType), this doesn't choose one API type first. It searches by the
// type itself, so for Video the mask has the exclusive roles of both Quarrin and Lumbre, bits 28
// and 7.
bool Roles::UserIsExclusiveForAssetType(AssetType type) const {
    const qint64 mask = BuildRoleMask(&TypeRoleBits::exclusiveBit, &TypeRoleBits::type, type);
    return mask == 0 || IsRoleFlagSet(mask);
}

// An account of Quarrin qualifies by its domain alone, whatever its roles are. Any other account
// needs the exclusive photo roles of Lumbre.
bool Roles::CanHaveQRNImages() const {
    return Dbs::Admin().DomainIsQUARRIN() || UserIsExclusiveToLumbre(MediaType::Photo);
}

bool Roles::CanHaveQRNVideos() const {
    return Dbs::Admin().DomainIsQUARRIN() || UserIsExclusiveToLumbre(MediaType::Video);
}

} // namespace Velmora
