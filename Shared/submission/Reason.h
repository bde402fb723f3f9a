#pragma once

#include "runtime/Enum.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

enum class ReasonType { Revision = 0, Rejection = 1 };

template <>
inline constexpr auto EnumMembers<ReasonType> = EnumTable<ReasonType>({
    {ReasonType::Revision, u"Revision"},
    {ReasonType::Rejection, u"Rejection"},
});

struct ReasonFields : PersistableObject {
    QUuid ID;
    QUuid ReviewID;
    ReasonType Type = ReasonType::Revision;
    QString KRTID;
    QString Title;
    QString Description;
    /// When the reason was created and last changed on the portal, in UTC.
    std::optional<DateTime> CreatedAt;
    std::optional<DateTime> UpdatedAt;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ReasonFields&) const = default;
};

/// A reason why the agency's reviewers have rejected assets, or sent them back to be revised.
class Reason : public Record<ReasonFields> {
public:
    /// Creates a reason with a new ID.
    Reason();
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    QUuid ReviewID() const { return Data().ReviewID; }

    ReasonType Type() const { return Data().Type; }

    QString KRTID() const { return Data().KRTID; }

    QString Title() const { return Data().Title; }

    QString Description() const { return Data().Description; }

    std::optional<DateTime> UpdatedAt() const { return Data().UpdatedAt; }
};

} // namespace Velmora
