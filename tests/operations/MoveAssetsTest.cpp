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

    /// With a copy of its file, which is the only one.
    std::shared_ptr<Asset> AddAsset(const QString& krtID = {}) const {
        const auto asset = std::make_shared<Asset>(*oldBatch);
        asset->Change([&](AssetFields& f) { f.KRTID = krtID; });
        WriteFileAtomically(asset->LocalCopyFilePath(), QByteArray(9 << 20, 'x'));
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    static qsizetype CountCopies() {
        return QDir(Env::DataPathAccountAssets() + "/Full").entryList(QDir::Files).size();
    }

    const std::shared_ptr<Batch> oldBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const std::shared_ptr<Batch> newBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
};

TEST_F(MoveAssetsTest, OnAFullDiskUploadedAssetsStayAndLocalOnesStillMove) {
    const Macro_MoveAssets::Assets assets = {AddAsset("7"), AddAsset(), AddAsset("8")};
    Macro_MoveAssets::Assets toSelect;
    const Connection onEnded =
        Macros::MoveAssets().Ended.connect([&](const auto&, const auto& now) { toSelect = now; });
    {
        const FullDisk disk(5 << 20);
        WaitFor(Macros::MoveAssets().MoveAsync(assets, newBatch));
    }
    EXPECT_EQ(assets[1]->Batch(), newBatch);
    for (const auto& asset : {assets[0], assets[2]}) {
        EXPECT_EQ(asset->Batch(), oldBatch);
        EXPECT_FALSE(asset->IsDeleted());
    }
    EXPECT_EQ(CountCopies(), 3) << "nothing is left of what could not be finished";
    EXPECT_EQ(toSelect, assets) << "the user frees the disk and moves them again";
    ASSERT_EQ(Platform().alerts.size(), 1);
    EXPECT_TRUE(Platform().alerts[0].startsWith("Assets not moved because their files could not be copied: 2\n\n"));
    EXPECT_FALSE(Platform().alerts[0].endsWith('\n')) << "it says why";
}

TEST_F(MoveAssetsTest, CancelStopsAllRunningMoves) {
    const auto one = AddAsset("7"), other = AddAsset("8"), local = AddAsset();
    auto first = Macros::MoveAssets().MoveAsync({one}, newBatch);
    auto second = Macros::MoveAssets().MoveAsync({other, local}, newBatch);
    Macros::CancelAll();
    WaitFor(std::move(first));
    WaitFor(std::move(second));
    EXPECT_EQ(oldBatch->AssetIDs().size(), 2);
    EXPECT_EQ(local->Batch(), newBatch) << "it takes no time";
    EXPECT_EQ(CountCopies(), 3);
    EXPECT_TRUE(Platform().alerts.isEmpty());
}

TEST_F(MoveAssetsTest, ACopiedFileIsMarkedUntilItsAssetIsSaved) {
    const auto asset = AddAsset("7");
    const QString path = asset->LocalCopyFilePath();
    // Whoever reads from it waits for what is written.
    QFile::remove(path);
    ASSERT_EQ(::mkfifo(qPrintable(path), 0600), 0);
    auto move = Macros::MoveAssets().MoveAsync({asset}, newBatch);
    QFile file;
    ASSERT_TRUE(file.open(::open(qPrintable(path), O_WRONLY), QFile::WriteOnly, QFile::AutoCloseHandle));
    const auto countMarkers = [] { return QDir(Env::DataPathAccountAssets()).entryList(QDir::Files).size(); };
    EXPECT_EQ(countMarkers(), 1) << "whoever kills the program now leaves no copy for ever";
    file.write("file");
    file.close();
    WaitFor(std::move(move));
    ASSERT_EQ(newBatch->LocalAssetCount(), 1);
    const auto moved = newBatch->FirstAsset();
    EXPECT_EQ(ReadWholeFile(moved->LocalCopyFilePath()), "file");
    EXPECT_EQ(countMarkers(), 1) << "its record is not on the disk yet";
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_EQ(countMarkers(), 0);
}

TEST_F(MoveAssetsTest, ACopiedFileIsFlushedSoThatItOutlivesAPowerCut) {
    HungDrive drive(Env::DataPathAccountAssets());
    drive.Resume();
    WaitFor(Macros::MoveAssets().MoveAsync({AddAsset("7")}, newBatch));
    EXPECT_TRUE(HungDrive::GetFlushedFiles().contains(newBatch->FirstAsset()->LocalCopyFilePath()));
}

} // namespace

} // namespace Velmora
