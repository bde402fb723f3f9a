#pragma once

#include "store/AutoIndex.h"
#include "submission/Reason.h"

namespace Velmora {

/// All reasons of the account's reviews.
class Reasons final : public PersistableRootCollection<Reason> {
public:
    PersistID FileFormat() const override { return PersistID::Make(10); }

    QString NameForFile() const override { return QStringLiteral("Reasons"); }

    /// The reason with this ID on the portal, or none.
    Item GetForKRTID(const QString& id) const;

    std::vector<Item> GetForReview(const QUuid& reviewID) const { return byReview_.FindAll(reviewID); }

    // Both announce the review as changed too, since those who show reviews show their reasons.

    /// Stores a new reason, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& reason);
    void Remove(const Item& reason);

protected:
    Task<> OnLoaded() override;

private:
    static void NotifyReviewChanged(const Reason& reason);

    AutoIndex<Reason, QString> byKRTID_{*this, &ReasonFields::KRTID};
    AutoIndex<Reason, QUuid> byReview_{*this, &ReasonFields::ReviewID};
};

} // namespace Velmora
