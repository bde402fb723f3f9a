#include "StandIn/SimulatedBackend.h"
#include "StandIn/SimulatedBlobStore.h"
#include "operations/Macro_DownloadSoftUpdate.h"
#include "operations/Macros.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"

#include <QDir>

namespace Velmora {

namespace {

/// Downloads updates of the program. An update is an archive with a signature, so that nobody else can replace it.
class SoftUpdateDownloadTest : public PortalTest {
protected:
    /// Offers a newer version of the program than the running one.
    SoftUpdateDownloadTest() {
        agency_.GetService<SimulatedBackend>()->versions = {{"ReleaseVersion", "1.2.0"},
                                                            {"ReleaseDate", "2026-01-31T00:00:00Z"}};
        agency_.GetService<SimulatedBlobStore>()->PutUpdate("1.2.0", "#!/bin/sh\n");
    }

    ~SoftUpdateDownloadTest() override { Macros::Close(); }

    /// Creates a folder that an interrupted download would leave.
    static void LeaveInterruptedDownload() { QDir().mkpath(Env::DataPathUpdates() + "/left-over.part"); }

    /// Makes the program accept only updates that are signed with this key.
    static void SetTrustedKey(const QString& key) {
        Deployment changed = Deployment::Current();
        changed.keys.UpdatePublicKey = key;
        Deployment::SetCurrent(changed);
    }

    /// Searches and downloads an update, as each start of the program does.
    static void FindAndDownloadUpdate() {
        Macros::Init();
        WaitFor(Macro_DownloadSoftUpdate::CheckForProgramUpdateAsync());
        bool hasFinished = false;
        const Connection onFinished = VL::LatestSoftVersionChanged.connect([&] { hasFinished = true; });
        Macros::DownloadSoftUpdate().Request();
        ASSERT_TRUE(RunUntil([&] { return hasFinished; }));
    }

    static QStringList ListDownloads() {
        return QDir(Env::DataPathUpdates()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    }
};

TEST_F(SoftUpdateDownloadTest, ASignedUpdateCanBeStartedAfterItsDownload) {
    FindAndDownloadUpdate();
    EXPECT_FALSE(Env::SoftIsLatestVersion()) << "the program doesn't know that there is a newer version";
    EXPECT_TRUE(QFileInfo(Env::SoftUpdateExeLaunchPath()).isExecutable());
    EXPECT_EQ(CountEvents(AppEvent::SoftUpdateDownloaded), 1);
}

TEST_F(SoftUpdateDownloadTest, TheRestOfAnInterruptedDownloadIsDeleted) {
    LeaveInterruptedDownload();
    FindAndDownloadUpdate();
    EXPECT_EQ(ListDownloads(), QStringList(Env::SoftUpdateFilename()));
}

TEST_F(SoftUpdateDownloadTest, TheNextStartDoesNotDownloadTheSameUpdateAgain) {
    FindAndDownloadUpdate();
    FindAndDownloadUpdate();
    // The first download takes two requests: one for the archive, and one for its signature.
    EXPECT_EQ(agency_.CountRequests("blob/updates/"), 2);
    EXPECT_EQ(CountEvents(AppEvent::SoftUpdateDownloaded), 1);
}

TEST_F(SoftUpdateDownloadTest, AnUpdateThatBecomesKnownAfterTheStartIsDownloaded) {
    Macros::Init();
    // From the tenth second on, the program checks each second whether it knows a newer version.
    Env::Current().TickCount = 11;
    WaitFor(Macro_DownloadSoftUpdate::CheckForProgramUpdateAsync());
    Env::HandleTimerTick();
    EXPECT_TRUE(RunUntil([] { return Env::SoftUpdateIsInstallable() && !Macros::DownloadSoftUpdate().Running(); }));
}

TEST_F(SoftUpdateDownloadTest, AnUpdateWithoutAValidSignatureIsNeitherUnpackedNorOffered) {
    const QString archive = "blob/updates/velmora-linux-1.2.0.zip";

    struct Fraud {
        const char* label;
        std::function<void()> prepare;
    };

    const Fraud frauds[] = {
        {"the signature belongs to another archive",
         [&] { agency_.SetAnswer(archive, {.body = MakeZip({{"velmora-linux-1.2.0.run", "rm -rf", 0100755}})}, 1); }},
        {"the signature is missing", [&] { agency_.SetAnswer(archive + ".sig", {.status = 404}, 1); }},
        {"somebody else has signed the archive", [&] { SetTrustedKey(QByteArray(32, 'k').toBase64()); }},
        {"the program trusts no key", [&] { SetTrustedKey({}); }},
    };
    for (int failureCount = 0; const auto& [label, prepare] : frauds) {
        prepare();
        FindAndDownloadUpdate();
        EXPECT_TRUE(Env::SoftIsLatestVersion()) << "the update is offered although " << label;
        EXPECT_THAT(ListDownloads(), testing::IsEmpty()) << "the update is unpacked although " << label;
        EXPECT_EQ(CountEvents(AppEvent::SoftUpdateFailed), ++failureCount);
    }
}

TEST_F(SoftUpdateDownloadTest, AfterAFailedDownloadTheNewVersionIsKnownButCannotBeInstalled) {
    agency_.SetAnswer("blob/updates/", AgencyAnswer::CutOff());
    FindAndDownloadUpdate();
    EXPECT_FALSE(Env::SoftIsLatestVersion());
    EXPECT_FALSE(Env::SoftUpdateIsInstallable());
}

TEST_F(SoftUpdateDownloadTest, AFailedDownloadIsNotRepeatedBeforeTheNextStart) {
    agency_.SetAnswer("blob/updates/", AgencyAnswer::CutOff());
    FindAndDownloadUpdate();
    Macros::DownloadSoftUpdate().Request();
    EXPECT_FALSE(Macros::DownloadSoftUpdate().Running());
}

} // namespace

} // namespace Velmora
