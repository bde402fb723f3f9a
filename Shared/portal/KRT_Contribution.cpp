#include "portal/KRT_Contribution.h"

#include "catalogue/Asset.h"
#include "catalogue/Refs.h"
#include "portal/PortalWire.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

namespace State = PortalWire::ContributionState;
using C = KRT_Contribution;
using TextMember = std::pair<FieldDef, QString C::*>;

/// Open is missing: it has three meanings.
constexpr std::pair<QStringView, AssetStatus> Statuses[] = {
    {State::Submitted, AssetStatus::Submitted},      {State::Queued, AssetStatus::Submitted},
    {State::AwaitingReview, AssetStatus::Submitted}, {State::Accepted, AssetStatus::Active},
    {State::Published, AssetStatus::Active},         {State::Revisable, AssetStatus::Revise},
    {State::Rejected, AssetStatus::Rejected},        {State::Invalid, AssetStatus::Invalid},
    {State::Resubmitted, AssetStatus::Resubmitted},
};

/// Values out of lists that come as their text, and as their key.
constexpr TextMember ByText[] = {
    {FieldDef::FrameComposition, &C::frame_composition},
    {FieldDef::FrameRate, &C::frame_rate},
    {FieldDef::MediaFormat, &C::media_format},
    {FieldDef::OriginalFrameComposition, &C::original_frame_composition},
    {FieldDef::OriginalFrameRate, &C::original_frame_rate},
    {FieldDef::OriginalMediaFormat, &C::original_media_format},
    {FieldDef::ContentProviderTitle, &C::content_provider_title},
    {FieldDef::ParentSource, &C::parent_source},
    {FieldDef::PreferredLicenseModel, &C::preferred_license_model},
    {FieldDef::ReleaseInformation, &C::release_information},
    {FieldDef::PulledReason, &C::pulled_reason},
    {FieldDef::ClipType, &C::clip_type},
    {FieldDef::Source, &C::source},
    {FieldDef::ShotSpeed, &C::shot_speed},
    {FieldDef::VisualColor, &C::visual_color},
};
constexpr TextMember ByKey[] = {
    {FieldDef::IptcCategory, &C::iptc_category},
    {FieldDef::SourceCode, &C::source_code},
    {FieldDef::RiskCategory, &C::risk_category},
    {FieldDef::RawMediaType, &C::media_type},
};

constexpr TextMember FreeTexts[] = {
    {FieldDef::FrameSize, &C::frame_size},
    {FieldDef::OriginalFrameSize, &C::original_frame_size},
    {FieldDef::CreditLine, &C::credit_line},
    {FieldDef::Copyright, &C::copyright},
    {FieldDef::City, &C::city},
    {FieldDef::ProvinceState, &C::province_state},
    {FieldDef::ContentProviderName, &C::content_provider_name},
    {FieldDef::AlternateId, &C::alternate_id},
    {FieldDef::SpecialInstructions, &C::special_instructions},
    {FieldDef::MasteredToCompression, &C::mastered_to_compression},
};

void ReportUnknown(AppEvent event, const QString& what, const C& contribution) {
    VL::ReportAppEvent(event, nullptr, what + " in " + QString::fromUtf8(Json::Write(contribution)));
}

std::vector<qint32> IndexesOf(FieldDef field, const std::vector<QString>& texts) {
    std::vector<qint32> indexes;
    for (const QString& text : texts)
        if (const qint32 index = ControlledValues::GetValueIndex(field, text))
            indexes.push_back(index);
    return indexes;
}

/// The portal must not be able to name a file on this machine.
QString LastSegment(QString path) {
    return path.replace(u'\\', u'/').section(u'/', -1);
}

} // namespace

AssetStatus KRT_Contribution::Status() const {
    if (status == State::Open)
        return submitted_at ? AssetStatus::Submitted : submittable ? AssetStatus::ReadySubmit : AssetStatus::New;
    for (const auto& [text, meaning] : Statuses)
        if (status == text)
            return meaning;
    ReportUnknown(AppEvent::UnknownContributionStatus, "Status " + status, *this);
    return AssetStatus::Unknown;
}

bool KRT_Contribution::IsSubmittedQueuedOrAccepted() const {
    return status == State::Submitted || status == State::Accepted || status == State::Queued
           || status == State::AwaitingReview;
}

bool KRT_Contribution::UploadIsInvalid() const {
    return status == State::Invalid;
}

qint64 KRT_Contribution::LumbreID() const {
    return Asset::MasterIDAsNumber(lumbre_master_id);
}

const Country* KRT_Contribution::ShootCountry() const {
    return Refs::Countries().GetForKRTCode(country_of_shoot);
}

AssetContentWarnings KRT_Contribution::ContentWarnings() const {
    const auto& known = PortalWire::ContentWarnings;
    AssetContentWarnings warnings;
    for (const QString& warning : content_warnings)
        if (const auto found = std::ranges::find(known, QStringView(warning)); found != known.end())
            warnings |= AssetContentWarning(1 << (found - known.begin()));
        else
            ReportUnknown(AppEvent::UnknownContentWarning, "Warning " + warning, *this);
    return warnings;
}

AssetLumbreCollection KRT_Contribution::LumbreCollection() const {
    if (collection_cfw_name == PortalWire::Collection::Brisel)
        return AssetLumbreCollection::Brisel;
    if (collection_cfw_name == PortalWire::Collection::Tallisk)
        return Status() == AssetStatus::Active && nominate_for_tallisk_plus ? AssetLumbreCollection::TalliskPlus
                                                                            : AssetLumbreCollection::Tallisk;
    ReportUnknown(AppEvent::UnknownCollectionName, "Collection " + collection_code + " named " + collection_cfw_name,
                  *this);
    return AssetLumbreCollection::None;
}

AssetViewsIndication KRT_Contribution::ViewsIndication() const {
    return asset_views == PortalWire::Views::Low      ? AssetViewsIndication::Low
           : asset_views == PortalWire::Views::Medium ? AssetViewsIndication::Medium
           : asset_views == PortalWire::Views::High   ? AssetViewsIndication::High
                                                      : AssetViewsIndication::None;
}

std::optional<DateTime> KRT_Contribution::ShootDate() const {
    for (const QString& text : {camera_shot_date, created_date})
        if (const auto date = ParseKRTDate(text))
            return date;
    return recorded_date;
}

std::vector<std::shared_ptr<Term>> KRT_Contribution::Terms() const {
    std::vector<std::shared_ptr<Term>> terms;
    for (const KRT_SubmissionTermUpdate& keyword : keywords)
        if (auto term = keyword.AsTerm())
            terms.push_back(std::move(term));
    return terms;
}

void KRT_Contribution::ReadAssetFromKRT(Asset& asset) const {
    asset.SetStatus(Status());
    asset.SetKRTID(id);
    asset.SetMasterID(master_id);
    asset.SetLumbreID(LumbreID());
    asset.SetTitle(headline);
    asset.SetDescription(caption);
    asset.SetShootCountry(ShootCountry());
    asset.SetThumbnailUrl(thumbnail_url);
    asset.SetEventID(event_id);
    asset.SetShootDate(ShootDate());
    asset.SetContentWarnings(ContentWarnings());
    asset.SetRawUploadedAt(submitted_at ? SubmittedAt() : CreatedAt());
    asset.SetRevisedSubmission(asset.StoredStatus() == AssetStatus::Revise ? SubmittedAt() : std::nullopt);
    asset.SetKRTUpdatedAt(UpdatedAt());
    asset.SetKRTPublishedAt(PublishedAt());
    asset.SetViewsIndication(ViewsIndication());
    asset.SetBriefNotes(brief_notes);
    asset.SetRank(rank);

    for (const auto& [field, member] : ByText)
        asset.SetField(field, ControlledValues::GetValueIndex(field, this->*member));
    for (const auto& [field, member] : ByKey)
        asset.SetField(field, ControlledValues::GetKeyIndex(field, this->*member));
    for (const auto& [field, member] : FreeTexts)
        asset.SetField(field, this->*member);
    asset.SetSiteDestination(IndexesOf(FieldDef::SiteDestination, site_destination));
    asset.SetIptcSubjects(IndexesOf(FieldDef::IptcSubjects, iptc_subjects));

    asset.SetEditorialUseOnly(editorial_use_only);
    asset.SetExclusiveToQuarrin(exclusive_to_quarrin);
    asset.SetReadyForSale(ready_for_sale);
    asset.SetAudio(audio);
    asset.SetExclusiveCoverage(exclusive_coverage);

    asset.SetRawLumbreCollection(Dbs::Admin().DomainIsLUMBRE() ? LumbreCollection() : AssetLumbreCollection::None);
    if (Dbs::Admin().DomainIsQUARRIN())
        asset.SetCollectionCode(collection_code);
    // After the review the same member tells whether the nomination succeeded.
    if (asset.StatusIsPastSubmit())
        asset.SetTPlusAccepted(nominate_for_tallisk_plus);
    else
        asset.SetTPlusNominated(nominate_for_tallisk_plus);

    asset.SetImageWidth(image_width.value_or(asset.ImageWidth()));
    asset.SetImageHeight(image_height.value_or(asset.ImageHeight()));
    if (asset.FileOrigPath().isEmpty())
        asset.SetFileOrigPath(LastSegment(file_name));
    if (asset.RasterOrigPath().isEmpty())
        asset.SetRasterOrigPath(LastSegment(raster_file_name));
}

void KRT_Contribution::ReadPortalsOwn(Asset& asset) const {
    Asset read(asset);
    ReadAssetFromKRT(read);
    asset.Change([&from = read.Data()](AssetFields& f) {
        f.Status = from.Status;
        f.KRTID = from.KRTID;
        f.MasterID = from.MasterID;
        f.LumbreID = from.LumbreID;
        f.RawLumbreCollection = from.RawLumbreCollection;
        f.RawUploadedAt = from.RawUploadedAt;
        f.KRTUpdatedAt = from.KRTUpdatedAt;
        f.KRTPublishedAt = from.KRTPublishedAt;
        f.Statistics = from.Statistics;
        f.Memory = from.Memory;
        f.Contribution = from.Contribution;
        f.Set(AssetFlag::TPlusAccepted, from.Has(AssetFlag::TPlusAccepted));
    });
}

} // namespace Velmora
