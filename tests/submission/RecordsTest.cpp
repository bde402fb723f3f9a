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

/// Fields that a version of the file format has appended to a record.
template <typename F>
struct AppendedFields {
    qint32 addedInVersion;
    /// The size of these fields in the file.
    qsizetype bytes;
    /// Gives these fields the values that they must have after reading an older file.
    std::function<void(F&)> setDefaults;
};

/// Reads the record from a file of each version before these fields were appended, and checks that the missing fields
/// get their defaults. The newest fields come first. If you append a field to a record, add it at the top.
template <typename F>
void ExpectDefaultsInOlderFiles(const F& record, const std::vector<AppendedFields<F>>& newestFirst) {
    BinaryWriter to;
    record.PersistData(to);
    F expected = record;
    qsizetype missingBytes = 0;
    for (const auto& fields : newestFirst) {
        const qint32 olderVersion = fields.addedInVersion - 1;
        SCOPED_TRACE(testing::Message() << "a file of version " << olderVersion);
        missingBytes += fields.bytes;
        fields.setDefaults(expected);
        BinaryReader from(QByteArrayView(to.Bytes()).chopped(missingBytes), PersistID::Make(8, 1, olderVersion));
        F read;
        EXPECT_TRUE(read.UnpersistData(from));
        EXPECT_EQ(from.BytesLeft(), 0) << "not the whole record was read";
        EXPECT_EQ(read, expected);
    }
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
    // New versions of the file format append fields to the record of a batch. So a file of version 39 lacks the fields
    // of version 40, and also those of all later versions. Each entry below has the size of its own fields.
    constexpr qsizetype Number = 4, EmptyVersion = 1, EmptyList = 4;
    BatchFields batch = CreateFilledBatch();
    // The list of begun releases has no fixed size, so leave it empty.
    batch.BegunReleases.clear();
    ExpectDefaultsInOlderFiles<BatchFields>(
        batch,
        {// The fields PortalVersion, UnconfirmedVersion and BegunReleases.
         {.addedInVersion = 41,
          .bytes = 2 * EmptyVersion + EmptyList,
          .setDefaults =
              [](BatchFields& f) {
                  f.PortalVersion = f.UnconfirmedVersion = {};
                  f.BegunReleases.clear();
              }},
         {.addedInVersion = 40, .bytes = Number, .setDefaults = [](BatchFields& f) { f.LeftAloneCount = 0; }},
         {.addedInVersion = 32,
          .bytes = Number,
          .setDefaults = [](BatchFields& f) { f.EventType = BatchEventType::None; }},
         {.addedInVersion = 22,
          .bytes = 2 * Number,
          .setDefaults = [](BatchFields& f) { f.Flags = f.UpdateFailCount = 0; }},
         {.addedInVersion = 11, .bytes = Number, .setDefaults = [](BatchFields& f) { f.SubmittedCount = 0; }}});
}

TEST(SubmissionRecords, FieldsOfAReleaseThatOlderFilesLackGetTheirDefaults) {
    // New versions of the file format append fields to the record of a release. So a file of version 0 lacks the fields
    // of version 1, and also those of version 35. Each entry below has the size of its own fields.
    constexpr qsizetype Number = 4, Digest = 4 + 16;
    ExpectDefaultsInOlderFiles<ReleaseFields>(
        CreateFilledRelease(),
        {// `Enhanced` says whether the model's appearance was changed digitally. Older versions didn't ask that.
         {.addedInVersion = 35,
          .bytes = Number,
          .setDefaults = [](ReleaseFields& f) { f.Enhanced = ReleaseEnhanced::No; }},
         // The digests of the document and of its scaled picture. Each begins with its length.
         {.addedInVersion = 1, .bytes = 2 * Digest, .setDefaults = [](ReleaseFields& f) {
              f.FileHash.clear();
              f.ScaledFileHash.clear();
          }}});
}

TEST(SubmissionRecords, UnknownEnumNumbersAreReadAsDefaults) {
    // A newer version of the program may have stored numbers that this version doesn't know.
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
