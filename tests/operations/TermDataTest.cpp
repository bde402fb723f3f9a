#include "StandIn/SampleVocabulary.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBlobStore.h"
#include "backend/RuntimeItems.h"
#include "base/Clock.h"
#include "catalogue/Refs.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "portal/KeywordCheck.h"
#include "runtime/AppEvent.h"
#include "runtime/Crypto.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

/// IDs of terms in the sample vocabulary.
constexpr qint32 Beach = 700'001;
constexpr qint32 Mountain = 700'002;
constexpr qint32 Forest = 700'003;

/// The server's paths of the vocabularies.
constexpr auto EnglishVocabulary = "blob/runtime/td3";
constexpr auto GermanVocabulary = "blob/runtime/td6-1";
/// The beginning of the paths of all video tools.
constexpr auto VideoTools = "blob/runtime/ff";

/// The role of a user who may upload videos. The program downloads the video tools only for such users.
constexpr qint64 VideoRole = 0x8;

constexpr qint64 Minute = 60'000;

class TermDataTest : public TestWorld {
protected:
    TermDataTest() {
        agency_.RedirectProgramHere();
        Env::Init(Env::Current().AccountDirName);
        Macros::Init();
        WaitFor(Dbs::UnpersistFromFileAsync());
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        // This user may not upload videos, so the program doesn't download the video tools.
        Dbs::Admin().Change([](AdminFields& f) { f.LoginData.UserName = "anna"; });
    }

    ~TermDataTest() override {
        WaitForPoolWork();
        Macros::Close();
    }

    void PublishVocabulary() {
        agency_.RunWithLockedService<SimulatedBlobStore>([](SimulatedBlobStore& blob) { blob.PutSampleVocabulary(); });
    }

    static void DownloadAndLoadVocabulary() {
        Macros::UpdateRuntime().Request();
        ASSERT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }));
    }

    /// Lets the program forget which files it has downloaded, and find them on the disk again.
    static void SimulateProgramStart() {
        Singletons::DestroyAll();
        Singleton<RuntimeItems>::Instance().ScanFolder();
    }

    /// Before the program sends an asset's terms to the portal, the portal looks up their names. Returns true if the
    /// program would send the term Beach after the portal has found a term with this ID for its English name "beach".
    static bool IsBeachSentIfEnglishNameHasID(qint32 answeredID) {
        TermRefs terms;
        terms.Add(Dbs::Terms()[Beach]->ID());
        const KRT_SubmissionTerms answer = {{"beach", {{QString::number(answeredID), "Beach", {}}}}};
        const KeywordCheck check(terms, answer, 50);
        EXPECT_NE(check.IsComplete, check.Keywords.empty());
        return !check.Keywords.empty();
    }

    /// Runs the tick of the program's timer that reports missing terms to the backend. Returns these reports.
    static QStringList RunReportTick() {
        constexpr int ReportTick = 40;
        QStringList reports;
        const Connection onReport = VL::Reported.connect([&](AppEvent event, auto&&, const QString& content) {
            if (event == AppEvent::MissingTerms)
                reports << content;
        });
        Env::Current().TickCount = ReportTick - 1;
        Env::HandleTimerTick();
        WaitForPoolWork();
        return reports;
    }

    /// Lets the first download of the English vocabulary fail immediately. So the program knows that this file exists,
    /// but doesn't have it yet.
    void FailFirstDownload() {
        PublishVocabulary();
        agency_.SetAnswer(EnglishVocabulary, AgencyAnswer{.status = 404}, 1);
        DownloadAndLoadVocabulary();
    }

    /// Lets the server send the answers that it holds back, until all downloads have finished and the condition is
    /// true.
    template <typename Condition>
    void FinishDownloadsAndWaitUntil(ManualClock& clock, Condition condition) {
        EXPECT_TRUE(RunUntil([&] {
            agency_.SendHeldAnswers();
            // WaitForVocabularyAsync checks every 100 ms whether the vocabulary has arrived.
            if (const qint64 due = clock.GetMsUntilNextAlarm(); due >= 0 && due <= 100)
                clock.Advance(due);
            return condition() && !Macros::UpdateRuntime().Running();
        }));
    }

    void FinishDownloads(ManualClock& clock) {
        FinishDownloadsAndWaitUntil(clock, [] { return true; });
    }

    /// Waits for the vocabulary as a submission does. The server doesn't answer for a minute, so the wait fails.
    void FailToWaitForVocabulary(ManualClock& clock) {
        const int requestsBefore = agency_.CountRequests(EnglishVocabulary);
        const auto wait = Macros::LoadTermData().WaitForVocabularyAsync({});
        ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(EnglishVocabulary) == requestsBefore + 1; }));
        clock.Advance(Minute);
        FinishDownloadsAndWaitUntil(clock, [&] { return wait.isReady(); });
        EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());
    }

    /// Lets the user choose German keywords. Then the program knows only the English names of terms, because the server
    /// with the German vocabulary is unavailable.
    void ChooseGermanWithoutItsVocabulary() {
        PublishVocabulary();
        DownloadAndLoadVocabulary();
        // This also stores the term in the catalogue, with its English name.
        ASSERT_EQ(GetTermText(Beach), "beach");
        agency_.SetAnswer(GermanVocabulary, AgencyAnswer{.status = 503});
        SetKeywordLanguage(german_);
        DownloadAndLoadVocabulary();
    }

    static void SetKeywordLanguage(const Language& language) {
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
    }

    static QString GetTermText(qint32 id) { return Dbs::Terms()[id]->Text(); }

    const Language& english_ = Refs::Languages().DefaultLanguage();
    const Language& german_ = Refs::Languages().GetForLocale("de");
    SimulatedAgency agency_;
};

TEST_F(TermDataTest, TermsGetTheirNamesInTheVocabularyAfterItsDownload) {
    PublishVocabulary();
    const auto beach = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(Beach, "the beach"));
    int changeCount = 0;
    const Connection onChange = Dbs::Terms().CollectionChangedUnthrottled.connect([&](auto&&) { ++changeCount; });
    DownloadAndLoadVocabulary();
    EXPECT_EQ(beach->Text(), "beach") << "the term has kept its earlier name";
    EXPECT_EQ(GetTermText(Mountain), "mountain");
    EXPECT_EQ(changeCount, 1) << "the lists of terms don't reload exactly once";
    EXPECT_EQ(CountEvents(AppEvent::TermDataNotLoaded), 0);
}

TEST_F(TermDataTest, TheEnglishVocabularyHasTheCategoryAndPopularityOfEachTerm) {
    // The sample vocabulary of the stand-in has these values.
    PublishVocabulary();
    DownloadAndLoadVocabulary();
    EXPECT_EQ(Dbs::Terms().GetDefaultTermData(Mountain)->Category, TermCategory::Place);
    EXPECT_EQ(Dbs::Terms().GetDefaultTermData(Beach)->Popularity, 250);
}

TEST_F(TermDataTest, AfterAChangeOfTheKeywordLanguageTermsHaveTheirNamesInThatLanguage) {
    PublishVocabulary();
    const auto beach = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(Beach, "beach"));
    const auto usersOwnTerm = Dbs::Terms().FindOrAddTerm("my dog");
    DownloadAndLoadVocabulary();
    int changeCount = 0;
    const Connection onChange = Dbs::Terms().CollectionChangedUnthrottled.connect([&](auto&&) { ++changeCount; });
    SetKeywordLanguage(german_);
    DownloadAndLoadVocabulary();
    EXPECT_EQ(beach->Text(), "strand");
    EXPECT_EQ(GetTermText(Mountain), "berg");
    EXPECT_EQ(GetTermText(Forest), "wald");
    EXPECT_EQ(usersOwnTerm->Text(), "my dog");
    EXPECT_EQ(changeCount, 1) << "the lists of terms don't reload exactly once";
}

TEST_F(TermDataTest, ATermIsOnlyFoundByItsNameInTheCurrentKeywordLanguage) {
    // In the vocabulary, this term is called "Beach" in English and "Strand" in German. The catalogue also has an
    // earlier English name, "the beach". While the keywords are German, no English name may find the term.
    PublishVocabulary();
    const auto beach = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(Beach, "the beach"));
    DownloadAndLoadVocabulary();
    SetKeywordLanguage(german_);
    DownloadAndLoadVocabulary();
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("Strand"), beach);
    const auto otherTerm = Dbs::Terms().FindOrAddTerm("the beach");
    EXPECT_NE(otherTerm, beach) << "the term was found by its English name";
    EXPECT_LT(otherTerm->ID(), 0) << "this should be a new term of the user, which has a negative ID";

    SetKeywordLanguage(english_);
    DownloadAndLoadVocabulary();
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("Beach"), beach);
}

TEST_F(TermDataTest, AfterAStartTheStoredVocabularyIsLoadedEvenIfTheServerDoesNotAnswer) {
    PublishVocabulary();
    DownloadAndLoadVocabulary();
    // Simulate a start of the program: the vocabulary is on the disk, but not in memory.
    Dbs::Terms().SetDefaultTermData({});
    agency_.SetAnswer("blob", AgencyAnswer::Stall());
    Env::HandleTimerTick();
    EXPECT_TRUE(RunUntil([] { return Dbs::Terms().IsKeywordLanguageLoaded(); }));
}

TEST_F(TermDataTest, AfterAStartANewerVocabularyReplacesTheOneThatIsAlreadyLoaded) {
    PublishVocabulary();
    SetKeywordLanguage(german_);
    DownloadAndLoadVocabulary();
    constexpr qint32 NewTermID = 77;
    constexpr int NewVersion = 9;
    constexpr auto EnglishFile = "td3", GermanFile = "td6";
    agency_.RunWithLockedService<SimulatedBlobStore>([&](SimulatedBlobStore& blob) {
        for (const auto& [language, key] : {std::pair(&english_, EnglishFile), {&german_, GermanFile}}) {
            auto vocabulary = SampleVocabulary::GetForLanguage(*language);
            vocabulary[NewTermID].Text = "kite";
            blob.PutDownloadableFile(key, NewVersion, SampleVocabulary::MakeTermDataFile(vocabulary, *language));
        }
    });
    // The program only asks for new versions after a start. By then, it has loaded the older vocabulary from the disk.
    SimulateProgramStart();
    DownloadAndLoadVocabulary();
    EXPECT_TRUE(Dbs::Terms().GetTermData(NewTermID)) << "the old German vocabulary is still in use";
    EXPECT_TRUE(Dbs::Terms().GetDefaultTermData(NewTermID)) << "the old English vocabulary is still in use";
}

TEST_F(TermDataTest, AfterAFailedWaitForTheVocabularyTheProgramDoesNotWaitAgainForAWhile) {
    // Each submission waits until the vocabulary is downloaded. If the server doesn't answer, that would delay all
    // submissions. So after a failed wait, others return immediately, until five times its duration has passed.
    ManualClock clock;
    // The program has tried to download the vocabulary at its start, and has failed. So the first submission tries
    // again.
    FailFirstDownload();
    agency_.SetAnswer(EnglishVocabulary, AgencyAnswer::Stall(), 1);
    const qint64 start = clock.MonotonicMs();
    FailToWaitForVocabulary(clock);
    const qint64 timeWithoutWaits = 5 * (clock.MonotonicMs() - start);

    const int requestCount = agency_.CountRequests(EnglishVocabulary);
    const auto expectNoWait = [&] {
        EXPECT_TRUE(Macros::LoadTermData().WaitForVocabularyAsync({}).isReady()) << "the program waits again";
        EXPECT_EQ(agency_.CountRequests(EnglishVocabulary), requestCount)
            << "the program requests the vocabulary again";
    };
    expectNoWait();
    clock.Advance(timeWithoutWaits - 1);
    expectNoWait();
    EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());

    // Now the next submission waits again, and the server answers.
    clock.Advance(1);
    const auto nextWait = Macros::LoadTermData().WaitForVocabularyAsync({});
    FinishDownloadsAndWaitUntil(clock, [&] { return nextWait.isReady(); });
    EXPECT_TRUE(Dbs::Terms().IsKeywordLanguageLoaded()) << "the program doesn't request the vocabulary any more";
}

TEST_F(TermDataTest, AfterAFailedWaitForTheVocabularyTheProgramDoesNotWaitEvenIfAnotherDownloadIsRunning) {
    // Each submission waits until the vocabulary is downloaded. A server that doesn't answer must not delay them all.
    // So after a failed wait, the next submission doesn't wait.
    ManualClock clock;
    // The program has tried to download the vocabulary at its start, and has failed. So the first submission tries
    // again.
    FailFirstDownload();
    // This download and the one after it get no answer for a long time, and then fail.
    const AgencyAnswer lateFailure = {.status = 404, .delivery = AgencyAnswer::Stall().delivery};
    agency_.SetAnswer(EnglishVocabulary, lateFailure, 2);
    FailToWaitForVocabulary(clock);

    // Start another download, which a submission would usually wait for.
    Macros::UpdateRuntime().Request();
    const auto nextWait = Macros::LoadTermData().WaitForVocabularyAsync({});
    EXPECT_TRUE(nextWait.isReady()) << "the next submission waits, too";
    FinishDownloads(clock);
}

TEST_F(TermDataTest, AVideoToolWhoseSignatureNeverArrivesDoesNotBlockTheUpdateForever) {
    // The update downloads a signature for each video tool, and a time-out ends each download.
    constexpr auto Signature = "blob/runtime/ffml-1.sig";
    ManualClock clock;
    PublishVocabulary();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    agency_.SetAnswer(Signature, AgencyAnswer::Stall(), 1);
    Macros::UpdateRuntime().Request();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(Signature) == 1; }));
    clock.Advance(Minute);
    EXPECT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }, 60));
    agency_.SendHeldAnswers();
}

TEST_F(TermDataTest, IfOnlyTheEnglishVocabularyIsMissingItIsDownloadedAgainForAGermanUser) {
    // The vocabulary of another language can only be used together with the English one.
    PublishVocabulary();
    SetKeywordLanguage(german_);
    agency_.SetAnswer(EnglishVocabulary, AgencyAnswer{.status = 404}, 1);
    DownloadAndLoadVocabulary();
    EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());
    WaitFor(Macros::LoadTermData().WaitForVocabularyAsync({}));
    EXPECT_EQ(GetTermText(Beach), "strand");
}

TEST_F(TermDataTest, ASubmissionThatWaitsForTheVocabularyDoesNotWaitForTheVideoToolsToo) {
    // The program downloads the vocabulary first, and then the video tools, which are much larger. Here, the tools
    // never arrive.
    PublishVocabulary();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    agency_.SetAnswer(VideoTools, AgencyAnswer::Stall());
    Macros::UpdateRuntime().Request();
    WaitFor(Macros::LoadTermData().WaitForVocabularyAsync({}));
    EXPECT_TRUE(Dbs::Terms().IsKeywordLanguageLoaded());
    EXPECT_TRUE(Macros::UpdateRuntime().Running()) << "the program has waited for the tools, too";

    // Let the server answer, so that the update can finish.
    EXPECT_TRUE(RunUntil([&] {
        agency_.SendHeldAnswers();
        return !Macros::UpdateRuntime().Running();
    }));
}

TEST_F(TermDataTest, AListOfDownloadsThatCannotBeReadIsRequestedAgainOnceAfterTenMinutes) {
    constexpr auto ListOfDownloads = "blob/runtime.json";
    ManualClock clock;
    PublishVocabulary();
    agency_.SetAnswer(ListOfDownloads, AgencyAnswer::Nonsense(), 1);
    DownloadAndLoadVocabulary();
    EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());
    clock.Advance(10 * Minute);
    EXPECT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }));
    EXPECT_TRUE(Dbs::Terms().IsKeywordLanguageLoaded()) << "the vocabulary in this list wasn't downloaded";
    clock.Advance(10 * Minute);
    EXPECT_EQ(agency_.CountRequests(ListOfDownloads), 2) << "the list was requested again although it could be read";
}

TEST_F(TermDataTest, IfTheKeywordLanguageChangesDuringAnUpdateItsVocabularyIsDownloadedToo) {
    PublishVocabulary();
    Macros::UpdateRuntime().Request();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("blob/runtime/") > 0; })) << "no download has begun";
    SetKeywordLanguage(german_);
    DownloadAndLoadVocabulary();
    EXPECT_EQ(GetTermText(Beach), "strand");
}

TEST_F(TermDataTest, WithoutTheGermanVocabularyATermIsOnlySentIfThePortalConfirmsItsID) {
    // The keywords are German, but the program only knows the English name of the term Beach. Before the term is sent,
    // the portal looks up this name in German. If it finds a term with another ID, this may be a German word that means
    // something else.
    constexpr qint32 OtherID = 8;
    ChooseGermanWithoutItsVocabulary();
    EXPECT_TRUE(IsBeachSentIfEnglishNameHasID(Beach));
    EXPECT_FALSE(IsBeachSentIfEnglishNameHasID(OtherID)) << "the asset would get a keyword that may be wrong";
}

TEST_F(TermDataTest, OnceTheGermanVocabularyIsLoadedATermIsSentByItsGermanName) {
    // Before the term Beach is sent, the portal looks up its names. The program now knows the German one, "Strand". So
    // it doesn't matter that "beach" is another term for the portal.
    constexpr qint32 OtherID = 8;
    ChooseGermanWithoutItsVocabulary();
    agency_.ClearAnswersAndFaults();
    DownloadAndLoadVocabulary();
    EXPECT_EQ(GetTermText(Beach), "strand");
    EXPECT_TRUE(IsBeachSentIfEnglishNameHasID(OtherID));
}

TEST_F(TermDataTest, IfALanguageHasNoVocabularyThePortalLooksUpTheEnglishNamesOfTerms) {
    // Before a term is sent, the portal looks up its name. There is no Dutch vocabulary, so the program only knows the
    // English name. It must tell the portal that this name is English.
    PublishVocabulary();
    DownloadAndLoadVocabulary();
    ASSERT_EQ(GetTermText(Beach), "beach");
    SetKeywordLanguage(Refs::Languages().GetForLocale("nl"));
    DownloadAndLoadVocabulary();
    TermRefs terms;
    terms.Add(Beach);
    EXPECT_EQ(KeywordCheck::GetTextsInOtherLanguages(terms), (QMap<QString, QStringList>{{"en", {"beach"}}}));
}

TEST_F(TermDataTest, IfALanguageHasNoVocabularyATermIsNotSentAsAnotherOneWithItsEnglishName) {
    // The keywords are Dutch, but the program only knows the English name of the term Beach. In Dutch, "beach" may be
    // another word. So if the portal finds a term with another ID, the program sends neither.
    PublishVocabulary();
    DownloadAndLoadVocabulary();
    ASSERT_EQ(GetTermText(Beach), "beach");
    SetKeywordLanguage(Refs::Languages().GetForLocale("nl"));
    DownloadAndLoadVocabulary();
    constexpr qint32 OtherID = 8;
    EXPECT_FALSE(IsBeachSentIfEnglishNameHasID(OtherID));
}

TEST_F(TermDataTest, AllValuesInAVocabularyFileAreRead) {
    // An entry has the difference from the previous ID, the category, the popularity, and the length of the text.
    const auto records = QByteArray::fromHex("03000000"         // three entries
                                             "05 ee 07 01 41"   // ID 5, an unknown category, popularity 7, "A"
                                             "03 01 08 01 42"   // ID 8, another category, popularity 8, "B"
                                             "00 03 ff 02 c384" // ID 8 again, a place, popularity 255, "Ä"
    );
    agency_.RunWithLockedService<SimulatedBlobStore>([&](SimulatedBlobStore& blob) {
        blob.PutDownloadableFile("td3", 1, DeflateFile(Crypto::EncryptTermData(records)));
    });
    DownloadAndLoadVocabulary();
    const auto& vocabulary = Dbs::Terms().DefaultTermData();
    ASSERT_EQ(vocabulary.size(), 2) << "the second entry with the same ID doesn't replace the first one";
    EXPECT_EQ(vocabulary[5].Text, "A");
    EXPECT_EQ(vocabulary[5].Category, TermCategory::None);
    EXPECT_EQ(vocabulary[5].Popularity, 7);
    EXPECT_EQ(vocabulary[8].Text, "Ä");
    EXPECT_EQ(vocabulary[8].Category, TermCategory::Place);
    EXPECT_EQ(vocabulary[8].Popularity, 255);
}

TEST_F(TermDataTest, ADamagedVocabularyIsReportedAndDownloadedAgainAfterTheNextStart) {
    const QByteArray file = SampleVocabulary::MakeTermDataFile(SampleVocabulary::GetForLanguage(english_), english_);
    const QByteArray records = Crypto::DecryptTermData(InflateFile(file));
    const std::pair<const char*, QByteArray> damagedFiles[] = {
        {"empty", {}},
        {"cut off", file.first(file.size() / 2)},
        {"encrypted with another key", DeflateFile(QByteArray(160, 'x'))},
        {"records cut off", DeflateFile(Crypto::EncryptTermData(records.first(records.size() / 2)))},
        {"an impossible number of records", DeflateFile(Crypto::EncryptTermData("\xff\xff\xff\x7f"))},
    };
    int failureCount = 0;
    for (const auto& [label, damagedFile] : damagedFiles) {
        SCOPED_TRACE(label);
        agency_.RunWithLockedService<SimulatedBlobStore>(
            [&](SimulatedBlobStore& blob) { blob.PutDownloadableFile("td3", 1, damagedFile); });
        DownloadAndLoadVocabulary();
        EXPECT_EQ(CountEvents(AppEvent::TermDataNotLoaded), ++failureCount);
        EXPECT_FALSE(Dbs::Terms().IsVocabularyLoaded());
        EXPECT_EQ(GetTermText(Beach), "?") << "a term without a vocabulary should have a placeholder as its name";
        SimulateProgramStart();
    }
    PublishVocabulary();
    DownloadAndLoadVocabulary();
    EXPECT_EQ(GetTermText(Beach), "beach");
}

TEST_F(TermDataTest, TermsThatTheVocabularyLacksAreReported) {
    // Only "Kite" is missing: the vocabulary has the term Beach, no term has the ID 0, and the user's own terms have
    // negative IDs.
    for (const auto& [id, text] : {std::pair(Beach, "Beach"), {77, "Kite"}, {0, "Nothing"}, {-1, "my dog"}})
        Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, text));
    EXPECT_EQ(RunReportTick(), QStringList()) << "without a vocabulary, all terms were reported";

    Dbs::Terms().SetDefaultTermData(SampleVocabulary::GetForLanguage(english_));
    EXPECT_EQ(RunReportTick(),
              QStringList(R"({"TagLanguage":"en","TotalTermCount":4,"IDs":[{"id":77,"text":"kite"}]})"));
}

TEST_F(TermDataTest, AnOptionPreventsReportsAboutMissingTerms) {
    // The program reports terms to our backend that the vocabulary lacks, such as this one.
    constexpr qint32 Kite = 77;
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(Kite, "Kite"));
    Dbs::Terms().SetDefaultTermData(SampleVocabulary::GetForLanguage(english_));
    ASSERT_EQ(RunReportTick().size(), 1);
    Dbs::Options().Set(Switch::SkipSendMissingTermData, true);
    EXPECT_EQ(RunReportTick(), QStringList());
}

} // namespace

} // namespace Velmora
