#include "StandIn/AgencyServer.h"
#include "StandIn/BlobStore.h"
#include "StandIn/SampleVocabulary.h"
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
        agency_.RedirectClients();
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
        agency_.UseService<BlobStore>([](BlobStore& blob) { blob.PutSampleVocabulary(); });
    }

    static void Update() {
        Macros::UpdateRuntime().Request();
        ASSERT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }));
    }

    /// Lets the server send the answers that it holds back, until the wait and the update have finished.
    void FinishWait(ManualClock& clock, const Task<>& wait) {
        EXPECT_TRUE(RunUntil([&] {
            agency_.SendHeldAnswers();
            // The wait checks every 100 ms whether the vocabulary has arrived.
            if (const qint64 due = clock.GetMsUntilNextAlarm(); due >= 0 && due <= 100)
                clock.Advance(due);
            return wait.isReady() && !Macros::UpdateRuntime().Running();
        }));
    }

    static void SetKeywordLanguage(const Language& language) {
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
    }

    static QString GetTermText(qint32 id) { return Dbs::Terms()[id]->Text(); }

    const Language& english_ = Refs::Languages().DefaultLanguage();
    const Language& german_ = Refs::Languages().GetForLocale("de");
    AgencyServer agency_;
};

TEST_F(TermDataTest, TermsHaveTheirNamesInTheKeywordLanguage) {
    PublishVocabulary();
    const auto beach = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(Beach, "the beach"));
    const auto ownTerm = Dbs::Terms().FindOrAddTerm("my dog");
    int resets = 0;
    const Connection onReset = Dbs::Terms().CollectionChangedUnthrottled.connect([&](auto&&) { ++resets; });

    Update();
    EXPECT_EQ(beach->Text(), "beach");
    EXPECT_EQ(GetTermText(Mountain), "mountain");
    EXPECT_EQ(Dbs::Terms().GetDefaultTermData(Mountain)->Category, TermCategory::Place);
    EXPECT_EQ(Dbs::Terms().GetDefaultTermData(Beach)->Popularity, 250);
    EXPECT_EQ(resets, 1);

    SetKeywordLanguage(german_);
    Update();
    EXPECT_EQ(beach->Text(), "strand");
    EXPECT_EQ(GetTermText(Mountain), "berg");
    EXPECT_EQ(GetTermText(Forest), "wald");
    EXPECT_EQ(ownTerm->Text(), "my dog");
    EXPECT_EQ(resets, 2);
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("Strand"), beach);
    EXPECT_LT(Dbs::Terms().FindOrAddTerm("the beach")->ID(), 0)
        << "a name that the term had before was found in the vocabulary";

    SetKeywordLanguage(english_);
    Update();
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("Beach"), beach);
    EXPECT_EQ(CountEvents(AppEvent::TermDataNotLoaded), 0);
}

TEST_F(TermDataTest, TheStoredVocabularyIsLoadedEvenIfTheServerDoesNotAnswer) {
    PublishVocabulary();
    Update();
    Dbs::Terms().SetDefaultTermData({});
    agency_.SetAnswer("blob", AgencyAnswer::Stall());
    Env::HandleTimerTick();
    EXPECT_TRUE(RunUntil([] { return Dbs::Terms().IsKeywordLanguageLoaded(); }));
}

TEST_F(TermDataTest, ANewerVocabularyIsUsedImmediately) {
    PublishVocabulary();
    SetKeywordLanguage(german_);
    Update();
    agency_.UseService<BlobStore>([this](BlobStore& blob) {
        for (const Language* language : {&english_, &german_}) {
            auto vocabulary = SampleVocabulary::GetForLanguage(*language);
            vocabulary[77].Text = "kite";
            blob.PutDownloadableFile("td" + QString::number(3 + language->Index), 9,
                                     SampleVocabulary::MakeTermDataFile(vocabulary, *language));
        }
    });
    // Simulate a start of the program, which has loaded the older vocabulary from the disk.
    Singletons::DestroyAll();
    Singleton<RuntimeItems>::Instance().ScanFolder();
    Update();
    EXPECT_TRUE(Dbs::Terms().GetTermData(77));
    EXPECT_TRUE(Dbs::Terms().GetDefaultTermData(77));
}

TEST_F(TermDataTest, AfterAFailedWaitForTheVocabularyTheProgramDoesNotWaitAgainForAWhile) {
    ManualClock clock;
    PublishVocabulary();
    agency_.SetAnswer(EnglishVocabulary, AgencyAnswer{.status = 404}, 1);
    Update();
    agency_.SetAnswer(EnglishVocabulary, AgencyAnswer::Stall(), 1);
    const auto requests = [&] { return agency_.CountRequests(EnglishVocabulary); };
    const qint64 start = clock.MonotonicMs();
    const auto first = Macros::LoadTermData().WaitForVocabularyAsync({});
    ASSERT_TRUE(RunUntil([&] { return requests() == 2; }));
    clock.Advance(Minute);
    FinishWait(clock, first);
    // Until five times the duration of the first wait has passed, every other wait ends immediately.
    for (const qint64 rest : {qint64(0), 5 * (clock.MonotonicMs() - start) - 1}) {
        clock.Advance(rest);
        EXPECT_TRUE(Macros::LoadTermData().WaitForVocabularyAsync({}).isReady());
        EXPECT_EQ(requests(), 2);
    }
    EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());
    clock.Advance(1);
    FinishWait(clock, Macros::LoadTermData().WaitForVocabularyAsync({}));
    EXPECT_TRUE(Dbs::Terms().IsKeywordLanguageLoaded());
}

TEST_F(TermDataTest, AfterAFailedWaitForTheVocabularyARunningUpdateIsNotAwaited) {
    ManualClock clock;
    PublishVocabulary();
    agency_.SetAnswer(EnglishVocabulary, AgencyAnswer{.status = 404}, 1);
    Update();
    agency_.SetAnswer(EnglishVocabulary, AgencyAnswer{.status = 404, .delivery = AgencyAnswer::Stall().delivery}, 2);
    const auto first = Macros::LoadTermData().WaitForVocabularyAsync({});
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(EnglishVocabulary) == 2; }));
    clock.Advance(Minute);
    FinishWait(clock, first);
    Macros::UpdateRuntime().Request();
    EXPECT_TRUE(Macros::LoadTermData().WaitForVocabularyAsync({}).isReady());
    FinishWait(clock, first);
}

TEST_F(TermDataTest, AToolWhoseSignatureNeverArrivesDoesNotBlockTheUpdateForever) {
    ManualClock clock;
    PublishVocabulary();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    agency_.SetAnswer("blob/runtime/ffml-1.sig", AgencyAnswer::Stall(), 1);
    Macros::UpdateRuntime().Request();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("blob/runtime/ffml-1.sig") == 1; }));
    clock.Advance(Minute);
    EXPECT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }, 60));
    agency_.SendHeldAnswers();
}

TEST_F(TermDataTest, IfOnlyTheDefaultVocabularyIsMissingItIsDownloadedAgain) {
    PublishVocabulary();
    SetKeywordLanguage(german_);
    agency_.SetAnswer(EnglishVocabulary, AgencyAnswer{.status = 404}, 1);
    Update();
    EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());
    WaitFor(Macros::LoadTermData().WaitForVocabularyAsync({}));
    EXPECT_EQ(GetTermText(Beach), "strand");
}

TEST_F(TermDataTest, WaitingForTheVocabularyDoesNotIncludeTheVideoTools) {
    PublishVocabulary();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = VideoRole; });
    agency_.SetAnswer(VideoTools, AgencyAnswer::Stall());
    Macros::UpdateRuntime().Request();
    WaitFor(Macros::LoadTermData().WaitForVocabularyAsync({}));
    EXPECT_TRUE(Dbs::Terms().IsKeywordLanguageLoaded());
    EXPECT_TRUE(Macros::UpdateRuntime().Running());
    EXPECT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), !Macros::UpdateRuntime().Running(); }));
}

TEST_F(TermDataTest, AListOfDownloadsThatCannotBeReadIsRequestedAgainAfterTenMinutes) {
    ManualClock clock;
    PublishVocabulary();
    agency_.SetAnswer("blob/runtime.json", AgencyAnswer::Nonsense(), 1);
    Update();
    EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());
    clock.Advance(10 * Minute);
    EXPECT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }));
    EXPECT_TRUE(Dbs::Terms().IsKeywordLanguageLoaded());
    clock.Advance(10 * Minute);
    EXPECT_EQ(agency_.CountRequests("blob/runtime.json"), 2);
}

TEST_F(TermDataTest, ALanguageThatIsChosenDuringAnUpdateIsLoadedToo) {
    PublishVocabulary();
    Macros::UpdateRuntime().Request();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("blob/runtime/") > 0; }));
    SetKeywordLanguage(german_);
    Update();
    EXPECT_EQ(GetTermText(Beach), "strand");
}

TEST_F(TermDataTest, WithoutItsVocabularyAKeywordIsNotSentByItsNameInAnotherLanguage) {
    PublishVocabulary();
    Update();
    TermRefs refs;
    refs.Add(Dbs::Terms()[Beach]->ID());
    const auto countSentKeywords = [&](const char* id) {
        const KeywordCheck check(refs, {{"beach", {{id, "Beach", {}}}}}, 50);
        EXPECT_NE(check.IsComplete, check.Keywords.empty());
        return check.Keywords.size();
    };
    agency_.SetAnswer(GermanVocabulary, AgencyAnswer{.status = 503});
    SetKeywordLanguage(german_);
    Update();
    EXPECT_EQ(countSentKeywords("8"), 0u)
        << "the portal answers with an English name, which may mean something else in German";
    EXPECT_EQ(countSentKeywords("700001"), 1u);
    agency_.ClearAnswersAndFaults();
    Update();
    EXPECT_EQ(countSentKeywords("8"), 1u);
    // There is no Dutch vocabulary, so the keyword is looked up in English.
    SetKeywordLanguage(Refs::Languages().GetForLocale("nl"));
    Update();
    EXPECT_EQ(countSentKeywords("8"), 0u);
    EXPECT_EQ(KeywordCheck::GetTextsInOtherLanguages(refs), (QMap<QString, QStringList>{{"en", {"beach"}}}));
}

TEST_F(TermDataTest, AllValuesInAVocabularyFileAreRead) {
    // After the number of entries, each entry has the distance from the ID before, the category, the popularity and the
    // text. The first category is unknown. ID 8 comes twice, and its last entry counts.
    const auto records = QByteArray::fromHex("03000000"
                                             "05ee070141"
                                             "0301080142"
                                             "0003ff02c384");
    agency_.UseService<BlobStore>(
        [&](BlobStore& blob) { blob.PutDownloadableFile("td3", 1, DeflateFile(Crypto::EncryptTermData(records))); });
    Update();
    const auto& vocabulary = Dbs::Terms().DefaultTermData();
    ASSERT_EQ(vocabulary.size(), 2);
    EXPECT_EQ(vocabulary[5].Text, "A");
    EXPECT_EQ(vocabulary[5].Category, TermCategory::None);
    EXPECT_EQ(vocabulary[5].Popularity, 7);
    EXPECT_EQ(vocabulary[8].Text, "Ä");
    EXPECT_EQ(vocabulary[8].Category, TermCategory::Place);
    EXPECT_EQ(vocabulary[8].Popularity, 255);
}

TEST_F(TermDataTest, ADamagedVocabularyIsDownloadedAgainAfterTheNextStart) {
    const QByteArray whole = SampleVocabulary::MakeTermDataFile(SampleVocabulary::GetForLanguage(english_), english_);
    const QByteArray records = Crypto::DecryptTermData(InflateFile(whole));
    const std::pair<const char*, QByteArray> damaged[] = {
        {"empty", {}},
        {"cut off", whole.first(whole.size() / 2)},
        {"encrypted with another key", DeflateFile(QByteArray(160, 'x'))},
        {"records cut off", DeflateFile(Crypto::EncryptTermData(records.first(records.size() / 2)))},
        {"an impossible number of records", DeflateFile(Crypto::EncryptTermData("\xff\xff\xff\x7f"))},
    };
    int failures = 0;
    for (const auto& [what, file] : damaged) {
        SCOPED_TRACE(what);
        agency_.UseService<BlobStore>([&](BlobStore& blob) { blob.PutDownloadableFile("td3", 1, file); });
        Update();
        EXPECT_EQ(CountEvents(AppEvent::TermDataNotLoaded), ++failures);
        EXPECT_FALSE(Dbs::Terms().IsVocabularyLoaded());
        EXPECT_EQ(GetTermText(Beach), "?");
        Singletons::DestroyAll();
        Singleton<RuntimeItems>::Instance().ScanFolder();
    }
    PublishVocabulary();
    Update();
    EXPECT_EQ(GetTermText(Beach), "beach");
}

TEST_F(TermDataTest, TermsThatTheVocabularyLacksAreReported) {
    std::vector<QString> reports;
    const Connection onReport = VL::Reported.connect([&](AppEvent event, auto&&, const QString& content) {
        if (event == AppEvent::MissingTerms)
            reports.push_back(content);
    });
    const auto runTick40 = [] {
        Env::Current().TickCount = 39;
        Env::HandleTimerTick();
        WaitForPoolWork();
    };
    for (const auto& [id, text] : {std::pair(Beach, "Beach"), {77, "Kite"}, {0, "Nothing"}, {-1, "my dog"}})
        Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, text));
    runTick40();
    EXPECT_TRUE(reports.empty()) << "without a vocabulary, all terms were reported";

    Dbs::Terms().SetDefaultTermData(SampleVocabulary::GetForLanguage(english_));
    runTick40();
    EXPECT_EQ(reports,
              std::vector<QString>{R"({"TagLanguage":"en","TotalTermCount":4,"IDs":[{"id":77,"text":"kite"}]})"});

    Dbs::Options().Set(Switch::SkipSendMissingTermData, true);
    runTick40();
    EXPECT_EQ(reports.size(), 1u);
}

} // namespace

} // namespace Velmora
