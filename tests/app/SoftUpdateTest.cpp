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
    static void Publish(const QVersionNumber& release, const QVersionNumber& beta) {
        Env::Current().LatestVersions = {release, {}, beta, {}};
    }

    static void WantBeta(bool want) {
        Dbs::Options().Change([=](OptionsFields& f) { f.UpdateCheckBeta = want; });
    }

    static void FinishDownload() {
        QDir().mkpath(Env::SoftUpdateExePath());
        QFile program(Env::SoftUpdateExeLaunchPath());
        EXPECT_TRUE(program.open(QIODevice::WriteOnly));
        Util::MakeExecutable(program.fileName());
    }
};

TEST_F(SoftUpdate, BetaVersionsCountAsUpdatesOnlyIfTheUserWantsThem) {
    const QVersionNumber None, Older(2, 9, 0), Running(3, 2, 1), Beta(3, 3, 0);

    const struct {
        QVersionNumber release, beta;
        bool wantBeta;
        QVersionNumber latest;
        /// True if the running version is the latest one.
        bool isLatest;
    } Cases[] = {
        {.release = None, .beta = None, .wantBeta = true, .latest = None, .isLatest = true},
        {.release = Running, .beta = Beta, .wantBeta = false, .latest = Running, .isLatest = true},
        {.release = Running, .beta = Beta, .wantBeta = true, .latest = Beta, .isLatest = false},
        {.release = Beta, .beta = Running, .wantBeta = true, .latest = Beta, .isLatest = false},
        {.release = Older, .beta = None, .wantBeta = true, .latest = Older, .isLatest = true},
        {.release = None, .beta = Beta, .wantBeta = true, .latest = Beta, .isLatest = true},
        // This is the running version, with another zero.
        {.release = {3, 2, 1, 0}, .beta = None, .wantBeta = true, .latest = {3, 2, 1, 0}, .isLatest = true},
    };

    Env::Current().SoftVersion = Running;
    for (const auto& [release, beta, wantBeta, latest, isLatest] : Cases) {
        Publish(release, beta);
        WantBeta(wantBeta);
        SCOPED_TRACE(qPrintable("release " + release.toString() + ", beta " + beta.toString()));
        EXPECT_EQ(Env::LatestReleaseOrBetaVersion(), latest);
        EXPECT_EQ(Env::SoftIsLatestVersion(), isLatest);
    }
}

TEST_F(SoftUpdate, TheDownloadedUpdateStartsIfTheUserAgrees) {
    Publish({9, 8, 7}, {});
    FinishDownload();
    Env::LaunchSoftUpdateAndExit(true);
    EXPECT_EQ(Platform().exits, 0) << "the update has started although the user said no";
    ASSERT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(Platform().questions[0].contains("9.8.7"));
    Platform().answers = {true};
    Env::LaunchSoftUpdateAndExit(true);
    EXPECT_EQ(Platform().openedPaths, QStringList{Env::SoftUpdateExeLaunchPath()});
    EXPECT_EQ(Platform().exits, 1);
}

TEST_F(SoftUpdate, TheDownloadPageOpensIfNoUpdateCanBeStarted) {
    Publish({9, 8, 7}, {});
    Env::LaunchSoftUpdateAndExit(true);
    FinishDownload();
    Dbs::Options().Set(Switch::SkipManageSoftUpdates, true);
    Env::LaunchSoftUpdateAndExit(true);
    const QString page = Deployment::Current().pages.Download;
    EXPECT_EQ(Platform().openedAddresses, (QStringList{page, page}));
    EXPECT_EQ(Platform().exits, 2);
    EXPECT_TRUE(Platform().openedPaths.isEmpty());
}

} // namespace

} // namespace Velmora
