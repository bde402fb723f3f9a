#pragma once

#include "agency/EditableCollection.h"

namespace Velmora {

struct RewardFields : PersistableObject {
    /// Good for this run alone: it is not stored.
    QUuid ID = QUuid::createUuid();
    DateTime Date = {};
    qint32 RewardLevel = 0;
    qint32 FutureLevel = 0;
    qint32 CreativeBriefPoints = 0;
    qint32 CustomBriefPoints = 0;
    qint32 ExtraPoints = 0;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const RewardFields&) const = default;
};

/// The user's standing with the agency on some day.
class Reward : public Record<RewardFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    /// Whether the standing is the same, whenever it was.
    bool ValuesEqual(const Reward& other) const;
};

/// The user's standing over time: an entry for each change.
class Rewards final : public EditableCollection<Reward> {
public:
    PersistID FileFormat() const override { return PersistID::Make(17); }

    QString NameForFile() const override { return QStringLiteral("Rewards"); }

    /// The latest, or none.
    Item LastReward() const;
};

} // namespace Velmora
