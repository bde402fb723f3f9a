#pragma once

#include "backend/API.h"
#include "catalogue/AssetEnums.h"
#include "portal/KeywordMessages.h"

namespace Velmora {

/// The members that most answers of the portal's web site have in common.
struct KRTUI_Response {
    QString Status;
    std::vector<QString> errors;

    QString ErrorStr() const { return KRT_Response::Join(errors); }

    template <class V>
    void Fields(V& v) {
        v("Status", Status)("errors", errors);
    }
};

/// An asset on sale, and how often visitors of the agency's site have viewed it lately.
struct KRTUI_asset {
    QString master_id, lumbre_id, title, thumbnail_url, kind, media, collection;
    qint32 views = 0, interactions = 0;
    std::optional<DateTime> uploaded_at;

    /// Returns the asset's number on Lumbre, the site of the agency's second brand. Returns -1 if it has none.
    qint64 LumbreID() const;

    std::optional<DateTime> UploadedAt() const { return API::DateAsUnspecifiedKind(uploaded_at); }

    bool IsTalliskPlus() const;

    /// These functions return None for an unknown collection and Photo for an unknown kind of asset. They report the
    /// unknown value to our backend.
    AssetLumbreCollection Collection() const;
    Velmora::AssetType AssetType() const;

    template <class V>
    void Fields(V& v) {
        v("master_id", master_id)("lumbre_id", lumbre_id)("title", title)("thumbnail_url", thumbnail_url);
        v("kind", kind)("media", media)("collection", collection)("views", views)("interactions", interactions);
        v("uploaded_at", uploaded_at);
    }
};

/// One page of recently viewed assets. `views`, `interactions` and `total` are the numbers of the whole account, not of
/// this page.
struct KRTUI_RecentActivity : KRTUI_Response {
    std::vector<KRTUI_asset> assets;
    qint32 views = 0, interactions = 0, total = 0;

    /// Returns a hash that changes if the counts or the assets change, but not if only their order does. Sorts
    /// `assets`.
    QByteArray CalcHash();

    template <class V>
    void Fields(V& v) {
        KRTUI_Response::Fields(v);
        v("assets", assets)("views", views)("interactions", interactions)("total", total);
    }
};

struct KRTUI_AuthorizedUser : KRTUI_Response {
    QString id, username, email;

    template <class V>
    void Fields(V& v) {
        KRTUI_Response::Fields(v);
        v("id", id)("username", username)("email", email);
    }
};

struct KRTUI_SubmissionKeywords : KRTUI_Response {
    KRT_SubmissionTerms keywords;

    template <class V>
    void Fields(V& v) {
        KRTUI_Response::Fields(v);
        v("keywords", keywords);
    }
};

struct KRTUI_association {
    QString release_id, contribution_id;

    template <class V>
    void Fields(V& v) {
        v("release_id", release_id)("contribution_id", contribution_id);
    }
};

using KRTUI_ReleaseAssociations = std::vector<KRTUI_association>;

} // namespace Velmora
