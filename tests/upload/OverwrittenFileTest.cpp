#include "catalogue/AssetMoves.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::HasSubstr;

/// Tests assets whose file was overwritten after the import: with a clip from another memory card, with a new export,
/// or with an incomplete copy. The program must not submit the wrong file.
class OverwrittenFileTest : public UploadTest {
protected:
    /// An asset, and the paths of the files that its upload sends.
    struct AddedAsset {
        std::shared_ptr<Asset> asset;
        QString mainPath = {}, rasterPath = {};
    };

    /// Adds an asset whose files were either copied to the data folder, or still exist only where they were added from.
    AddedAsset Add(BatchType type, bool isCopied) {
        const QString name = QStringLiteral("C%1").arg(++count_);
        AddedAsset added{AddAsset(*AddBatch(name, type), name, "the clip")};
        Asset& asset = *added.asset;
        added.mainPath = isCopied ? asset.LocalCopyFilePath() : GetTempPath(name + ".MP4");
        asset.SetFileOrigPath(GetTempPath(name + ".MP4"));
        if (!isCopied) {
            QFile::remove(asset.LocalCopyFilePath());
            WriteFile(added.mainPath, "the clip");
        }
        if (type == BatchType::Illustration) {
            added.rasterPath = isCopied ? asset.LocalCopyRasterPath() : GetTempPath(name + ".JPG");
            WriteFile(added.rasterPath, "the picture");
            asset.Change([&](AssetFields& f) {
                f.Raster = AssetRaster{GetTempPath(name + ".JPG"), ComputeDigest("the picture"), 11};
            });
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

struct Case {
    const char* name;
    BatchType type;
    /// True if the upload sends the copy in the data folder.
    bool isCopied = false;
    /// True if the raster file of an illustration is overwritten.
    bool isRaster = false;
    QByteArray newContent;
};

/// The original files contain "the clip" and "the picture".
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

TEST_F(OverwrittenFileTest, ANewAssetWhoseFileWasOverwrittenIsNotSubmitted) {
    for (const Case& c : Cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(c.type, c.isCopied);
        const QString path = c.isRaster ? added.rasterPath : added.mainPath;
        const QByteArray originalContent = c.isRaster ? "the picture" : "the clip";
        WriteFile(path, c.newContent);
        const int requestsBefore = CountFileRequests();
        Queue({added.asset});
        UploadQueue();
        ExpectRefused(c.isRaster ? added.asset->RasterOrigName() : added.asset->FileOrigName());
        EXPECT_EQ(added.asset->Status(), AssetStatus::Ready);
        EXPECT_TRUE(added.asset->IsLocal() && added.asset->AllowReImport());
        EXPECT_EQ(int(GetPortal()->Contributions().size()), count_ - 1)
            << "the portal keeps a contribution of the wrong file";
        if (c.newContent.size() != originalContent.size())
            EXPECT_EQ(CountFileRequests(), requestsBefore)
                << "a file of another length is sent although its size shows that it is wrong";

        // The user restores the original file.
        WriteFile(path, originalContent);
        Upload({added.asset});
        EXPECT_EQ(added.asset->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetFileOnPortal(*added.asset, c.isRaster), originalContent);
        Dbs::History().Clear();
    }
}

TEST_F(OverwrittenFileTest, ARevisedAssetWhoseFileWasOverwrittenIsNotResubmitted) {
    for (const Case& c : Cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(c.type, c.isCopied);
        const auto& asset = added.asset;
        const QString path = c.isRaster ? added.rasterPath : added.mainPath;
        const auto restore = [&] {
            WriteFile(added.mainPath, "the clip");
            if (!added.rasterPath.isEmpty())
                WriteFile(added.rasterPath, "the picture");
        };
        Upload({asset});
        SendBackToRevise(*asset);
        restore();
        WriteFile(path, c.newContent);
        asset->SetCoreReImported(true);
        EditTitle(asset, "Quay");
        Queue({asset});
        Dbs::History().Clear();
        UploadQueue();
        ExpectRefused(c.isRaster ? asset->RasterOrigName() : asset->FileOrigName());
        EXPECT_EQ(asset->Status(), AssetStatus::ReadyResubmit);
        EXPECT_TRUE(asset->AllowReImport());
        EXPECT_EQ(GetFromPortal(*asset).timesSubmitted, 1);
        const QByteArray originalContent = c.isRaster ? "the picture" : "the clip";
        if (c.newContent.size() != originalContent.size())
            EXPECT_EQ(GetFileOnPortal(*asset, c.isRaster), originalContent)
                << "the portal's file is deleted although the new one is wrong";

        restore();
        Upload({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Resubmitted) << GetHistoryText();
        EXPECT_FALSE(QFile::exists(asset->LocalCopyFilePath()) || QFile::exists(asset->LocalCopyRasterPath()));
        EXPECT_EQ(GetFileOnPortal(*asset, c.isRaster), originalContent);
        Dbs::History().Clear();
    }
}

TEST_F(OverwrittenFileTest, AVideoWhoseFileIsOverwrittenDuringItsUploadIsNotSubmitted) {
    for (const QByteArray newContent : {"the film", "the next card's clip"}) {
        const AddedAsset added = Add(BatchType::Video, false);
        Queue({added.asset});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/contributions"));
        WriteFile(added.mainPath, newContent);
        FinishUpload();
        ExpectRefused(added.asset->FileOrigName());
        EXPECT_EQ(added.asset->Status(), AssetStatus::Ready);
    }
}

TEST_F(OverwrittenFileTest, AMovedPhotoWhoseOriginalFileWasEditedIsNotSubmitted) {
    SetSubmitAfterUpload(false);
    const AddedAsset added = Add(BatchType::Photo, true);
    Upload({added.asset});
    ASSERT_FALSE(QFile::exists(added.mainPath)) << "the copy is kept although the portal has the file";
    WriteFile(added.asset->FileOrigPath(), "edited meanwhile");
    const auto moved = WaitFor(MoveAsset(added.asset->ID(), AddBatch("Other")->ID(), {}));
    Dbs::History().Clear();
    Queue({moved});
    UploadQueue();
    ExpectRefused(moved->FileOrigName());
}

TEST_F(OverwrittenFileTest, AFileIsAcceptedIfItsDigestMatchesOrNoneIsStored) {
    // Older versions stored neither size nor digest, or kept the old size when a file was replaced.
    for (const auto& [size, digest] : {std::pair<qint64, QByteArray>(0, {}), {77, ComputeDigest("the clip")}}) {
        const AddedAsset added = Add(BatchType::Video, false);
        added.asset->SetFileSize(size);
        added.asset->SetFileHash(digest);
        Upload({added.asset});
        EXPECT_EQ(added.asset->Status(), AssetStatus::Submitted) << GetHistoryText();
    }
}

} // namespace
} // namespace Velmora
