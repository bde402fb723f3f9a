#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

const DateTime SampleDate(2021, 7, 31, 12, 30);

BatchFields CreateFilledBatch() {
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
    f.AddedAt = SampleDate;
    f.UpdatedAt = SampleDate.AddDays(1);
    f.KRTCreatedAt = SampleDate.AddDays(2);
    f.KRTUpdatedAt = SampleDate.AddDays(3);
    f.KRTLastSubmittedAt = SampleDate.AddDays(4);
    f.LeftAloneCount = 7;
    f.BegunReleases = {{"+Anna.pdf", "12"}, {"-Quay.jpg", ""}};
    return f;
}

ReleaseFields CreateFilledRelease() {
    ReleaseFields f;
    f.ID = QUuid::createUuid();
    f.Type = ReleaseType::Property;
    f.FilePath = "/home/anna/house.pdf";
    f.Name = "House";
    f.Gender = ReleaseGender::NonBinary;
    f.Enhanced = ReleaseEnhanced::Yes;
    f.AddedAt = SampleDate;
    f.BirthDate = DateTime(1990, 2, 28);
    f.FileHash = QByteArray(16, 'a');
    f.ScaledFileHash = QByteArray(16, 'b');
    f.Ethnicities = {73, 44, 0};
    return f;
}

struct FileFormat {
    qint32 minorVersion = PersistID::CurrentMinor;
    /// The size of all fields that this format lacks.
    qsizetype missingBytes = 0;
};

/// Writes a record in a file format and reads it again.
template <typename F>
F WriteAndRead(const F& record, FileFormat format = {}) {
    BinaryWriter to;
    record.PersistData(to);
    BinaryReader from(QByteArrayView(to.Bytes()).chopped(format.missingBytes),
                      PersistID::Make(8, 1, format.minorVersion));
    F read;
    EXPECT_TRUE(read.UnpersistData(from));
    EXPECT_EQ(from.BytesLeft(), 0);
    return read;
}

TEST(SubmissionRecords, RecordsAreReadAsTheyWereWritten) {
    BatchFields edited = CreateFilledBatch();
    edited.PortalVersion = std::make_shared<const BatchFields>(CreateFilledBatch());
    for (const auto& batch : {CreateFilledBatch(), BatchFields(), edited})
        EXPECT_EQ(WriteAndRead(batch), batch);
    for (const auto& release : {CreateFilledRelease(), ReleaseFields()})
        EXPECT_EQ(WriteAndRead(release), release);

    ReviewFields review;
    review.ID = QUuid::createUuid();
    review.KRTID = "7";
    review.BatchID = QUuid::createUuid();
    review.Status = ReviewStatus::Rejected;
    review.AssetIDs = {QUuid::createUuid(), QUuid::createUuid()};
    review.UpdatedAt = SampleDate;
    EXPECT_EQ(WriteAndRead(review), review);

    ReasonFields reason;
    reason.ReviewID = review.ID;
    reason.Type = ReasonType::Rejection;
    reason.Title = "Noise";
    reason.CreatedAt = SampleDate;
    EXPECT_EQ(WriteAndRead(reason), reason);
}

TEST(SubmissionRecords, FieldsThatOlderFilesLackGetTheirDefaults) {
    // If you add a field to one of these records, add its size to all its `missingBytes`.
    BatchFields whole = CreateFilledBatch();
    whole.BegunReleases.clear();
    BatchFields expected = whole;
    EXPECT_EQ(WriteAndRead(whole, {.minorVersion = 40, .missingBytes = 6}), expected);
    expected.LeftAloneCount = 0;
    EXPECT_EQ(WriteAndRead(whole, {.minorVersion = 39, .missingBytes = 10}), expected);
    expected.EventType = BatchEventType::None;
    EXPECT_EQ(WriteAndRead(whole, {.minorVersion = 31, .missingBytes = 14}), expected);
    expected.Flags = expected.UpdateFailCount = 0;
    EXPECT_EQ(WriteAndRead(whole, {.minorVersion = 21, .missingBytes = 22}), expected);
    expected.SubmittedCount = 0;
    EXPECT_EQ(WriteAndRead(whole, {.minorVersion = 10, .missingBytes = 26}), expected);

    EXPECT_EQ(WriteAndRead(CreateFilledRelease(), {.minorVersion = 34, .missingBytes = 4}).Enhanced,
              ReleaseEnhanced::No);
    EXPECT_EQ(WriteAndRead(CreateFilledRelease(), {.minorVersion = 0, .missingBytes = 44}).FileHash, QByteArray());
}

TEST(SubmissionRecords, UnknownEnumNumbersAreReadAsDefaults) {
    BatchFields batch;
    batch.Type = BatchType(35);
    batch.Status = BatchStatus(0);
    batch.EventType = BatchEventType(7);
    EXPECT_EQ(WriteAndRead(batch), BatchFields());
    ReleaseFields release;
    release.Type = ReleaseType(7);
    release.Gender = ReleaseGender(9);
    release.Enhanced = ReleaseEnhanced(5);
    EXPECT_EQ(WriteAndRead(release), ReleaseFields());
    ReviewFields review;
    review.Status = ReviewStatus(5);
    EXPECT_EQ(WriteAndRead(review), ReviewFields());
}

} // namespace

} // namespace Velmora
