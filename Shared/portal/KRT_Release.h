#pragma once

#include "backend/API.h"
#include "portal/KRT_Response.h"
#include "submission/Release.h"

namespace Velmora {

class Batch;

/// The portal's record of a release: a document in which the photographed person or an owner agrees to the publication.
struct KRT_Release : KRT_Response {
    QString id;
    /// The ID for the upload of the release's file. If an answer lacks it, `id` serves for the upload, too.
    QString release_id;
    QString release_type, file_name, storage_url, model_gender, model_date_of_birth;
    std::optional<bool> enhanced;
    std::vector<QString> model_ethnicities;

    ReleaseType Type() const;
    ReleaseGender Gender() const;
    ReleaseEnhanced Enhanced() const;
    std::optional<DateTime> BirthDate() const;
    /// Returns the indexes by which the catalogue stores ethnicities. Skips unknown ones.
    std::vector<qint32> Ethnicities() const;

    /// True if the portal has the release's file. The portal also lists releases whose upload was interrupted.
    bool HasDocument() const { return !storage_url.isEmpty(); }

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("id", id)("release_id", release_id)("release_type", release_type)("file_name", file_name);
        v("storage_url", storage_url)("model_gender", model_gender)("model_date_of_birth", model_date_of_birth);
        v("enhanced", enhanced)("model_ethnicities", model_ethnicities);
    }
};

/// The releases of a batch.
struct KRT_Releases : std::vector<KRT_Release> {};

template <>
inline constexpr bool CanBeReplacedByMessage<KRT_Releases> = true;

struct KRT_ReleaseCreate {
    KRT_ReleaseCreate(const Batch& batch, const Release& release);

    QString submission_batch_id, file_name, mime_type, release_type;
    /// These members are set only for model releases.
    std::optional<bool> enhanced;
    std::optional<QString> model_gender, model_date_of_birth;
    std::optional<std::vector<QString>> model_ethnicities;

    template <class V>
    void Fields(V& v) {
        v("submission_batch_id", submission_batch_id)("file_name", file_name)("mime_type", mime_type);
        v("release_type", release_type)("enhanced", enhanced)("model_gender", model_gender);
        v("model_date_of_birth", model_date_of_birth)("model_ethnicities", model_ethnicities);
    }
};

/// Copies the portal's values into the release. Keeps its ethnicities if it has any.
void ReadFromKRT(Release& release, const KRT_Release& from);

} // namespace Velmora
