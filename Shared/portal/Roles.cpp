#include "portal/Roles.h"

namespace Velmora {

bool Roles::UserIsExclusiveToLumbre(MediaType type) const {
    switch (type) {
    case MediaType::Photo:
        return IsRoleFlagSet(0x120);
    case MediaType::Illustration:
        return IsRoleFlagSet(0x40);
    case MediaType::Video:
        return IsRoleFlagSet(0x80);
    case MediaType::None:
        break;
    }
    return UserIsExclusiveToLumbre();
}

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
        return IsRoleFlagSet(0x2400012);
    case MediaType::Illustration:
        return IsRoleFlagSet(0x4);
    case MediaType::Video:
        return IsRoleFlagSet(0x1800008);
    case MediaType::None:
        break;
    }
    return UserCanUpload(MediaType::Photo) || UserCanUpload(MediaType::Video) || UserCanUpload(MediaType::Illustration);
}

} // namespace Velmora
