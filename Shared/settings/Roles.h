#pragma once

#include "catalogue/AssetEnums.h"

#include <QString>

#include <vector>

namespace Velmora {

enum class BatchType;

/// The user's roles on the portal. They decide what the user may do. Each role has a bit.
struct Roles {
    qint64 RoleFlags = 0;

    /// Sets the roles from the names that the portal uses. Reports unknown names to the backend.
    void ReadFromKRT(const std::vector<QString>& roles);

    bool IsRoleFlagSet(qint64 mask) const { return (RoleFlags & mask) > 0; }

    /// True if there is at least one type of media that the user sells only through Lumbre.
    bool UserIsExclusiveToLumbre() const { return IsRoleFlagSet(0x1E0); }

    bool UserIsExclusiveToLumbre(MediaType type) const;
    bool UserIsNonExclusiveToLumbre(MediaType type) const;

    /// True if the user can upload this type of media to Quarrin or Lumbre. For MediaType::None, it is enough if the
    /// user can upload one type.
    bool UserCanUpload(MediaType type) const;

    bool UserCanUploadToLumbre(MediaType type) const {
        return UserIsExclusiveToLumbre(type) || UserIsNonExclusiveToLumbre(type);
    }

    // These functions check the user's rights for a type of asset at one site, Quarrin or Lumbre. An AssetAPIType
    // includes the site. For an AssetType or a BatchType, it is the site of the account.

    bool UserCanUpload(AssetAPIType type) const;
    bool UserCanUpload(AssetType type) const;
    bool UserCanUpload(BatchType type) const;

    /// True if the user sells this type of asset only through this site, or if the site doesn't accept the type.
    bool UserIsExclusive(AssetAPIType type) const;
    bool UserIsExclusive(AssetType type) const;
    bool UserIsExclusive(BatchType type) const;

    /// True if the user sells this type of asset only through Quarrin or only through Lumbre, whatever the site of the
    /// account is.
    bool UserIsExclusiveForAssetType(AssetType type) const;

    /// These functions return true if Quarrin may sell photos or videos of the user.
    bool CanHaveQRNImages() const;
    bool CanHaveQRNVideos() const;

    bool operator==(const Roles&) const = default;
};

} // namespace Velmora
