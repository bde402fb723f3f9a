#pragma once

#include "store/PersistableRootCollection.h"

#include <QSet>

namespace Velmora {

struct DeletedUploadFields : PersistableObject {
    QString KRTID;
    /// That of the asset, if it was ever moved.
    QUuid Origin;
    /// A move had left the asset behind.
    bool LeftBehind = false;
    /// It comes back as deleted. Others come only with what is known of them here.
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
    PersistID FileFormat() const override { return PersistID::Make(18); }

    QString NameForFile() const override { return QStringLiteral("DeletedUploads"); }

    void Add(const DeletedUploadFields& upload);

    /// Whether the portal has what a move has made of an asset of that origin, and it was deleted here since.
    bool HasMovedCopyOf(const QUuid& origin) const;

    /// What was noted of it, once, or none: what the user decides about it from now on holds.
    Item Remove(const QString& krtID);

protected:
    Task<> OnLoaded() override;

private:
    /// The origins of those that no move had left behind. Made when it is first asked for.
    mutable std::optional<QSet<QUuid>> originsOfMovedCopies_;
};

} // namespace Velmora
