#pragma once

#include "catalogue/AssetEnums.h"

#include <QString>

#include <vector>

namespace Velmora {

/// What the portal lets the contributor do, a bit a role.
struct Roles {
    qint64 RoleFlags = 0;

    /// Takes the roles by the names that the portal gives them. Unknown ones are reported.
    void ReadFromKRT(const std::vector<QString>& roles);

    bool IsRoleFlagSet(qint64 mask) const { return (RoleFlags & mask) > 0; }

    /// Exclusive to the second brand for some kind of media.
    bool UserIsExclusiveToLumbre() const { return IsRoleFlagSet(0x1E0); }

    bool UserIsExclusiveToLumbre(MediaType type) const;
    bool UserIsNonExclusiveToLumbre(MediaType type) const;

    /// To any of the two brands. Without a type: anything at all.
    bool UserCanUpload(MediaType type) const;

    bool operator==(const Roles&) const = default;
};

} // namespace Velmora
