#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

struct DeletedUploadFields : PersistableObject {
    QString KRTID;
    /// That of the asset, if a move had left it behind.
    QUuid Origin;

    const QString& Key() const { return KRTID; }

    void PersistData(BinaryWriter& to) const {
        to.WriteString(KRTID);
        to.WriteGuid(Origin);
    }

    bool UnpersistData(BinaryReader& from) {
        KRTID = from.ReadString();
        if (from.MinorVersion() >= 42)
            Origin = from.ReadGuid();
        else if (from.Left() > 0)
            // For a while it was the digest of the file.
            from.ReadBytes();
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

    void Note(const QString& krtID, const QUuid& origin);

    /// What was noted of it, once, or none: what the user decides about it from now on holds.
    Item Forget(const QString& krtID);
};

} // namespace Velmora
