/*
 * Builds a constant table of the fields that are exchanged with the portal, each with functions
 * that test, compare and copy its value, so that other code can treat them all alike. An accessor
 * template knows how to reach a value in AssetFields, and MakeField turns it into plain function
 * pointers. The macros shorten the rows in which the member and its FieldDef have the same name.
 * PortalField::All hands out the table, and IsSupportedByAgencySite checks a row against the
 * account's site.
 */
#include "catalogue/PortalFields.h"

#include "catalogue/Country.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

using Format = PortalField::MessageFormat;

/// These templates read and write a value of AssetFields: a member, a member of a group such as `Details`, or a flag.
template <auto Member>
struct DirectMember {
    static const auto& Get(const AssetFields& f) { return f.*Member; }

    static void Set(AssetFields& f, const auto& value) { f.*Member = value; }
};

template <auto Group, auto Member>
struct GroupMember {
    static const auto& Get(const AssetFields& f) { return (*(f.*Group)).*Member; }

    // A group is read through a const reference, so a change has to go through Edit(), which gives
    // access for writing.
    static void Set(AssetFields& f, const auto& value) { (f.*Group).Edit().*Member = value; }
};

template <AssetFlag Flag>
struct FlagMember {
    // Returns a bool by value, while the other accessors return references. MakeField recognizes
    // flags by this.
    static bool Get(const AssetFields& f) { return f.Has(Flag); }

    static void Set(AssetFields& f, bool on) { f.Set(Flag, on); }
};

// The accessor is a template argument, so the lambdas capture nothing and convert to function
// pointers, which lets the table be constexpr. IsEmpty compares with the default value of the
// type, such as 0 for a number. A flag that is off equals that default, so IsEmpty returns true
// for it, and callers need IsFlag to tell the two cases apart.
template <typename Accessor>
constexpr PortalField MakeField(FieldDef def, Format format, bool isOnBothSites) {
    return {def,
            format,
            std::is_same_v<decltype(Accessor::Get(AssetFields())), bool>,
            isOnBothSites,
            [](const AssetFields& f) { return Accessor::Get(f) == std::remove_cvref_t<decltype(Accessor::Get(f))>(); },
            [](const AssetFields& a, const AssetFields& b) { return Accessor::Get(a) == Accessor::Get(b); },
            [](const AssetFields& from, AssetFields& to) {
                // Skips equal values, so that Edit() isn't called for a group when there is
                // nothing to change in it.
                if (!(Accessor::Get(from) == Accessor::Get(to)))
                    Accessor::Set(to, Accessor::Get(from));
            }};
}

#define FIELD(Name, Kind, OnBoth) MakeField<DirectMember<&AssetFields::Name>>(FieldDef::Name, Format::Kind, OnBoth)
// The type of the group is formed from the member's name: Details gives AssetDetails, and Video
// gives AssetVideo. A new group must follow this pattern.
#define FIELD_IN(Group, Name, Kind, OnBoth)                                                                            \
    MakeField<GroupMember<&AssetFields::Group, &Asset##Group::Name>>(FieldDef::Name, Format::Kind, OnBoth)
#define FLAG(Name, Kind, OnBoth) MakeField<FlagMember<AssetFlag::Name>>(FieldDef::Name, Format::Kind, OnBoth)

// Rows whose member and FieldDef have different names call MakeField directly. The three dates all
// use ShootDate, so copying one of them changes the other two as well. The ControlledValue rows
// with false are the fields in QuarrinFields::ByText, and the ControlledKey rows are those in
// QuarrinFields::ByKey, so keep these lists in step.
constexpr PortalField Fields[] = {
    FIELD(Title, Custom, true),
    FIELD(Description, Custom, true),
    // The portal gets the asset's terms, even those that the user proposes for the agency's vocabulary. It never gets
    // AssetFields::Keywords: these are texts that no term has replaced yet.
    MakeField<DirectMember<&AssetFields::TermRefs>>(FieldDef::Keywords, Format::Custom, true),
    FLAG(TPlusNominated, Custom, true),
    FIELD_IN(Details, EventID, Custom, true),
    MakeField<DirectMember<&AssetFields::ShootDate>>(FieldDef::CameraShotDate, Format::Custom, true),
    MakeField<DirectMember<&AssetFields::ShootDate>>(FieldDef::CreatedDate, Format::Custom, true),
    MakeField<DirectMember<&AssetFields::ShootDate>>(FieldDef::RecordedDate, Format::Custom, true),
    FIELD(ContentWarnings, Custom, true),
    FIELD_IN(Video, PosterTimecode, Custom, true),
    FIELD(ShootCountry, Custom, true),
    FIELD_IN(Details, VisualColor, ControlledValue, true),
    FIELD_IN(Details, ShotSpeed, ControlledValue, true),

    FIELD_IN(Video, FrameComposition, ControlledValue, false),
    FIELD_IN(Video, FrameRate, ControlledValue, false),
    FIELD_IN(Video, MediaFormat, ControlledValue, false),
    FIELD_IN(Video, OriginalFrameComposition, ControlledValue, false),
    FIELD_IN(Video, OriginalFrameRate, ControlledValue, false),
    FIELD_IN(Video, OriginalMediaFormat, ControlledValue, false),
    FIELD_IN(Details, ContentProviderTitle, ControlledValue, false),
    FIELD_IN(Details, ParentSource, ControlledValue, false),
    FIELD_IN(Details, PreferredLicenseModel, ControlledValue, false),
    FIELD_IN(Details, ReleaseInformation, ControlledValue, false),
    FIELD_IN(Details, ClipType, ControlledValue, false),
    FIELD_IN(Details, Source, ControlledValue, false),
    FIELD_IN(Details, PulledReason, ControlledValue, false),
    FIELD_IN(Details, RawMediaType, ControlledKey, false),
    FIELD_IN(Details, SourceCode, ControlledKey, false),
    FIELD_IN(Details, RiskCategory, ControlledKey, false),
    FIELD_IN(Details, IptcCategory, ControlledKey, false),
    FIELD_IN(Details, Rank, Number, false),
    FIELD_IN(Video, FrameSize, Text, false),
    FIELD_IN(Video, OriginalFrameSize, Text, false),
    FIELD_IN(Details, CreditLine, Text, false),
    FIELD_IN(Details, Copyright, Text, false),
    FIELD_IN(Details, City, Text, false),
    FIELD_IN(Details, ProvinceState, Text, false),
    FIELD_IN(Details, ContentProviderName, Text, false),
    FIELD_IN(Details, AlternateId, Text, false),
    FIELD_IN(Details, IptcCaptionWriter, Text, false),
    FIELD_IN(Details, SpecialInstructions, Text, false),
    FIELD_IN(Video, MasteredToCompression, Text, false),
    FIELD_IN(Details, SiteDestination, Custom, false),
    FIELD_IN(Details, IptcSubjects, Custom, false),
    MakeField<DirectMember<&AssetFields::CollectionCode>>(FieldDef::Collection, Format::Custom, false),
    FLAG(EditorialUseOnly, Flag, false),
    FLAG(ExclusiveToQuarrin, Flag, false),
    FLAG(ReadyForSale, Flag, false),
    FLAG(ExclusiveCoverage, Flag, false),
};

#undef FLAG
#undef FIELD_IN
#undef FIELD

} // namespace

// Fields that both sites have need no look at the account's settings. The others depend on its
// domain.
bool PortalField::IsSupportedByAgencySite() const {
    return IsOnBothSites || Dbs::Admin().DomainIsQUARRIN();
}

// The table is a constant that exists for the whole run, so the span and pointers to its rows stay
// valid.
std::span<const PortalField> PortalField::All() {
    return Fields;
}

} // namespace Velmora
