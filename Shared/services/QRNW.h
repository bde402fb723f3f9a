#pragma once

#include "base/Task.h"

#include <QStringList>

#include <optional>
#include <vector>

namespace Velmora {

struct QRNW_Asset {
    /// Several parts with colons between them, such as `asset:1234`.
    QString uri;

    /// Returns the second part of `uri`. In spite of the name BoardID, this is the ID of the asset.
    QString BoardID() const { return uri.section(':', 1, 1); }

    template <class V>
    void Fields(V& v) {
        v("uri", uri);
    }
};

/// The assets on a board.
struct QRNW_Assets {
    QString Status;
    std::vector<QRNW_Asset> assets;

    template <class V>
    void Fields(V& v) {
        v("Status", Status)("assets", assets);
    }
};

struct QRNW_Comp {
    QString url, aspect_ratio;

    template <class V>
    void Fields(V& v) {
        v("url", url)("aspect_ratio", aspect_ratio);
    }
};

struct QRNW_DeliveryURLs {
    QString thumb612, thumb612_watermarked, comp, comp_watermarked, comp1024, comp1024_watermarked, thumb256;
    QRNW_Comp film_comp;

    template <class V>
    void Fields(V& v) {
        v("thumb612", thumb612)("thumb612_watermarked", thumb612_watermarked)("comp", comp);
        v("comp_watermarked", comp_watermarked)("comp1024", comp1024)("comp1024_watermarked", comp1024_watermarked);
        v("thumb256", thumb256)("film_comp", film_comp);
    }
};

struct QRNW_Size {
    QString name;
    qint32 height_px = 0, width_px = 0;
    std::optional<qint32> dpi;
    std::optional<qint64> bytes;

    template <class V>
    void Fields(V& v) {
        v("name", name)("height_px", height_px)("width_px", width_px)("dpi", dpi)("bytes", bytes);
    }
};

struct QRNW_DetailedAsset {
    QString id;
    QRNW_DeliveryURLs delivery_urls;
    std::vector<QRNW_Size> sizes;
    std::optional<QRNW_Size> largest_size;
    std::optional<QString> asset_type;
    QString media_type;

    bool IsValid() const { return asset_type.has_value(); }

    bool IsVideo() const;

    qint32 LargestWidth() const { return GetLargest(&QRNW_Size::width_px); }

    qint32 LargestHeight() const { return GetLargest(&QRNW_Size::height_px); }

    // These functions return the addresses of previews. The text is empty if there is no such preview.

    QString CompUrl() const;

    QString Thumb507Url() const { return IsVideo() ? QString() : delivery_urls.comp_watermarked; }

    QString Thumb612Url() const { return IsVideo() ? delivery_urls.comp : delivery_urls.thumb612_watermarked; }

    QString Thumb1024Url() const { return IsVideo() ? QString() : delivery_urls.comp1024_watermarked; }

    QString VideoThumbUrl() const { return IsVideo() ? delivery_urls.film_comp.url : QString(); }

    template <class V>
    void Fields(V& v) {
        v("id", id)("delivery_urls", delivery_urls)("sizes", sizes)("largest_size", largest_size);
        v("asset_type", asset_type)("media_type", media_type);
    }

private:
    qint32 GetLargest(qint32 QRNW_Size::* dimension) const;
};

/// The client of Quarrin, the agency's main web site. It uses the session of the portal's web site if there is one. The
/// functions report a failure to our backend, and throw it as one of the exceptions in APIExceptions.h.
class QRNWCmd {
public:
    /// Returns a web page with assets that the artist has published. The first page is number 1.
    static Task<QByteArray> GetPortfolioAsync(const QString& artist, int page, bool videos, std::stop_token stop);

    // So far, only tests use these two functions.

    static Task<QRNW_Assets> GetBoardAsync(const QString& boardID, std::stop_token stop);
    static Task<std::vector<QRNW_DetailedAsset>> GetBoardAssetsAsync(const QStringList& ids, std::stop_token stop);
};

} // namespace Velmora
