#pragma once

#include "store/AutoIndex.h"
#include "submission/Reason.h"

namespace Velmora {

/// All reasons why the agency's reviewers have rejected assets, or sent them back to be revised.
class Reasons final : public PersistableRootCollection<Reason> {
public:
    PersistID FileFormat() const override { return PersistID::Make(10); }

    QString NameForFile() const override { return QStringLiteral("Reasons"); }

    /// Returns the reason with this ID on the portal, or null.
    Item GetForKRTID(const QString& id) const;

    std::vector<Item> GetForReview(const QUuid& reviewID) const { return byReview_.FindAll(reviewID); }

    // The next two functions also raise a change of the review, because views that show a review show its reasons, too.

    /// Stores a new reason, or copies the values of an edited copy to the stored reason. Returns the stored reason.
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
