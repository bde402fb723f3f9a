#pragma once

#include "store/PersistableRootCollection.h"

#include <QSet>

namespace Velmora {

struct DeletedUploadFields : PersistableObject {
    QString KRTID;
    /// If a move to another batch has ever made a copy of the asset, the ID of the original asset. Otherwise empty.
    QUuid Origin;
    /// True if a move to another batch had already replaced the deleted asset by a copy.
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

/// The portal's records of uploaded assets (contributions) whose assets the user has deleted from the catalogue. The
/// portal keeps the contributions, so the next sync restores the assets. The entries tell the sync which of them to
/// mark as deleted, and which belong to an asset that was moved to another batch.
class DeletedUploads final : public PersistableRootCollection<DeletedUpload> {
public:
    PersistID FileFormat() const override { return PersistID::Make(18); }

    QString NameForFile() const override { return QStringLiteral("DeletedUploads"); }

    void Add(const DeletedUploadFields& upload);

    /// True if the user has moved the asset with the ID `origin` to another batch, and then deleted the moved copy. The
    /// portal may still have that copy.
    bool HasDeletedCopyInOtherBatch(const QUuid& originalAssetID) const;

    /// Removes the entry of this contribution and returns it, or null if there is none. A sync applies an entry only
    /// once, so that the user can restore the asset afterwards.
    Item Remove(const QString& krtID);

protected:
    Task<> OnLoaded() override;

private:
    /// The origins of all deleted copies, cached for HasDeletedCopyInOtherBatch. Empty if they have to be collected
    /// again.
    mutable std::optional<QSet<QUuid>> originsOfMovedCopies_;
};

} // namespace Velmora
