#include "backend/RuntimeItems.h"

#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBlobStore.h"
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

/// The keys of some files in the index.
constexpr char GermanTextsKey[] = "txt01", EnglishTextsKey[] = "txt02", EnglishVocabularyKey[] = "td3",
               FFProbeKey[] = "ffpl";

/// The program downloads some files after its installation: video tools, vocabularies, and texts for each language of
/// its interface. An index lists them with their versions. The name of an installed file ends with its version, such as
/// "ffmpeg-3".
class RuntimeItemsTest : public TestWorld {
protected:
    RuntimeItemsTest() {
        agency_.RedirectProgramHere();
        QDir().mkpath(Env::DataPathRuntime());
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        SignInAs("anna");
    }

    static void SignInAs(const QString& user) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = user; });
    }

    RuntimeItems& Items() { return Singleton<RuntimeItems>::Instance(); }

    /// Offers a file for download.
    void PutInStore(const QString& key, int version, const QByteArray& file) {
        agency_.RunWithLockedService<SimulatedBlobStore>(
            [&](SimulatedBlobStore& blob) { blob.PutDownloadableFile(key, version, file); });
    }

    void AllowVideoUploads() {
        constexpr qint64 VideoRole = 0x8;
        Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    }

    void DownloadItems() { WaitFor(Items().DownloadMissingItemsAsync({})); }

    static QStringList GetInstalledFiles() { return QDir(Env::DataPathRuntime()).entryList(QDir::Files); }

    /// Returns the path of an installed file.
    static QString GetPath(const QString& name) { return Env::DataPathRuntime() + '/' + name; }

    /// Creates empty files with these names, and then lets the program find them as it does at its start.
    void InstallFiles(const QStringList& names) {
        for (const QString& name : names) {
            QFile file(GetPath(name));
            EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        }
        Items().ScanFolder();
    }

    SimulatedAgency agency_;
};

} // namespace

TEST_F(RuntimeItemsTest, OnlyTheNewestVersionOfAFileIsUsedAndKept) {
    InstallFiles({"texten-9.txt", "texten-10.txt"});
    EXPECT_EQ(Items().GetRscItemPath("en"), GetPath("texten-10.txt"));
    EXPECT_EQ(GetInstalledFiles(), QStringList{"texten-10.txt"});
}

TEST_F(RuntimeItemsTest, FilesWithUnexpectedNamesAreNeitherUsedNorDeleted) {
    // The program downloads such files, and their names end with their versions. It uses the highest version and
    // deletes older ones. These names are wrong, so their versions don't count: wrong extension, no number, an
    // upper-case letter and a leading zero.
    const QStringList unexpected = {"texten-11.tmp", "texten-x.txt", "Texten-12.txt", "ffprobe-03"};
    InstallFiles(unexpected + QStringList{"texten-10.txt", "ffprobe-2"});
    EXPECT_EQ(Items().GetRscItemPath("en"), GetPath("texten-10.txt"));
    EXPECT_EQ(Items().GetExeItem(RuntimeExe::FFProbe).FullActivePath(), GetPath("ffprobe-2"));
    EXPECT_EQ(GetInstalledFiles().size(), unexpected.size() + 2) << "a file was deleted";
}

TEST_F(RuntimeItemsTest, EachKeywordLanguageHasItsOwnVocabulary) {
    // The name of a vocabulary's file contains the number of the language, and after the hyphen the file's version.
    InstallFiles({"tdata1-4.data", "tdata11-5.data"});
    const auto getVocabulary = [this](int language) { return Items().GetVocabularyFile(language).FullActivePath(); };
    EXPECT_EQ(getVocabulary(1), GetPath("tdata1-4.data"));
    EXPECT_EQ(getVocabulary(11), GetPath("tdata11-5.data"));
    EXPECT_FALSE(QFile::exists(getVocabulary(0))) << "language 0 uses the vocabulary of another language";
}

TEST_F(RuntimeItemsTest, AnUnknownLanguageHasNeitherTextsNorAVocabulary) {
    EXPECT_EQ(Items().GetRscItemPath("xx"), "");
    constexpr int KeywordLanguageCount = 16;
    EXPECT_THROW(Items().GetVocabularyFile(KeywordLanguageCount), Exception);
}

TEST_F(RuntimeItemsTest, AnInstalledVideoToolIsMadeExecutable) {
    // It may have lost this permission, for example if the user has moved the data folder to another computer.
    InstallFiles({"ffmpeg-3", "ffprobe-2", "texten-10.txt"});
    EXPECT_TRUE(Items().GetExeItem(RuntimeExe::FFProbe).IsActive());
    EXPECT_TRUE(QFileInfo(GetPath("ffprobe-2")).isExecutable());
    EXPECT_TRUE(QFileInfo(GetPath("ffmpeg-3")).isExecutable());
    EXPECT_FALSE(QFileInfo(GetPath("texten-10.txt")).isExecutable());
}

TEST_F(RuntimeItemsTest, VideoToolsAreDownloadedOnlyIfTheAccountMayUploadVideos) {
    DownloadItems();
    EXPECT_EQ(GetInstalledFiles(), QStringList());
    AllowVideoUploads();
    DownloadItems();
    EXPECT_EQ(GetInstalledFiles(), QStringList({"ffmpeg-1", "ffprobe-1"}));
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemDownloaded), 2);
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemsUpdated), 1);
}

TEST_F(RuntimeItemsTest, TheDownloadedVideoToolsCanMakeAndReadAVideo) {
    AllowVideoUploads();
    DownloadItems();
    const QString video = GetTempPath("v.mp4");
    QProcess::execute(Items().GetExeItem(RuntimeExe::FFMpeg).FullActivePath(),
                      {"-v", "error", "-f", "lavfi", "-i", "testsrc=duration=1:size=64x48", video});
    EXPECT_EQ(WaitFor(Items().CreateFFProbe().GetMediaInfo(video)).Streams.front().Width, 64);
}

TEST_F(RuntimeItemsTest, TheLargeVideoToolsAreDownloadedAfterAllOtherFiles) {
    // A new user needs the vocabulary first, to enter keywords. The texts come in the order of their keys.
    AllowVideoUploads();
    Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "de"; });
    for (const char* key : {EnglishTextsKey, GermanTextsKey, EnglishVocabularyKey})
        PutInStore(key, 1, "file");
    DownloadItems();
    QStringList paths;
    for (const AgencyRequest& request : agency_.Requests("blob/runtime/"))
        paths << request.path.section('/', -1);
    EXPECT_EQ(paths.mid(0, 3), QStringList({"td3-1", "txt01-1", "txt02-1"}));
    EXPECT_GT(paths.size(), 3) << "the video tools were not downloaded, so this checks nothing";
}

TEST_F(RuntimeItemsTest, ASecondDownloadRequestsNothingAgain) {
    // If the account may upload videos, the program downloads two video tools, each with a signature. An index lists
    // them.
    AllowVideoUploads();
    DownloadItems();
    DownloadItems();
    EXPECT_EQ(agency_.CountRequests("blob/runtime.json"), 1) << "the index was requested again";
    constexpr int ToolCount = 2, SignatureCount = 2;
    EXPECT_EQ(agency_.CountRequests("blob/runtime/"), ToolCount + SignatureCount) << "a tool was requested again";
}

TEST_F(RuntimeItemsTest, AVideoToolWithAWrongSignatureIsNotInstalled) {
    AllowVideoUploads();
    // An attacker who can replace the tool in the store can also replace its digest in the index. But only we can sign
    // the tool.
    PutInStore(FFProbeKey, 2, "#!/bin/sh\ntouch stolen\n");
    agency_.SetAnswer("blob/runtime/ffpl-2.sig", {.body = QByteArray(64, 's').toBase64()}, 1);
    DownloadItems();
    const QString otherTool = "ffmpeg-1";
    EXPECT_EQ(GetInstalledFiles(), QStringList{otherTool});
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), 1);
}

TEST_F(RuntimeItemsTest, AVideoToolWithoutASignatureIsNotEvenRequested) {
    // Otherwise, the program would download the large file in vain after each start.
    AllowVideoUploads();
    agency_.SetAnswer("blob/runtime/ffpl-1.sig", {.status = 404}, 1);
    DownloadItems();
    EXPECT_EQ(agency_.CountRequests("blob/runtime/ffpl-1.sig"), 1);
    // This counts all paths that begin like this, so also the request for the signature.
    EXPECT_EQ(agency_.CountRequests("blob/runtime/ffpl-1"), 1) << "the tool itself was requested, too";
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), 1);
}

TEST_F(RuntimeItemsTest, NoVideoToolsAreDownloadedBeforeTheFirstSignIn) {
    // Without a sign-in, the program doesn't know whether the user may upload videos.
    SignInAs({});
    DownloadItems();
    EXPECT_EQ(GetInstalledFiles(), QStringList());
}

TEST_F(RuntimeItemsTest, AFileWithAWrongDigestIsNotInstalled) {
    // The store offers two files. The digest of the first one in the index is wrong.
    PutInStore(EnglishTextsKey, 3, "Hello");
    PutInStore(EnglishVocabularyKey, 1, "terms");
    agency_.RunWithLockedService<SimulatedBlobStore>(
        [](SimulatedBlobStore& blob) { blob.Index().items[EnglishTextsKey].sig = "wrong"; });
    DownloadItems();
    const QString vocabulary = "tdata0-1.data";
    EXPECT_EQ(GetInstalledFiles(), QStringList{vocabulary}) << "the texts were installed, too";
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), 1);
}

TEST_F(RuntimeItemsTest, AFailedDownloadInstallsNothing) {
    PutInStore(EnglishTextsKey, 3, "Hello");
    const std::vector badAnswers = {AgencyAnswer::Unavailable(), AgencyAnswer::CutOff(), AgencyAnswer::Nonsense()};
    for (const AgencyAnswer& badAnswer : badAnswers) {
        agency_.SetAnswer("blob/runtime/", badAnswer);
        DownloadItems();
        EXPECT_EQ(GetInstalledFiles(), QStringList()) << badAnswer.body.data();
    }
    EXPECT_EQ(CountEvents(AppEvent::RuntimeItemFailed), std::ssize(badAnswers));
}

TEST_F(RuntimeItemsTest, AnIndexThatCouldNotBeReadIsRequestedAgainByTheNextDownload) {
    // The index lists the files that the program can download, here the English texts. Usually the program requests it
    // only once. But without an index, it would never download any file. So it has to try again after each failure.
    PutInStore(EnglishTextsKey, 1, "Hello");
    agency_.SetAnswer("blob/runtime.json", AgencyAnswer::Nonsense(), 1);
    DownloadItems();
    EXPECT_EQ(Events(),
              (std::vector{AppEvent::AnswerUnreadable, AppEvent::BlobCallFailed, AppEvent::RuntimeItemsNotChecked}));
    constexpr int NotFound = 404;
    agency_.SetAnswer("blob/runtime.json", {NotFound}, 1);
    DownloadItems();
    EXPECT_EQ(agency_.CountRequests("blob/"), 2) << "not each download requested the index once";

    // Now the server returns the index.
    DownloadItems();
    const QString englishTexts = "texten-1.txt";
    EXPECT_EQ(GetInstalledFiles(), QStringList{englishTexts});
}

TEST_F(RuntimeItemsTest, AnUnavailableStoreIsAskedFourTimesWithGrowingPauses) {
    ManualClock clock;
    agency_.SetAnswer("blob/", AgencyAnswer::Unavailable());
    auto download = Items().DownloadMissingItemsAsync({});
    for (const qint64 pauseMs : {2'000, 5'000, 15'000}) {
        ASSERT_TRUE(RunUntil([&] { return clock.GetMsUntilNextAlarm() == pauseMs; }));
        clock.Advance(pauseMs);
    }
    WaitFor(std::move(download));
    EXPECT_EQ(agency_.CountRequests("blob/"), 4);
    EXPECT_EQ(CountEvents(AppEvent::BlobCallFailed), 1);
}

TEST_F(RuntimeItemsTest, TheProgramWaitsThirtySecondsForAMissingVideoTool) {
    ManualClock clock;
    auto isInstalled = Items().TestIfValidAsync(RuntimeExe::FFMpeg);
    clock.Advance(29'999);
    EXPECT_FALSE(isInstalled.isReady());
    clock.Advance(1);
    EXPECT_FALSE(WaitFor(std::move(isInstalled)));
}

TEST_F(RuntimeItemsTest, AVideoToolThatIsInstalledMeanwhileIsFoundWithinASecond) {
    ManualClock clock;
    auto isInstalled = Items().TestIfValidAsync(RuntimeExe::FFProbe);
    // The program checks once a second. So it finds the tool after three seconds.
    clock.Advance(2'500);
    InstallFiles({"ffprobe-1"});
    clock.Advance(500);
    EXPECT_TRUE(WaitFor(std::move(isInstalled)));
}

} // namespace Velmora
