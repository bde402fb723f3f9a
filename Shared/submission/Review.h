#pragma once

#include "runtime/Enum.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

class Asset;
class Batch;
class FilterData;
class Reason;

enum class ReviewStatus { Unknown = 0, Accepted = 10, ToRevise = 20, InReview = 30, Rejected = 40 };

template <>
inline constexpr auto EnumMembers<ReviewStatus> = EnumTable<ReviewStatus>({
    {ReviewStatus::Unknown, u"Unknown"},
    {ReviewStatus::Accepted, u"Accepted"},
    {ReviewStatus::ToRevise, u"ToRevise"},
    {ReviewStatus::InReview, u"InReview"},
    {ReviewStatus::Rejected, u"Rejected"},
});

struct ReviewFields : PersistableObject {
    QUuid ID;
    QString KRTID;
    QUuid BatchID;
    ReviewStatus Status = ReviewStatus::InReview;
    /// The reviewer's comment.
    QString Note;
    /// The reviewed assets, in the portal's order.
    std::vector<QUuid> AssetIDs;
    /// When the review last changed on the portal, in UTC.
    std::optional<DateTime> UpdatedAt;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ReviewFields&) const = default;
};

/// The agency's review of some assets of a batch.
class Review : public Record<ReviewFields> {
public:
    /// Creates a review with a new ID.
    Review();
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    QString KRTID() const { return Data().KRTID; }

    QUuid BatchID() const { return Data().BatchID; }

    ReviewStatus Status() const { return Data().Status; }

    QString Note() const { return Data().Note; }

    const std::vector<QUuid>& AssetIDs() const { return Data().AssetIDs; }

    std::optional<DateTime> UpdatedAt() const { return Data().UpdatedAt; }

    /// Returns the batch of the reviewed assets. Null if the catalogue doesn't have it.
    std::shared_ptr<Velmora::Batch> Batch() const;

    /// Returns the reviewed assets that are still in the catalogue.
    std::vector<std::shared_ptr<Asset>> Assets() const;

    QUuid FirstAssetID() const { return AssetIDs().empty() ? QUuid() : AssetIDs().front(); }

    /// Returns the first reviewed asset. Null if it is no longer in the catalogue.
    std::shared_ptr<Asset> FirstAsset() const;

    /// Returns the reasons for the reviewers' decision. The one that has changed last is at the end.
    std::vector<std::shared_ptr<Reason>> ReasonList() const;

    // For the list of reviews

    QString StatusStr() const { return StatusAsStr(Status()); }

    QString BatchName() const;
    QString BatchKRTID() const;
    QString LargeThumbFilePath() const;

    static QString StatusAsStr(ReviewStatus status);

    bool PassesFilter(const FilterData& filter) const;

    /// Removes an asset from the review. If it was the only one, deletes the review.
    void RemoveAsset(const QUuid& assetID);

    /// Deletes the review, and the reasons that the reviewers gave for their decision.
    void Delete();
};

} // namespace Velmora
