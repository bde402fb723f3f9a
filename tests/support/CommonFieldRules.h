#pragma once

#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

/// Lets the account edit what every asset has, for tests that don't sign in: without the portal's rules no field is
/// allowed.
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
