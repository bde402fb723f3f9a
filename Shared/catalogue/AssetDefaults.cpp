/*
 * Applies the portal's field rules to an asset: it fills in defaults, and it reads values with the
 * default as a substitute. Both ways start at GetWritableRule, so a field that the portal doesn't
 * accept is neither set to a default nor returned. The readers leave the asset unchanged, while
 * SetFieldDefaults stores the defaults in it. The event ID comes from the batch instead, subject
 * to the user's options.
 */
#include "catalogue/Asset.h"
#include "catalogue/PortalFields.h"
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

/// Returns the portal's rule for a field of the asset. Null if the portal doesn't accept values for this field.
const FieldRestriction* GetWritableRule(const Asset& asset, FieldDef field) {
    const auto* rule = Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), field);
    return rule && !rule->Is(FieldRestriction::ReadOnly) ? rule : nullptr;
}

/// Like GetWritableRule, but returns null if the portal has no default for the field.
const FieldRestriction* GetRuleWithDefault(const Asset& asset, FieldDef field) {
    const auto* rule = GetWritableRule(asset, field);
    return rule && !rule->DefaultText.isEmpty() ? rule : nullptr;
}

void SetSitesToDefault(Asset& asset) {
    const auto* rule = GetRuleWithDefault(asset, SiteDestination);
    if (!rule)
        return;
    std::vector<qint32> sites;
    // Index 0 stands for a site that isn't in the controlled values, and is skipped. If no site is
    // known, the asset gets an empty list.
    for (const QString& site : rule->DefaultAsStrings().value_or(std::vector<QString>()))
        if (const qint32 index = ControlledValues::GetValueIndex(SiteDestination, site))
            sites.push_back(index);
    asset.SetSiteDestination(sites);
}

// Replaces the present value without looking at it, provided that the rule has a default.
void SetToDefault(Asset& asset, const PortalField& field) {
    using Format = PortalField::MessageFormat;
    const auto* rule = GetRuleWithDefault(asset, field.Def);
    if (!rule)
        return;
    // The order matters for Collection: unless its format is ControlledValue, it is looked up by
    // key, even if its format is Text or Number.
    if (field.Format == Format::ControlledValue)
        asset.SetField(field.Def, ControlledValues::GetValueIndex(field.Def, rule->DefaultText));
    else if (field.Format == Format::ControlledKey || field.Def == Collection)
        asset.SetField(field.Def, ControlledValues::GetKeyIndex(field.Def, rule->DefaultText));
    else if (field.Format == Format::Text)
        asset.SetField(field.Def, rule->DefaultText);
    else if (field.Format == Format::Number)
        asset.SetField(field.Def, rule->DefaultAsInt().value_or(0));
    // Never set ExclusiveCoverage by default. It promises that no other agency has the same pictures, and only the user
    // can promise that.
    else if (field.Format == Format::Flag && field.Def != ExclusiveCoverage)
        asset.SetField(field.Def, rule->DefaultAsBool());
}

} // namespace

std::optional<QString> Asset::StringFieldValueOrDefault(FieldDef field) const {
    const auto* rule = GetWritableRule(*this, field);
    if (!rule)
        return {};
    // The field must hold a text, as std::get throws for another type. The readers below have the
    // same condition for their types.
    const auto text = std::get<QString>(GetField(field));
    return text.isEmpty() ? rule->DefaultAsString() : text;
}

std::optional<qint32> Asset::IntFieldValueOrDefault(FieldDef field) const {
    const auto* rule = GetWritableRule(*this, field);
    if (!rule)
        return {};
    const auto number = std::get<qint32>(GetField(field));
    // Zero counts as not set, so a stored 0 yields the default.
    return number ? number : rule->DefaultAsInt();
}

// There is no default here, because false can't be told from a flag that was never set.
std::optional<bool> Asset::BoolFieldValue(FieldDef field) const {
    return GetWritableRule(*this, field) ? std::optional(std::get<bool>(GetField(field))) : std::nullopt;
}

std::optional<QString> Asset::IntFieldControlledValueOrDefault(FieldDef field, bool byKey) const {
    const auto* rule = GetWritableRule(*this, field);
    if (!rule)
        return {};
    const auto index = std::get<qint32>(GetField(field));
    if (index == 0)
        return rule->DefaultAsString();
    const QString text = byKey ? ControlledValues::GetKey(field, index) : ControlledValues::GetValue(field, index);
    // An index without a text gives no value. The default is only for index 0.
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

void Asset::SetFieldDefaults() {
    // Fields that were set before an exception keep their defaults, and the remaining ones are
    // skipped.
    try {
        const bool isOnQuarrin = Dbs::Admin().DomainIsQUARRIN();
        for (const PortalField& field : PortalField::All())
            if (isOnQuarrin || field.Def == FieldDef::VisualColor)
                SetToDefault(*this, field);
        if (isOnQuarrin)
            SetSitesToDefault(*this);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::FieldDefaultsNotSet, std::current_exception());
    }
}

void Asset::SetEventIDFromBatchIfAllowed() {
    if (!Dbs::Options().Is(Switch::SkipAutoEventIDAssign))
        CopyEventIDFromBatch();
}

void Asset::UpdateEventIDFromBatchIfAllowed() {
    if (!Dbs::Options().Is(Switch::SkipAutoEventIDUpdate))
        CopyEventIDFromBatch();
}

void Asset::CopyEventIDFromBatch() {
    const auto batch = Batch();
    // An event ID that the asset already has is overwritten, also with an empty one from the
    // batch.
    if (batch && AllowEdit() && Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(*this, FieldDef::EventID))
        SetEventID(batch->BriefOrEventID());
}

} // namespace Velmora
