#pragma once

#include "backend/API.h"
#include "catalogue/AssetEnums.h"
#include "portal/KeywordMessages.h"

namespace Velmora {

class Asset;
struct Country;

/// The portal's record of one asset in a batch. A member that the portal's answer lacks is empty, false or none.
struct KRT_Contribution : KRT_Response {
    QString id, master_id, lumbre_master_id, submission_batch_id, status;
    bool submittable = false, is_for_sale = false;

    // Files
    QString upload_bucket, mime_type, file_name, file_path, raster_file_name, raster_mime_type;
    QString thumbnail_url, storage_url, raster_storage_url, krt_media_type, image_orientation;
    bool file_uploaded = false, extracted_metadata_present = false, metadata_extraction_timeout = false;
    std::optional<qint32> image_height, image_width;

    // Metadata that every type of asset has
    QString headline, caption, country_of_shoot, event_id, brief_notes, asset_views, collection_cfw_name, visual_color;
    QString camera_shot_date, created_date;
    std::vector<QString> content_warnings;
    std::vector<KRT_SubmissionTermUpdate> keywords;
    bool nominate_for_tallisk_plus = false, reviewer_nominated_for_tallisk_plus = false;

    // Metadata that only videos have
    QString poster_timecode, extracted_poster_timecode, clip_length, clip_type, shot_speed, pixel_aspect_ratio;
    QString frame_composition, frame_rate, frame_size, media_format, mastered_to_compression;
    QString original_frame_composition, original_frame_rate, original_frame_size, original_media_format;
    bool audio = false;

    // Metadata that the agency's own site has, but not the site of its second brand
    QString alternate_id, city, province_state, content_provider_name, content_provider_title, credit_line, copyright;
    QString parent_source, risk_category, collection_code, preferred_license_model, media_type, release_information;
    QString source, source_code, special_instructions, pulled_reason, iptc_category;
    std::vector<QString> site_destination, iptc_subjects;
    qint32 rank = 0;
    bool editorial_use_only = false, exclusive_to_quarrin = false, exclusive_coverage = false, ready_for_sale = false;

    std::optional<DateTime> submitted_at, created_at, updated_at, published_at, metadata_extraction_started_at;
    std::optional<DateWithoutZone> recorded_date;

    /// Returns AssetStatus::Unknown if this program doesn't know the status that the portal reports.
    AssetStatus Status() const;
    bool IsSubmittedQueuedOrAccepted() const;
    bool UploadIsInvalid() const;

    /// True if the asset has been submitted on the portal, by this program or elsewhere. Despite the function's name,
    /// this includes a submission that the catalogue already shows. False if the catalogue knows that the reviewers
    /// have sent the asset back since.
    bool HasUnrecordedSubmission(const Asset& asset) const;

    /// True if this is the time of the last submission that the portal reports. Compares whole seconds, because the
    /// portal sometimes leaves out the milliseconds.
    bool WasSubmittedAt(const std::optional<DateTime>& time) const;

    /// True if the portal has no file for this contribution yet. An upload may still be running, or may have been
    /// interrupted.
    bool AwaitsFirstFile() const { return !file_uploaded && !submitted_at && !UploadIsInvalid(); }

    bool MetadataExtractionDone() const { return extracted_metadata_present || metadata_extraction_timeout; }

    /// Returns the asset's number on Lumbre, the site of the agency's second brand. Returns -1 if it has none.
    qint64 LumbreID() const;
    /// Returns null if this program doesn't know the country.
    const Country* ShootCountry() const;
    /// Returns the warnings without those that this program doesn't know.
    AssetContentWarnings ContentWarnings() const;
    AssetLumbreCollection LumbreCollection() const;
    AssetViewsIndication ViewsIndication() const;

    std::optional<DateTime> SubmittedAt() const { return API::DateAsUnspecifiedKind(submitted_at); }

    std::optional<DateTime> CreatedAt() const { return API::DateAsUnspecifiedKind(created_at); }

    std::optional<DateTime> UpdatedAt() const { return API::DateAsUnspecifiedKind(updated_at); }

    std::optional<DateTime> PublishedAt() const { return API::DateAsUnspecifiedKind(published_at); }

    /// Returns the first of these dates that is present and valid: camera_shot_date, created_date, recorded_date.
    std::optional<DateTime> ShootDate() const;

    /// Returns the keywords as terms. New ones aren't in the catalogue yet; TermRefs::RegisterAndAddTerms adds them.
    std::vector<std::shared_ptr<Term>> Terms() const;

    /// Copies the portal's values to `asset`. Doesn't change the asset's own ID, its batch, type, keywords and
    /// releases.
    void ReadAssetFromKRT(Asset& asset) const;

    /// True if the portal has read a video that another computer has uploaded, and has replaced the title, description
    /// and keywords that a sync had found. The new ones come from the camera, and nobody has chosen them.
    bool HasTextsOfCamera(const Asset& asset) const;

    /// Returns a copy of the asset with the values that the portal has now. The portal doesn't store all values, for
    /// example the time of day of a photo. These come from Asset::GetPortalVersion. So do the title, the description
    /// and the keywords if the portal has only those of the camera.
    Asset CopyWithPortalValues(const Asset& asset) const;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("id", id)("master_id", master_id)("lumbre_master_id", lumbre_master_id);
        v("submission_batch_id", submission_batch_id)("upload_bucket", upload_bucket)("headline", headline);
        v("caption", caption)("poster_timecode", poster_timecode)("collection_cfw_name", collection_cfw_name);
        v("country_of_shoot", country_of_shoot)("mime_type", mime_type)("file_name", file_name);
        v("file_path", file_path)("raster_file_name", raster_file_name)("raster_mime_type", raster_mime_type);
        v("thumbnail_url", thumbnail_url)("nominate_for_tallisk_plus", nominate_for_tallisk_plus);
        v("reviewer_nominated_for_tallisk_plus", reviewer_nominated_for_tallisk_plus)("event_id", event_id);
        v("submittable", submittable)("status", status)("krt_media_type", krt_media_type)("storage_url", storage_url);
        v("raster_storage_url", raster_storage_url)("extracted_poster_timecode", extracted_poster_timecode);
        v("content_warnings", content_warnings)("keywords", keywords)("file_uploaded", file_uploaded);
        v("extracted_metadata_present", extracted_metadata_present);
        v("metadata_extraction_timeout", metadata_extraction_timeout)("image_height", image_height);
        v("image_width", image_width)("image_orientation", image_orientation)("audio", audio);
        v("clip_length", clip_length)("frame_composition", frame_composition)("frame_rate", frame_rate);
        v("frame_size", frame_size)("mastered_to_compression", mastered_to_compression)("clip_type", clip_type);
        v("media_format", media_format)("original_frame_composition", original_frame_composition);
        v("original_frame_rate", original_frame_rate)("original_frame_size", original_frame_size);
        v("original_media_format", original_media_format)("brief_notes", brief_notes)("asset_views", asset_views);
        v("is_for_sale", is_for_sale)("alternate_id", alternate_id)("rank", rank)("city", city);
        v("province_state", province_state)("content_provider_name", content_provider_name);
        v("content_provider_title", content_provider_title)("credit_line", credit_line)("copyright", copyright);
        v("parent_source", parent_source)("risk_category", risk_category)("collection_code", collection_code);
        v("site_destination", site_destination)("preferred_license_model", preferred_license_model);
        v("editorial_use_only", editorial_use_only)("exclusive_to_quarrin", exclusive_to_quarrin);
        v("exclusive_coverage", exclusive_coverage)("ready_for_sale", ready_for_sale)("media_type", media_type);
        v("visual_color", visual_color)("release_information", release_information)("source", source);
        v("source_code", source_code)("shot_speed", shot_speed)("pixel_aspect_ratio", pixel_aspect_ratio);
        v("special_instructions", special_instructions)("pulled_reason", pulled_reason);
        v("iptc_category", iptc_category)("iptc_subjects", iptc_subjects)("camera_shot_date", camera_shot_date);
        v("created_date", created_date)("submitted_at", submitted_at)("created_at", created_at);
        v("updated_at", updated_at)("published_at", published_at);
        v("metadata_extraction_started_at", metadata_extraction_started_at)("recorded_date", recorded_date);
    }
};

using KRT_Contributions = std::vector<KRT_Contribution>;

template <>
inline constexpr bool CanBeReplacedByMessage<KRT_Contributions> = true;

} // namespace Velmora
