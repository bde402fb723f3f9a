#include "portal/KRT_Contribution_PUT.h"

#include "catalogue/Asset.h"
#include "catalogue/QuarrinFields.h"
#include "portal/KRT_Contribution.h"
#include "portal/PortalWire.h"
#include "portal/UploadMessages.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

using enum FieldDef;

// What only the agency's own site takes.
constexpr FieldDef FreeTexts[] = {
    FrameSize,
    OriginalFrameSize,
    CreditLine,
    Copyright,
    City,
    ProvinceState,
    ContentProviderName,
    AlternateId,
    IptcCaptionWriter,
    SpecialInstructions,
    MasteredToCompression,
};
constexpr FieldDef Flags[] = {EditorialUseOnly, ExclusiveToQuarrin, ReadyForSale, ExclusiveCoverage};

/// What a user can take away again. The portal finds out some of the others by itself, and leaving one out of a message
/// says nothing about it.
constexpr FieldDef Removable[] = {
    EventID, CameraShotDate, CreatedDate, RecordedDate, ContentWarnings, ShootCountry, VisualColor, ShotSpeed,
};
constexpr FieldDef RemovableOnQuarrin[] = {
    ContentProviderTitle,
    ParentSource,
    PreferredLicenseModel,
    Source,
    RiskCategory,
    IptcCategory,
    Rank,
    CreditLine,
    Copyright,
    City,
    ProvinceState,
    ContentProviderName,
    AlternateId,
    SiteDestination,
    Collection,
};

/// The portal wants a subject for every editorial video.
constexpr qint32 DefaultVideoSubject = 167;

QString NameOf(FieldDef field) {
    return Enum<FieldDef>::NameOf(field).toString();
}

JsonValue EmptyValueOf(FieldDef field) {
    if (field == Rank)
        return 0;
    return IsOneOf(field, {ContentWarnings, SiteDestination}) ? JsonValue::array() : JsonValue("");
}

class Writer {
public:
    Writer(const Asset& asset, OrderedMap<JsonValue>& to) : asset_(asset), to_(to) {}

    /// None is left out.
    void Set(FieldDef field, const auto& value) {
        if (auto written = Json::ValueOf(value); !written.is_null())
            to_[NameOf(field)] = std::move(written);
    }

    void WriteCommonFields() {
        Set(Title, asset_.Title());
        Set(Description, asset_.Description());
        if (!Dbs::Options().Is(Switch::SkipAutoNomination))
            Set(TPlusNominated, asset_.BoolFieldValue(TPlusNominated));
        if (!asset_.EventID().isEmpty())
            Set(EventID, asset_.EventID());
        if (const auto date = asset_.ShootDate())
            WriteDates(date->Date());
        if (asset_.ContentWarnings())
            Set(ContentWarnings, Warnings());
        if (!asset_.PosterTimecode().isEmpty())
            Set(PosterTimecode, asset_.PosterTimecode());
        if (asset_.ShootCountry())
            Set(ShootCountry, asset_.ShootCountry()->KRTCode);
        for (const FieldDef field : {VisualColor, ShotSpeed})
            Set(field, asset_.IntFieldControlledValueOrDefault(field, false));
    }

    void WriteQuarrinFields() {
        for (const FieldDef field : QuarrinFields::ByText)
            Set(field, asset_.IntFieldControlledValueOrDefault(field, false));
        for (const FieldDef field : QuarrinFields::ByKey)
            Set(field, asset_.IntFieldControlledValueOrDefault(field, true));
        Set(Rank, asset_.IntFieldValueOrDefault(Rank));
        for (const FieldDef field : FreeTexts)
            Set(field, asset_.StringFieldValueOrDefault(field));
        Set(SiteDestination, TextsOrDefault(SiteDestination, asset_.SiteDestination()));
        auto subjects = TextsOrDefault(IptcSubjects, asset_.IptcSubjects());
        if (asset_.APIType() == AssetAPIType::QuarrinEditorialVideo && (!subjects || subjects->empty()))
            subjects = {ControlledValues::GetValue(IptcSubjects, DefaultVideoSubject)};
        Set(IptcSubjects, subjects);
        if (const auto* rule = RuleOf(Collection))
            Set(Collection, asset_.CollectionCode().isEmpty() ? rule->DefaultAsString() : asset_.CollectionCode());
        for (const FieldDef field : Flags)
            Set(field, asset_.BoolFieldValue(field));
    }

private:
    const FieldRestriction* RuleOf(FieldDef field) const {
        return Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset_.APIType(), field);
    }

    void WriteDates(QDate date) {
        for (const FieldDef field : {CameraShotDate, CreatedDate, RecordedDate})
            if (RuleOf(field))
                Set(field, date.toString(field == RecordedDate ? u"yyyy-M-d" : u"M/d/yyyy"));
    }

    std::vector<QString> Warnings() const {
        std::vector<QString> texts;
        for (size_t bit = 0; bit < PortalWire::ContentWarnings.size(); ++bit)
            if (asset_.ContentWarnings().testFlag(AssetContentWarning(1 << bit)))
                texts.push_back(PortalWire::ContentWarnings[bit].toString());
        return texts;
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
    OrderedMap<JsonValue>& to_;
};

} // namespace

KRT_Contribution_PUT::KRT_Contribution_PUT(const Asset& asset,
                                           const std::optional<std::vector<KRT_SubmissionTermUpdate>>& keywords,
                                           const std::vector<FieldDef>& removed) {
    emplace_back("id", Json::ValueOf(asset.KRTID()));
    const JsonValue files = Json::ValueOf(KRT_ContributionFiles(asset));
    for (const auto& [name, value] : files.items())
        emplace_back(QString::fromStdString(name), value);
    Writer writer(asset, *this);
    writer.Set(FieldDef::Keywords, keywords);
    writer.WriteCommonFields();
    if (Dbs::Admin().DomainIsQUARRIN())
        writer.WriteQuarrinFields();
    for (const FieldDef field : removed)
        writer.Set(field, EmptyValueOf(field));
}

std::vector<FieldDef> KRT_Contribution_PUT::RemovedButKept(const Asset& asset, const KRT_Contribution& answer) {
    const KRT_Contribution_PUT written(asset, {});
    const JsonValue kept = Json::ValueOf(answer);
    std::vector<FieldDef> fields;
    const auto check = [&](FieldDef field) {
        const auto* rule = Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), field);
        // One with a default is never empty there.
        if (!rule || !rule->IsUIAllowed() || rule->Is(FieldRestriction::HasDefault))
            return;
        const JsonValue value = kept.value(NameOf(field).toStdString(), JsonValue());
        if (written.value(NameOf(field)).is_null() && !value.empty() && value != EmptyValueOf(field))
            fields.push_back(field);
    };
    std::ranges::for_each(Removable, check);
    if (Dbs::Admin().DomainIsQUARRIN())
        std::ranges::for_each(RemovableOnQuarrin, check);
    return fields;
}

} // namespace Velmora
