#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QDir>

namespace Velmora {
namespace {

/// Tests originals that the user has changed after adding them, for example by exporting a drawing again.
class ChangedFilesTest : public UploadTest {
protected:
    /// A file of this size takes many minutes to read. It needs no space on the disk, because it has no content.
    static constexpr qint64 HugeSize = 1'000'000'000'000;

    /// Adds an asset whose original file still exists. The program has a copy of it.
    std::shared_ptr<Asset> AddWithOriginal(const QString& name, BatchType type, const QByteArray& content) {
        const auto asset = AddAsset(*AddBatch(name, type), name, content);
        asset->SetFileOrigPath(GetTempPath("drive/" + name + ".eps"));
        WriteFile(asset->FileOrigPath(), content);
        return asset;
    }

    /// True if the program has opened this file and not closed it yet.
    static bool IsOpen(const QString& path) {
        const QDir openFiles("/proc/self/fd");
        return std::ranges::any_of(openFiles.entryList(QDir::Files | QDir::System), [&](const QString& number) {
            return QFile::symLinkTarget(openFiles.filePath(number)) == path;
        });
    }

    /// Adds an illustration that has a vector file and a JPEG file. The program has copies of both.
    std::shared_ptr<Asset> AddDrawing(const QString& name) {
        const auto drawing = AddWithOriginal(name, BatchType::Illustration, "vector file");
        const QByteArray jpegFile = "JPEG file";
        const QString path = GetTempPath("drive/" + name + ".jpg");
        drawing->Change(
            [&](AssetFields& f) { f.Raster = AssetRaster{path, {{ComputeDigest(jpegFile), jpegFile.size()}}}; });
        WriteFile(path, jpegFile);
        WriteFile(drawing->LocalCopyRasterPath(), jpegFile);
        return drawing;
    }

    /// Uploads assets, first a drawing. When the portal has got both files of the drawing, the user exports one of them
    /// again.
    void UploadAndExportMeanwhile(const Assets& assets, const QString& path) {
        Queue(assets);
        ASSERT_TRUE(StartUploadAndHoldNthAnswer(2, "storage/"));
        WriteFile(path, "exported again");
        FinishUpload();
    }

    /// Returns what the user must know about the asset's file before the upload.
    static FileChange GetWarning(const std::shared_ptr<Asset>& asset) {
        const auto found = FindChangedFiles({asset});
        return !found.empty() && MustUserKnow(*asset, found[0]) ? found[0].Change : FileChange::None;
    }

    /// Compares a clip in a folder of a memory card with the one that the user added.
    static FileChange CompareOnMemoryCard(const Asset& video, const FileFingerprint& current) {
        constexpr bool IsRaster = false;
        return CompareWithAddedFile(video.Data(), IsRaster, "/card/DCIM/C0001.MP4", current);
    }
};

TEST_F(ChangedFilesTest, WithoutACopyTheCatalogueTellsWhetherAFileHasChanged) {
    // The program may have no copy of the file that the user added: it deletes the copy after the upload, and the user
    // can turn copies off. Then it compares the file with the size, the time and the digest that it had when the user
    // added it. Older versions of the program didn't always store these values correctly.
    const QByteArray oldContent = "old", otherContent = "new", longerContent = "longer";

    struct Case {
        const char* name;
        QByteArray content;
        /// True if the file still has the time that it had when it was added.
        bool hasOldTime = false;
        qint64 storedSize = 3;
        QByteArray storedDigest = ComputeDigest("old");
        /// True if the catalogue has neither the time of the file nor the digest of its picture.
        bool wasAddedBeforeFormat43 = false;
        bool isChanged = false;
    };

    const Case cases[] = {
        {.name = "unchanged", .content = oldContent},
        {.name = "another size", .content = longerContent, .isChanged = true},
        {.name = "another size, digest unknown", .content = longerContent, .storedDigest = {}, .isChanged = true},
        {.name = "the same size, but another time", .content = otherContent, .isChanged = true},
        // Such a file can't have changed. It isn't read, because that takes long for a video.
        {.name = "the same size and time", .content = otherContent, .hasOldTime = true},
        {.name = "the same size, and older than the asset", .content = otherContent, .wasAddedBeforeFormat43 = true},
        {.name = "wrong size in the catalogue", .content = oldContent, .hasOldTime = true, .storedSize = 77},
        {.name = "size unknown", .content = otherContent, .storedSize = 0, .isChanged = true},
        {.name = "size and digest unknown", .content = otherContent, .storedSize = 0, .storedDigest = {}},
    };

    const QDateTime oldTime(QDate(2024, 5, 2), QTime(12, 0), QTimeZone::utc());
    const auto video = AddWithOriginal("Harbor", BatchType::Video, oldContent);
    QFile::remove(video->LocalCopyFilePath());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        video->Change([&](AssetFields& f) {
            f.File = {{.Digest = c.storedDigest, .Size = c.storedSize}};
            if (!c.wasAddedBeforeFormat43) {
                f.File.PictureDigest = c.storedDigest;
                f.File.ModifiedAt = DateTime::FromQDateTime(oldTime);
            }
        });
        WriteFile(video->FileOrigPath(), c.content);
        QFile file(video->FileOrigPath());
        ASSERT_TRUE(file.open(QFile::ReadWrite)
                    && file.setFileTime(c.hasOldTime ? oldTime : oldTime.addSecs(1), QFile::FileModificationTime));
        EXPECT_EQ(GetWarning(video), c.isChanged ? FileChange::Picture : FileChange::None);
    }
}

TEST_F(ChangedFilesTest, TheUserIsWarnedOfAChangedFileThoughTheCatalogueHasOnlyItsSize) {
    // Some assets that older versions have added lack the digest.
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    photo->Change([](AssetFields& f) { f.File = {{.Digest = {}, .Size = f.File.Size}}; });
    EXPECT_EQ(GetWarning(photo), FileChange::None);
    WriteFile(photo->FileOrigPath(), "exported again");
    EXPECT_EQ(GetWarning(photo), FileChange::Picture) << "the upload would send the old copy without a question";
}

TEST_F(ChangedFilesTest, TheUserIsWarnedOfAMissingFileUnlessThePortalHasIt) {
    const auto video = AddWithOriginal("Harbor", BatchType::Video, "video");
    QFile::remove(video->LocalCopyFilePath());
    QFile::remove(video->FileOrigPath());
    EXPECT_EQ(GetWarning(video), FileChange::Missing);
    video->StoreIDOfNewContribution("4711", {});
    EXPECT_EQ(GetWarning(video), FileChange::Missing) << "the upload was interrupted before it had sent the file";
    video->SetRawUploadedAt(DateTime::UtcNow());
    EXPECT_EQ(GetWarning(video), FileChange::None) << "the upload was interrupted after it had sent the file";
    video->SetStatusAndNotify(AssetStatus::QueuedResubmit);
    EXPECT_EQ(GetWarning(video), FileChange::None) << "the reviewers have seen the file";
}

TEST_F(ChangedFilesTest, IfADrawingIsExportedAgainDuringItsUploadTheUserIsAskedWhichVersionToSend) {
    const auto elk = AddDrawing("Elk");
    UploadAndExportMeanwhile({elk}, elk->FileOrigPath());
    EXPECT_TRUE(AsksUserWhichVersionToSend(*elk));
    EXPECT_TRUE(elk->AllowReImport()) << "the user can't choose the new version";

    const auto moose = AddDrawing("Moose");
    UploadAndExportMeanwhile({moose}, moose->RasterOrigPath());
    EXPECT_TRUE(AsksUserWhichVersionToSend(*moose, /*isRaster*/ true));
    EXPECT_TRUE(moose->AllowReImport()) << "the user can't choose the new version";
}

TEST_F(ChangedFilesTest, IfADrawingIsExportedAgainDuringItsUploadTheOtherAssetsAreStillSubmitted) {
    const auto elk = AddDrawing("Elk"), harbor = AddWithOriginal("Harbor", BatchType::Photo, "photo"),
               quay = AddWithOriginal("Quay", BatchType::Photo, "photo");
    UploadAndExportMeanwhile({elk, harbor, quay}, elk->FileOrigPath());
    EXPECT_EQ(harbor->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(quay->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(ChangedFilesTest, AnOldDrawingThatThePortalHasIsSubmittedWithoutSendingItAgain) {
    auto elk = AddDrawing("Elk");
    UploadAndExportMeanwhile({elk}, elk->FileOrigPath());
    EXPECT_TRUE(elk->CanStillBeSubmittedOnPortal()) << "the user doesn't learn that the portal has the drawing";
    // The user agrees to the old version only after a sync and a restart.
    Sync();
    elk = SaveAndRestart(elk);
    ASSERT_EQ(elk->Status(), AssetStatus::Ready) << "the user can't queue the drawing";
    const int requestsBefore = CountFileRequests();
    AgreeToOldVersionsAndUpload({elk});
    EXPECT_EQ(elk->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(CountFileRequests(), requestsBefore) << "the upload has sent the old files again";
}

TEST_F(ChangedFilesTest, IfTheUserAgreesTheAgencyGetsThePhotoAsItWasAdded) {
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    WriteFile(photo->FileOrigPath(), "exported again");
    AgreeToOldVersionsAndUpload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "photo");
}

TEST_F(ChangedFilesTest, TheUserIsAskedAgainIfThePhotoChangesOnceMoreBeforeTheClickOnStartUpload) {
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    WriteFile(photo->FileOrigPath(), "exported again");
    const auto changesNamedOnUploadPage = FindChangedFiles({photo});
    WriteFile(photo->FileOrigPath(), "exported for the third time");
    Queue({photo});
    UploadQueue(changesNamedOnUploadPage);
    EXPECT_TRUE(AsksUserWhichVersionToSend(*photo));
    EXPECT_EQ(CountFileRequests(), 0) << "the old version was sent, although it may not be submitted";
}

TEST_F(ChangedFilesTest, TheUserIsAskedAgainAfterACancelledUpload) {
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    WriteFile(photo->FileOrigPath(), "exported again");
    AgreeToOldVersionsAndStartUpload({photo});
    Macros::UploadAssets().Cancel();
    FinishUpload();
    Upload({photo});
    EXPECT_TRUE(AsksUserWhichVersionToSend(*photo)) << "the user has agreed only to the upload that was cancelled";
    EXPECT_EQ(CountFileRequests(), 0) << "the old version was sent before the user was asked again";
}

TEST_F(ChangedFilesTest, AClipFromAnotherMemoryCardIsAnotherClip) {
    // Many cameras begin with the same file name on each card. So if a clip in a camera's folder has changed, it counts
    // as another clip. In other folders, it counts as a new version of the same one.
    const struct {
        const char* folder;
        bool isSameClip = false;
    } cases[] = {
        {.folder = "card/DCIM/100GOPRO"},
        {.folder = "card/PRIVATE/M4ROOT/CLIP"},
        {.folder = "card/CONTENTS/VIDEO"},
        {.folder = "card/M4ROOT/CLIP"},
        {.folder = "card/MP_ROOT/100ANV01"},
        {.folder = "card/AVCHD/BDMV/STREAM"},
        {.folder = "card/XDROOT/Clip"},
        {.folder = "card/BPAV/CLPR"},
        {.folder = "Private/exports", .isSameClip = true},
        {.folder = "exports", .isSameClip = true},
    };

    const auto video = AddWithOriginal("Harbor", BatchType::Video, "harbor");
    for (const auto& c : cases) {
        video->SetFileOrigPath(GetTempPath(QString(c.folder) + "/C0001.MP4"));
        WriteFile(video->FileOrigPath(), "another clip, or a new export");
        const auto found = FindChangedFiles({video});
        ASSERT_EQ(found.size(), 1);
        EXPECT_EQ(found[0].Change, c.isSameClip ? FileChange::Picture : FileChange::OtherPhotoOrClip) << c.folder;
    }
}

TEST_F(ChangedFilesTest, ATurnedClipOnTheMemoryCardIsANewVersionOfTheSameClip) {
    // The picture digest of a clip consists of two: one of its media data, and one that shows how a player turns it.
    const QByteArray media = ComputeDigest("media"), otherMedia = ComputeDigest("other media"),
                     tracks = ComputeDigest("tracks"), turnedTracks = ComputeDigest("turned tracks");

    const struct {
        const char* name;
        QByteArray added;
        QByteArray current;
        FileChange expected;
    } cases[] = {
        {"rated", media + tracks, media + tracks, FileChange::Metadata},
        {"turned", media + tracks, media + turnedTracks, FileChange::Picture},
        {"another clip", media + tracks, otherMedia + tracks, FileChange::OtherPhotoOrClip},
        // Earlier versions of the program stored only the first digest.
        {"rated, added by an earlier version", media, media + tracks, FileChange::Metadata},
        {"another clip, added by an earlier version", media, otherMedia + tracks, FileChange::OtherPhotoOrClip},
    };

    const auto video = AddAsset(*AddBatch("Harbor", BatchType::Video), "Harbor", "video");
    for (const auto& c : cases) {
        video->Change([&](AssetFields& f) { f.File.PictureDigest = c.added; });
        EXPECT_EQ(CompareOnMemoryCard(*video, {.Digest = "changed", .PictureDigest = c.current}), c.expected) << c.name;
    }
}

TEST_F(ChangedFilesTest, AClipThatWasCutOnTheMemoryCardIsANewVersionOfTheSameClip) {
    // Each file has other media data than the added clip. So it is another clip, or a program has cut off a part. Such
    // a program keeps the time at which the clip was recorded, or removes it.
    const DateTime added = DateTime::FromDate({2024, 5, 31}), later = added.AddSeconds(1);

    const struct {
        const char* name;
        std::optional<DateTime> time;
        qint64 size;
        FileChange expected;
    } cases[] = {
        {.name = "the same time", .time = added, .size = 999, .expected = FileChange::Picture},
        {.name = "another time", .time = later, .size = 999, .expected = FileChange::OtherPhotoOrClip},
        {.name = "smaller, without a time", .time = {}, .size = 999, .expected = FileChange::Picture},
        {.name = "larger, without a time", .time = {}, .size = 1001, .expected = FileChange::OtherPhotoOrClip},
    };

    const auto video = AddAsset(*AddBatch("Harbor", BatchType::Video), "Harbor", "video");
    video->Change([&](AssetFields& f) {
        f.File.TakenAt = added;
        f.File.Size = 1000;
    });
    for (const auto& c : cases) {
        const FileFingerprint current{.Digest = "changed", .Size = c.size, .PictureDigest = "other", .TakenAt = c.time};
        EXPECT_EQ(CompareOnMemoryCard(*video, current), c.expected) << c.name;
    }
}

TEST_F(ChangedFilesTest, AnUploadSubmitsAnAssetAfterAMinuteIfTheDriveWithItsOriginalDoesNotRespond) {
    const auto photo = AddWithOriginal("Harbor", BatchType::Photo, "photo");
    const HungDrive drive(QFileInfo(photo->FileOrigPath()).path());
    Queue({photo});
    upload_ = StartUpload();
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    ProcessDueEvents();
    clock_.RunTimeouts();
    ASSERT_TRUE(Finishes(*upload_));
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(ChangedFilesTest, AnUploadThatIsCancelledDoesNotReadTheRestOfALargeVideo) {
    // The portal has the old version of the video. The user has exported it again, and cancels while the upload
    // compares the two.
    const auto video = AddWithOriginal("Clip", BatchType::Video, "video");
    UploadWithoutSubmitting({video});
    ASSERT_TRUE(QFile::resize(video->FileOrigPath(), HugeSize));
    Queue({video});
    upload_ = StartUpload();
    ASSERT_TRUE(RunUntil([&] { return IsOpen(video->FileOrigPath()); }));
    Macros::UploadAssets().Cancel();
    EXPECT_TRUE(RunUntil([&] { return upload_->isReady(); }, 20)) << "the upload still reads the video";
    EXPECT_EQ(video->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
}

} // namespace
} // namespace Velmora
