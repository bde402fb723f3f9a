#pragma once

#include "runtime/Enum.h"

#include <QFlags>

namespace Velmora {

/// The status of an asset on its way to the agency. Asset::CalcStatusAfterEdit returns how an edit changes it. The
/// asset may have another status on the portal by now, so AssetSubmission asks the portal before it submits the asset.
enum class AssetStatus {
    /// This version of the program doesn't know the status that a file or the portal contains.
    Unknown = 0,
    /// The asset has errors, or nobody has edited it yet. An edit that leaves no errors makes it Ready, or
    /// ReadyReleases or ReadySubmit if it is already uploaded.
    New = 10,
    /// The asset has no errors. The user can queue it for upload.
    Ready = 20,
    /// The asset is uploaded, but its releases have changed since or couldn't be sent. The user can queue it again.
    ReadyReleases = 30,
    /// The asset waits for its upload (AssetUpload).
    Queued = 40,
    /// The asset is uploaded and waits for the upload of its releases (ReleaseUpload).
    QueuedReleases = 50,
    /// The agency's reviewers have the asset. A sync fetches the result.
    Submitted = 60,
    /// The reviewers have accepted the asset, and it is on sale.
    Active = 70,
    Rejected = 80,
    Withdrawn = 90,
    /// The asset is uploaded and waits for its submission to the reviewers (AssetSubmission).
    QueuedSubmit = 110,
    /// The asset is uploaded. The user can queue it for submission.
    ReadySubmit = 120,
    /// The reviewers have sent the asset back. An edit that leaves no errors makes it ReadyResubmit.
    Revise = 130,
    /// The portal can't use the asset's file.
    Invalid = 140,
    /// The reviewers have the revised asset.
    Resubmitted = 150,
    /// The user has revised the asset and can queue it for submission.
    ReadyResubmit = 160,
    /// The asset is revised and waits for its next submission (AssetSubmission).
    QueuedResubmit = 170,
    /// Only Asset::Status returns this value. It is never stored, so that a deleted asset keeps its status.
    Deleted = 180,
};

template <>
inline constexpr auto EnumMembers<AssetStatus> = EnumTable<AssetStatus>({
    {AssetStatus::New, u"New"},
    {AssetStatus::Ready, u"Ready"},
    {AssetStatus::ReadyReleases, u"ReadyReleases"},
    {AssetStatus::Queued, u"Queued"},
    {AssetStatus::QueuedReleases, u"QueuedReleases"},
    {AssetStatus::Submitted, u"Submitted"},
    {AssetStatus::Active, u"Active"},
    {AssetStatus::Rejected, u"Rejected"},
    {AssetStatus::Withdrawn, u"Withdrawn"},
    {AssetStatus::QueuedSubmit, u"QueuedSubmit"},
    {AssetStatus::ReadySubmit, u"ReadySubmit"},
    {AssetStatus::Revise, u"Revise"},
    {AssetStatus::Invalid, u"Invalid"},
    {AssetStatus::Resubmitted, u"Resubmitted"},
    {AssetStatus::ReadyResubmit, u"ReadyResubmit"},
    {AssetStatus::QueuedResubmit, u"QueuedResubmit"},
    {AssetStatus::Deleted, u"Deleted"},
});

/// The type of an asset. BatchType has the same values with the same numbers.
enum class AssetType {
    None = 0,
    Photo = 10,
    EditorialPhoto = 20,
    Illustration = 30,
    Video = 40,
    EditorialVideo = 50,
};

template <>
inline constexpr auto EnumMembers<AssetType> = EnumTable<AssetType>({
    {AssetType::Photo, u"Photo"},
    {AssetType::EditorialPhoto, u"EditorialPhoto"},
    {AssetType::Illustration, u"Illustration"},
    {AssetType::Video, u"Video"},
    {AssetType::EditorialVideo, u"EditorialVideo"},
});

/// The medium of an asset. Unlike AssetType, this doesn't distinguish editorial photos and videos from others.
enum class MediaType { None = 0, Photo = 1, Illustration = 2, Video = 3 };

template <>
inline constexpr auto EnumMembers<MediaType> = EnumTable<MediaType>({
    {MediaType::None, u"None"},
    {MediaType::Photo, u"Photo"},
    {MediaType::Illustration, u"Illustration"},
    {MediaType::Video, u"Video"},
});

/// The portal's own types of assets. Each type has its own rules for fields, and an account may upload only some of the
/// types. EnumMembers has the names that the portal uses.
enum class AssetAPIType {
    None = 0,
    QuarrinVideo = 10,
    QuarrinPhoto = 20,
    QuarrinEditorialVideo = 30,
    QuarrinEditorialPhoto = 40,
    LumbreVideo = 50,
    LumbrePhoto = 60,
    LumbreEditorialPhoto = 70,
    LumbreIllustration = 80,
};

template <>
inline constexpr auto EnumMembers<AssetAPIType> = EnumTable<AssetAPIType>({
    {AssetAPIType::None, u"none"},
    {AssetAPIType::QuarrinVideo, u"quarrin_video"},
    {AssetAPIType::QuarrinPhoto, u"quarrin_photo"},
    {AssetAPIType::QuarrinEditorialVideo, u"quarrin_editorial_video"},
    {AssetAPIType::QuarrinEditorialPhoto, u"quarrin_editorial_photo"},
    {AssetAPIType::LumbreVideo, u"lumbre_video"},
    {AssetAPIType::LumbrePhoto, u"lumbre_photo"},
    {AssetAPIType::LumbreEditorialPhoto, u"lumbre_editorial_photo"},
    {AssetAPIType::LumbreIllustration, u"lumbre_illustration"},
});

/// The collection in which Lumbre sells the asset.
enum class AssetLumbreCollection { None = 0, Brisel = 10, Tallisk = 20, TalliskPlus = 30 };

template <>
inline constexpr auto EnumMembers<AssetLumbreCollection> = EnumTable<AssetLumbreCollection>({
    {AssetLumbreCollection::None, u"None"},
    {AssetLumbreCollection::Brisel, u"Brisel"},
    {AssetLumbreCollection::Tallisk, u"Tallisk"},
    {AssetLumbreCollection::TalliskPlus, u"TalliskPlus"},
});

/// Whether an asset was nominated for the premium collection, Tallisk Plus, and with which result.
enum class AssetTPlusNomination {
    None = 0,
    /// Nominated, but not reviewed yet.
    Nominated = 1,
    /// Nominated, but not accepted for the collection. The asset was reviewed or deleted.
    Submitted = 2,
    Accepted = 3,
    /// Accepted without a nomination. Used only for assets that were submitted with this program, since the program may
    /// not know whether others were nominated.
    AcceptedUnasked = 4,
};

template <>
inline constexpr auto EnumMembers<AssetTPlusNomination> = EnumTable<AssetTPlusNomination>({
    {AssetTPlusNomination::None, u"None"},
    {AssetTPlusNomination::Nominated, u"Nominated"},
    {AssetTPlusNomination::Submitted, u"Submitted"},
    {AssetTPlusNomination::Accepted, u"Accepted"},
    {AssetTPlusNomination::AcceptedUnasked, u"AcceptedUnasked"},
});

/// How often visitors have recently viewed an asset. The portal reports only these levels, no numbers.
enum class AssetViewsIndication { None = 0, Low = 10, Medium = 20, High = 30 };

template <>
inline constexpr auto EnumMembers<AssetViewsIndication> = EnumTable<AssetViewsIndication>({
    {AssetViewsIndication::None, u"None"},
    {AssetViewsIndication::Low, u"Low"},
    {AssetViewsIndication::Medium, u"Medium"},
    {AssetViewsIndication::High, u"High"},
});

enum class AssetContentWarning {
    Violence = 0x1,
    Blood = 0x2,
    Nudity = 0x4,
    DrugUse = 0x8,
    Disturbing = 0x10,
};
Q_DECLARE_FLAGS(AssetContentWarnings, AssetContentWarning)
Q_DECLARE_OPERATORS_FOR_FLAGS(AssetContentWarnings)

template <>
inline constexpr auto EnumMembers<AssetContentWarning> = EnumTable<AssetContentWarning>({
    {AssetContentWarning::Violence, u"violence"},
    {AssetContentWarning::Blood, u"blood"},
    {AssetContentWarning::Nudity, u"nudity"},
    {AssetContentWarning::DrugUse, u"drugs"},
    {AssetContentWarning::Disturbing, u"disturbing"},
});

/// The ID of a metadata field. EnumMembers has the names that the portal uses.
enum class FieldDef {
    None = 0,
    AlternateId = 2,
    Audio = 3,
    CameraShotDate = 5,
    Description = 6,
    City = 8,
    ClipType = 10,
    Collection = 11,
    ContentProviderName = 12,
    ContentProviderTitle = 13,
    ContentWarnings = 14,
    Copyright = 15,
    ShootCountry = 16,
    CreatedDate = 17,
    CreditLine = 18,
    EditorialUseOnly = 20,
    Embargo = 21,
    EventID = 22,
    Exclusions = 24,
    ExclusiveCoverage = 25,
    ExclusiveToQuarrin = 26,
    FileFormat = 28,
    FrameComposition = 29,
    FrameRate = 30,
    FrameSize = 31,
    Title = 32,
    InactiveDate = 37,
    IptcCaptionWriter = 38,
    IptcCategory = 39,
    IptcSubjects = 40,
    Keywords = 42,
    MasteredToCompression = 44,
    MediaFormat = 45,
    RawMediaType = 46,
    TPlusNominated = 47,
    Orientation = 48,
    OriginalFrameComposition = 49,
    OriginalFrameRate = 50,
    OriginalFrameSize = 51,
    OriginalMediaFormat = 52,
    ParentSource = 56,
    PeopleCount = 57,
    PosterTimecode = 63,
    PreferredLicenseModel = 64,
    ProductLine = 65,
    ProvinceState = 66,
    PulledReason = 68,
    Rank = 69,
    ReadyForSale = 74,
    RecordedDate = 75,
    ReleaseInformation = 76,
    Releases = 77,
    RiskCategory = 79,
    ShotSpeed = 80,
    SiteDestination = 82,
    Source = 83,
    SourceCode = 84,
    SpecialInstructions = 85,
    VisualColor = 89,
};

template <>
inline constexpr auto EnumMembers<FieldDef> = EnumTable<FieldDef>({
    {FieldDef::AlternateId, u"alternate_id"},
    {FieldDef::Audio, u"audio"},
    {FieldDef::CameraShotDate, u"camera_shot_date"},
    {FieldDef::Description, u"caption"},
    {FieldDef::City, u"city"},
    {FieldDef::ClipType, u"clip_type"},
    {FieldDef::Collection, u"collection_code"},
    {FieldDef::ContentProviderName, u"content_provider_name"},
    {FieldDef::ContentProviderTitle, u"content_provider_title"},
    {FieldDef::ContentWarnings, u"content_warnings"},
    {FieldDef::Copyright, u"copyright"},
    {FieldDef::ShootCountry, u"country_of_shoot"},
    {FieldDef::CreatedDate, u"created_date"},
    {FieldDef::CreditLine, u"credit_line"},
    {FieldDef::EditorialUseOnly, u"editorial_use_only"},
    {FieldDef::Embargo, u"embargo"},
    {FieldDef::EventID, u"event_id"},
    {FieldDef::Exclusions, u"exclusions"},
    {FieldDef::ExclusiveCoverage, u"exclusive_coverage"},
    {FieldDef::ExclusiveToQuarrin, u"exclusive_to_quarrin"},
    {FieldDef::FileFormat, u"file_format"},
    {FieldDef::FrameComposition, u"frame_composition"},
    {FieldDef::FrameRate, u"frame_rate"},
    {FieldDef::FrameSize, u"frame_size"},
    {FieldDef::Title, u"headline"},
    {FieldDef::InactiveDate, u"inactive_date"},
    {FieldDef::IptcCaptionWriter, u"iptc_caption_writer"},
    {FieldDef::IptcCategory, u"iptc_category"},
    {FieldDef::IptcSubjects, u"iptc_subjects"},
    {FieldDef::Keywords, u"keywords"},
    {FieldDef::MasteredToCompression, u"mastered_to_compression"},
    {FieldDef::MediaFormat, u"media_format"},
    {FieldDef::RawMediaType, u"media_type"},
    {FieldDef::TPlusNominated, u"nominate_for_tallisk_plus"},
    {FieldDef::Orientation, u"orientation"},
    {FieldDef::OriginalFrameComposition, u"original_frame_composition"},
    {FieldDef::OriginalFrameRate, u"original_frame_rate"},
    {FieldDef::OriginalFrameSize, u"original_frame_size"},
    {FieldDef::OriginalMediaFormat, u"original_media_format"},
    {FieldDef::ParentSource, u"parent_source"},
    {FieldDef::PeopleCount, u"people_count"},
    {FieldDef::PosterTimecode, u"poster_timecode"},
    {FieldDef::PreferredLicenseModel, u"preferred_license_model"},
    {FieldDef::ProductLine, u"product_line"},
    {FieldDef::ProvinceState, u"province_state"},
    {FieldDef::PulledReason, u"pulled_reason"},
    {FieldDef::Rank, u"rank"},
    {FieldDef::ReadyForSale, u"ready_for_sale"},
    {FieldDef::RecordedDate, u"recorded_date"},
    {FieldDef::ReleaseInformation, u"release_information"},
    {FieldDef::Releases, u"releases"},
    {FieldDef::RiskCategory, u"risk_category"},
    {FieldDef::ShotSpeed, u"shot_speed"},
    {FieldDef::SiteDestination, u"site_destination"},
    {FieldDef::Source, u"source"},
    {FieldDef::SourceCode, u"source_code"},
    {FieldDef::SpecialInstructions, u"special_instructions"},
    {FieldDef::VisualColor, u"visual_color"},
});

} // namespace Velmora
