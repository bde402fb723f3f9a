#pragma once

#include "submission/Batch.h"

namespace Velmora {

/// All batches of the account.
class Batches final : public PersistableRootCollection<Batch> {
public:
    PersistID FileFormat() const override { return PersistID::Of(8); }

    QString NameForFile() const override { return QStringLiteral("Batches"); }

    /// The batch with this ID on the portal, or none.
    Item GetForKRTID(const QString& id) const;

    /// Stores a new batch, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& batch);

    /// Takes the batch out, but not its assets.
    void Remove(const Item& batch);
};

} // namespace Velmora
