#pragma once

#include "agency/Brief.h"
#include "agency/EditableCollection.h"

namespace Velmora {

/// The agency's current briefs for this account, as the last sync has read them.
class Briefs final : public EditableCollection<Brief> {
public:
    PersistID FileFormat() const override { return PersistID::Make(16); }

    QString NameForFile() const override { return QStringLiteral("Briefs"); }

    // These two functions return null if no brief has the ID.

    Item GetForKRTID(const QString& id) const;
    Item GetForMEID(const QString& id) const;
};

} // namespace Velmora
