#pragma once

#include "agency/EditableCollection.h"

namespace Velmora {

struct RewardFields : PersistableObject {
    /// Not stored: the program creates new IDs each time it loads the records.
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

/// The reward level and the points that the user had on a certain day.
class Reward : public Record<RewardFields> {
public:
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    /// True if the level and all points are equal. The dates may differ.
    bool ValuesEqual(const Reward& other) const;
};

/// The user's reward levels and points over time, with one entry for each change. GetRewardsAsync adds the entries, but
/// no sync calls it yet.
class Rewards final : public EditableCollection<Reward> {
public:
    PersistID FileFormat() const override { return PersistID::Make(17); }

    QString NameForFile() const override { return QStringLiteral("Rewards"); }

    /// Returns the latest entry, or null.
    Item LastReward() const;
};

} // namespace Velmora
