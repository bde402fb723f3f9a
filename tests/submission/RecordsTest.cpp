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

/// Writes a record and reads it again.
template <typename F>
F WriteAndRead(const F& record) {
    BinaryWriter to;
    record.PersistData(to);
    BinaryReader from(to.Bytes(), PersistID::Make(8, 1, PersistID::CurrentMinor));
    F read;
    EXPECT_TRUE(read.UnpersistData(from));
    EXPECT_EQ(from.BytesLeft(), 0) << "not the whole record was read";
    return read;
}

/// Reads a record as an older version of the program has written it. `missingBytes` is the size of all fields at the
/// end that this version didn't have. If you add a field to a record, add its size to all these numbers.
template <typename F>
F ReadFromOlderFile(const F& record, qint32 minorVersion, qsizetype missingBytes) {
    BinaryWriter to;
    record.PersistData(to);
    BinaryReader from(QByteArrayView(to.Bytes()).chopped(missingBytes), PersistID::Make(8, 1, minorVersion));
    F read;
    EXPECT_TRUE(read.UnpersistData(from));
    EXPECT_EQ(from.BytesLeft(), 0) << "not the whole record was read";
    return read;
}

TEST(SubmissionRecords, ABatchIsReadAsItWasWritten) {
    const BatchFields filled = CreateFilledBatch();
    // Until the portal has the user's edits, a batch also contains its earlier version.
    BatchFields edited = CreateFilledBatch();
    edited.PortalVersion = std::make_shared<const BatchFields>(filled);
    for (const BatchFields& batch : {BatchFields(), filled, edited})
        EXPECT_EQ(WriteAndRead(batch), batch);
}

TEST(SubmissionRecords, AReleaseIsReadAsItWasWritten) {
    for (const ReleaseFields& release : {ReleaseFields(), CreateFilledRelease()})
        EXPECT_EQ(WriteAndRead(release), release);
}

TEST(SubmissionRecords, AReviewAndItsReasonsAreReadAsTheyWereWritten) {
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

TEST(SubmissionRecords, FieldsOfABatchThatOlderFilesLackGetTheirDefaults) {
    // Each version lacks the fields of the versions above it, and some more. These numbers have four bytes each.
    constexpr qsizetype Number = 4;
    BatchFields batch = CreateFilledBatch();
    batch.BegunReleases.clear();
    BatchFields expected = batch;

    // Two earlier versions of the batch, which are empty here, and the number of begun releases.
    qsizetype missingBytes = 2 + Number;
    EXPECT_EQ(ReadFromOlderFile(batch, 40, missingBytes), expected);

    missingBytes += Number;
    expected.LeftAloneCount = 0;
    EXPECT_EQ(ReadFromOlderFile(batch, 39, missingBytes), expected);

    missingBytes += Number;
    expected.EventType = BatchEventType::None;
    EXPECT_EQ(ReadFromOlderFile(batch, 31, missingBytes), expected);

    missingBytes += 2 * Number;
    expected.Flags = expected.UpdateFailCount = 0;
    EXPECT_EQ(ReadFromOlderFile(batch, 21, missingBytes), expected);

    missingBytes += Number;
    expected.SubmittedCount = 0;
    EXPECT_EQ(ReadFromOlderFile(batch, 10, missingBytes), expected);
}

TEST(SubmissionRecords, FieldsOfAReleaseThatOlderFilesLackGetTheirDefaults) {
    const ReleaseFields release = CreateFilledRelease();
    constexpr qsizetype Number = 4, Digest = 4 + 16;
    // These versions didn't ask whether the model's appearance was changed digitally.
    EXPECT_EQ(ReadFromOlderFile(release, 34, Number).Enhanced, ReleaseEnhanced::No);
    // The first version also lacks the digests of the document and of its picture.
    EXPECT_EQ(ReadFromOlderFile(release, 0, Number + 2 * Digest).FileHash, QByteArray());
}

TEST(SubmissionRecords, UnknownEnumNumbersAreReadAsDefaults) {
    // A newer version of the program may have stored them.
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
