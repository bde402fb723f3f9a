#pragma once

#include "base/Json.h"
#include "catalogue/AssetEnums.h"

#include <QStringList>

#include <memory>
#include <optional>
#include <vector>

namespace Velmora {

struct Country;
class Term;

struct QRN_keyword {
    QString keyword_id;
    std::optional<QString> text;
    QString type;

    /// Returns the keyword as a term. The term's ID is 0 if `keyword_id` isn't a number.
    std::shared_ptr<Term> AsTerm() const;

    template <class V>
    void Fields(V& v) {
        v("keyword_id", keyword_id)("text", text)("type", type);
    }
};

struct QRN_referral_destination {
    QString site_name, uri;

    template <class V>
    void Fields(V& v) {
        v("site_name", site_name)("uri", uri);
    }
};

struct QRN_allowed_use {
    QString how_can_i_use_it, release_info;

    template <class V>
    void Fields(V& v) {
        v("how_can_i_use_it", how_can_i_use_it)("release_info", release_info);
    }
};

struct QRN_dimensions {
    qint32 height = 0, width = 0;

    template <class V>
    void Fields(V& v) {
        v("height", height)("width", width);
    }
};

struct QRN_display_size {
    bool is_watermarked = false;
    QString name, uri;

    template <class V>
    void Fields(V& v) {
        v("is_watermarked", is_watermarked)("name", name)("uri", uri);
    }
};

struct QRN_download_size {
    /// The width and height in pixels, such as `1920x1080`.
    QString frame_size;

    qint32 Width() const;
    qint32 Height() const;

    template <class V>
    void Fields(V& v) {
        v("frame_size", frame_size);
    }
};

/// An image or a video of the image API. Only the members that the request asked for have values.
struct QRN_Asset {
    /// The agency's ID of the asset, which the catalogue calls MasterID.
    QString id;
    QString artist, copyright, title, caption, asset_family, collection_id, collection_name, collection_code, country,
        city, state_province;
    std::optional<QString> color_type;
    QString object_name;
    std::optional<qint32> quality_rank;
    QString license_model;
    std::optional<DateWithoutZone> date_created;
    std::optional<DateTime> date_submitted;
    QRN_allowed_use allowed_use;
    std::optional<QRN_dimensions> max_dimensions;
    std::vector<QRN_keyword> keywords;
    std::vector<QRN_referral_destination> referral_destinations;
    std::vector<QRN_display_size> display_sizes;
    std::vector<QRN_download_size> download_sizes;

    QRN_Asset() = default;
    QRN_Asset(const QRN_Asset&) = default;
    QRN_Asset(QRN_Asset&&) = default;
    QRN_Asset& operator=(const QRN_Asset&) = default;
    QRN_Asset& operator=(QRN_Asset&&) = default;
    virtual ~QRN_Asset() = default;

    /// Returns the asset's number on Lumbre's web site, or -1 if it has none.
    virtual qint64 LumbreID() const = 0;
    virtual Velmora::AssetType AssetType() const = 0;

    const Velmora::Country* Country() const;

    std::optional<DateTime> DateCreated() const { return date_created; }

    std::optional<DateTime> DateSubmitted() const;
    /// Returns the artist without the dash "–", which stands for a missing name.
    QString GetArtistWithoutPlaceholder() const;
    qint32 ValidKeywordCount() const;
    std::vector<std::shared_ptr<Term>> Terms() const;
    /// Returns "Color" or "Black and white", or an empty text if the agency doesn't say which.
    QString VisualColor() const;
    bool HasRelease() const;
    bool EditorialUse() const;
    /// Returns the asset's collection on Lumbre. If the collection is unknown, returns None and reports this to our
    /// backend.
    AssetLumbreCollection LumbreCollection() const;

    // These functions return the addresses of previews. The text is empty if there is no such preview.

    QString GetThumbUrl(const char* sizeName, bool watermarked) const;
    /// True if the asset has a preview of the size "poster", which only videos have.
    bool IsVideo() const;
    QString Thumb507Url() const;
    QString Thumb612Url() const;
    QString Thumb1024Url() const;
    QString Thumb2048Url() const;
    QString VideoThumbUrl() const;
    QString ThumbNoWaterUrl() const;
    QString NonWatermarkedThumbUrl(bool isVideo) const;

    QString GetReferralUrl(const QString& siteName) const;
    qint32 LargestDownloadWidth() const;
    qint32 LargestDownloadHeight() const;

    /// Returns the asset as JSON for a report. Leaves out the members that only images have.
    QString AsJson() const;

    template <class V>
    void Fields(V& v) {
        v("id", id)("artist", artist)("copyright", copyright)("title", title)("caption", caption);
        v("asset_family", asset_family)("collection_id", collection_id)("collection_name", collection_name);
        v("collection_code", collection_code)("country", country)("city", city)("state_province", state_province);
        v("color_type", color_type)("object_name", object_name)("quality_rank", quality_rank);
        v("license_model", license_model)("date_created", date_created)("date_submitted", date_submitted);
        v("allowed_use", allowed_use)("max_dimensions", max_dimensions)("keywords", keywords);
        v("referral_destinations", referral_destinations)("display_sizes", display_sizes);
        v("download_sizes", download_sizes);
    }
};

struct QRN_alternative_ids {
    QString LumbrePhoto;

    template <class V>
    void Fields(V& v) {
        v("LumbrePhoto", LumbrePhoto);
    }
};

struct QRN_Image final : QRN_Asset {
    QRN_alternative_ids alternative_ids;
    QString graphical_style;

    qint64 LumbreID() const override;
    /// Returns Photo if `graphical_style` or `asset_family` has an unknown value, and reports this to our backend.
    Velmora::AssetType AssetType() const override;

    template <class V>
    void Fields(V& v) {
        QRN_Asset::Fields(v);
        v("alternative_ids", alternative_ids)("graphical_style", graphical_style);
    }
};

struct QRN_Video final : QRN_Asset {
    qint64 LumbreID() const override { return -1; }

    Velmora::AssetType AssetType() const override;
};

/// The part that the answers to all searches have in common.
struct QRN_Result {
    /// The number of results on all pages together.
    qint32 result_count = 0;

    /// Always empty, because the service reports errors only by the HTTP status.
    static QString ErrorStr() { return {}; }

    template <class V>
    void Fields(V& v) {
        v("result_count", result_count);
    }
};

/// The answer to a search for images. So far, only tests use this.
struct QRN_Images : QRN_Result {
    std::vector<QRN_Image> images;

    template <class V>
    void Fields(V& v) {
        QRN_Result::Fields(v);
        v("images", images);
    }
};

/// The answer to a search for videos, without the videos themselves. So far, only tests use this.
struct QRN_Videos : QRN_Result {};

/// The answer to a search, or to a request for certain assets.
struct QRN_Assets : QRN_Result {
    std::optional<std::vector<QRN_Video>> videos;
    std::optional<std::vector<QRN_Image>> images;
    std::optional<QStringList> images_not_found, videos_not_found;

    // An answer with photos may also contain an empty list of videos, and the reverse. So these functions need to know
    // which kind was requested.

    /// Returns pointers to the assets in this answer, or std::nullopt if the answer has no list of this kind.
    std::optional<std::vector<const QRN_Asset*>> assets(bool ofVideos) const;

    const std::optional<QStringList>& assetsNotFound(bool ofVideos) const {
        return ofVideos ? videos_not_found : images_not_found;
    }

    template <class V>
    void Fields(V& v) {
        QRN_Result::Fields(v);
        v("videos", videos)("images", images);
        v("images_not_found", images_not_found)("videos_not_found", videos_not_found);
    }
};

} // namespace Velmora
