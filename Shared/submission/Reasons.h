#pragma once

#include "store/FollowingIndex.h"
#include "submission/Reason.h"

namespace Velmora {

/// All reasons of the account's reviews.
class Reasons final : public PersistableRootCollection<Reason> {
public:
    PersistID FileFormat() const override { return PersistID::Of(10); }

    QString NameForFile() const override { return QStringLiteral("Reasons"); }

    /// The reason with this ID on the portal, or none.
    Item GetForKRTID(const QString& id) const;

    std::vector<Item> GetForReview(const QUuid& reviewID) const { return byReview_.FindAll(reviewID); }

    // Both announce the review as changed too, since those who show reviews show their reasons.

    /// Stores a new reason, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& reason);
    void Remove(const Item& reason);

protected:
    Task<> Loaded() override;

private:
    static void AnnounceReviewOf(const Reason& reason);

    FollowingIndex<Reason, QString> byKRTID_{*this, &ReasonFields::KRTID};
    FollowingIndex<Reason, QUuid> byReview_{*this, &ReasonFields::ReviewID};
};

} // namespace Velmora
