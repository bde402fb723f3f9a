#include "catalogue/AssetMoves.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::HasSubstr;

/// Which file an upload sends: the user's original file, or the copy that the program has made in its data folder.
enum SentFile { OriginalFile, CopyInDataFolder };

/// A file that is overwritten. Before that, a main file contains "the clip", and a raster file "the picture".
struct Case {
    const char* name;
    BatchType type;
    SentFile sentFile = OriginalFile;
    /// True if the raster file of an illustration is overwritten.
    bool isRaster = false;
    QByteArray newContent;
};

const Case Cases[] = {
    {.name = "clip of another card", .type = BatchType::Video, .newContent = "the next card's clip"},
    {.name = "clip of the same length", .type = BatchType::Video, .newContent = "the film"},
    {.name = "half of a photo", .type = BatchType::Photo, .sentFile = CopyInDataFolder, .newContent = "the"},
    {.name = "drawing of the same length", .type = BatchType::Illustration, .newContent = "the eps."},
    {.name = "raster file of the same length",
     .type = BatchType::Illustration,
     .isRaster = true,
     .newContent = "the drawing"},
    {.name = "half of a raster file",
     .type = BatchType::Illustration,
     .sentFile = CopyInDataFolder,
     .isRaster = true,
     .newContent = "the pic"},
};

/// Tests assets whose file was overwritten after the import: with a clip from another memory card, with a new export,
/// or with an incomplete copy. The program must not submit the wrong file.
class OverwrittenFileTest : public UploadTest {
protected:
    /// A file that the user has added, and that is overwritten later.
    struct AddedFile {
        QString path;
        QByteArray originalContent;
        /// The name that the history shows.
        QString name;
        /// True for the second file of an illustration.
        bool isRaster = false;

        void Overwrite(const QByteArray& content) const { WriteFile(path, content); }

        void Restore() const { WriteFile(path, originalContent); }
    };

    struct AddedAsset {
        std::shared_ptr<Asset> asset;
        AddedFile mainFile = {};
        /// Only an illustration has a raster file, too.
        AddedFile rasterFile = {};

        void RestoreFiles() const {
            mainFile.Restore();
            if (!rasterFile.path.isEmpty())
                rasterFile.Restore();
        }
    };

    /// Adds an asset. If the upload is to send the original files, there are no copies in the data folder.
    AddedAsset Add(BatchType type, SentFile sentFile = OriginalFile) {
        const bool isCopied = sentFile == CopyInDataFolder;
        const QString name = QStringLiteral("C%1").arg(++count_);
        const QByteArray mainContent = "the clip", rasterContent = "the picture";
        AddedAsset added{AddAsset(*AddBatch(name, type), name, mainContent)};
        Asset& asset = *added.asset;
        asset.SetFileOrigPath(GetTempPath(name + ".MP4"));
        added.mainFile = {isCopied ? asset.LocalCopyFilePath() : asset.FileOrigPath(), mainContent,
                          asset.FileOrigName()};
        if (!isCopied) {
            QFile::remove(asset.LocalCopyFilePath());
            added.mainFile.Restore();
        }
        if (type == BatchType::Illustration) {
            const AssetRaster raster{GetTempPath(name + ".JPG"),
                                     {{ComputeDigest(rasterContent), rasterContent.size()}}};
            asset.Change([&](AssetFields& f) { f.Raster = raster; });
            added.rasterFile = {isCopied ? asset.LocalCopyRasterPath() : asset.RasterOrigPath(), rasterContent,
                                asset.RasterOrigName(), true};
            added.rasterFile.Restore();
        }
        return added;
    }

    /// Has the reviewers send back an uploaded asset. The user edits its title, and adds its files once more, so that
    /// the next submission has to send them.
    void SendBackAndAddFilesAgain(const AddedAsset& added) {
        SendBackToRevise(*added.asset);
        added.RestoreFiles();
        added.asset->SetReImportedAndNotify(true);
        EditTitle(added.asset, "Quay");
    }

    /// Checks that the upload failed once, and that the history and an alert report the wrong file.
    void ExpectRefused(const QString& fileName) {
        const QStringList failed = GetHistory().filter("= " + Env::rsc(Phrase::Error));
        ASSERT_EQ(failed.size(), 1) << GetHistoryText();
        EXPECT_THAT(failed.first().toStdString(), HasSubstr(Env::rsc(Phrase::NotTheAddedFile).toStdString()));
        ASSERT_EQ(Platform().alerts.size(), 1);
        EXPECT_THAT(std::exchange(Platform().alerts, {}).first().toStdString(), HasSubstr(fileName.toStdString()));
        Dbs::History().Clear();
    }

    int count_ = 0;
};

TEST_F(OverwrittenFileTest, ANewAssetWhoseFileWasOverwrittenIsNotSubmittedUntilTheFileIsRestored) {
    // Each case overwrites one file of a photo, an illustration or a video after the import.
    for (const Case& c : Cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(c.type, c.sentFile);
        const auto& asset = added.asset;
        const AddedFile& file = c.isRaster ? added.rasterFile : added.mainFile;
        file.Overwrite(c.newContent);
        const size_t contributionsBefore = GetPortal()->Contributions().size();
        const int requestsBefore = CountFileRequests();
        Upload({asset});
        ExpectRefused(file.name);
        EXPECT_EQ(asset->Status(), AssetStatus::Ready);
        EXPECT_TRUE(asset->IsLocal() && asset->AllowReImport()) << "the user can't choose another file";
        EXPECT_EQ(GetPortal()->Contributions().size(), contributionsBefore)
            << "the portal keeps a contribution of the wrong file";
        // The program recognises a wrong file by its length before it sends the file. If the length is right, it finds
        // out by the digest, which it computes while it sends the file.
        if (c.newContent.size() != file.originalContent.size())
            EXPECT_EQ(CountFileRequests(), requestsBefore) << "a file of a wrong length is sent";

        file.Restore();
        Upload({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetFileOnPortal(*asset, file.isRaster), file.originalContent);
        Dbs::History().Clear();
    }
}

TEST_F(OverwrittenFileTest, ARevisedAssetWhoseFileWasOverwrittenIsNotResubmittedUntilTheFileIsRestored) {
    // In each case, the reviewers send back a photo, an illustration or a video. Before the user resubmits it, one of
    // its files is overwritten.
    for (const Case& c : Cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(c.type, c.sentFile);
        const auto& asset = added.asset;
        const AddedFile& file = c.isRaster ? added.rasterFile : added.mainFile;
        Upload({asset});
        SendBackAndAddFilesAgain(added);
        file.Overwrite(c.newContent);
        Dbs::History().Clear();

        Submit({asset});
        ExpectRefused(file.name);
        EXPECT_EQ(asset->Status(), AssetStatus::ReadyResubmit);
        EXPECT_TRUE(asset->AllowReImport()) << "the user can't choose another file";
        EXPECT_EQ(GetFromPortal(*asset).timesSubmitted, 1) << "the asset was resubmitted with the wrong file";
        // The program recognises a wrong length before it announces the new file. Only then does the portal delete the
        // old one.
        if (c.newContent.size() != file.originalContent.size())
            EXPECT_EQ(GetFileOnPortal(*asset, file.isRaster), file.originalContent)
                << "the portal's file is deleted although the new one is wrong";

        added.RestoreFiles();
        Submit({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Resubmitted) << GetHistoryText();
        EXPECT_EQ(GetFileOnPortal(*asset, file.isRaster), file.originalContent);
        EXPECT_FALSE(QFile::exists(asset->LocalCopyFilePath()) || QFile::exists(asset->LocalCopyRasterPath()))
            << "the copies are kept although the portal has the files";
        Dbs::History().Clear();
    }
}

TEST_F(OverwrittenFileTest, AVideoWhoseFileIsOverwrittenDuringItsUploadIsNotSubmitted) {
    // The old content is "the clip", so the first new one has the same length.
    for (const QByteArray newContent : {"the film", "the next card's clip"}) {
        const AddedAsset added = Add(BatchType::Video);
        Queue({added.asset});
        // Overwrite the file just before it is sent.
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/contributions"));
        added.mainFile.Overwrite(newContent);
        FinishUpload();
        ExpectRefused(added.mainFile.name);
        EXPECT_EQ(added.asset->Status(), AssetStatus::Ready);
    }
}

TEST_F(OverwrittenFileTest, AMovedPhotoWhoseOriginalFileWasEditedIsNotSubmitted) {
    const AddedAsset added = Add(BatchType::Photo, CopyInDataFolder);
    UploadWithoutSubmitting({added.asset});
    ASSERT_FALSE(QFile::exists(added.mainFile.path)) << "the copy is kept although the portal has the file";
    // In its new batch, the photo must be uploaded again. Only the user's original file is left for that.
    WriteFile(added.asset->FileOrigPath(), "edited meanwhile");
    const auto moved = WaitFor(MoveAsset(added.asset->ID(), AddBatch("Other")->ID(), {}));
    Dbs::History().Clear();
    Upload({moved});
    ExpectRefused(moved->FileOrigName());
}

TEST_F(OverwrittenFileTest, AFileOfAnOlderCatalogueIsAcceptedIfItsDigestMatchesOrIsMissing) {
    // An upload compares each file with the size and the digest that the catalogue has stored, and refuses a file that
    // was overwritten. But a catalogue of an older version may lack both values, or have a wrong size. Then the upload
    // must still accept the file.
    const struct {
        const char* name;
        qint64 storedSize;
        QByteArray storedDigest;
    } cases[] = {{.name = "neither size nor digest", .storedSize = 0, .storedDigest = {}},
                 {.name = "wrong size, right digest", .storedSize = 77, .storedDigest = ComputeDigest("the clip")}};

    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(BatchType::Video);
        added.asset->SetFileSize(c.storedSize);
        added.asset->SetFileHash(c.storedDigest);
        Upload({added.asset});
        EXPECT_EQ(added.asset->Status(), AssetStatus::Submitted) << GetHistoryText();
    }
}

} // namespace
} // namespace Velmora
