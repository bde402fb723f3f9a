/*
 * Lets callers read and write an asset's values by FieldDef instead of by method name. A constant
 * table pairs each listed FieldDef with a getter and a setter of Asset, and GetField and SetField
 * look up the entry and call it with a FieldValue.
 */
#include "catalogue/Asset.h"

#include <functional>

namespace Velmora {

namespace {

struct Field {
    FieldDef def;
    FieldValue (*get)(const Asset&);
    void (*set)(Asset&, const FieldValue&);
};

// The getter's return type also decides which type the setter takes out of the FieldValue. So
// SetField needs a value of exactly the type that GetField returns, and std::get throws for any
// other.
template <auto Get, auto Set>
constexpr Field MakeField(FieldDef def) {
    // Get and Set are template arguments, so the lambdas capture nothing and can be stored as
    // plain function pointers.
    return {def, [](const Asset& asset) { return FieldValue(std::invoke(Get, asset)); },
            [](Asset& asset, const FieldValue& value) {
                std::invoke(Set, asset, std::get<std::invoke_result_t<decltype(Get), const Asset&>>(value));
            }};
}

#define FIELD(Name) MakeField<&Asset::Name, &Asset::Set##Name>(FieldDef::Name)

// CreatedDate and CameraShotDate share one value, so setting either changes both.
constexpr Field Fields[] = {
    FIELD(Title),
    FIELD(Description),
    MakeField<&Asset::ShootDate, &Asset::SetShootDate>(FieldDef::CreatedDate),
    MakeField<&Asset::ShootDate, &Asset::SetShootDate>(FieldDef::CameraShotDate),
    FIELD(ShootCountry),
    FIELD(TPlusNominated),
    FIELD(EventID),
    FIELD(ProvinceState),
    FIELD(City),
    FIELD(PreferredLicenseModel),
    FIELD(Copyright),
    FIELD(VisualColor),
    FIELD(AlternateId),
    FIELD(ShotSpeed),
    MakeField<&Asset::SiteDestination1, &Asset::SetSiteDestination1>(FieldDef::SiteDestination),
    FIELD(ContentProviderTitle),
    FIELD(ContentProviderName),
    FIELD(ParentSource),
    FIELD(CreditLine),
    FIELD(Rank),
    FIELD(PulledReason),
    FIELD(EditorialUseOnly),
    FIELD(ExclusiveToQuarrin),
    FIELD(ReadyForSale),
    FIELD(FrameComposition),
    FIELD(FrameRate),
    FIELD(FrameSize),
    FIELD(MediaFormat),
    FIELD(OriginalFrameComposition),
    FIELD(OriginalFrameRate),
    FIELD(OriginalMediaFormat),
    FIELD(ReleaseInformation),
    FIELD(ClipType),
    FIELD(Source),
    FIELD(RawMediaType),
    FIELD(OriginalFrameSize),
    FIELD(RiskCategory),
    MakeField<&Asset::CollectionIndex, &Asset::SetCollectionIndex>(FieldDef::Collection),
    FIELD(SpecialInstructions),
    FIELD(IptcCategory),
    FIELD(SourceCode),
    FIELD(IptcCaptionWriter),
    FIELD(MasteredToCompression),
    FIELD(Audio),
    FIELD(ExclusiveCoverage),
};

#undef FIELD

// An unlisted field throws, so SetField fails before it changes the asset.
const Field& Find(FieldDef def) {
    const auto field = std::ranges::find(Fields, def, &Field::def);
    if (field == std::end(Fields))
        throw Exception(QStringLiteral("Assets have no field %1").arg(int(def)));
    return *field;
}

} // namespace

FieldValue Asset::GetField(FieldDef field) const {
    return Find(field).get(*this);
}

void Asset::SetField(FieldDef field, const FieldValue& value) {
    Find(field).set(*this, value);
}

} // namespace Velmora
