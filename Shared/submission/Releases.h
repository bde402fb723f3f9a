#pragma once

#include "submission/Release.h"

namespace Velmora {

/// All releases of the account.
class Releases final : public PersistableRootCollection<Release> {
public:
    PersistID FileFormat() const override { return PersistID::Of(7); }

    QString NameForFile() const override { return QStringLiteral("Releases"); }

    /// Stores a new release, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& release, std::optional<QUuid> origin = {});
};

} // namespace Velmora
