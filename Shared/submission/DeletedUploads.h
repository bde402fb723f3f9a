#pragma once

#include "store/PersistableRootCollection.h"

#include <QSet>

namespace Velmora {

struct DeletedUploadFields : PersistableObject {
    QString KRTID;
    /// The ID of the original asset, if the user has moved the asset to another batch. Such a move makes a copy, and
    /// both the original and the copy then have this ID here. Empty if the asset was never moved.
    QUuid Origin;
    /// A move to another batch puts a copy of the asset there, and leaves the original in the old batch. True if the
    /// deleted asset is such an original.
    bool LeftBehind = false;
    /// The portal still has the asset, so the next sync adds it to the catalogue again. If StaysDeleted is true, the
    /// sync marks it as deleted, so that the user doesn't see it.
    bool StaysDeleted = true;

    const QString& Key() const { return KRTID; }

    void PersistData(BinaryWriter& to) const {
        to.WriteString(KRTID);
        to.WriteGuid(Origin);
        to.WriteBool(LeftBehind);
        to.WriteBool(StaysDeleted);
    }

    bool UnpersistData(BinaryReader& from) {
        KRTID = from.ReadString();
        if (from.MinorVersion() >= 42) {
            Origin = from.ReadGuid();
            LeftBehind = from.ReadBool();
            StaysDeleted = from.ReadBool();
        } else if (from.BytesLeft() > 0)
            // Some older versions stored the digest of the file here.
            from.ReadBytes();
        return !KRTID.isEmpty();
    }

    bool operator==(const DeletedUploadFields&) const = default;
};

class DeletedUpload : public Record<DeletedUploadFields> {
public:
    using Record::Record;
};

/// Uploaded assets that the user has deleted from the catalogue. The portal still has them, so the next sync adds them
/// to the catalogue again. It then hides them from the user, except those that the agency may be selling or wants to be
/// revised (see StaysDeleted).
class DeletedUploads final : public PersistableRootCollection<DeletedUpload> {
public:
    PersistID FileFormat() const override { return PersistID::Make(18); }

    QString NameForFile() const override { return QStringLiteral("DeletedUploads"); }

    void Add(const DeletedUploadFields& upload);

    /// A move to another batch makes a copy of the asset there. Returns true if the user has deleted this copy from the
    /// catalogue. The portal may still have it.
    bool HasDeletedCopyInOtherBatch(const QUuid& originalAssetID) const;

    /// Removes the entry with this KRTID from the collection, and returns it. Returns null if there is none. The sync
    /// calls this when it adds the deleted asset to the catalogue again.
    Item Remove(const QString& krtID);

protected:
    Task<> OnLoaded() override;

private:
    /// If the user moves an asset to another batch, the program puts a copy there. These are the IDs of the original
    /// assets whose copies were deleted. Cached for HasDeletedCopyInOtherBatch, and nullopt when the cache is outdated.
    mutable std::optional<QSet<QUuid>> originsOfMovedCopies_;
};

} // namespace Velmora
