#pragma once

#include "store/AutoIndex.h"
#include "submission/Batch.h"

namespace Velmora {

/// All batches of the account.
class Batches final : public PersistableRootCollection<Batch> {
public:
    PersistID FileFormat() const override { return PersistID::Make(8); }

    QString NameForFile() const override { return QStringLiteral("Batches"); }

    /// The batch with this ID on the portal, or none.
    Item GetForKRTID(const QString& id) const;

    /// Whether a batch has this name, not counting one of them. The portal takes none twice for one type.
    bool HasName(const QString& name, const QUuid& except = {}) const;

    /// The name, with a number when a batch has it already.
    QString MakeUniqueName(QString name) const;

    /// The one that was added last, or none.
    Item GetMostRecent() const;

    /// The batch that stands for the published assets of this type, made if need be.
    Item CreateOrUpdatePortfolioBatch(BatchType type);

    /// Stores a new batch, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& batch);

    /// Takes the batch out, but not its assets. No batch is the active one then.
    void Remove(const Item& batch);

    /// Whether any batch was renamed since the last call.
    bool HaveBatchNamesChanged() { return std::exchange(namesChanged_, false); }

protected:
    Task<> OnLoaded() override;

private:
    AutoIndex<Batch, QString> byKRTID_{*this, &BatchFields::KRTID};
    bool namesChanged_ = false;
};

} // namespace Velmora
