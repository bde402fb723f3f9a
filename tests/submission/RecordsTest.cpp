#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

const DateTime At(2021, 7, 31, 12, 30);

BatchFields FullBatch() {
    BatchFields f;
    f.ID = QUuid::createUuid();
    f.KRTID = "4711";
    f.Type = BatchType::EditorialVideo;
    f.Status = BatchStatus::ToRevise;
    f.EventType = BatchEventType::Sports;
    f.Name = QStringLiteral("Größe ☀");
    f.Note = "note";
    f.BriefID = "brief";
    f.EventID = "1234567";
    f.Flags = 3;
    std::tie(f.AssetCount, f.PendingCount, f.ReviewedCount, f.RevisableCount) = std::tuple(1, 2, 3, 4);
    std::tie(f.SubmittedCount, f.UpdateFailCount) = std::tuple(5, 6);
    f.AddedAt = At;
    f.UpdatedAt = At.AddDays(1);
    f.KRTCreatedAt = At.AddDays(2);
    f.KRTUpdatedAt = At.AddDays(3);
    f.KRTLastSubmittedAt = At.AddDays(4);
    f.LeftAloneCount = 7;
    f.BegunReleases = {{"+Anna.pdf", "12"}, {"-Quay.jpg", ""}};
    return f;
}

ReleaseFields FullRelease() {
    ReleaseFields f;
    f.ID = QUuid::createUuid();
    f.Type = ReleaseType::Property;
    f.FilePath = "/home/anna/house.pdf";
    f.Name = "House";
    f.Gender = ReleaseGender::NonBinary;
    f.Enhanced = ReleaseEnhanced::Yes;
    f.AddedAt = At;
    f.BirthDate = DateTime(1990, 2, 28);
    f.FileHash = QByteArray(16, 'a');
    f.ScaledFileHash = QByteArray(16, 'b');
    f.Ethnicities = {73, 44, 0};
    return f;
}

template <typename F>
F ReadBack(const F& record, qint32 minor = PersistID::CurrentMinor, qsizetype bytesMissing = 0) {
    BinaryWriter to;
    record.PersistData(to);
    BinaryReader from(QByteArrayView(to.Bytes()).chopped(bytesMissing), PersistID::Make(8, 1, minor));
    F read;
    EXPECT_TRUE(read.UnpersistData(from));
    EXPECT_EQ(from.BytesLeft(), 0);
    return read;
}

TEST(SubmissionRecords, ReadBackAsTheyWere) {
    BatchFields edited = FullBatch();
    edited.PortalVersion = std::make_shared<const BatchFields>(FullBatch());
    for (const auto& batch : {FullBatch(), BatchFields(), edited})
        EXPECT_EQ(ReadBack(batch), batch);
    for (const auto& release : {FullRelease(), ReleaseFields()})
        EXPECT_EQ(ReadBack(release), release);

    ReviewFields review;
    review.ID = QUuid::createUuid();
    review.KRTID = "7";
    review.BatchID = QUuid::createUuid();
    review.Status = ReviewStatus::Rejected;
    review.AssetIDs = {QUuid::createUuid(), QUuid::createUuid()};
    review.UpdatedAt = At;
    EXPECT_EQ(ReadBack(review), review);

    ReasonFields reason;
    reason.ReviewID = review.ID;
    reason.Type = ReasonType::Rejection;
    reason.Title = "Noise";
    reason.CreatedAt = At;
    EXPECT_EQ(ReadBack(reason), reason);
}

/// The bytes that are missing are those of all fields newer than the format: another one adds to each of these numbers.
TEST(SubmissionRecords, OlderFilesLackTheirLastFields) {
    BatchFields whole = FullBatch();
    whole.BegunReleases.clear();
    BatchFields expected = whole;
    EXPECT_EQ(ReadBack(whole, 40, 6), expected);
    expected.LeftAloneCount = 0;
    EXPECT_EQ(ReadBack(whole, 39, 10), expected);
    expected.EventType = BatchEventType::None;
    EXPECT_EQ(ReadBack(whole, 31, 14), expected);
    expected.Flags = expected.UpdateFailCount = 0;
    EXPECT_EQ(ReadBack(whole, 21, 22), expected);
    expected.SubmittedCount = 0;
    EXPECT_EQ(ReadBack(whole, 10, 26), expected);

    EXPECT_EQ(ReadBack(FullRelease(), 34, 4).Enhanced, ReleaseEnhanced::No);
    EXPECT_EQ(ReadBack(FullRelease(), 0, 44).FileHash, QByteArray());
}

TEST(SubmissionRecords, UnknownNumbersBecomeTheDefaults) {
    BatchFields batch;
    batch.Type = BatchType(35);
    batch.Status = BatchStatus(0);
    batch.EventType = BatchEventType(7);
    EXPECT_EQ(ReadBack(batch), BatchFields());
    ReleaseFields release;
    release.Type = ReleaseType(7);
    release.Gender = ReleaseGender(9);
    release.Enhanced = ReleaseEnhanced(5);
    EXPECT_EQ(ReadBack(release), ReleaseFields());
    ReviewFields review;
    review.Status = ReviewStatus(5);
    EXPECT_EQ(ReadBack(review), ReviewFields());
}

} // namespace

} // namespace Velmora
