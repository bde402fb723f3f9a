#include "portal/KRT_Contribution_PUT.h"

#include "catalogue/Asset.h"
#include "catalogue/PortalFields.h"
#include "portal/PortalWire.h"
#include "portal/UploadMessages.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

using enum FieldDef;

/// The portal wants a subject for every editorial video.
constexpr qint32 DefaultVideoSubject = 167;

JsonValue EmptyValueOf(const PortalField& field) {
    if (field.IsFlag)
        return false;
    if (field.In == PortalField::Form::Number)
        return 0;
    return IsOneOf(field.Def, {ContentWarnings, SiteDestination, IptcSubjects}) ? JsonValue::array() : JsonValue("");
}

class Writer {
public:
    explicit Writer(const Asset& asset) : asset_(asset) {}

    /// Null for what is left out.
    JsonValue ValueOf(const PortalField& field) const {
        switch (field.In) {
        case PortalField::Form::Text:
            return Json::ValueOf(asset_.StringFieldValueOrDefault(field.Def));
        case PortalField::Form::Number:
            return Json::ValueOf(asset_.IntFieldValueOrDefault(field.Def));
        case PortalField::Form::ListedText:
            return Json::ValueOf(asset_.IntFieldControlledValueOrDefault(field.Def, false));
        case PortalField::Form::ListedKey:
            return Json::ValueOf(asset_.IntFieldControlledValueOrDefault(field.Def, true));
        case PortalField::Form::Flag:
            return Json::ValueOf(Flag(field.Def));
        case PortalField::Form::Own:
            return OwnValueOf(field.Def);
        }
        return {};
    }

    /// Whether the portal takes an empty value, and puts none of its own there.
    bool MayBeEmptied(const PortalField& field) const {
        const auto* rule = RuleOf(field.Def);
        return rule && !rule->Is(FieldRestriction::ReadOnly) && !rule->Is(FieldRestriction::HasDefault);
    }

private:
    const FieldRestriction* RuleOf(FieldDef field) const {
        return Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset_.APIType(), field);
    }

    /// A switch that nobody sees says nothing while it is off.
    std::optional<bool> Flag(FieldDef field) const {
        const auto isOn = asset_.BoolFieldValue(field);
        return isOn && !*isOn && !RuleOf(field)->IsUIAllowed() ? std::nullopt : isOn;
    }

    JsonValue OwnValueOf(FieldDef field) const {
        const auto unlessEmpty = [](const QString& text) { return text.isEmpty() ? JsonValue() : Json::ValueOf(text); };
        switch (field) {
        case Title:
            return Json::ValueOf(asset_.Title());
        case Description:
            return Json::ValueOf(asset_.Description());
        case TPlusNominated:
            return Dbs::Options().Is(Switch::SkipAutoNomination) ? JsonValue()
                                                                 : Json::ValueOf(asset_.BoolFieldValue(field));
        case EventID:
            return unlessEmpty(asset_.EventID());
        case PosterTimecode:
            return unlessEmpty(asset_.PosterTimecode());
        case ShootCountry:
            return asset_.ShootCountry() ? Json::ValueOf(asset_.ShootCountry()->KRTCode) : JsonValue();
        case CameraShotDate:
        case CreatedDate:
        case RecordedDate:
            return asset_.ShootDate() && RuleOf(field) ? Json::ValueOf(asset_.ShootDate()->Date().toString(
                                                             field == RecordedDate ? u"yyyy-M-d" : u"M/d/yyyy"))
                                                       : JsonValue();
        case ContentWarnings:
            return asset_.ContentWarnings() ? Json::ValueOf(Warnings()) : JsonValue();
        case SiteDestination:
            return Json::ValueOf(TextsOrDefault(SiteDestination, asset_.SiteDestination()));
        case IptcSubjects:
            return Json::ValueOf(Subjects());
        case Collection:
            if (const auto* rule = RuleOf(Collection))
                return asset_.CollectionCode().isEmpty() ? Json::ValueOf(rule->DefaultAsString())
                                                         : Json::ValueOf(asset_.CollectionCode());
            return {};
        default:
            return {};
        }
    }

    std::vector<QString> Warnings() const {
        std::vector<QString> texts;
        for (size_t bit = 0; bit < PortalWire::ContentWarnings.size(); ++bit)
            if (asset_.ContentWarnings().testFlag(AssetContentWarning(1 << bit)))
                texts.push_back(PortalWire::ContentWarnings[bit].toString());
        return texts;
    }

    std::optional<std::vector<QString>> Subjects() const {
        auto subjects = TextsOrDefault(IptcSubjects, asset_.IptcSubjects());
        if (asset_.APIType() == AssetAPIType::QuarrinEditorialVideo && (!subjects || subjects->empty()))
            subjects = {ControlledValues::GetValue(IptcSubjects, DefaultVideoSubject)};
        return subjects;
    }

    std::optional<std::vector<QString>> TextsOrDefault(FieldDef field, const std::vector<qint32>& indexes) const {
        const auto* rule = RuleOf(field);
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

KRT_Contribution_PUT::KRT_Contribution_PUT(const Asset& asset,
                                           const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords) {
    emplace_back("id", Json::ValueOf(asset.KRTID()));
    const auto only = asset.FieldsToWrite();
    if (!only) {
        const JsonValue files = Json::ValueOf(KRT_ContributionFiles(asset));
        for (const auto& [name, value] : files.items())
            emplace_back(QString::fromStdString(name), value);
    }
    const Writer writer(asset);
    for (const PortalField& field : PortalField::All()) {
        if (!field.IsOnSite() || (only && std::ranges::find(*only, field.Def) == only->end()))
            continue;
        JsonValue value = field.Def == FieldDef::Keywords ? Json::ValueOf(keywords) : writer.ValueOf(field);
        if (value.is_null() && asset.Data().Agreement->HasEmptied(field.Def) && writer.MayBeEmptied(field))
            value = EmptyValueOf(field);
        if (!value.is_null())
            emplace_back(Enum<FieldDef>::NameOf(field.Def).toString(), std::move(value));
    }
}

} // namespace Velmora
