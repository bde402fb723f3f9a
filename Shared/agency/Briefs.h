#pragma once

#include "agency/Brief.h"

namespace Velmora {

/// All briefs that the agency has published lately.
class Briefs final : public PersistableRootCollection<Brief> {
public:
    PersistID FileFormat() const override { return PersistID::Of(16); }

    QString NameForFile() const override { return QStringLiteral("Briefs"); }

    // The brief with that ID, or none.

    Item GetForKRTID(const QString& id) const;
    Item GetForMEID(const QString& id) const;

    /// Stores a new brief, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& brief);
    void Remove(const Item& brief);
};

} // namespace Velmora
