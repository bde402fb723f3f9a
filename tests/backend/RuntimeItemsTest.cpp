#include "backend/RuntimeItems.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/BlobStore.h"
#include "base/Clock.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QProcess>

namespace Velmora {

namespace {

class RuntimeItemsTest : public TestWorld {
protected:
    RuntimeItemsTest() {
        agency_.RedirectClients();
        QDir().mkpath(Env::DataPathRuntime());
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        SignInAs("anna");
    }

    static void SignInAs(const QString& user) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = user; });
    }

    RuntimeItems& Items() { return Singleton<RuntimeItems>::Instance(); }

    void PutInStore(const QString& key, int version, const QByteArray& file) {
        agency_.UseService<BlobStore>([&](BlobStore& blob) { blob.PutDownloadableFile(key, version, file); });
    }

    void AllowVideoUploads() {
        constexpr qint64 VideoRole = 0x8;
        Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    }

    void DownloadItems() { WaitFor(Items().DownloadMissingItemsAsync({})); }

    static QStringList GetFileNames() { return QDir(Env::DataPathRuntime()).entryList(QDir::Files); }

    static void CreateEmptyFile(const QString& name) {
        QFile file(Env::DataPathRuntime() + '/' + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    }

    AgencyServer agency_;
};

} // namespace

TEST_F(RuntimeItemsTest, TheNewestFileOfEachItemIsUsedAndOlderOnesAreDeleted) {
    // Four of these names don't count: they have the wrong extension, no number, an upper-case letter or a leading
    // zero.
    for (const auto* name : {"texten-9.txt", "texten-10.txt", "texten-11.tmp", "texten-x.txt", "Texten-12.txt",
                             "ffmpeg-3", "ffprobe-2", "ffprobe-02", "tdata1-4.data", "tdata11-5.data"})
        CreateEmptyFile(name);
    Items().ScanFolder();
    EXPECT_EQ(Items().GetRscItemPath("en"), Env::DataPathRuntime() + "/texten-10.txt");
    EXPECT_EQ(Items().GetRscItemPath("xx"), "");
    EXPECT_EQ(Items().GetTermDataItem(1).FullActivePath(), Env::DataPathRuntime() + "/tdata1-4.data");
    EXPECT_FALSE(QFile::exists(Items().GetTermDataItem(0).FullActivePath()));
    EXPECT_THROW(Items().GetTermDataItem(16), Exception);
    EXPECT_TRUE(Items().GetExeItem(RuntimeExe::FFProbe).IsActive());
    EXPECT_TRUE(QFileInfo(Env::DataPathRuntime() + "/ffprobe-2").isExecutable()) << "the tool can't be executed";
    EXPECT_FALSE(QFileInfo(Env::DataPathRuntime() + "/texten-10.txt").isExecutable());
    EXPECT_FALSE(GetFileNames().contains("texten-9.txt"));
    EXPECT_EQ(GetFileNames().size(), 9) << "more than the older version was deleted";
}

TEST_F(RuntimeItemsTest, VideoToolsAreDownloadedIfTheAccountMayUploadVideos) {
    DownloadItems();
    EXPECT_EQ(GetFileNames(), QStringList());
    AllowVideoUploads();
    DownloadItems();
    EXPECT_EQ(GetFileNames(), QStringList({"ffmpeg-1", "ffprobe-1"}));
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemDownloaded), 2);
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemsUpdated), 1);

    const QString video = GetTempPath("v.mp4");
    QProcess::execute(Items().GetExeItem(RuntimeExe::FFMpeg).FullActivePath(),
                      {"-v", "error", "-f", "lavfi", "-i", "testsrc=duration=1:size=64x48", video});
    EXPECT_EQ(WaitFor(Items().CreateFFProbe().GetMediaInfo(video)).Streams.front().Width, 64);

    DownloadItems();
    EXPECT_EQ(agency_.CountRequests("blob/runtime.json"), 1);
    EXPECT_EQ(agency_.CountRequests("blob/runtime/"), 4) << "the program didn't request two tools and their signatures";
}

TEST_F(RuntimeItemsTest, AVideoToolWithoutAValidSignatureIsNotInstalled) {
    AllowVideoUploads();
    // An attacker who can replace the tool in the store can also replace its digest in the index.
    PutInStore("ffpl", 2, "#!/bin/sh\ntouch stolen\n");
    agency_.SetAnswer("blob/runtime/ffpl-2.sig", {.body = QByteArray(64, 's').toBase64()}, 1);
    DownloadItems();
    EXPECT_EQ(GetFileNames(), QStringList("ffmpeg-1"));
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), 1);

    // If there is no signature, the program doesn't request the tool either. Otherwise, it would download the tool in
    // vain after each start.
    const int requests = agency_.CountRequests("blob/runtime/");
    agency_.SetAnswer("blob/runtime/ffpl-2.sig", {.status = 404}, 1);
    DownloadItems();
    EXPECT_EQ(agency_.CountRequests("blob/runtime/"), requests + 1);
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), 2);
}

TEST_F(RuntimeItemsTest, NoVideoToolsAreDownloadedBeforeTheFirstSignIn) {
    SignInAs({});
    DownloadItems();
    EXPECT_EQ(GetFileNames(), QStringList());
}

TEST_F(RuntimeItemsTest, ADamagedFileIsNotInstalled) {
    PutInStore("txt02", 3, "Hello");
    PutInStore("td3", 1, "terms");
    // The digest of the texts is wrong. That of the vocabulary is right.
    agency_.UseService<BlobStore>([](BlobStore& blob) { blob.Index().items["txt02"].sig = "0"; });
    DownloadItems();
    EXPECT_EQ(GetFileNames(), QStringList("tdata0-1.data"));
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), 1);

    for (const auto& badAnswer : {AgencyAnswer::Unavailable(), AgencyAnswer::CutOff(), AgencyAnswer::Nonsense()}) {
        agency_.SetAnswer("blob/runtime/", badAnswer);
        DownloadItems();
    }
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), 4);
    EXPECT_EQ(GetFileNames(), QStringList("tdata0-1.data"));
}

TEST_F(RuntimeItemsTest, AnIndexThatCouldNotBeReadIsRequestedAgain) {
    agency_.SetAnswer("blob/runtime.json", AgencyAnswer::Nonsense(), 1);
    DownloadItems();
    EXPECT_EQ(Events(),
              (std::vector{AppEvent::AnswerUnreadable, AppEvent::BlobCallFailed, AppEvent::RuntimeItemsNotChecked}));
    agency_.SetAnswer("blob/runtime.json", {404}, 1);
    DownloadItems();
    EXPECT_EQ(agency_.CountRequests("blob/"), 2) << "each run didn't request the index exactly once";
    PutInStore("txt02", 1, "Hello");
    DownloadItems();
    EXPECT_EQ(GetFileNames(), QStringList("texten-1.txt"));
}

TEST_F(RuntimeItemsTest, AnUnavailableStoreIsAskedFourTimesWithGrowingPauses) {
    ManualClock clock;
    agency_.SetAnswer("blob/", AgencyAnswer::Unavailable());
    auto update = Items().DownloadMissingItemsAsync({});
    for (const qint64 wait : {2'000, 5'000, 15'000}) {
        ASSERT_TRUE(RunUntil([&] { return clock.GetMsUntilNextAlarm() == wait; }));
        clock.Advance(wait);
    }
    WaitFor(std::move(update));
    EXPECT_EQ(agency_.CountRequests("blob/"), 4);
    EXPECT_EQ(CountEvents(AppEvent::BlobCallFailed), 1);
}

TEST_F(RuntimeItemsTest, AMissingToolIsAwaitedForThirtySeconds) {
    ManualClock clock;
    auto missing = Items().TestIfValidAsync(RuntimeExe::FFMpeg);
    clock.Advance(29'999);
    EXPECT_FALSE(missing.isReady());
    clock.Advance(1);
    EXPECT_FALSE(WaitFor(std::move(missing)));

    // This tool is installed after 2.5 seconds. The next check, after 3 seconds, finds it.
    auto coming = Items().TestIfValidAsync(RuntimeExe::FFProbe);
    clock.Advance(2'500);
    CreateEmptyFile("ffprobe-1");
    Items().ScanFolder();
    clock.Advance(500);
    EXPECT_TRUE(WaitFor(std::move(coming)));
}

} // namespace Velmora
