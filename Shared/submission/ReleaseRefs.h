#pragma once

#include "store/Records.h"

#include <QStringList>

namespace Velmora {

class Release;

/// An asset's mention of a release.
struct ReleaseRef : PersistableObject {
    QUuid ReleaseID;

    void PersistData(BinaryWriter& to) const { to.WriteGuid(ReleaseID); }

    bool UnpersistData(BinaryReader& from) {
        ReleaseID = from.ReadGuid();
        return true;
    }

    bool operator==(const ReleaseRef&) const = default;
};

/// The releases that cover an asset, each once, in the order of their coming. A record within the asset's record.
struct ReleaseRefs : PersistableObject {
    std::vector<ReleaseRef> Refs;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ReleaseRefs&) const = default;

    qsizetype Count() const { return qsizetype(Refs.size()); }

    bool Contains(const QUuid& releaseID) const;
    void Add(const QUuid& releaseID);

    /// False when it was not there.
    bool Remove(const QUuid& releaseID);

    void Clear() { Refs.clear(); }

    std::vector<QUuid> IDs() const;

    /// The releases themselves, without those that the catalogue no longer has.
    std::vector<std::shared_ptr<Release>> Releases() const;

    /// The errors of all these releases together.
    int ErrorCount() const;

    /// Name, path, type, birth date and gender of each, with commas between the releases.
    QString AsCSV() const;

    /// Their names, with commas between.
    QString AsCompactCSV() const;
};

} // namespace Velmora
