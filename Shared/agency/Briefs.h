#pragma once

#include "agency/Brief.h"
#include "agency/EditableCollection.h"

namespace Velmora {

/// All briefs that the agency has published lately.
class Briefs final : public EditableCollection<Brief> {
public:
    PersistID FileFormat() const override { return PersistID::Make(16); }

    QString NameForFile() const override { return QStringLiteral("Briefs"); }

    // The brief with that ID, or none.

    Item GetForKRTID(const QString& id) const;
    Item GetForMEID(const QString& id) const;
};

} // namespace Velmora
