#include "catalogue/PortalFields.h"

#include "catalogue/Country.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

using Form = PortalField::MessageFormat;

/// The places of a value.
template <auto Member>
struct DirectMember {
    static const auto& Get(const AssetFields& f) { return f.*Member; }

    static void Set(AssetFields& f, const auto& value) { f.*Member = value; }
};

template <auto Group, auto Member>
struct GroupMember {
    static const auto& Get(const AssetFields& f) { return (*(f.*Group)).*Member; }

    static void Set(AssetFields& f, const auto& value) { (f.*Group).Edit().*Member = value; }
};

template <AssetFlag Flag>
struct FlagMember {
    static bool Get(const AssetFields& f) { return f.Has(Flag); }

    static void Set(AssetFields& f, bool on) { f.Set(Flag, on); }
};

template <typename Place>
constexpr PortalField MakeField(FieldDef def, Form in, bool isOnBothSites) {
    return {def,
            in,
            std::is_same_v<decltype(Place::Get(AssetFields())), bool>,
            isOnBothSites,
            [](const AssetFields& f) { return Place::Get(f) == std::remove_cvref_t<decltype(Place::Get(f))>(); },
            [](const AssetFields& a, const AssetFields& b) { return Place::Get(a) == Place::Get(b); },
            [](const AssetFields& from, AssetFields& to) {
                if (!(Place::Get(from) == Place::Get(to)))
                    Place::Set(to, Place::Get(from));
            }};
}

#define PLAIN(Name, In, OnBoth) MakeField<DirectMember<&AssetFields::Name>>(FieldDef::Name, Form::In, OnBoth)
#define IN(Group, Name, In, OnBoth)                                                                                    \
    MakeField<GroupMember<&AssetFields::Group, &Asset##Group::Name>>(FieldDef::Name, Form::In, OnBoth)
#define FLAG(Name, In, OnBoth) MakeField<FlagMember<AssetFlag::Name>>(FieldDef::Name, Form::In, OnBoth)

constexpr PortalField Fields[] = {
    PLAIN(Title, Custom, true),
    PLAIN(Description, Custom, true),
    // The terms alone: the portal never hears of free keywords.
    MakeField<DirectMember<&AssetFields::TermRefs>>(FieldDef::Keywords, Form::Custom, true),
    FLAG(TPlusNominated, Custom, true),
    IN(Details, EventID, Custom, true),
    MakeField<DirectMember<&AssetFields::ShootDate>>(FieldDef::CameraShotDate, Form::Custom, true),
    MakeField<DirectMember<&AssetFields::ShootDate>>(FieldDef::CreatedDate, Form::Custom, true),
    MakeField<DirectMember<&AssetFields::ShootDate>>(FieldDef::RecordedDate, Form::Custom, true),
    PLAIN(ContentWarnings, Custom, true),
    IN(Video, PosterTimecode, Custom, true),
    PLAIN(ShootCountry, Custom, true),
    IN(Details, VisualColor, ControlledValue, true),
    IN(Details, ShotSpeed, ControlledValue, true),

    IN(Video, FrameComposition, ControlledValue, false),
    IN(Video, FrameRate, ControlledValue, false),
    IN(Video, MediaFormat, ControlledValue, false),
    IN(Video, OriginalFrameComposition, ControlledValue, false),
    IN(Video, OriginalFrameRate, ControlledValue, false),
    IN(Video, OriginalMediaFormat, ControlledValue, false),
    IN(Details, ContentProviderTitle, ControlledValue, false),
    IN(Details, ParentSource, ControlledValue, false),
    IN(Details, PreferredLicenseModel, ControlledValue, false),
    IN(Details, ReleaseInformation, ControlledValue, false),
    IN(Details, ClipType, ControlledValue, false),
    IN(Details, Source, ControlledValue, false),
    IN(Details, PulledReason, ControlledValue, false),
    IN(Details, RawMediaType, ControlledKey, false),
    IN(Details, SourceCode, ControlledKey, false),
    IN(Details, RiskCategory, ControlledKey, false),
    IN(Details, IptcCategory, ControlledKey, false),
    IN(Details, Rank, Number, false),
    IN(Video, FrameSize, Text, false),
    IN(Video, OriginalFrameSize, Text, false),
    IN(Details, CreditLine, Text, false),
    IN(Details, Copyright, Text, false),
    IN(Details, City, Text, false),
    IN(Details, ProvinceState, Text, false),
    IN(Details, ContentProviderName, Text, false),
    IN(Details, AlternateId, Text, false),
    IN(Details, IptcCaptionWriter, Text, false),
    IN(Details, SpecialInstructions, Text, false),
    IN(Video, MasteredToCompression, Text, false),
    IN(Details, SiteDestination, Custom, false),
    IN(Details, IptcSubjects, Custom, false),
    MakeField<DirectMember<&AssetFields::CollectionCode>>(FieldDef::Collection, Form::Custom, false),
    FLAG(EditorialUseOnly, Flag, false),
    FLAG(ExclusiveToQuarrin, Flag, false),
    FLAG(ReadyForSale, Flag, false),
    FLAG(ExclusiveCoverage, Flag, false),
};

#undef FLAG
#undef IN
#undef PLAIN

} // namespace

bool PortalField::IsOnAccountSite() const {
    return IsOnBothSites || Dbs::Admin().DomainIsQUARRIN();
}

std::span<const PortalField> PortalField::All() {
    return Fields;
}

} // namespace Velmora
