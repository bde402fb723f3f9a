#pragma once

#include "store/Records.h"

#include <QStringList>

namespace Velmora {

class Release;

/// A reference from an asset to one of its releases.
struct ReleaseRef : PersistableObject {
    QUuid ReleaseID;

    void PersistData(BinaryWriter& to) const { to.WriteGuid(ReleaseID); }

    bool UnpersistData(BinaryReader& from) {
        ReleaseID = from.ReadGuid();
        return true;
    }

    bool operator==(const ReleaseRef&) const = default;
};

/// The releases of an asset, in the order in which they were added. This record is stored within the asset's record.
struct ReleaseRefs : PersistableObject {
    std::vector<ReleaseRef> Refs;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ReleaseRefs&) const = default;

    qsizetype Count() const { return qsizetype(Refs.size()); }

    bool Contains(const QUuid& releaseID) const;
    void Add(const QUuid& releaseID);

    /// Removes the release. Returns false if the asset didn't have it.
    bool Remove(const QUuid& releaseID);

    void Clear() { Refs.clear(); }

    std::vector<QUuid> IDs() const;

    /// Returns the releases, except those that are no longer in the catalogue.
    std::vector<std::shared_ptr<Release>> Releases() const;

    /// Returns the total number of errors in these releases.
    int ErrorCount() const;

    /// Returns a text such as "name|path|type|date of birth|gender" for each release, separated by commas. So far, only
    /// tests use this.
    QString AsCSV() const;

    /// Returns the names of the releases, separated by commas.
    QString AsCompactCSV() const;
};

} // namespace Velmora
