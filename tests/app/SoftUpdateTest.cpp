/*
 * Tests which version counts as the latest, whether an update is offered, and what happens when
 * the program is told to launch one. Each test first prepares the state that Env reads: the known
 * versions, the beta option, and the downloaded file. Then it calls Env and checks the result.
 * Platform() records questions, opened paths and addresses, and exits, so a test can continue
 * after the program would have quit.
 */
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Util.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QFile>

namespace Velmora {

namespace {

class SoftUpdate : public TestWorld {
protected:
    // The release goes first and the beta version third. The second and fourth entries stay empty,
    // because no test here needs them.
    static void Publish(const QVersionNumber& release, const QVersionNumber& beta) {
        Env::Current().LatestVersions = {release, {}, beta, {}};
    }

    static void WantBeta(bool want) {
        Dbs::Options().Change([=](OptionsFields& f) { f.UpdateCheckBeta = want; });
    }

    // Creates an empty file in place of the downloaded program. The folder must be made first,
    // because QFile::open creates a file but not its folder.
    static void FinishDownload() {
        QDir().mkpath(Env::SoftUpdateExePath());
        QFile program(Env::SoftUpdateExeLaunchPath());
        EXPECT_TRUE(program.open(QIODevice::WriteOnly));
        Util::MakeExecutable(program.fileName());
    }
};

TEST_F(SoftUpdate, BetaVersionsCountAsUpdatesOnlyIfTheUserWantsThem) {
    // As long as the program knows no release, it offers no update, not even a beta version.
    const QVersionNumber None, Older(2, 9, 0), Running(3, 2, 1), Newer(3, 3, 0), RunningWithZero{3, 2, 1, 0};

    const struct {
        const char* label;
        QVersionNumber release, beta;
        bool wantsBeta = true;
        QVersionNumber latest;
        // This is separate from `latest` because the newest known version isn't always offered:
        // with no release and the beta version 3.3.0, `latest` is 3.3.0, but there is no update.
        bool isUpdateOffered;
    } cases[] = {
        {.label = "a new beta version", .release = Running, .beta = Newer, .latest = Newer, .isUpdateOffered = true},
        {.label = "a new beta version that the user doesn't want",
         .release = Running,
         .beta = Newer,
         .wantsBeta = false,
         .latest = Running,
         .isUpdateOffered = false},
        {.label = "a new release", .release = Newer, .beta = Running, .latest = Newer, .isUpdateOffered = true},
        {.label = "the running version is newer than the release",
         .release = Older,
         .beta = None,
         .latest = Older,
         .isUpdateOffered = false},
        {.label = "the backend has reported the running version with another zero",
         .release = RunningWithZero,
         .beta = None,
         .latest = RunningWithZero,
         .isUpdateOffered = false},
        {.label = "the backend has reported no version yet",
         .release = None,
         .beta = None,
         .latest = None,
         .isUpdateOffered = false},
        {.label = "the backend has reported a new beta version, but no release",
         .release = None,
         .beta = Newer,
         .latest = Newer,
         .isUpdateOffered = false},
    };

    Env::Current().SoftVersion = Running;
    for (const auto& [label, release, beta, wantsBeta, latest, isUpdateOffered] : cases) {
        SCOPED_TRACE(label);
        Publish(release, beta);
        WantBeta(wantsBeta);
        EXPECT_EQ(Env::LatestReleaseOrBetaVersion(), latest);
        EXPECT_EQ(Env::SoftIsLatestVersion(), !isUpdateOffered);
    }
}

TEST_F(SoftUpdate, TheDownloadedUpdateOnlyStartsIfTheUserAgrees) {
    constexpr bool AskUser = true;
    Publish({9, 8, 7}, {});
    FinishDownload();
    // The first launch gets the answer no and the second gets yes, so the same download is tested
    // with both.
    Platform().answers = {false, true};
    Env::LaunchSoftUpdateAndExit(AskUser);
    // This must be an ASSERT, because the next line reads the first question and would be out of
    // range if there were none.
    ASSERT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(Platform().questions[0].contains("9.8.7"));
    EXPECT_EQ(Platform().openedPaths, QStringList()) << "the update has started although the user said no";
    EXPECT_EQ(Platform().exits, 0) << "the program has quit although the user said no";

    Env::LaunchSoftUpdateAndExit(AskUser);
    EXPECT_EQ(Platform().openedPaths, QStringList{Env::SoftUpdateExeLaunchPath()});
    EXPECT_EQ(Platform().exits, 1);
}

TEST_F(SoftUpdate, IfTheUpdateIsNotDownloadedYetTheDownloadPageOpens) {
    constexpr bool AskUser = true;
    Publish({9, 8, 7}, {});
    // FinishDownload wasn't called, so there is no program file to start.
    Env::LaunchSoftUpdateAndExit(AskUser);
    EXPECT_EQ(Platform().openedAddresses, QStringList(Deployment::Current().pages.Download));
    EXPECT_EQ(Platform().openedPaths, QStringList());
    EXPECT_EQ(Platform().exits, 1) << "the program must end, so that the user can install the update";
}

TEST_F(SoftUpdate, IfASettingForbidsInstallingUpdatesTheDownloadPageOpensInstead) {
    // The update is downloaded, and the program could install it. But with this setting, users install updates
    // themselves, from the download page.
    constexpr bool AskUser = true;
    Publish({9, 8, 7}, {});
    // Without this file, the download page would open anyway, as in the previous test, and the
    // result would say nothing about the setting.
    FinishDownload();
    Dbs::Options().Set(Switch::SkipManageSoftUpdates, true);
    Env::LaunchSoftUpdateAndExit(AskUser);
    EXPECT_EQ(Platform().openedAddresses, QStringList(Deployment::Current().pages.Download));
    EXPECT_EQ(Platform().openedPaths, QStringList()) << "the program has started the downloaded update";
    EXPECT_EQ(Platform().exits, 1) << "the program must end, so that the user can install the update";
}

} // namespace

} // namespace Velmora
