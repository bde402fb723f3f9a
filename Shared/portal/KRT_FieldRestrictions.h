#pragma once

#include "portal/KRT_Response.h"
#include "settings/FieldRestrictions.h"

namespace Velmora {

/// The portal's rule for one field.
struct KRT_FieldRestriction {
    QString restriction;
    bool required_for_publish = false;
    JsonValue default_value;

    /// Returns the default value: a text unchanged, any other type as JSON. Returns an empty text if there is no
    /// default.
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
    /// The rules by field. The keys are the names of FieldDef.
    OrderedMap<KRT_FieldRestriction> body;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("id", id)("user_id", user_id)("model_class", model_class)("max_batch_size", max_batch_size);
        v("created_at", created_at)("updated_at", updated_at)("body", body);
    }
};

/// Converts the portal's rules to those that the account stores. For a few fields, this program uses other rules than
/// the portal's.
FieldRestrictionsForType ReadFromKRT(const KRT_FieldRestrictions& from, AssetAPIType type);

} // namespace Velmora
