#include "submission/Releases.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using enum AssetStatus;

/// The program ends, the line drops or an answer is lost in the middle of an upload, and the user goes on later.
class InterruptedUploadTest : public UploadTest {
protected:
    /// The file that it was added from is still there.
    std::shared_ptr<Asset> AddWithOriginal(const QString& title) {
        const auto asset = AddAsset(*batch_, title, Noise(1000));
        WriteFile(Folder(title + ".jpg"), Noise(1000));
        asset->SetFileOrigPath(Folder(title + ".jpg"));
        return asset;
    }

    static std::shared_ptr<Release> AddModel(const QString& name, int birthYear) {
        const auto release = AddRelease(name, name.toUtf8());
        return Correct(*release, birthYear, ReleaseEnhanced::No);
    }

    static std::shared_ptr<Release> Correct(const Release& release, int birthYear, ReleaseEnhanced enhanced) {
        const auto copy = std::make_shared<Release>(release);
        copy->Change([&](ReleaseFields& f) {
            f.Type = ReleaseType::Model;
            f.Enhanced = enhanced;
            f.BirthDate = DateTime(birthYear, 3, 14);
        });
        return Dbs::Releases().AddOrUpdate(copy);
    }

    static void TakeOff(const std::shared_ptr<Asset>& asset, const Release& release) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetReleases>(
            Assets{asset}, UndoAssetReleases::Edit{.releases = {release.ID()}, .add = false}));
    }

    QString SubmitPath(const Asset& asset) const {
        return QStringLiteral("portal/api/batches/%1/contributions/%2/submit").arg(batch_->KRTID(), asset.KRTID());
    }

    /// Everything is on the portal and in the catalogue once, and was submitted so often.
    void ExpectOnce(const Asset& asset, int submissions = 1) {
        EXPECT_EQ(ThePortal()->Contributions().size(), size_t(Dbs::Assets().Count())) << Told();
        EXPECT_EQ(OnPortal(asset).timesSubmitted, submissions) << Told();
    }

    const std::shared_ptr<Batch> batch_ = AddBatch("Harbor");
};

TEST_F(InterruptedUploadTest, AfterAKillAtAnyRequestAllIsThereOnce) {
    const auto release = AddRelease("Quay", "signed");
    int nth = 1;
    for (; !HasFailure(); ++nth) {
        const auto photo = AddAsset(*AddBatch(QString::number(nth)), "Boats " + QString::number(nth), Noise(1000));
        Cover({photo}, *release);
        Queue({photo});
        Save();
        if (!StartAndStallAt(nth))
            break;
        SCOPED_TRACE(agency_.Disturbed().toStdString());
        // Whatever the program does about its end is not saved, and reaches nobody.
        const QString dbs = Env::DataPathAccountDbs(), saved = Folder("saved");
        QDir().rename(dbs, saved);
        agency_.Disturb(1, Trouble::Fail, {}, 10'000);
        Macros::CancelAll();
        Finish();
        agency_.Disturb(1, Trouble::Fail, {}, 0);
        QDir(dbs).removeRecursively();
        QDir().rename(saved, dbs);
        const QUuid id = photo->ID();
        Restart();
        const auto again = Dbs::Assets()[id];
        if (again->IsInQueue())
            Upload({again});
        Sync();
        EXPECT_EQ(again->Status(), Submitted) << Told();
        ExpectOnce(*again);
        EXPECT_EQ(OnPortal(*again).releaseIDs.size(), 1) << Told();
    }
    EXPECT_GT(nth, 12);
}

} // namespace
} // namespace Velmora
