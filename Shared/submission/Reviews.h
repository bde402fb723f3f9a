#pragma once

#include "store/AutoIndex.h"
#include "submission/Review.h"

namespace Velmora {

/// All reviews of the account.
class Reviews final : public PersistableRootCollection<Review> {
public:
    PersistID FileFormat() const override { return PersistID::Make(9); }

    QString NameForFile() const override { return QStringLiteral("Reviews"); }

    /// The review with this ID on the portal, or none.
    Item GetForKRTID(const QString& id) const;

    /// The latest review of the asset within its batch, or none. One that is under way counts only if there is no
    /// other.
    Item GetForAsset(const Asset& asset) const;

    /// Stores a new review, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& review);

    /// Takes the review out, but leaves its reasons.
    void Remove(const Item& review);

protected:
    Task<> OnLoaded() override;

private:
    AutoIndex<Review, QString> byKRTID_{*this, &ReviewFields::KRTID};
};

} // namespace Velmora
