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

    /// True if the user sells any type of media only through Lumbre.
    bool UserIsExclusiveToLumbre() const { return IsRoleFlagSet(0x1E0); }

    bool UserIsExclusiveToLumbre(MediaType type) const;
    bool UserIsNonExclusiveToLumbre(MediaType type) const;

    /// True if the user can upload this type of media to Quarrin or Lumbre. With MediaType::None, any type is enough.
    bool UserCanUpload(MediaType type) const;

    bool UserCanUploadToLumbre(MediaType type) const {
        return UserIsExclusiveToLumbre(type) || UserIsNonExclusiveToLumbre(type);
    }

    // The following functions check types of assets or batches. AssetType and BatchType mean the account's own site. If
    // that site doesn't accept a type, the user can't upload it, but counts as exclusive.

    bool UserCanUpload(AssetAPIType type) const;
    bool UserCanUpload(AssetType type) const;
    bool UserCanUpload(BatchType type) const;
    bool UserIsExclusive(AssetAPIType type) const;
    bool UserIsExclusive(AssetType type) const;
    bool UserIsExclusive(BatchType type) const;

    /// True if the user is exclusive for this type on Quarrin or Lumbre.
    bool UserIsExclusiveForAssetType(AssetType type) const;

    /// These two functions return true if Quarrin may sell the user's photos, or the user's videos.
    bool CanHaveQRNImages() const;
    bool CanHaveQRNVideos() const;

    bool operator==(const Roles&) const = default;
};

} // namespace Velmora
