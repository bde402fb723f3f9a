#include "portal/FieldRestrictions.h"

#include "catalogue/Asset.h"
#include "runtime/Admin.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"

namespace Velmora {

namespace {

constexpr std::pair<FieldDef, int> LabelPhrases[] = {
    {FieldDef::AlternateId, 1101},
    {FieldDef::Audio, 1113},
    {FieldDef::CameraShotDate, 314},
    {FieldDef::Description, 149},
    {FieldDef::City, 1099},
    {FieldDef::ClipType, 1089},
    {FieldDef::Collection, 857},
    {FieldDef::ContentProviderName, 1100},
    {FieldDef::ContentProviderTitle, 1082},
    {FieldDef::Copyright, 1098},
    {FieldDef::ShootCountry, 155},
    {FieldDef::CreatedDate, 314},
    {FieldDef::CreditLine, 1097},
    {FieldDef::EditorialUseOnly, 1108},
    {FieldDef::EventID, 311},
    {FieldDef::Exclusions, 1116},
    {FieldDef::ExclusiveCoverage, 1114},
    {FieldDef::ExclusiveToQuarrin, 1109},
    {FieldDef::FrameComposition, 1076},
    {FieldDef::FrameRate, 770},
    {FieldDef::FrameSize, 1093},
    {FieldDef::Title, 148},
    {FieldDef::InactiveDate, 1115},
    {FieldDef::IptcCaptionWriter, 1103},
    {FieldDef::IptcCategory, 1102},
    {FieldDef::IptcSubjects, 1106},
    {FieldDef::MasteredToCompression, 1075},
    {FieldDef::MediaFormat, 1077},
    {FieldDef::RawMediaType, 1088},
    {FieldDef::TPlusNominated, 197},
    {FieldDef::OriginalFrameComposition, 1078},
    {FieldDef::OriginalFrameRate, 1079},
    {FieldDef::OriginalFrameSize, 1094},
    {FieldDef::OriginalMediaFormat, 1080},
    {FieldDef::ParentSource, 1092},
    {FieldDef::PreferredLicenseModel, 1084},
    {FieldDef::ProvinceState, 1073},
    {FieldDef::PulledReason, 1087},
    {FieldDef::Rank, 1081},
    {FieldDef::ReadyForSale, 1110},
    {FieldDef::RecordedDate, 314},
    {FieldDef::ReleaseInformation, 1086},
    {FieldDef::RiskCategory, 1096},
    {FieldDef::ShotSpeed, 1083},
    {FieldDef::SiteDestination, 1105},
    {FieldDef::Source, 1091},
    {FieldDef::SourceCode, 1104},
    {FieldDef::SpecialInstructions, 1095},
    {FieldDef::VisualColor, 1107},
};

constexpr FieldDef FieldsOfEveryAsset[] = {
    FieldDef::Title,        FieldDef::Description,  FieldDef::CameraShotDate, FieldDef::CreatedDate,
    FieldDef::RecordedDate, FieldDef::ShootCountry, FieldDef::EventID,
};

constexpr FieldDef FieldsToReveal[] = {
    FieldDef::Title,   FieldDef::Description, FieldDef::CameraShotDate, FieldDef::ShootCountry,
    FieldDef::EventID, FieldDef::Keywords,    FieldDef::Releases,
};

constexpr FieldDef Dates[] = {FieldDef::CameraShotDate, FieldDef::CreatedDate, FieldDef::RecordedDate};

/// Whether the rule for a field of the asset is like that. The three dates are one field to the user.
bool AnyRule(const FieldRestrictions& all, const Asset& asset, FieldDef field,
             bool (FieldRestriction::*isLikeThat)() const) {
    const auto holds = [&, type = asset.APIType()](FieldDef def) {
        const FieldRestriction* rule = all.GetForTypeAndDef(type, def);
        return rule && (rule->*isLikeThat)();
    };
    return std::ranges::find(Dates, field) == std::end(Dates) ? holds(field) : std::ranges::any_of(Dates, holds);
}

/// The premium collection takes photos, and illustrations with a vector file, of those who sell nowhere else.
bool MayNominate(const Asset& asset) {
    constexpr qint64 ExclusivePhotos = 0x20;
    constexpr qint64 ExclusiveIllustrations = 0x40;
    const Roles& roles = Dbs::Admin().Data().Roles;
    switch (asset.APIType()) {
    case AssetAPIType::LumbrePhoto:
        return roles.IsRoleFlagSet(ExclusivePhotos);
    case AssetAPIType::LumbreIllustration:
        return roles.IsRoleFlagSet(ExclusiveIllustrations) && !asset.FileOrigPath().isEmpty();
    default:
        return false;
    }
}

} // namespace

QString FieldRestriction::FieldLabel(FieldDef field) {
    const auto label = std::ranges::find(LabelPhrases, field, &std::pair<FieldDef, int>::first);
    return label == std::end(LabelPhrases) ? QString() : Env::rsc(label->second);
}

const FieldRestriction* FieldRestrictions::GetForTypeAndDef(AssetAPIType type, FieldDef field) const {
    const auto rules = ByType.find(type);
    if (rules == ByType.end())
        return nullptr;
    const auto rule = rules->second.Fields.find(field);
    return rule == rules->second.Fields.end() ? nullptr : &rule->second;
}

bool FieldRestrictions::FieldExists(FieldDef field) const {
    return std::ranges::any_of(ByType, [&](const auto& entry) { return entry.second.Fields.contains(field); });
}

bool FieldRestrictions::FieldNeedsRevealErrors(FieldDef field) const {
    return std::ranges::find(FieldsToReveal, field) != std::end(FieldsToReveal) || FieldIsRequired(field);
}

bool FieldRestrictions::FieldIsRequired(FieldDef field) const {
    return std::ranges::any_of(ByType, [&](const auto& entry) {
        const FieldRestriction* rule = GetForTypeAndDef(entry.first, field);
        return rule && rule->Is(FieldRestriction::Required);
    });
}

bool FieldRestrictions::FieldIsUIAllowed(const Asset& asset, FieldDef field) const {
    if (field == FieldDef::TPlusNominated)
        return MayNominate(asset);
    if (ByType.empty())
        return std::ranges::find(FieldsOfEveryAsset, field) != std::end(FieldsOfEveryAsset);
    return AnyRule(*this, asset, field, &FieldRestriction::IsUIAllowed);
}

bool FieldRestrictions::FieldIsUIRequired(const Asset& asset, FieldDef field) const {
    return AnyRule(*this, asset, field, &FieldRestriction::IsUIRequired);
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
