#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

struct DeletedUploadFields : PersistableObject {
    QString KRTID;

    const QString& Key() const { return KRTID; }

    void PersistData(BinaryWriter& to) const { to.WriteString(KRTID); }

    bool UnpersistData(BinaryReader& from) {
        KRTID = from.ReadString();
        return !KRTID.isEmpty();
    }

    bool operator==(const DeletedUploadFields&) const = default;
};

class DeletedUpload : public Record<DeletedUploadFields> {
public:
    using Record::Record;
};

/// The contributions whose assets the user has deleted here for good. The portal keeps them, so a sync brings them
/// back, and must not take them for work that waits to be submitted.
class DeletedUploads final : public PersistableRootCollection<DeletedUpload> {
public:
    PersistID FileFormat() const override { return PersistID::Of(18); }

    QString NameForFile() const override { return QStringLiteral("DeletedUploads"); }

    void Note(const QString& krtID);

    /// Tells whether it was deleted, once: what the user decides about it from now on holds.
    bool Forget(const QString& krtID);
};

} // namespace Velmora
