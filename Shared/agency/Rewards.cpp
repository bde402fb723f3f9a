/*
 * Stores reward entries as a date and five integers, and finds the latest entry by scanning the
 * whole collection, so the entries need no particular order.
 */
#include "agency/Rewards.h"

namespace Velmora {

void RewardFields::PersistData(BinaryWriter& to) const {
    to.WriteDateTime(Date);
    for (const qint32 value : {RewardLevel, FutureLevel, CreativeBriefPoints, CustomBriefPoints, ExtraPoints})
        to.WriteInt32(value);
}

bool RewardFields::UnpersistData(BinaryReader& from) {
    Date = from.ReadDateTime();
    // Must list the fields in the order in which PersistData writes them, because only bare values
    // are stored.
    for (qint32* value : {&RewardLevel, &FutureLevel, &CreativeBriefPoints, &CustomBriefPoints, &ExtraPoints})
        *value = from.ReadInt32();
    return true;
}

bool Reward::ValuesEqual(const Reward& other) const {
    const auto getValues = [](const RewardFields& f) {
        return std::tie(f.RewardLevel, f.FutureLevel, f.CreativeBriefPoints, f.CustomBriefPoints, f.ExtraPoints);
    };
    return getValues(Data()) == getValues(other.Data());
}

Rewards::Item Rewards::LastReward() const {
    Item last;
    // If two entries have the same date, >= lets the later one in the collection win.
    for (const Item& reward : *this)
        if (!last || reward->Data().Date >= last->Data().Date)
            last = reward;
    return last;
}

} // namespace Velmora
