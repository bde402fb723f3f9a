#include "catalogue/AssetMoves.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::HasSubstr;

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

    /// Adds an asset whose files were either copied to the data folder, or still exist only where they were added from.
    AddedAsset Add(BatchType type, bool isCopied) {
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
            const AssetRaster raster{GetTempPath(name + ".JPG"), ComputeDigest(rasterContent), rasterContent.size()};
            asset.Change([&](AssetFields& f) { f.Raster = raster; });
            added.rasterFile = {isCopied ? asset.LocalCopyRasterPath() : asset.RasterOrigPath(), rasterContent,
                                asset.RasterOrigName()};
            added.rasterFile.Restore();
        }
        return added;
    }

    /// Checks that the upload failed once, and that the history and an alert report the wrong file.
    void ExpectRefused(const QString& fileName) {
        const QStringList failed = GetHistory().filter("= " + Env::rsc(Phrase::Error));
        ASSERT_EQ(failed.size(), 1) << GetHistoryText();
        EXPECT_THAT(failed.first().toStdString(), HasSubstr(Env::rsc(Phrase::NotTheAddedFile, fileName).toStdString()));
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), 1);
        Dbs::History().Clear();
    }

    int count_ = 0;
};

/// A file that is overwritten. Before that, a main file contains "the clip", and a raster file "the picture".
struct Case {
    const char* name;
    BatchType type;
    /// True if the upload sends the copy in the data folder.
    bool isCopied = false;
    /// True if the raster file of an illustration is overwritten.
    bool isRaster = false;
    QByteArray newContent;
};

const Case Cases[] = {
    {.name = "clip of another card", .type = BatchType::Video, .newContent = "the next card's clip"},
    {.name = "clip of the same length", .type = BatchType::Video, .newContent = "the film"},
    {.name = "half of a photo", .type = BatchType::Photo, .isCopied = true, .newContent = "the"},
    {.name = "drawing of the same length", .type = BatchType::Illustration, .newContent = "the eps."},
    {.name = "raster file of the same length",
     .type = BatchType::Illustration,
     .isRaster = true,
     .newContent = "the drawing"},
    {.name = "half of a raster file",
     .type = BatchType::Illustration,
     .isCopied = true,
     .isRaster = true,
     .newContent = "the pic"},
};

TEST_F(OverwrittenFileTest, ANewAssetWhoseFileWasOverwrittenIsNotSubmittedUntilTheFileIsRestored) {
    // Each case overwrites one file of a photo, an illustration or a video after the import. The new content is longer
    // or shorter than the old one, or has the same length.
    for (const Case& c : Cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(c.type, c.isCopied);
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
        // The program has stored the length and a digest of the added file. It checks the digest only while it sends
        // the file. But a wrong length shows before that.
        if (c.newContent.size() != file.originalContent.size())
            EXPECT_EQ(CountFileRequests(), requestsBefore) << "a file of a wrong length is sent";

        file.Restore();
        Upload({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetFileOnPortal(*asset, c.isRaster), file.originalContent);
        Dbs::History().Clear();
    }
}

TEST_F(OverwrittenFileTest, ARevisedAssetWhoseFileWasOverwrittenIsNotResubmittedUntilTheFileIsRestored) {
    // Each case overwrites one file of a photo, an illustration or a video. The new content is longer or shorter than
    // the old one, or has the same length.
    for (const Case& c : Cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(c.type, c.isCopied);
        const auto& asset = added.asset;
        const AddedFile& file = c.isRaster ? added.rasterFile : added.mainFile;
        Upload({asset});
        // The reviewers send the asset back. The user edits it, and its files have to be sent again. The upload has
        // deleted the program's copies of them, so bring these back before one file is overwritten.
        SendBackToRevise(*asset);
        added.RestoreFiles();
        asset->SetReImportedAndNotify(true);
        EditTitle(asset, "Quay");
        file.Overwrite(c.newContent);
        Dbs::History().Clear();
        Submit({asset});
        ExpectRefused(file.name);
        EXPECT_EQ(asset->Status(), AssetStatus::ReadyResubmit);
        EXPECT_TRUE(asset->AllowReImport()) << "the user can't choose another file";
        EXPECT_EQ(GetFromPortal(*asset).timesSubmitted, 1) << "the asset was resubmitted with the wrong file";
        // The portal deletes its old file when a new one is announced. But a wrong length shows before that.
        if (c.newContent.size() != file.originalContent.size())
            EXPECT_EQ(GetFileOnPortal(*asset, c.isRaster), file.originalContent)
                << "the portal's file is deleted although the new one is wrong";

        added.RestoreFiles();
        Submit({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Resubmitted) << GetHistoryText();
        EXPECT_FALSE(QFile::exists(asset->LocalCopyFilePath()) || QFile::exists(asset->LocalCopyRasterPath()))
            << "the copies are kept although the portal has the files";
        EXPECT_EQ(GetFileOnPortal(*asset, c.isRaster), file.originalContent);
        Dbs::History().Clear();
    }
}

TEST_F(OverwrittenFileTest, AVideoWhoseFileIsOverwrittenDuringItsUploadIsNotSubmitted) {
    // The old content is "the clip", so the first new one has the same length.
    for (const QByteArray newContent : {"the film", "the next card's clip"}) {
        const AddedAsset added = Add(BatchType::Video, false);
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
    const AddedAsset added = Add(BatchType::Photo, true);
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
    // Older versions stored neither size nor digest, or kept the old size when a file was replaced.
    constexpr qint64 WrongSize = 77;
    for (const auto& [size, digest] : {std::pair<qint64, QByteArray>(0, {}), {WrongSize, ComputeDigest("the clip")}}) {
        const AddedAsset added = Add(BatchType::Video, false);
        added.asset->SetFileSize(size);
        added.asset->SetFileHash(digest);
        Upload({added.asset});
        EXPECT_EQ(added.asset->Status(), AssetStatus::Submitted) << GetHistoryText();
    }
}

} // namespace
} // namespace Velmora
