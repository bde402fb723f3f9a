#include "StandIn/Backend.h"
#include "StandIn/BlobStore.h"
#include "operations/Macro_DownloadSoftUpdate.h"
#include "operations/Macros.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"

#include <QDir>

namespace Velmora {

namespace {

class SoftUpdateDownloadTest : public PortalTest {
protected:
    /// The backend knows a newer version, and the store has it.
    SoftUpdateDownloadTest() {
        agency_.GetService<Backend>()->versions = {{"ReleaseVersion", "1.2.0"},
                                                   {"ReleaseDate", "2026-01-31T00:00:00Z"}};
        agency_.GetService<BlobStore>()->PutUpdate("1.2.0", "#!/bin/sh\n");
    }

    ~SoftUpdateDownloadTest() override { Macros::Close(); }

    static void Trust(const QString& key) {
        Deployment changed = Deployment::Current();
        changed.keys.UpdatePublicKey = key;
        Deployment::SetCurrent(changed);
    }

    /// What a run of the program does about updates.
    static void Run() {
        Macros::Init();
        WaitFor(Macro_DownloadSoftUpdate::FetchLatestVersionsAsync());
        bool told = false;
        const Connection onTold = VL::LatestSoftVersionChanged.connect([&] { told = true; });
        Macros::DownloadSoftUpdate().Request();
        ASSERT_TRUE(RunUntil([&] { return told; }));
    }

    static QStringList Downloads() {
        return QDir(Env::DataPathUpdates()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    }
};

TEST_F(SoftUpdateDownloadTest, ASignedUpdateIsDownloadedOnce) {
    QDir().mkpath(Env::DataPathUpdates() + "/left-over.part");
    Run();
    EXPECT_FALSE(Env::SoftIsLatestVersion());
    EXPECT_TRUE(QFileInfo(Env::SoftUpdateExeLaunchPath()).isExecutable());
    EXPECT_EQ(Downloads(), QStringList(Env::SoftUpdateFilename()));
    Run();
    EXPECT_EQ(agency_.CountRequests("blob/updates/"), 2) << "the archive and its signature";
    EXPECT_EQ(CountEvents(AppEvent::SoftUpdateDownloaded), 1);
}

TEST_F(SoftUpdateDownloadTest, AnUpdateThatBecomesKnownAfterTheStartIsDownloaded) {
    Macros::Init();
    Env::Current().TickCount = 11;
    WaitFor(Macro_DownloadSoftUpdate::FetchLatestVersionsAsync());
    Env::HandleTimerTick();
    EXPECT_TRUE(RunUntil([] { return Env::SoftUpdateIsInstallable() && !Macros::DownloadSoftUpdate().Running(); }));
}

TEST_F(SoftUpdateDownloadTest, AnUpdateWithoutAValidSignatureIsNeitherUnpackedNorOffered) {
    const QString archive = "blob/updates/velmora-linux-1.2.0.zip";
    const std::function<void()> frauds[] = {
        [&] { agency_.SetAnswer(archive, {.body = MakeZip({{"velmora-linux-1.2.0.run", "rm -rf", 0100755}})}, 1); },
        [&] { agency_.SetAnswer(archive + ".sig", {.status = 404}, 1); },
        [&] { Trust(QByteArray(32, 'k').toBase64()); },
        [&] { Trust({}); },
    };
    for (int count = 0; const auto& fraud : frauds) {
        fraud();
        Run();
        EXPECT_TRUE(Env::SoftIsLatestVersion()) << count;
        EXPECT_THAT(Downloads(), testing::IsEmpty()) << count;
        EXPECT_EQ(CountEvents(AppEvent::SoftUpdateFailed), ++count);
    }
}

TEST_F(SoftUpdateDownloadTest, AfterAFailedDownloadTheNewVersionIsStillKnown) {
    agency_.SetAnswer("blob/updates/", AgencyAnswer::CutOff());
    Run();
    EXPECT_FALSE(Env::SoftIsLatestVersion() || Env::SoftUpdateIsInstallable());
    Macros::DownloadSoftUpdate().Request();
    EXPECT_FALSE(Macros::DownloadSoftUpdate().Running());
}

} // namespace

} // namespace Velmora
