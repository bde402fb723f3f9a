#include "catalogue/AssetMoves.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::HasSubstr;

/// Another file lies by now where one was added from: a clip of the next card, one that was exported anew, or half a
/// copy.
class OverwrittenFileTest : public UploadTest {
protected:
    /// An asset whose files were never copied, or lie in the data folder alone.
    struct AddedAsset {
        std::shared_ptr<Asset> asset;
        QString mainPath = {}, rasterPath = {};
    };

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

    /// That it was refused once, and how to go on.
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
    bool isCopied;
    bool isRaster;
    QByteArray newContent;
};

const Case Cases[] = {
    {"the next card's clip", BatchType::Video, false, false, "the next card's clip"},
    {"as long as the one before", BatchType::Video, false, false, "the film"},
    {"half a photo", BatchType::Photo, true, false, "the"},
    {"another drawing", BatchType::Illustration, false, false, "the eps."},
    {"another picture of a drawing", BatchType::Illustration, false, true, "the drawing"},
    {"half a picture of a drawing", BatchType::Illustration, true, true, "the pic"},
};

TEST_F(OverwrittenFileTest, ANewAssetWhoseFileWasOverwrittenIsNotSubmitted) {
    for (const Case& c : Cases) {
        SCOPED_TRACE(c.name);
        const AddedAsset added = Add(c.type, c.isCopied);
        const QString path = c.isRaster ? added.rasterPath : added.mainPath;
        const QByteArray originalContent = c.isRaster ? "the picture" : "the clip";
        WriteFile(path, c.newContent);
        const int requestsBefore = agency_.CountRequests("storage/");
        Queue({added.asset});
        WaitFor(StartUpload());
        ExpectRefused(c.isRaster ? added.asset->RasterOrigName() : added.asset->FileOrigName());
        EXPECT_EQ(added.asset->Status(), AssetStatus::Ready);
        EXPECT_TRUE(added.asset->IsLocal() && added.asset->AllowReImport());
        EXPECT_EQ(int(GetPortal()->Contributions().size()), count_ - 1) << "Those before are submitted";
        if (c.newContent.size() != originalContent.size())
            EXPECT_EQ(agency_.CountRequests("storage/"), requestsBefore);

        // The first card is in the reader again.
        WriteFile(path, originalContent);
        Upload({added.asset});
        EXPECT_EQ(added.asset->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetPortal()->File(added.asset->KRTID(), c.isRaster), originalContent);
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
        WaitFor(StartUpload());
        ExpectRefused(c.isRaster ? asset->RasterOrigName() : asset->FileOrigName());
        EXPECT_EQ(asset->Status(), AssetStatus::ReadyResubmit);
        EXPECT_TRUE(asset->AllowReImport());
        EXPECT_EQ(GetContribution(*asset).timesSubmitted, 1);
        const QByteArray originalContent = c.isRaster ? "the picture" : "the clip";
        if (c.newContent.size() != originalContent.size())
            EXPECT_EQ(GetPortal()->File(asset->KRTID(), c.isRaster), originalContent)
                << "It gives up its own only for another";

        restore();
        Upload({asset});
        EXPECT_EQ(asset->Status(), AssetStatus::Resubmitted) << GetHistoryText();
        EXPECT_FALSE(QFile::exists(asset->LocalCopyFilePath()) || QFile::exists(asset->LocalCopyRasterPath()));
        EXPECT_EQ(GetPortal()->File(asset->KRTID(), c.isRaster), originalContent);
        Dbs::History().Clear();
    }
}

TEST_F(OverwrittenFileTest, AVideoWhoseFileIsOverwrittenDuringItsUploadIsNotSubmitted) {
    for (const QByteArray newContent : {"the film", "the next card's clip"}) {
        const AddedAsset added = Add(BatchType::Video, false);
        Queue({added.asset});
        ASSERT_TRUE(StartUploadAndHoldAnswer(1, "portal/api/contributions"));
        WriteFile(added.mainPath, newContent);
        FinishUpload();
        ExpectRefused(added.asset->FileOrigName());
        EXPECT_EQ(added.asset->Status(), AssetStatus::Ready);
    }
}

TEST_F(OverwrittenFileTest, AMovedPhotoWhoseOriginalFileWasEditedIsNotSubmitted) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const AddedAsset added = Add(BatchType::Photo, true);
    Upload({added.asset});
    ASSERT_FALSE(QFile::exists(added.mainPath)) << "The portal has it";
    WriteFile(added.asset->FileOrigPath(), "edited meanwhile");
    const auto moved = WaitFor(MoveAsset(added.asset->ID(), AddBatch("Other")->ID(), {}));
    Dbs::History().Clear();
    Queue({moved});
    WaitFor(StartUpload());
    ExpectRefused(moved->FileOrigName());
}

TEST_F(OverwrittenFileTest, AFileIsAcceptedIfItsDigestMatchesOrNoneIsStored) {
    // Older versions kept the size of a file that was replaced.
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
