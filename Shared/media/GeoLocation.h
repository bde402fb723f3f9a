#pragma once

#include "store/Records.h"

namespace Velmora {

/// A place on the earth, in degrees. So far, only tests use this record.
struct GeoLocation : PersistableObject {
    Decimal Latitude = {};
    Decimal Longitude = {};

    void PersistData(BinaryWriter& to) const {
        to.WriteDecimal(Latitude);
        to.WriteDecimal(Longitude);
    }

    bool UnpersistData(BinaryReader& from) {
        Latitude = from.ReadDecimal();
        Longitude = from.ReadDecimal();
        return true;
    }

    bool operator==(const GeoLocation&) const = default;
};

} // namespace Velmora
