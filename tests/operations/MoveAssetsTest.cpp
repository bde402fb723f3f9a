#include "catalogue/Assets.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "store/RootFiles.h"
#include "submission/Batches.h"
#include "support/FullDisk.h"
#include "support/HungDrive.h"
#include "support/TestWorld.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace Velmora {

namespace {

class MoveAssetsTest : public TestWorld {
protected:
    MoveAssetsTest() {
        Env::CreateDataFoldersIfNotExists();
        Macros::Init();
    }

    ~MoveAssetsTest() override { Macros::Close(); }

    static constexpr qint64 FileSize = 9 << 20;

    /// Adds an asset to the old batch. Its only file is the copy in the data folder.
    std::shared_ptr<Asset> AddUploadedAsset(const QString& krtID) const {
        const auto asset = std::make_shared<Asset>(*oldBatch);
        asset->Change([&](AssetFields& f) { f.KRTID = krtID; });
        WriteFileAtomically(asset->LocalCopyFilePath(), QByteArray(FileSize, 'x'));
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    std::shared_ptr<Asset> AddLocalAsset() const { return AddUploadedAsset({}); }

    /// Returns how many files of assets are in the data folder.
    static qsizetype CountFiles() { return QDir(Env::DataPathAccountAssets() + "/Full").entryList(QDir::Files).size(); }

    const std::shared_ptr<Batch> oldBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const std::shared_ptr<Batch> newBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
};

TEST_F(MoveAssetsTest, OnAFullDiskUploadedAssetsStayAndLocalOnesStillMove) {
    // An uploaded asset can't leave its batch on the portal. So the program makes a new asset in the new batch, and
    // copies the file for it. A local asset just moves.
    const auto uploaded = AddUploadedAsset("7"), local = AddLocalAsset(), alsoUploaded = AddUploadedAsset("8");
    const Macro_MoveAssets::Assets assets = {uploaded, local, alsoUploaded};
    Macro_MoveAssets::Assets assetsToSelect;
    const Connection onEnded = Macros::MoveAssets().Ended.connect(
        [&](const auto&, const auto& currentAssets) { assetsToSelect = currentAssets; });
    {
        const FullDisk disk(FileSize / 2);
        WaitFor(Macros::MoveAssets().MoveAsync(assets, newBatch));
    }
    EXPECT_EQ(local->Batch(), newBatch);
    for (const auto& asset : {uploaded, alsoUploaded}) {
        EXPECT_EQ(asset->Batch(), oldBatch);
        EXPECT_FALSE(asset->IsDeleted()) << "the asset was replaced by a copy without a file";
    }
    EXPECT_EQ(CountFiles(), 3) << "an incomplete copy was left behind";
    EXPECT_EQ(assetsToSelect, assets) << "the list can't select the assets again, so that the user can repeat the move";

    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith("Assets not moved because their files could not be copied: 2\n\n"));
    EXPECT_FALSE(Platform().alerts[0].endsWith('\n')) << "the alert doesn't say why";
}

TEST_F(MoveAssetsTest, CancelStopsAllRunningMovesExceptThoseWithoutAFileToCopy) {
    // The file of an uploaded asset must be copied for the new batch, which takes time. A local asset just moves.
    const auto uploaded = AddUploadedAsset("7"), alsoUploaded = AddUploadedAsset("8"), local = AddLocalAsset();
    auto first = Macros::MoveAssets().MoveAsync({uploaded}, newBatch);
    auto second = Macros::MoveAssets().MoveAsync({alsoUploaded, local}, newBatch);
    Macros::CancelAll();
    WaitFor(std::move(first));
    WaitFor(std::move(second));
    EXPECT_EQ(oldBatch->AssetIDs().size(), 2) << "the uploaded assets aren't in their old batch any more";
    EXPECT_EQ(local->Batch(), newBatch);
    EXPECT_EQ(CountFiles(), 3) << "an incomplete copy was left behind";
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(MoveAssetsTest, AMarkerFileExistsUntilTheAssetWithTheCopiedFileIsSaved) {
    // An uploaded asset is moved as a copy with a copied file. If the program is killed before it saves the new asset,
    // nothing refers to this file. The marker tells the next start of the program to delete it.
    const auto countMarkers = [] { return QDir(Env::DataPathAccountAssets()).entryList(QDir::Files).size(); };
    const auto asset = AddUploadedAsset("7");
    const QString path = asset->LocalCopyFilePath();
    // Replace the file by a named pipe. The program can't finish the copy before this test writes into the pipe.
    QFile::remove(path);
    ASSERT_EQ(::mkfifo(qPrintable(path), 0600), 0);
    auto move = Macros::MoveAssets().MoveAsync({asset}, newBatch);
    QFile pipe;
    ASSERT_TRUE(pipe.open(::open(qPrintable(path), O_WRONLY), QFile::WriteOnly, QFile::AutoCloseHandle));
    EXPECT_EQ(countMarkers(), 1) << "there is no marker while the file is being copied";
    pipe.write("file");
    pipe.close();
    WaitFor(std::move(move));

    ASSERT_EQ(newBatch->LocalAssetCount(), 1);
    EXPECT_EQ(ReadWholeFile(newBatch->FirstAsset()->LocalCopyFilePath()), "file");
    EXPECT_EQ(countMarkers(), 1) << "the marker was deleted before the asset was saved";
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_EQ(countMarkers(), 0);
}

TEST_F(MoveAssetsTest, ACopiedFileIsFlushedSoThatItOutlivesAPowerCut) {
    // This drive responds normally, but records which files the program flushes.
    HungDrive drive(Env::DataPathAccountAssets());
    drive.Resume();
    // Because this asset is uploaded, it is moved as a copy with a copied file.
    WaitFor(Macros::MoveAssets().MoveAsync({AddUploadedAsset("7")}, newBatch));
    EXPECT_TRUE(HungDrive::GetFlushedFiles().contains(newBatch->FirstAsset()->LocalCopyFilePath()));
}

} // namespace

} // namespace Velmora
