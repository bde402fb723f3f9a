#include "catalogue/Asset.h"
#include "catalogue/QuarrinFields.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batch.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

using enum FieldDef;

constexpr FieldDef Texts[] = {
    FrameSize,     OriginalFrameSize,   CreditLine,  Copyright,         City,
    ProvinceState, ContentProviderName, AlternateId, IptcCaptionWriter, SpecialInstructions,
};
constexpr FieldDef Flags[] = {EditorialUseOnly, ExclusiveToQuarrin, ReadyForSale};

/// The portal's rule for a field of the asset. None where the portal doesn't take a value.
const FieldRestriction* WritableRule(const Asset& asset, FieldDef field) {
    const auto* rule = Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), field);
    return rule && !rule->Is(FieldRestriction::ReadOnly) ? rule : nullptr;
}

/// The same, if there is a default to set.
const FieldRestriction* RuleWithDefault(const Asset& asset, FieldDef field) {
    const auto* rule = WritableRule(asset, field);
    return rule && !rule->DefaultText.isEmpty() ? rule : nullptr;
}

void SetToDefault(Asset& asset, FieldDef field, qint32 (*indexOf)(FieldDef, const QString&)) {
    if (const auto* rule = RuleWithDefault(asset, field))
        asset.SetField(field, indexOf(field, rule->DefaultText));
}

void SetSitesToDefault(Asset& asset) {
    const auto* rule = RuleWithDefault(asset, SiteDestination);
    if (!rule)
        return;
    std::vector<qint32> sites;
    for (const QString& site : rule->DefaultAsStrings().value_or(std::vector<QString>()))
        if (const qint32 index = ControlledValues::GetValueIndex(SiteDestination, site))
            sites.push_back(index);
    asset.SetSiteDestination(sites);
}

/// Fields that only contributors of the agency's own site have.
void SetQuarrinDefaults(Asset& asset) {
    for (const FieldDef field : QuarrinFields::ByText)
        SetToDefault(asset, field, ControlledValues::GetValueIndex);
    for (const FieldDef field : QuarrinFields::ByKey)
        SetToDefault(asset, field, ControlledValues::GetKeyIndex);
    SetToDefault(asset, Collection, ControlledValues::GetKeyIndex);
    // Both sites take it, but only here it has a default.
    SetToDefault(asset, ShotSpeed, ControlledValues::GetValueIndex);
    if (const auto* rule = RuleWithDefault(asset, Rank))
        if (const auto rank = rule->DefaultAsInt())
            asset.SetRank(*rank);
    for (const FieldDef field : Texts)
        if (const auto* rule = RuleWithDefault(asset, field))
            asset.SetField(field, rule->DefaultText);
    SetSitesToDefault(asset);
    for (const FieldDef field : Flags)
        if (const auto* rule = RuleWithDefault(asset, field))
            asset.SetField(field, rule->DefaultAsBool());
}

} // namespace

std::optional<QString> Asset::StringFieldValueOrDefault(FieldDef field) const {
    const auto* rule = WritableRule(*this, field);
    if (!rule)
        return {};
    const auto text = std::get<QString>(GetField(field));
    return text.isEmpty() ? rule->DefaultAsString() : text;
}

std::optional<qint32> Asset::IntFieldValueOrDefault(FieldDef field) const {
    const auto* rule = WritableRule(*this, field);
    if (!rule)
        return {};
    const auto number = std::get<qint32>(GetField(field));
    return number ? number : rule->DefaultAsInt();
}

std::optional<bool> Asset::BoolFieldValue(FieldDef field) const {
    return WritableRule(*this, field) ? std::optional(std::get<bool>(GetField(field))) : std::nullopt;
}

std::optional<QString> Asset::IntFieldControlledValueOrDefault(FieldDef field, bool byKey) const {
    const auto* rule = WritableRule(*this, field);
    if (!rule)
        return {};
    const auto index = std::get<qint32>(GetField(field));
    if (index == 0)
        return rule->DefaultAsString();
    const QString text = byKey ? ControlledValues::GetKey(field, index) : ControlledValues::GetValue(field, index);
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

void Asset::SetFieldDefaults() {
    try {
        SetToDefault(*this, FieldDef::VisualColor, ControlledValues::GetValueIndex);
        if (Dbs::Admin().DomainIsQUARRIN())
            SetQuarrinDefaults(*this);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::FieldDefaultsNotSet, std::current_exception());
    }
}

void Asset::SetEventIDFromBatchIfAllowed() {
    if (!Dbs::Options().Is(Switch::SkipAutoEventIDAssign))
        TakeEventIDOfBatch();
}

void Asset::UpdateEventIDFromBatchIfAllowed() {
    if (!Dbs::Options().Is(Switch::SkipAutoEventIDUpdate))
        TakeEventIDOfBatch();
}

void Asset::TakeEventIDOfBatch() {
    const auto batch = Batch();
    if (batch && AllowEdit() && Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(*this, FieldDef::EventID))
        SetEventID(batch->BriefOrEventID());
}

} // namespace Velmora
