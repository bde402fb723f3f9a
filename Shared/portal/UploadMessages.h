#pragma once

#include "backend/ETag.h"
#include "portal/KRT_Response.h"

// The messages for uploading a file: create its record on the portal, get an upload address for each part, and report
// that all parts are uploaded.

namespace Velmora {

class Asset;

/// The names and media types of an asset's files. Members are nullopt for a file that the asset doesn't have.
struct KRT_ContributionFiles {
    explicit KRT_ContributionFiles(const Asset& asset);

    std::optional<QString> file_name, mime_type, raster_file_name, raster_mime_type;

    template <class V>
    void Fields(V& v) {
        v("file_name", file_name)("mime_type", mime_type)("raster_file_name", raster_file_name);
        v("raster_mime_type", raster_mime_type);
    }
};

struct KRT_ContributionCreate {
    QString submission_batch_id;
    QString upload_bucket;
    KRT_ContributionFiles files;

    template <class V>
    void Fields(V& v) {
        v("submission_batch_id", submission_batch_id)("upload_bucket", upload_bucket);
        files.Fields(v);
    }
};

struct KRT_ContributionIngestionResult : KRT_Response {
    QString contribution_id;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("contribution_id", contribution_id);
    }
};

/// The upload address for one part of an asset's file, and the headers that the upload must have.
struct KRT_ContributionAuth {
    QString upload_url;
    OrderedMap<QString> headers;
    std::vector<QString> errors;

    QString ErrorStr() const { return KRT_Response::Join(errors); }

    template <class V>
    void Fields(V& v) {
        v("upload_url", upload_url)("headers", headers)("errors", errors);
    }
};

/// The upload address for one part of a release's file, and the headers that the upload must have.
struct KRT_ReleaseAuth : KRT_Response {
    QString upload_url;
    OrderedMap<QString> headers;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("upload_url", upload_url)("headers", headers);
    }
};

/// Reports that all parts of an asset's file are uploaded.
struct KRT_ContributionUpdate {
    QString id;
    std::vector<ETag> etags;
    bool raster_file = false;

    template <class V>
    void Fields(V& v) {
        v("id", id)("etags", etags)("raster_file", raster_file);
    }
};

/// Reports that all parts of a release's file are uploaded.
struct KRT_ReleaseUpdate {
    QString id;
    std::vector<ETag> etags;

    template <class V>
    void Fields(V& v) {
        v("id", id)("etags", etags);
    }
};

} // namespace Velmora
