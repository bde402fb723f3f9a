#pragma once

#include "store/AutoIndex.h"
#include "submission/Review.h"

namespace Velmora {

/// All reviews of the account.
class Reviews final : public PersistableRootCollection<Review> {
public:
    PersistID FileFormat() const override { return PersistID::Make(9); }

    QString NameForFile() const override { return QStringLiteral("Reviews"); }

    /// Returns the review with this ID on the portal, or null.
    Item GetForKRTID(const QString& id) const;

    /// Returns the latest review of the asset in its batch, or null. A review without a decision counts only if there
    /// is no other.
    Item GetForAsset(const Asset& asset) const;

    /// Stores a new review, or copies the values of an edited copy to the stored review. Returns the stored review.
    Item AddOrUpdate(const Item& review);

    /// Removes the review, but not the records of its reasons. Review::Delete removes both.
    void Remove(const Item& review);

protected:
    Task<> OnLoaded() override;

private:
    AutoIndex<Review, QString> byKRTID_{*this, &ReviewFields::KRTID};
};

} // namespace Velmora
