#pragma once

#include "store/AutoIndex.h"
#include "submission/Batch.h"

namespace Velmora {

/// All batches of the account.
class Batches final : public PersistableRootCollection<Batch> {
public:
    PersistID FileFormat() const override { return PersistID::Make(8); }

    QString NameForFile() const override { return QStringLiteral("Batches"); }

    /// Returns the batch with this ID on the portal, or null.
    Item GetForKRTID(const QString& id) const;

    /// True if a batch other than `except` has this name. The portal refuses two batches of the same type with the same
    /// name.
    bool HasName(const QString& name, const QUuid& except = {}) const;

    /// Returns the name, with a number added if a batch already has it.
    QString MakeUniqueName(QString name) const;

    /// Returns the batch that was added last, or null.
    Item GetMostRecent() const;

    /// Returns the batch that groups published assets of this type whose batch on the portal isn't known. Creates it if
    /// necessary.
    Item CreateOrUpdatePortfolioBatch(BatchType type);

    /// Stores a new batch, or copies the values of an edited copy to the stored batch. Returns the stored batch.
    Item AddOrUpdate(const Item& batch);

    /// Removes the batch, but not its assets. The lists then show all batches again, even if the user had limited them
    /// to another one.
    void Remove(const Item& batch);

    /// True if a batch was renamed since the last call.
    bool HaveBatchNamesChanged() { return std::exchange(namesChanged_, false); }

protected:
    Task<> OnLoaded() override;

private:
    AutoIndex<Batch, QString> byKRTID_{*this, &BatchFields::KRTID};
    bool namesChanged_ = false;
};

} // namespace Velmora
