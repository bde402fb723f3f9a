#pragma once

#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

/// Allows the account to edit the fields that all assets have. The program gets its rules for fields from the portal,
/// and without them it lets nobody edit a field. So tests that don't sign in need this function.
inline void AllowCommonFields() {
    using enum FieldDef;
    Dbs::Admin().Change([](AdminFields& f) {
        for (const auto& [type, name] : EnumMembers<AssetAPIType>)
            for (const FieldDef field :
                 {Title, Description, CameraShotDate, CreatedDate, RecordedDate, ShootCountry, EventID})
                f.FieldRestrictions.ByType[type].Fields[field] = {};
    });
}

} // namespace Velmora
