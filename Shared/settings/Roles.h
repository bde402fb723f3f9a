#pragma once

#include "catalogue/AssetEnums.h"

#include <QString>

#include <vector>

namespace Velmora {

enum class BatchType;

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

    bool UserCanUploadToLumbre(MediaType type) const {
        return UserIsExclusiveToLumbre(type) || UserIsNonExclusiveToLumbre(type);
    }

    // By the portal's kinds. Kinds of assets and batches count as on the account's site; one that it doesn't take
    // can't be uploaded, and counts as exclusive.

    bool UserCanUpload(AssetAPIType type) const;
    bool UserCanUpload(AssetType type) const;
    bool UserCanUpload(BatchType type) const;
    bool UserIsExclusive(AssetAPIType type) const;
    bool UserIsExclusive(AssetType type) const;
    bool UserIsExclusive(BatchType type) const;

    /// On either site.
    bool UserIsExclusiveForAssetType(AssetType type) const;

    /// Whether the agency's own site may sell the account's work.
    bool CanHaveQRNImages() const;
    bool CanHaveQRNVideos() const;

    bool operator==(const Roles&) const = default;
};

} // namespace Velmora
