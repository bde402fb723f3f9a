#pragma once

#include "catalogue/AssetEnums.h"

/// The fields with a list of values that only the agency's own site has.
namespace Velmora::QuarrinFields {

/// The fields whose values the portal knows by the texts that are shown.
inline constexpr FieldDef ByText[] = {
    FieldDef::FrameComposition,
    FieldDef::FrameRate,
    FieldDef::MediaFormat,
    FieldDef::OriginalFrameComposition,
    FieldDef::OriginalFrameRate,
    FieldDef::OriginalMediaFormat,
    FieldDef::ContentProviderTitle,
    FieldDef::ParentSource,
    FieldDef::PreferredLicenseModel,
    FieldDef::ReleaseInformation,
    FieldDef::ClipType,
    FieldDef::Source,
    FieldDef::PulledReason,
};

/// The fields whose values the portal knows by keys.
inline constexpr FieldDef ByKey[] = {FieldDef::RawMediaType, FieldDef::SourceCode, FieldDef::RiskCategory,
                                     FieldDef::IptcCategory};

} // namespace Velmora::QuarrinFields
