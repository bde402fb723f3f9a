#include "support/HungDrive.h"

#include "StandIn/MadeStatement.h"
#include "base/LookAt.h"
#include "base/Pool.h"
#include "catalogue/Assets.h"
#include "desktop/FileDrag.h"
#include "desktop/ListsTest.h"
#include "dialogs/ExportFormController.h"
#include "operations/DroppedAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_ReImportAsset.h"
#include "previews/Html.h"
#include "previews/NSVLWebPolicyDelegate.h"
#include "previews/PageLinks.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "support/MadeUploads.h"

#include <QAbstractButton>
#include <QDir>
#include <QLabel>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::IsEmpty;

/// A user whose files lie on a network drive that has stopped to answer.
class HungDriveTest : public ListsTest {
protected:
    HungDriveTest() {
        QDir().mkpath(Folder("network/Holiday"));
        PaintPhoto(On("a.jpg"));
        MadeStatement july;
        july.Add({});
        july.WriteTo(On("july.txt"));
        QFile sheet(On("captions.csv"));
        EXPECT_TRUE(sheet.open(QFile::WriteOnly) && sheet.write("FileName,Title\na.jpg,Sea\n") > 0);
        batch_ = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
        Dbs::Admin().SetActiveBatch(batch_);
    }

    QString On(const QString& name) const { return Folder("network/" + name); }

    std::shared_ptr<Asset> AddAsset(const QString& file, AssetType type) const {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->Change([&](AssetFields& f) {
            f.Type = type;
            f.Title = file;
            f.FileOrigPath = On(file);
            f.Video.Edit().ClipLength = 10 * DateTime::TicksPerSecond;
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Lets the step run until it waits for the drive, and then to its end.
    void Take(const char* name, const std::function<void()>& step) {
        HungDrive drive(Folder("network"));
        step();
        EXPECT_TRUE(RunUntil([&] {
            clock_.Advance(100);
            return HungDrive::Waiting() > 0;
        })) << name;
        drive.Wake();
        RunUntil([&] {
            clock_.Advance(100);
            return !Pool::IsBusy();
        });
        EndWork();
        EXPECT_THAT(HungDrive::MainThreadLooks(), IsEmpty()) << name;
    }

    std::shared_ptr<Batch> batch_;
};

TEST_F(HungDriveTest, TheWindowsGoOnWhateverTheUserDoesWithItsFiles) {
    Take("drop", [&] { HandleDroppedAssets({On("a.jpg"), On("captions.csv"), On("july.txt")}); });
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    Take("drop of a folder", [&] { HandleDroppedAssets({On("Holiday")}); });
    Take("release", [&] { Forget(Macros::AddReleases().ImportAsync({On("a.jpg")}, ReleaseType::Model)); });
    EXPECT_EQ(Dbs::Releases().Count(), 1);
    Take("new file", [&] { Macros::ReImportAsset().Request(Dbs::Assets().AsList().front()->ID(), On("a.jpg")); });

    Take("link", [&] {
        const QString link = PageLinks::File(On("a.jpg"));
        NSVLWebPolicyDelegate().DecidePolicyForNavigation(link, Html::Of(R"(<a href="{}">)", link).ToString());
    });
    EXPECT_EQ(Platform().opened, QStringList(On("a.jpg")));

    ExportFormController dialog{ExportItems()};
    dialog.Window().show();
    Platform().exportPath = On("all.csv");
    Take("export", [&] { Find<QAbstractButton>(dialog.Window(), "ok").click(); });
    EXPECT_TRUE(QFile::exists(On("all.csv")));
}

TEST_F(HungDriveTest, TheEndWaitsUntilAnExportHasReachedASlowDriveOrSaysWhatHasNot) {
    ExportFormController dialog{ExportItems()};
    dialog.Window().show();
    Find<QAbstractButton>(dialog.Window(), "Batches").click();
    Platform().exportPath = On("all.csv");
    HungDrive drive(Folder("network"), HungDrive::Kind::Slow);
    Find<QAbstractButton>(dialog.Window(), "ok").click();
    ASSERT_TRUE(RunUntil([] { return HungDrive::Waiting() > 0; }));
    const auto closing = Env::HandleApplicationClosing();
    for (int second = 0; second < 30; ++second) {
        RunDue();
        clock_.Advance(1000);
    }
    EXPECT_FALSE(closing.isReady());
    EXPECT_TRUE(RunUntil([&] {
        clock_.Advance(1000);
        return !Platform().questions.isEmpty();
    }));
    QStringList sentences;
    for (const char* name : {"all-Assets.csv", "all-Batches.csv"})
        sentences << Env::rsc(Phrase::ExportNotWritten, On(name), Env::rsc(Phrase::DiskDoesNotRespond));
    EXPECT_EQ(Platform().questions, QStringList(sentences.join("\n\n")));
    drive.Wake();
    EXPECT_TRUE(RunUntil([&] {
        clock_.Advance(100);
        return closing.isReady();
    }));
    EXPECT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(QFile::exists(On("all-Assets.csv")) && QFile::exists(On("all-Batches.csv")));
}

TEST_F(HungDriveTest, ViewsShowWhatADriveToldLast) {
    AddAsset("b.jpg", AssetType::Photo);
    AddAsset("c.mov", AssetType::Video);
    auto& list = Open(UISection::Assets);
    Take("page", [&] { ClickRow(list, "b.jpg"); });
    Take("form", [&] {
        Find<QWidget>(Pane(), "mode").findChildren<QAbstractButton*>().last()->click();
        ClickRow(list, "c.mov");
    });
}

TEST_F(HungDriveTest, TheUploadPageStillNamesChangedFilesOfOtherDrives) {
    const QTemporaryDir otherDrive("/dev/shm/XXXXXX");
    if (DriveOf(otherDrive.path()) == DriveOf(On("a.jpg")))
        GTEST_SKIP() << "There is no other drive";
    MadeUploads::WriteFile(otherDrive.filePath("Rocket.jpg"), "the new drawing");
    for (const QString& path : {On("a.jpg"), otherDrive.filePath("Rocket.jpg")}) {
        const auto asset = MadeUploads::AddAsset(*batch_, "Rocket", "drawing");
        asset->SetFileOrigPath(path);
        asset->MoveToUploadQueue(false);
    }
    const HungDrive drive(Folder("network"));
    window_.GoToUISection(UISection::Upload);
    const auto& text = Find<QLabel>(Pane(), "uploadProgressText");
    EXPECT_TRUE(RunUntil([&] { return text.text() == Env::rsc(Phrase::OneFileChanged, "Rocket.jpg"); }));
    EXPECT_TRUE(RunUntil([] { return HungDrive::Waiting() > 0; }));
    for (int times = 0; times < 5; ++times) {
        Q_EMIT qApp->applicationStateChanged(Qt::ApplicationActive);
        Settle();
    }
    EXPECT_EQ(HungDrive::Waiting(), 1) << "Each further one would hold a thread";
    EXPECT_THAT(HungDrive::MainThreadLooks(), IsEmpty());
}

} // namespace

} // namespace Velmora
