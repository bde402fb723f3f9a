/*
 * Turns an asset into the list of named JSON values that updates its contribution at the portal.
 * The constructor goes through the portal's fields and asks FieldSerializer for the value of each
 * one that has to be sent. On this path, null means that the field is left out of the message. A
 * field that was emptied therefore needs a second step, which replaces null with an explicit empty
 * value. The restrictions in Dbs::Admin() for the asset's type supply defaults and decide which
 * fields can be emptied.
 */
#include "portal/KRT_Contribution_PUT.h"

#include "catalogue/Asset.h"
#include "catalogue/PortalFields.h"
#include "portal/PortalProtocol.h"
#include "portal/UploadMessages.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

using enum FieldDef;

/// The portal requires a subject for every editorial video. If the user has chosen none, the program sends this
/// subject, an index into the list of subjects.
constexpr qint32 DefaultVideoSubject = 167;

// The empty value must have the same JSON type as the field's normal value: false, 0, [] or "". A
// new field that holds a list has to be added to the last line, or it would be emptied with a
// text.
JsonValue GetEmptyValue(const PortalField& field) {
    if (field.IsFlag)
        return false;
    if (field.Format == PortalField::MessageFormat::Number)
        return 0;
    return IsOneOf(field.Def, {ContentWarnings, SiteDestination, IptcSubjects}) ? JsonValue::array() : JsonValue("");
}

// Keeps only a reference to the asset, so it must not outlive it.
class FieldSerializer {
public:
    explicit FieldSerializer(const Asset& asset) : asset_(asset) {}

    /// Returns the value to send, or null if the field must be left out.
    JsonValue GetValue(const PortalField& field) const {
        switch (field.Format) {
        case PortalField::MessageFormat::Text:
            return Json::ToValue(asset_.StringFieldValueOrDefault(field.Def));
        case PortalField::MessageFormat::Number:
            return Json::ToValue(asset_.IntFieldValueOrDefault(field.Def));
        // The last argument selects the key instead of the value. TextFieldCopier makes the same
        // distinction when it reads the portal's answer.
        case PortalField::MessageFormat::ControlledValue:
            return Json::ToValue(asset_.IntFieldControlledValueOrDefault(field.Def, false));
        case PortalField::MessageFormat::ControlledKey:
            return Json::ToValue(asset_.IntFieldControlledValueOrDefault(field.Def, true));
        case PortalField::MessageFormat::Flag:
            return Json::ToValue(GetFlag(field.Def));
        case PortalField::MessageFormat::Custom:
            return GetCustomValue(field.Def);
        }
        return {};
    }

    /// True if the portal accepts an empty value, and doesn't replace it with a default.
    bool CanBeEmptied(const PortalField& field) const {
        const auto* rule = GetRule(field.Def);
        return rule && !rule->Is(FieldRestriction::ReadOnly) && !rule->Is(FieldRestriction::HasDefault);
    }

private:
    // Returns null if the asset's type has no restriction for the field. The dates, the collection
    // and the lists of texts then yield no value, and CanBeEmptied returns false.
    const FieldRestriction* GetRule(FieldDef field) const {
        return Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset_.APIType(), field);
    }

    /// Returns the flag's value, or none if it must not be sent. If the user can't change a flag, "off" is only its
    /// default here. Sending it could switch off a flag that is on at the portal.
    std::optional<bool> GetFlag(FieldDef field) const {
        const auto isOn = asset_.BoolFieldValue(field);
        return isOn && !*isOn && !GetRule(field)->IsUIAllowed() ? std::nullopt : isOn;
    }

    JsonValue GetCustomValue(FieldDef field) const {
        const auto unlessEmpty = [](const QString& text) { return text.isEmpty() ? JsonValue() : Json::ToValue(text); };
        switch (field) {
        case Title:
            return Json::ToValue(asset_.Title());
        case Description:
            return Json::ToValue(asset_.Description());
        case TPlusNominated:
            return Dbs::Options().Is(Switch::SkipAutoNomination) ? JsonValue()
                                                                 : Json::ToValue(asset_.BoolFieldValue(field));
        case EventID:
            return unlessEmpty(asset_.EventID());
        case PosterTimecode:
            return unlessEmpty(asset_.PosterTimecode());
        case ShootCountry:
            return asset_.ShootCountry() ? Json::ToValue(asset_.ShootCountry()->KRTCode) : JsonValue();
        // All three fields carry the shoot date, and only those with a rule for this type of asset
        // are sent. March 5, 2024 becomes "2024-3-5" for RecordedDate and "3/5/2024" for the
        // others. The time of day is dropped here, so CopyWithPortalValues has to restore it
        // later.
        case CameraShotDate:
        case CreatedDate:
        case RecordedDate:
            return asset_.ShootDate() && GetRule(field) ? Json::ToValue(asset_.ShootDate()->Date().toString(
                                                              field == RecordedDate ? u"yyyy-M-d" : u"M/d/yyyy"))
                                                        : JsonValue();
        case ContentWarnings:
            return asset_.ContentWarnings() ? Json::ToValue(GetContentWarnings()) : JsonValue();
        case SiteDestination:
            return Json::ToValue(GetTextsOrDefault(SiteDestination, asset_.SiteDestination()));
        case IptcSubjects:
            return Json::ToValue(GetIptcSubjects());
        case Collection:
            if (const auto* rule = GetRule(Collection))
                return asset_.CollectionCode().isEmpty() ? Json::ToValue(rule->DefaultAsString())
                                                         : Json::ToValue(asset_.CollectionCode());
            return {};
        default:
            return {};
        }
    }

    std::vector<QString> GetContentWarnings() const {
        std::vector<QString> texts;
        // A warning's position in the protocol's list is its bit number: the third text belongs to
        // the flag 1 << 2 = 4. KRT_Contribution::ContentWarnings reverses this, so reordering the
        // list would change the meaning of stored flags.
        for (size_t bit = 0; bit < PortalProtocol::ContentWarnings.size(); ++bit)
            if (asset_.ContentWarnings().testFlag(AssetContentWarning(1 << bit)))
                texts.push_back(PortalProtocol::ContentWarnings[bit].toString());
        return texts;
    }

    // The default subject also steps in if there is no rule for the field, or if none of the
    // chosen indexes has a text.
    std::optional<std::vector<QString>> GetIptcSubjects() const {
        auto subjects = GetTextsOrDefault(IptcSubjects, asset_.IptcSubjects());
        if (asset_.APIType() == AssetAPIType::QuarrinEditorialVideo && (!subjects || subjects->empty()))
            subjects = {ControlledValues::GetValue(IptcSubjects, DefaultVideoSubject)};
        return subjects;
    }

    // Returns none without a rule, and the rule's defaults if nothing is chosen. Indexes without a
    // text are skipped. If that removes all of them, the result is an empty list, not the
    // defaults.
    std::optional<std::vector<QString>> GetTextsOrDefault(FieldDef field, const std::vector<qint32>& indexes) const {
        const auto* rule = GetRule(field);
        if (!rule)
            return {};
        if (indexes.empty())
            return rule->DefaultAsStrings();
        std::vector<QString> texts;
        for (const qint32 index : indexes)
            if (QString text = ControlledValues::GetValue(field, index); !text.isEmpty())
                texts.push_back(std::move(text));
        return texts;
    }

    const Asset& asset_;
};

} // namespace

// `keywords` is none if they must not be sent.
KRT_Contribution_PUT::KRT_Contribution_PUT(const Asset& asset,
                                           const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords) {
    emplace_back("id", Json::ToValue(asset.KRTID()));
    const auto unsentFields = asset.GetUnsentFields();
    if (!unsentFields) {
        // No list of unsent fields means a full write, which includes the files. Keep the JSON
        // object in a variable, because items() only refers to it during the loop.
        const JsonValue files = Json::ToValue(KRT_ContributionFiles(asset));
        for (const auto& [name, value] : files.items())
            emplace_back(QString::fromStdString(name), value);
    }
    const FieldSerializer serializer(asset);
    for (const PortalField& field : PortalField::All()) {
        // If the list of unsent fields exists but is empty, every field is skipped and the message
        // holds only the ID.
        if (!field.IsSupportedByAgencySite()
            || (unsentFields && std::ranges::find(*unsentFields, field.Def) == unsentFields->end()))
            continue;
        JsonValue value = field.Def == FieldDef::Keywords ? Json::ToValue(keywords) : serializer.GetValue(field);
        // For example, if the user removes the country, GetCustomValue returns null. If the field
        // is marked as emptied and its rule allows that, "" is sent. Otherwise the field is left
        // out.
        if (value.is_null() && asset.Data().PortalState->IsEmptied(field.Def) && serializer.CanBeEmptied(field))
            value = GetEmptyValue(field);
        if (!value.is_null())
            emplace_back(Enum<FieldDef>::GetName(field.Def).toString(), std::move(value));
    }
}

} // namespace Velmora
