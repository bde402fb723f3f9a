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

    /// Adds an asset to the old batch. Its only file is the copy in the data folder.
    std::shared_ptr<Asset> AddUploadedAsset(const QString& krtID) const {
        const auto asset = std::make_shared<Asset>(*oldBatch);
        asset->Change([&](AssetFields& f) { f.KRTID = krtID; });
        WriteFileAtomically(asset->LocalCopyFilePath(), QByteArray(9 << 20, 'x'));
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    std::shared_ptr<Asset> AddLocalAsset() const { return AddUploadedAsset({}); }

    static qsizetype CountCopies() {
        return QDir(Env::DataPathAccountAssets() + "/Full").entryList(QDir::Files).size();
    }

    const std::shared_ptr<Batch> oldBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const std::shared_ptr<Batch> newBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
};

TEST_F(MoveAssetsTest, OnAFullDiskUploadedAssetsStayAndLocalOnesStillMove) {
    const Macro_MoveAssets::Assets assets = {AddUploadedAsset("7"), AddLocalAsset(), AddUploadedAsset("8")};
    Macro_MoveAssets::Assets toSelect;
    const Connection onEnded =
        Macros::MoveAssets().Ended.connect([&](const auto&, const auto& now) { toSelect = now; });
    {
        // The files to copy need more space.
        const FullDisk disk(5 << 20);
        WaitFor(Macros::MoveAssets().MoveAsync(assets, newBatch));
    }
    EXPECT_EQ(assets[1]->Batch(), newBatch);
    for (const auto& asset : {assets[0], assets[2]}) {
        EXPECT_EQ(asset->Batch(), oldBatch);
        EXPECT_FALSE(asset->IsDeleted());
    }
    EXPECT_EQ(CountCopies(), 3) << "an incomplete copy was left behind";
    EXPECT_EQ(toSelect, assets) << "the list can't select the assets again, so that the user can repeat the move";
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith("Assets not moved because their files could not be copied: 2\n\n"));
    EXPECT_FALSE(Platform().alerts[0].endsWith('\n')) << "the alert doesn't say why";
}

TEST_F(MoveAssetsTest, CancelStopsAllRunningMoves) {
    const auto one = AddUploadedAsset("7"), other = AddUploadedAsset("8"), local = AddLocalAsset();
    auto first = Macros::MoveAssets().MoveAsync({one}, newBatch);
    auto second = Macros::MoveAssets().MoveAsync({other, local}, newBatch);
    Macros::CancelAll();
    WaitFor(std::move(first));
    WaitFor(std::move(second));
    EXPECT_EQ(oldBatch->AssetIDs().size(), 2);
    EXPECT_EQ(local->Batch(), newBatch) << "an asset that needs no copy must still move";
    EXPECT_EQ(CountCopies(), 3);
    EXPECT_TRUE(Platform().alerts.isEmpty());
}

TEST_F(MoveAssetsTest, ACopiedFileIsMarkedUntilItsAssetIsSaved) {
    const auto asset = AddUploadedAsset("7");
    const QString path = asset->LocalCopyFilePath();
    // Replace the file by a named pipe. The program can't finish the copy before this test writes into the pipe.
    QFile::remove(path);
    ASSERT_EQ(::mkfifo(qPrintable(path), 0600), 0);
    auto move = Macros::MoveAssets().MoveAsync({asset}, newBatch);
    QFile file;
    ASSERT_TRUE(file.open(::open(qPrintable(path), O_WRONLY), QFile::WriteOnly, QFile::AutoCloseHandle));
    const auto countMarkers = [] { return QDir(Env::DataPathAccountAssets()).entryList(QDir::Files).size(); };
    EXPECT_EQ(countMarkers(), 1) << "if the program were killed now, the copy would stay for ever";
    file.write("file");
    file.close();
    WaitFor(std::move(move));
    ASSERT_EQ(newBatch->LocalAssetCount(), 1);
    const auto moved = newBatch->FirstAsset();
    EXPECT_EQ(ReadWholeFile(moved->LocalCopyFilePath()), "file");
    EXPECT_EQ(countMarkers(), 1) << "the marker was deleted before the asset was saved";
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_EQ(countMarkers(), 0);
}

TEST_F(MoveAssetsTest, ACopiedFileIsFlushedSoThatItOutlivesAPowerCut) {
    HungDrive drive(Env::DataPathAccountAssets());
    drive.Resume();
    WaitFor(Macros::MoveAssets().MoveAsync({AddUploadedAsset("7")}, newBatch));
    EXPECT_TRUE(HungDrive::GetFlushedFiles().contains(newBatch->FirstAsset()->LocalCopyFilePath()));
}

} // namespace

} // namespace Velmora
