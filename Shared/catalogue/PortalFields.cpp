#include "catalogue/PortalFields.h"

#include "catalogue/Country.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

using Form = PortalField::Form;

/// The places of a value.
template <auto Member>
struct Plain {
    static const auto& Get(const AssetFields& f) { return f.*Member; }

    static void Set(AssetFields& f, const auto& value) { f.*Member = value; }
};

template <auto Group, auto Member>
struct Grouped {
    static const auto& Get(const AssetFields& f) { return (*(f.*Group)).*Member; }

    static void Set(AssetFields& f, const auto& value) { (f.*Group).Edit().*Member = value; }
};

template <AssetFlag Flag>
struct Bit {
    static bool Get(const AssetFields& f) { return f.Has(Flag); }

    static void Set(AssetFields& f, bool on) { f.Set(Flag, on); }
};

template <typename Place>
constexpr PortalField Row(FieldDef def, Form in, bool isOnBothSites) {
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

#define PLAIN(Name, In, OnBoth) Row<Plain<&AssetFields::Name>>(FieldDef::Name, Form::In, OnBoth)
#define IN(Group, Name, In, OnBoth)                                                                                    \
    Row<Grouped<&AssetFields::Group, &Asset##Group::Name>>(FieldDef::Name, Form::In, OnBoth)
#define FLAG(Name, In, OnBoth) Row<Bit<AssetFlag::Name>>(FieldDef::Name, Form::In, OnBoth)

constexpr PortalField Fields[] = {
    PLAIN(Title, Own, true),
    PLAIN(Description, Own, true),
    // The terms alone: the portal never hears of free keywords.
    Row<Plain<&AssetFields::TermRefs>>(FieldDef::Keywords, Form::Own, true),
    FLAG(TPlusNominated, Own, true),
    IN(Details, EventID, Own, true),
    Row<Plain<&AssetFields::ShootDate>>(FieldDef::CameraShotDate, Form::Own, true),
    Row<Plain<&AssetFields::ShootDate>>(FieldDef::CreatedDate, Form::Own, true),
    Row<Plain<&AssetFields::ShootDate>>(FieldDef::RecordedDate, Form::Own, true),
    PLAIN(ContentWarnings, Own, true),
    IN(Video, PosterTimecode, Own, true),
    PLAIN(ShootCountry, Own, true),
    IN(Details, VisualColor, ListedText, true),
    IN(Details, ShotSpeed, ListedText, true),

    IN(Video, FrameComposition, ListedText, false),
    IN(Video, FrameRate, ListedText, false),
    IN(Video, MediaFormat, ListedText, false),
    IN(Video, OriginalFrameComposition, ListedText, false),
    IN(Video, OriginalFrameRate, ListedText, false),
    IN(Video, OriginalMediaFormat, ListedText, false),
    IN(Details, ContentProviderTitle, ListedText, false),
    IN(Details, ParentSource, ListedText, false),
    IN(Details, PreferredLicenseModel, ListedText, false),
    IN(Details, ReleaseInformation, ListedText, false),
    IN(Details, ClipType, ListedText, false),
    IN(Details, Source, ListedText, false),
    IN(Details, PulledReason, ListedText, false),
    IN(Details, RawMediaType, ListedKey, false),
    IN(Details, SourceCode, ListedKey, false),
    IN(Details, RiskCategory, ListedKey, false),
    IN(Details, IptcCategory, ListedKey, false),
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
    IN(Details, SiteDestination, Own, false),
    IN(Details, IptcSubjects, Own, false),
    Row<Plain<&AssetFields::CollectionCode>>(FieldDef::Collection, Form::Own, false),
    FLAG(EditorialUseOnly, Flag, false),
    FLAG(ExclusiveToQuarrin, Flag, false),
    FLAG(ReadyForSale, Flag, false),
    FLAG(ExclusiveCoverage, Flag, false),
};

#undef FLAG
#undef IN
#undef PLAIN

} // namespace

bool PortalField::IsOnSite() const {
    return IsOnBothSites || Dbs::Admin().DomainIsQUARRIN();
}

std::span<const PortalField> PortalField::All() {
    return Fields;
}

} // namespace Velmora
