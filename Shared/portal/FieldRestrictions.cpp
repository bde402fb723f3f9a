#include "portal/FieldRestrictions.h"

namespace Velmora {

const FieldRestriction* FieldRestrictions::GetForTypeAndDef(AssetAPIType type, FieldDef field) const {
    const auto rules = ByType.find(type);
    if (rules == ByType.end())
        return nullptr;
    const auto rule = rules->second.Fields.find(field);
    return rule == rules->second.Fields.end() ? nullptr : &rule->second;
}

void FieldRestrictions::PersistData(BinaryWriter& to) const {
    to.WriteInt32(qint32(ByType.size()));
    for (const auto& [type, rules] : ByType) {
        to.WriteEnum(type);
        to.WriteInt32(rules.MaxBatchSize);
        to.WriteInt32(qint32(rules.Fields.size()));
        for (const auto& [field, rule] : rules.Fields) {
            to.WriteEnum(field);
            to.WriteInt32(rule.Flags);
            to.WriteString(rule.DefaultText);
        }
    }
}

void FieldRestrictions::UnpersistData(BinaryReader& from) {
    ByType.clear();
    for (qint32 types = from.ReadCount(12); types > 0; --types) {
        auto& rules = ByType[AssetAPIType(from.ReadInt32())];
        rules.MaxBatchSize = from.ReadInt32();
        for (qint32 fields = from.ReadCount(9); fields > 0; --fields) {
            auto& rule = rules.Fields[FieldDef(from.ReadInt32())];
            rule.Flags = from.ReadInt32();
            rule.DefaultText = from.ReadString();
        }
    }
}

} // namespace Velmora
