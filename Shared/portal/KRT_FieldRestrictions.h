#pragma once

#include "portal/KRT_Response.h"
#include "settings/FieldRestrictions.h"

namespace Velmora {

/// The portal's rule for one field.
struct KRT_FieldRestriction {
    QString restriction;
    bool required_for_publish = false;
    JsonValue default_value;

    /// A text as it is, anything else as JSON. Empty without a default.
    QString DefaultStr() const;

    template <class V>
    void Fields(V& v) {
        v("restriction", restriction)("required_for_publish", required_for_publish)("default_value", default_value);
    }
};

/// The portal's rules for the fields of one kind of asset.
struct KRT_FieldRestrictions : KRT_Response {
    std::optional<qint64> id;
    qint64 user_id = 0;
    QString model_class;
    qint32 max_batch_size = 0;
    std::optional<DateTime> created_at, updated_at;
    /// By the names of FieldDef.
    OrderedMap<KRT_FieldRestriction> body;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("id", id)("user_id", user_id)("model_class", model_class)("max_batch_size", max_batch_size);
        v("created_at", created_at)("updated_at", updated_at)("body", body);
    }
};

/// The rules as the account keeps them, with the few in which this program departs from the portal.
FieldRestrictionsForType ReadFromKRT(const KRT_FieldRestrictions& from, AssetAPIType type);

} // namespace Velmora
