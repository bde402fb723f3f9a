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

class TermDataTest : public TestWorld {
protected:
    TermDataTest() {
        agency_.RedirectClients();
        Env::Init(Env::Current().AccountDirName);
        Macros::Init();
        WaitFor(Dbs::UnpersistFromFileAsync());
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        // Someone who may not upload videos needs no video tools.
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

    /// Lets a stalled store answer, and all end that waits for it.
    void FinishWait(ManualClock& clock, const Task<>& wait) {
        EXPECT_TRUE(RunUntil([&] {
            agency_.SendHeldAnswers();
            // It looks ten times a second.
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
    const auto held = Dbs::Terms().AddOrUpdate(std::make_shared<Term>(700'001, "the beach"));
    const auto own = Dbs::Terms().FindOrAddTerm("my dog");
    int resets = 0;
    const Connection onReset = Dbs::Terms().CollectionChangedUnthrottled.connect([&](auto&&) { ++resets; });

    Update();
    EXPECT_EQ(held->Text(), "beach");
    EXPECT_EQ(GetTermText(700'002), "mountain");
    EXPECT_EQ(Dbs::Terms().GetDefaultTermData(700'002)->Category, TermCategory::Place);
    EXPECT_EQ(Dbs::Terms().GetDefaultTermData(700'001)->Popularity, 250);
    EXPECT_EQ(resets, 1);

    SetKeywordLanguage(german_);
    Update();
    EXPECT_EQ(held->Text(), "strand");
    EXPECT_EQ(GetTermText(700'002), "berg");
    EXPECT_EQ(GetTermText(700'003), "wald");
    EXPECT_EQ(own->Text(), "my dog");
    EXPECT_EQ(resets, 2);
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("Strand"), held);
    EXPECT_LT(Dbs::Terms().FindOrAddTerm("the beach")->ID(), 0) << "that is how it was called elsewhere";

    SetKeywordLanguage(english_);
    Update();
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("Beach"), held);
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
            blob.PutRuntimeItem("td" + QString::number(3 + language->Index), 9,
                                SampleVocabulary::MakeTermDataFile(vocabulary, *language));
        }
    });
    // As after a start, which has loaded the older one from the disk.
    Singletons::DestroyAll();
    Singleton<RuntimeItems>::Instance().ScanFolder();
    Update();
    EXPECT_TRUE(Dbs::Terms().GetTermData(77));
    EXPECT_TRUE(Dbs::Terms().GetDefaultTermData(77));
}

TEST_F(TermDataTest, AfterAFailedWaitForTheVocabularyNobodyWaitsAgainForFiveTimesAsLong) {
    ManualClock clock;
    PublishVocabulary();
    agency_.SetAnswer("blob/runtime/td3", AgencyAnswer{.status = 404}, 1);
    Update();
    agency_.SetAnswer("blob/runtime/td3", AgencyAnswer::Stall(), 1);
    const auto requests = [&] { return agency_.CountRequests("blob/runtime/td3"); };
    const qint64 start = clock.MonotonicMs();
    const auto first = Macros::LoadTermData().WaitForVocabularyAsync({});
    ASSERT_TRUE(RunUntil([&] { return requests() == 2; }));
    clock.Advance(60'000);
    FinishWait(clock, first);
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

TEST_F(TermDataTest, AfterAFailedWaitForTheVocabularyNobodyWaitsForAnotherUpdateEither) {
    ManualClock clock;
    PublishVocabulary();
    agency_.SetAnswer("blob/runtime/td3", AgencyAnswer{.status = 404}, 1);
    Update();
    agency_.SetAnswer("blob/runtime/td3", AgencyAnswer{.status = 404, .delivery = AgencyAnswer::Stall().delivery}, 2);
    const auto first = Macros::LoadTermData().WaitForVocabularyAsync({});
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("blob/runtime/td3") == 2; }));
    clock.Advance(60'000);
    FinishWait(clock, first);
    Macros::UpdateRuntime().Request();
    EXPECT_TRUE(Macros::LoadTermData().WaitForVocabularyAsync({}).isReady());
    FinishWait(clock, first);
}

TEST_F(TermDataTest, AToolWhoseSignatureNeverArrivesDoesNotBlockTheUpdateForever) {
    ManualClock clock;
    PublishVocabulary();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = 0x8; });
    agency_.SetAnswer("blob/runtime/ffml-1.sig", AgencyAnswer::Stall(), 1);
    Macros::UpdateRuntime().Request();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("blob/runtime/ffml-1.sig") == 1; }));
    clock.Advance(60'000);
    EXPECT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }, 60));
    agency_.SendHeldAnswers();
}

TEST_F(TermDataTest, IfOnlyTheDefaultVocabularyIsMissingItIsDownloadedAgain) {
    PublishVocabulary();
    SetKeywordLanguage(german_);
    agency_.SetAnswer("blob/runtime/td3", AgencyAnswer{.status = 404}, 1);
    Update();
    EXPECT_FALSE(Dbs::Terms().IsKeywordLanguageLoaded());
    WaitFor(Macros::LoadTermData().WaitForVocabularyAsync({}));
    EXPECT_EQ(GetTermText(700'001), "strand");
}

TEST_F(TermDataTest, WaitingForTheVocabularyDoesNotIncludeTheVideoTools) {
    PublishVocabulary();
    Dbs::Admin().Change([](AdminFields& f) { f.Roles.RoleFlags = 0x8; });
    agency_.SetAnswer("blob/runtime/ff", AgencyAnswer::Stall());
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
    clock.Advance(600'000);
    EXPECT_TRUE(RunUntil([] { return !Macros::UpdateRuntime().Running(); }));
    EXPECT_TRUE(Dbs::Terms().IsKeywordLanguageLoaded());
    clock.Advance(600'000);
    EXPECT_EQ(agency_.CountRequests("blob/runtime.json"), 2);
}

TEST_F(TermDataTest, ALanguageThatIsChosenDuringAnUpdateIsLoadedToo) {
    PublishVocabulary();
    Macros::UpdateRuntime().Request();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("blob/runtime/") > 0; }));
    SetKeywordLanguage(german_);
    Update();
    EXPECT_EQ(GetTermText(700'001), "strand");
}

TEST_F(TermDataTest, WithoutItsVocabularyAKeywordIsNotSentByItsNameInAnotherLanguage) {
    PublishVocabulary();
    Update();
    TermRefs refs;
    refs.Add(Dbs::Terms()[700'001]->ID());
    const auto countSentKeywords = [&](const char* id) {
        const KeywordCheck check(refs, {{"beach", {{id, "Beach", {}}}}}, 50);
        EXPECT_NE(check.IsComplete, check.Keywords.empty());
        return check.Keywords.size();
    };
    agency_.SetAnswer("blob/runtime/td6-1", AgencyAnswer{.status = 503});
    SetKeywordLanguage(german_);
    Update();
    EXPECT_EQ(countSentKeywords("8"), 0u) << "the German for something else";
    EXPECT_EQ(countSentKeywords("700001"), 1u);
    agency_.ClearAnswersAndFaults();
    Update();
    EXPECT_EQ(countSentKeywords("8"), 1u);
    // It has none, and is asked in English.
    SetKeywordLanguage(Refs::Languages().GetForLocale("nl"));
    Update();
    EXPECT_EQ(countSentKeywords("8"), 0u);
    EXPECT_EQ(KeywordCheck::GetTextsInOtherLanguages(refs), (QMap<QString, QStringList>{{"en", {"beach"}}}));
}

TEST_F(TermDataTest, AVocabularyFileIsReadAsItsFormatIsDefined) {
    // Three entries: 5 with a category that nobody knows, 8, and 8 again, which counts.
    const auto records = QByteArray::fromHex("03000000"
                                             "05"
                                             "ee"
                                             "07"
                                             "0141"
                                             "03"
                                             "01"
                                             "08"
                                             "0142"
                                             "00"
                                             "03"
                                             "ff"
                                             "02c384");
    agency_.UseService<BlobStore>(
        [&](BlobStore& blob) { blob.PutRuntimeItem("td3", 1, DeflateFile(Crypto::EncryptTermData(records))); });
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
        {"under another key", DeflateFile(QByteArray(160, 'x'))},
        {"records cut off", DeflateFile(Crypto::EncryptTermData(records.first(records.size() / 2)))},
        {"a count that cannot be", DeflateFile(Crypto::EncryptTermData("\xff\xff\xff\x7f"))},
    };
    int failures = 0;
    for (const auto& [what, file] : damaged) {
        SCOPED_TRACE(what);
        agency_.UseService<BlobStore>([&](BlobStore& blob) { blob.PutRuntimeItem("td3", 1, file); });
        Update();
        EXPECT_EQ(CountEvents(AppEvent::TermDataNotLoaded), ++failures);
        EXPECT_FALSE(Dbs::Terms().IsVocabularyLoaded());
        EXPECT_EQ(GetTermText(700'001), "?");
        Singletons::DestroyAll();
        Singleton<RuntimeItems>::Instance().ScanFolder();
    }
    PublishVocabulary();
    Update();
    EXPECT_EQ(GetTermText(700'001), "beach");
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
    for (const auto& [id, text] : {std::pair(700'001, "Beach"), {77, "Kite"}, {0, "Nothing"}, {-1, "my dog"}})
        Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, text));
    runTick40();
    EXPECT_TRUE(reports.empty()) << "without a vocabulary every term would be missing";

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
