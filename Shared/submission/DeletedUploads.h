#pragma once

#include "store/PersistableRootCollection.h"

#include <QSet>

namespace Velmora {

struct DeletedUploadFields : PersistableObject {
    QString KRTID;
    /// Empty if the user has never moved the asset to another batch. Such a move makes a copy, and this is the ID of
    /// the original asset.
    QUuid Origin;
    /// True if the user had moved the asset to another batch before deleting it. The deleted asset is the original, and
    /// a copy has replaced it in the other batch.
    bool LeftBehind = false;
    /// The next sync creates the asset again, since the portal still has it. If StaysDeleted is true, the sync marks
    /// the new asset as deleted, so that the user doesn't see it.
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
/// to the catalogue again. The entries tell the sync which of them to mark as deleted, and which had been moved to
/// another batch.
class DeletedUploads final : public PersistableRootCollection<DeletedUpload> {
public:
    PersistID FileFormat() const override { return PersistID::Make(18); }

    QString NameForFile() const override { return QStringLiteral("DeletedUploads"); }

    void Add(const DeletedUploadFields& upload);

    /// True if the user has moved this asset to another batch, and then deleted its copy there. The portal may still
    /// have that copy.
    bool HasDeletedCopyInOtherBatch(const QUuid& originalAssetID) const;

    /// Removes the entry of the asset with this ID on the portal, and returns it. Returns null if there is none. A sync
    /// calls this when it adds the asset to the catalogue again. So it marks the asset as deleted only once, and the
    /// user can restore it afterwards.
    Item Remove(const QString& krtID);

protected:
    Task<> OnLoaded() override;

private:
    /// The IDs of all assets whose copies in other batches were deleted, cached for HasDeletedCopyInOtherBatch. Empty
    /// if they have to be collected again.
    mutable std::optional<QSet<QUuid>> originsOfMovedCopies_;
};

} // namespace Velmora
