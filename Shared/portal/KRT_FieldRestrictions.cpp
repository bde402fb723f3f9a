/*
 * Converts the portal's field rules into the form that the account stores. ReadFromKRT matches the
 * name of each rule to a FieldDef and hands the rule to ConvertRule. That function first copies
 * the portal's flags and default text, then overrides them for a few fields and asset types. The
 * overrides test flags that were set just before, so they must stay below the copying.
 */
#include "portal/KRT_FieldRestrictions.h"

#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Options.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

/// The defaults for editorial videos if the portal has none. They are indexes into the lists of clip types and source
/// codes.
constexpr qint32 DefaultClipTypeIndex = 6;
constexpr qint32 DefaultSourceCodeIndex = 19;

// Only a null default counts as missing. An empty text from the portal still sets HasDefault, so
// the editorial video defaults below don't replace it.
FieldRestriction ConvertRule(const KRT_FieldRestriction& from, AssetAPIType type, FieldDef field) {
    using enum FieldRestriction::Flag;
    FieldRestriction rule{.DefaultText = from.DefaultStr()};
    rule.Set(Required, from.required_for_publish);
    rule.Set(Hidden, from.restriction == PortalProtocol::Restriction::Hidden);
    rule.Set(ReadOnly, from.restriction == PortalProtocol::Restriction::ReadOnly);
    rule.Set(HasDefault, !from.default_value.is_null());

    // The event ID of Lumbre editorial photos stays visible even if the portal hides it.
    if (field == FieldDef::EventID && type == AssetAPIType::LumbreEditorialPhoto)
        rule.Set(Hidden, false);
    if (field == FieldDef::ReadyForSale)
        rule.DefaultText = QStringLiteral("true");
    // These two fields are hidden unless the portal requires them. A required one keeps the
    // portal's own setting.
    if (IsOneOf(field, {FieldDef::PulledReason, FieldDef::ReadyForSale}) && !rule.Is(Required))
        rule.Set(Hidden, true);
    if (IsOneOf(field, {FieldDef::ClipType, FieldDef::SourceCode}) && type == AssetAPIType::QuarrinEditorialVideo
        && !rule.Is(HasDefault)) {
        // A clip type is stored by its value in the list, a source code by its key.
        rule.DefaultText = field == FieldDef::ClipType ? ControlledValues::GetValue(field, DefaultClipTypeIndex)
                                                       : ControlledValues::GetKey(field, DefaultSourceCodeIndex);
        rule.Set(HasDefault, true);
    }
    return rule;
}

} // namespace

QString KRT_FieldRestriction::DefaultStr() const {
    if (default_value.is_null())
        return {};
    // A text is taken out directly because writing it as JSON would put quotes around it. Other
    // types have no such problem: the number 5 becomes `5`.
    return default_value.is_string() ? QString::fromStdString(default_value.get<std::string>())
                                     : QString::fromUtf8(Json::Write(default_value));
}

FieldRestrictionsForType ReadFromKRT(const KRT_FieldRestrictions& from, AssetAPIType type) {
    FieldRestrictionsForType rules{.MaxBatchSize = from.max_batch_size};
    // The `else` belongs to the `if` inside the loop, so it runs once for each name that is no
    // FieldDef. Such rules are left out of the result.
    for (const auto& [name, rule] : from.body)
        if (const FieldDef field = Enum<FieldDef>::CastOrDefault(name, FieldDef::None); field != FieldDef::None)
            rules.Fields[field] = ConvertRule(rule, type, field);
        else if (Dbs::Options().Is(Switch::LogUnknownFieldRestrictions))
            VL::ReportAppEvent(AppEvent::UnknownFieldRestriction, nullptr,
                               Enum<AssetAPIType>::GetName(type).toString() + ": " + name);
    return rules;
}

} // namespace Velmora
