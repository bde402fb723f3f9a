#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

struct DeletedUploadFields : PersistableObject {
    QString KRTID;
    /// The digest of the file, if a move had left the asset behind.
    QByteArray LeftBehindHash;

    const QString& Key() const { return KRTID; }

    void PersistData(BinaryWriter& to) const {
        to.WriteString(KRTID);
        to.WriteBytes(LeftBehindHash);
    }

    bool UnpersistData(BinaryReader& from) {
        KRTID = from.ReadString();
        // Older ones end here.
        if (from.Left() > 0)
            LeftBehindHash = from.ReadBytes();
        return !KRTID.isEmpty();
    }

    bool operator==(const DeletedUploadFields&) const = default;
};

class DeletedUpload : public Record<DeletedUploadFields> {
public:
    using Record::Record;
};

/// The contributions whose assets the user has deleted here for good, and doesn't want to see again. The portal keeps
/// them, so a sync brings them back, and must not take them for work that waits to be submitted.
class DeletedUploads final : public PersistableRootCollection<DeletedUpload> {
public:
    PersistID FileFormat() const override { return PersistID::Of(18); }

    QString NameForFile() const override { return QStringLiteral("DeletedUploads"); }

    void Note(const QString& krtID, const QByteArray& leftBehindHash);

    /// What was noted of it, once, or none: what the user decides about it from now on holds.
    Item Forget(const QString& krtID);
};

} // namespace Velmora
