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
    /// What the reviewer wrote.
    QString Note;
    /// The assets that it covers, in the portal's order.
    std::vector<QUuid> AssetIDs;
    /// The portal's time, in UTC.
    std::optional<DateTime> UpdatedAt;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const ReviewFields&) const = default;
};

/// What the agency's reviewer said about some assets of a batch.
class Review : public Record<ReviewFields> {
public:
    /// A new review, made now.
    Review();
    using Record::Record;

    QUuid ID() const { return Data().ID; }

    QString KRTID() const { return Data().KRTID; }

    QUuid BatchID() const { return Data().BatchID; }

    ReviewStatus Status() const { return Data().Status; }

    QString Note() const { return Data().Note; }

    const std::vector<QUuid>& AssetIDs() const { return Data().AssetIDs; }

    std::optional<DateTime> UpdatedAt() const { return Data().UpdatedAt; }

    /// The batch that it is about, or none if the catalogue doesn't have it.
    std::shared_ptr<Velmora::Batch> Batch() const;

    /// The review's assets, as far as the catalogue still has them.
    std::vector<std::shared_ptr<Asset>> Assets() const;

    QUuid FirstAssetID() const { return AssetIDs().empty() ? QUuid() : AssetIDs().front(); }

    /// None when the catalogue doesn't have it.
    std::shared_ptr<Asset> FirstAsset() const;

    /// Its reasons, the one that changed last at the end.
    std::vector<std::shared_ptr<Reason>> ReasonList() const;

    // Texts for the user

    QString StatusStr() const { return StatusAsStr(Status()); }

    QString BatchName() const;
    QString BatchKRTID() const;
    QString LargeThumbFilePath() const;

    static QString StatusAsStr(ReviewStatus status);

    bool PassesFilter(const FilterData& filter) const;

    /// Takes an asset out of the review, which goes with its last one.
    void RemoveAsset(const QUuid& assetID);

    /// Deletes it with its reasons.
    void Delete();
};

} // namespace Velmora
