#include "settings/FieldRestrictions.h"

#include "base/Json.h"
#include "catalogue/Asset.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

constexpr std::pair<FieldDef, Phrase> LabelPhrases[] = {
    {FieldDef::AlternateId, Phrase::AlternateID},
    {FieldDef::Audio, Phrase::Audio},
    {FieldDef::CameraShotDate, Phrase::DateCreated},
    {FieldDef::Description, Phrase::Description},
    {FieldDef::City, Phrase::City},
    {FieldDef::ClipType, Phrase::ClipType},
    {FieldDef::Collection, Phrase::Collection},
    {FieldDef::ContentProviderName, Phrase::ContentProviderName},
    {FieldDef::ContentProviderTitle, Phrase::ContentProviderTitle},
    {FieldDef::Copyright, Phrase::CopyrightField},
    {FieldDef::ShootCountry, Phrase::Country},
    {FieldDef::CreatedDate, Phrase::DateCreated},
    {FieldDef::CreditLine, Phrase::CreditLine},
    {FieldDef::EditorialUseOnly, Phrase::EditorialUseOnly},
    {FieldDef::EventID, Phrase::BriefID},
    {FieldDef::Exclusions, Phrase::Exclusions},
    {FieldDef::ExclusiveCoverage, Phrase::ExclusiveCoverage},
    {FieldDef::ExclusiveToQuarrin, Phrase::ExclusiveToQuarrin},
    {FieldDef::FrameComposition, Phrase::FrameComposition},
    {FieldDef::FrameRate, Phrase::FrameRate},
    {FieldDef::FrameSize, Phrase::FrameSize},
    {FieldDef::Title, Phrase::Title},
    {FieldDef::InactiveDate, Phrase::InactiveDate},
    {FieldDef::IptcCaptionWriter, Phrase::IPTCCaptionWriter},
    {FieldDef::IptcCategory, Phrase::IPTCCategory},
    {FieldDef::IptcSubjects, Phrase::IPTCSubjects},
    {FieldDef::MasteredToCompression, Phrase::MasteredToCompression},
    {FieldDef::MediaFormat, Phrase::MediaFormat},
    {FieldDef::RawMediaType, Phrase::MediaType},
    {FieldDef::TPlusNominated, Phrase::TalliskPlusNomination},
    {FieldDef::OriginalFrameComposition, Phrase::OriginalFrameComposition},
    {FieldDef::OriginalFrameRate, Phrase::OriginalFrameRate},
    {FieldDef::OriginalFrameSize, Phrase::OriginalFrameSize},
    {FieldDef::OriginalMediaFormat, Phrase::OriginalMediaFormat},
    {FieldDef::ParentSource, Phrase::ParentSource},
    {FieldDef::PreferredLicenseModel, Phrase::PreferredLicenseModel},
    {FieldDef::ProvinceState, Phrase::StateOrProvince},
    {FieldDef::PulledReason, Phrase::ReasonForWithdrawal},
    {FieldDef::Rank, Phrase::Rank},
    {FieldDef::ReadyForSale, Phrase::ReadyForSale},
    {FieldDef::RecordedDate, Phrase::DateCreated},
    {FieldDef::ReleaseInformation, Phrase::ReleaseInformation},
    {FieldDef::RiskCategory, Phrase::RiskCategory},
    {FieldDef::ShotSpeed, Phrase::ShotSpeed},
    {FieldDef::SiteDestination, Phrase::SiteDestination},
    {FieldDef::Source, Phrase::Source},
    {FieldDef::SourceCode, Phrase::SourceCode},
    {FieldDef::SpecialInstructions, Phrase::SpecialInstructions},
    {FieldDef::VisualColor, Phrase::Color},
};

constexpr FieldDef FieldsWithErrorIcon[] = {
    FieldDef::Title,   FieldDef::Description, FieldDef::CameraShotDate, FieldDef::ShootCountry,
    FieldDef::EventID, FieldDef::Keywords,    FieldDef::Releases,
};

constexpr FieldDef EditorFields[] = {
    FieldDef::AlternateId,
    FieldDef::CameraShotDate,
    FieldDef::Description,
    FieldDef::City,
    FieldDef::Collection,
    FieldDef::ContentProviderName,
    FieldDef::ContentProviderTitle,
    FieldDef::Copyright,
    FieldDef::ShootCountry,
    FieldDef::CreatedDate,
    FieldDef::CreditLine,
    FieldDef::EditorialUseOnly,
    FieldDef::EventID,
    FieldDef::ExclusiveToQuarrin,
    FieldDef::Title,
    FieldDef::IptcCategory,
    FieldDef::Keywords,
    FieldDef::TPlusNominated,
    FieldDef::ParentSource,
    FieldDef::PosterTimecode,
    FieldDef::PreferredLicenseModel,
    FieldDef::ProvinceState,
    FieldDef::Rank,
    FieldDef::ReadyForSale,
    FieldDef::RecordedDate,
    FieldDef::Releases,
    FieldDef::RiskCategory,
    FieldDef::ShotSpeed,
    FieldDef::SiteDestination,
    FieldDef::Source,
    FieldDef::VisualColor,
};

constexpr FieldDef DateFields[] = {FieldDef::CameraShotDate, FieldDef::CreatedDate, FieldDef::RecordedDate};

/// True if the rule for a field of this asset meets the condition. The portal has three fields for the date, but the
/// user sees only one. So for a date, it is enough if one of the three rules meets the condition.
bool AnyRuleIs(const FieldRestrictions& restrictions, const Asset& asset, FieldDef field,
               bool (FieldRestriction::*condition)() const) {
    const auto isTrueFor = [&, type = asset.APIType()](FieldDef def) {
        const FieldRestriction* rule = restrictions.GetForTypeAndDef(type, def);
        return rule && (rule->*condition)();
    };
    return std::ranges::find(DateFields, field) == std::end(DateFields) ? isTrueFor(field)
                                                                        : std::ranges::any_of(DateFields, isTrueFor);
}

/// True if the user may nominate the asset for the premium collection. This collection accepts photos, and
/// illustrations with a vector file, but only from users who sell this type exclusively on Lumbre.
bool CanBeNominated(const Asset& asset) {
    const AssetAPIType type = asset.APIType();
    return Dbs::Admin().Data().Roles.UserIsExclusive(type)
           && (type == AssetAPIType::LumbrePhoto
               || (type == AssetAPIType::LumbreIllustration && !asset.FileOrigPath().isEmpty()));
}

} // namespace

QString FieldRestriction::FieldLabel(FieldDef field) {
    const auto label = std::ranges::find(LabelPhrases, field, &std::pair<FieldDef, Phrase>::first);
    return label == std::end(LabelPhrases) ? QString() : Env::rsc(label->second);
}

std::optional<QString> FieldRestriction::DefaultAsString() const {
    return Is(HasDefault) ? std::optional(DefaultText) : std::nullopt;
}

std::optional<qint32> FieldRestriction::DefaultAsInt() const {
    bool isNumber = false;
    const qint32 number = DefaultText.toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

bool FieldRestriction::DefaultAsBool() const {
    return DefaultText.compare(QStringLiteral("true"), Qt::CaseInsensitive) == 0;
}

std::optional<std::vector<QString>> FieldRestriction::DefaultAsStrings() const {
    if (DefaultText.isEmpty())
        return {};
    return Json::Read<std::vector<QString>>(DefaultText.toUtf8());
}

std::vector<FieldDef> FieldRestrictionsForType::DefsRequiringUI() const {
    std::vector<FieldDef> required;
    for (const auto& [field, rule] : Fields)
        if (rule.IsUIRequired())
            required.push_back(field);
    return required;
}

std::vector<FieldDef> FieldRestrictionsForType::DefsMissingUI() const {
    auto missing = DefsRequiringUI();
    std::erase_if(missing, [](FieldDef field) { return std::ranges::count(EditorFields, field) > 0; });
    return missing;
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

bool FieldRestrictions::FieldIsNullOrHidden(FieldDef field) const {
    return std::ranges::all_of(ByType, [&](const auto& entry) { return FieldIsNullOrHidden(entry.first, field); });
}

bool FieldRestrictions::FieldIsNullOrHidden(AssetAPIType type, FieldDef field) const {
    const FieldRestriction* rule = GetForTypeAndDef(type, field);
    return !rule || rule->Is(FieldRestriction::Hidden);
}

bool FieldRestrictions::FieldNeedsRevealErrors(FieldDef field) const {
    return std::ranges::find(FieldsWithErrorIcon, field) != std::end(FieldsWithErrorIcon) || FieldIsRequired(field);
}

bool FieldRestrictions::FieldIsRequired(FieldDef field) const {
    return std::ranges::any_of(ByType, [&](const auto& entry) {
        const FieldRestriction* rule = GetForTypeAndDef(entry.first, field);
        return rule && rule->Is(FieldRestriction::Required);
    });
}

bool FieldRestrictions::FieldIsUIAllowed(const Asset& asset, FieldDef field) const {
    if (field == FieldDef::TPlusNominated)
        return CanBeNominated(asset);
    return AnyRuleIs(*this, asset, field, &FieldRestriction::IsUIAllowed);
}

bool FieldRestrictions::FieldIsUIRequired(const Asset& asset, FieldDef field) const {
    return AnyRuleIs(*this, asset, field, &FieldRestriction::IsUIRequired);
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
        auto& rules = ByType[Enum<AssetAPIType>::CastOrDefault(from.ReadInt32(), AssetAPIType::None)];
        rules.MaxBatchSize = from.ReadInt32();
        for (qint32 fields = from.ReadCount(9); fields > 0; --fields) {
            auto& rule = rules.Fields[Enum<FieldDef>::CastOrDefault(from.ReadInt32(), FieldDef::None)];
            rule.Flags = from.ReadInt32();
            rule.DefaultText = from.ReadString();
        }
    }
}

} // namespace Velmora
