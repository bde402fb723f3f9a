#include "StandIn/keywords/Lexicon.h"
#include "backend/RuntimeItems.h"
#include "catalogue/Tags.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_MatchKeywords.h"
#include "operations/Macro_PrefetchVisualSuggestions.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Singleton.h"
#include "settings/Options.h"
#include "support/KeywordTest.h"
#include "support/SampleUploads.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

#include <gmock/gmock.h>

#include <exiv2/exiv2.hpp>

namespace Velmora {

namespace {

using testing::Contains;

constexpr bool AreTyped = true;

constexpr qint64 Second = 1'000;
constexpr qint64 Minute = 60 * Second;

class KeywordLookupTest : public KeywordTest {
protected:
    void LookUp(const std::shared_ptr<Asset>& asset) {
        lookup_.Request(asset->Keywords().Texts, {asset});
        WaitForMacro(lookup_);
    }

    /// From now on, all lookups fail until EndOutage is called.
    void StartOutage() { agency_.SetAnswer(LookupPath, AgencyAnswer::Json("{}")); }

    void EndOutage() { agency_.ClearAnswersAndFaults(); }

    /// Returns keywords that were added in German and still have to be looked up.
    static Keywords MakePendingGermanKeywords(const QStringList& texts) {
        Keywords keywords;
        for (const QString& text : texts)
            keywords.Add(text, true, "de");
        return keywords;
    }

    QString WritePhoto(const char* keywords) {
        const QString path = GetTempPath("photo.jpg");
        EXPECT_TRUE(MakePlainPicture(Qt::red).scaled(2000, 1500).save(path));
        const auto file = Exiv2::ImageFactory::open(path.toStdString());
        file->xmpData()["Xmp.dc.subject"] = keywords;
        file->writeMetadata();
        return path;
    }

    Macro_LookupKeywords& lookup_ = Macros::LookupKeywords();
};

TEST_F(KeywordLookupTest, AnAddedPhotoGetsItsTermsAndSuggestionsAutomatically) {
    SignIn(agency_);
    PublishPicture(Qt::red, {"forest"});
    WaitFor(Macros::AddAssets().ImportAsync(batch_, {WritePhoto("Beach, crane, qwzx")}));
    WaitForMacro(lookup_);
    WaitForMacro(Macros::PrefetchVisualSuggestions());

    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().front();
    EXPECT_THAT(GetTexts(asset->TermRefs()), Contains("beach"));
    EXPECT_THAT(asset->Keywords().Texts, testing::IsSupersetOf({"crane", "qwzx"}))
        << "a keyword with several meanings, or with none, was replaced";
    EXPECT_GT(Dbs::Tags()["crane"]->TermRefs().Count(), 1);
    EXPECT_EQ(Dbs::Tags()["qwzx"]->TermRefs().Count(), 0);
    EXPECT_EQ(asset->VisualSuggestions(), std::vector{GetTermID("forest")});
    EXPECT_FALSE(Dbs::UndoHandler().UndoIsPossible());
}

TEST_F(KeywordLookupTest, KnownKeywordsGetTheirTermsWithoutThePortal) {
    SignIn(agency_);
    lookup_.Request({"beach", "lake", "crane"});
    WaitForMacro(lookup_);
    StartOutage();
    WaitFor(Macros::AddAssets().ImportAsync(batch_, {WritePhoto("Lake, crane, forest, beach")}));
    WaitForMacro(lookup_);
    const auto asset = Dbs::Assets().AsList().front();
    EXPECT_EQ(GetTexts(asset->TermRefs()), (QStringList{"lake", "beach"}));
    EXPECT_EQ(asset->Keywords().Texts, (QStringList{"crane", "forest"}));

    EndOutage();
    clock_.Advance(10 * Second);
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()), (QStringList{"lake", "beach", "forest"}));
}

TEST_F(KeywordLookupTest, ATermThatWasKnownOnlyByAForeignNameIsMatchedAfterTheLookup) {
    SignIn(agency_);
    lookup_.Request({"beach"});
    WaitForMacro(lookup_);
    const qint32 beach = GetTermID("beach");
    Dbs::Terms().SetDefaultTermData({});
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(beach, "Strand"));
    const auto asset = AddPhoto({.tags = {"beach"}});
    LookUp(asset);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
}

TEST_F(KeywordLookupTest, AKeywordIsReplacedByItsTermAndTheStatusStays) {
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json(R"({"keywords":{"Gull":[{"term_id":"900001","term":"Gull"}],
        "tern":[{"term_id":"no number","term":"Tern"}]}})"));
    // The term for "tern" has no valid ID, so this keyword stays.
    const auto asset = AddPhoto({.tags = {"gull", "tern"}, .status = AssetStatus::Ready});
    LookUp(asset);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("gull"));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("tern"));
    EXPECT_EQ(asset->Status(), AssetStatus::Ready)
        << "the status was updated as after an edit, which finds the asset's errors";
    EXPECT_TRUE(asset->StockDirty());
}

TEST_F(KeywordLookupTest, TheTermsOfTypedKeywordsCanMakeAnAssetReady) {
    SignIn(agency_);
    const auto add = [&](AssetStatus status) {
        const auto asset = AddPhoto(
            {.title = "Harbour", .tags = {"beach"}, .terms = {"forest", "lake", "sunset", "boat"}, .status = status});
        asset->SetDescription("Boats at the quay.");
        asset->SetShootDate(DateTime(2020, 6, 3));
        asset->SetShootCountry(Refs::UnitedStates());
        return asset;
    };
    const auto sentBack = add(AssetStatus::Revise), notRequested = add(AssetStatus::Revise);
    const auto typed = add(AssetStatus::New), notTyped = add(AssetStatus::New);
    lookup_.Request(notTyped->Keywords().Texts, {notTyped});
    lookup_.Request(typed->Keywords().Texts, {typed, sentBack}, AreTyped);
    WaitForMacro(lookup_);
    EXPECT_FALSE(notTyped->HasErrors());
    EXPECT_EQ(notTyped->Status(), AssetStatus::New) << "keywords that the user hasn't typed changed the status";
    EXPECT_EQ(typed->Status(), AssetStatus::Ready);
    EXPECT_EQ(sentBack->Status(), AssetStatus::ReadyResubmit);
    EXPECT_FALSE(notRequested->HasErrors()) << "this asset didn't get the term";
    EXPECT_EQ(notRequested->Status(), AssetStatus::Revise) << "the keywords of another asset changed the status";
}

TEST_F(KeywordLookupTest, AKeywordThatTheAnswerLeavesOutCountsAsUnknown) {
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json(R"({"keywords":{"gull":[{"term_id":"900001","term":"Gull"}]}})"));
    const auto asset = AddPhoto({.tags = {"gull", "qwzx"}});
    LookUp(asset);
    ASSERT_TRUE(Dbs::Tags().ContainsKey("qwzx"))
        << "the keyword pane would show for ever that this keyword is being looked up";
    EXPECT_EQ(Dbs::Tags()["qwzx"]->TermRefs().Count(), 0);
    EXPECT_EQ(asset->Keywords().Texts, QStringList("qwzx"));
}

TEST_F(KeywordLookupTest, TermsHaveTheOrderOfTheirKeywords) {
    SignIn(agency_);
    for (const QStringList& keywords : {QStringList{"lake", "beach", "forest"}, {"forest", "beach", "lake"}}) {
        const auto asset = AddPhoto({.tags = keywords});
        LookUp(asset);
        EXPECT_EQ(GetTexts(asset->TermRefs()), keywords);
    }
    // The order is the same if some keywords are already known, or are being looked up for another photo.
    WaitFor(Macros::AddAssets().ImportAsync(batch_, {WritePhoto("Sea, lake, boat, beach")}));
    const auto added = Dbs::Assets().AsList().back(), next = AddPhoto({.tags = {"sunset", "boat", "river"}});
    LookUp(next);
    EXPECT_EQ(GetTexts(added->TermRefs()), (QStringList{"sea", "lake", "boat", "beach"}));
    EXPECT_EQ(GetTexts(next->TermRefs()), (QStringList{"sunset", "boat", "river"}));
}

TEST_F(KeywordLookupTest, AllAssetsThatWaitForAKeywordGetItsTerm) {
    SignIn(agency_);
    const auto markAsLookedUp = [](Asset& asset) {
        asset.Change([](AssetFields& f) { f.Keywords.Edit().AutoMatch.clear(); });
    };
    const auto asset = AddPhoto({.tags = {"beach", "crane"}}), another = AddPhoto({.tags = {"beach", "lake"}}),
               submitted = AddPhoto({.tags = {"beach"}, .status = AssetStatus::Submitted});
    const auto before = submitted->SharedData();
    LookUp(asset);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
    // The second asset gets the term too, although "beach" was requested only for the first one.
    EXPECT_EQ(GetTexts(another->TermRefs()), QStringList("beach"));
    EXPECT_EQ(another->Keywords().Texts, QStringList("lake"));
    EXPECT_EQ(submitted->SharedData(), before);

    // A keyword that was looked up before gets no term automatically, because the user has already seen the result.
    const auto later = AddPhoto({.tags = {"beach"}});
    markAsLookedUp(*later);
    LookUp(later);
    EXPECT_EQ(later->TermRefs().Count(), 0);
}

TEST_F(KeywordLookupTest, AKeywordIsLookedUpInTheLanguageInWhichItWasAdded) {
    SignIn(agency_);
    // "Boot" is the German word for a boat. In English it is a shoe.
    LookUp(AddPhoto({.tags = {"boot", "lake"}}));
    StartOutage();
    const auto waiting = AddPhoto({.tags = {"forest", "lake", "qwzx"}});
    LookUp(waiting);

    const Language& german = Refs::Languages().GetForLocale("de");
    Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &german; });
    Dbs::Terms().SetLocalTermData(german, SampleVocabulary::GetForLanguage(german));

    const auto inGerman = AddPhoto({.tags = {"boot"}});
    LookUp(inGerman);
    EXPECT_EQ(inGerman->TermRefs().Count(), 0);
    EndOutage();
    LookUp(inGerman);
    EXPECT_EQ(inGerman->TermRefs().IDs, std::vector{GetTermID("boat")});
    WaitFor(Macro_LookupKeywords::MatchPendingKeywordsAsync({waiting}, {}));
    EXPECT_EQ(waiting->TermRefs().IDs, (std::vector{GetTermID("lake"), GetTermID("forest")}));
    EXPECT_EQ(waiting->Keywords().Texts, QStringList("qwzx"));
    EXPECT_TRUE(waiting->Keywords().AutoMatch.isEmpty());
}

TEST_F(KeywordLookupTest, ARequestHasUpToAHundredKeywordsAndNoneIsRequestedTwice) {
    SignIn(agency_);
    std::vector<qsizetype> requestSizes;
    const Connection onStatus =
        lookup_.KeywordStatusChanged.connect([&](const QStringList& texts) { requestSizes.push_back(texts.size()); });
    QStringList texts;
    while (texts.size() < 250)
        texts << QStringLiteral("a, b&c+%1").arg(texts.size());
    lookup_.Request(texts + texts);
    WaitForMacro(lookup_);
    EXPECT_THAT(requestSizes, testing::ElementsAre(100, 100, 50));
    EXPECT_TRUE(Dbs::Tags().ContainsKey("a, b&c+249"));
}

TEST_F(KeywordLookupTest, ALookupWithoutASignInIsRepeatedOnlyAfterASignIn) {
    const auto asset = AddPhoto({.tags = {"beach"}});
    LookUp(asset);
    EXPECT_EQ(lookup_.LastError(), RequestError::SignIn);
    clock_.Advance(2 * Minute);
    EXPECT_EQ(CountEvents(AppEvent::KeywordLookupFailed), 1);
    SignIn(agency_);
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
}

TEST_F(KeywordLookupTest, AllPendingKeywordsAreLookedUpAfterASignIn) {
    const auto addGerman = [&](AssetStatus status) {
        const auto asset = AddPhoto({.status = status});
        Keywords keywords = MakePendingGermanKeywords({"wald", "qwzx", "see"});
        keywords.Add("beach", true);
        asset->SetKeywords(keywords);
        return asset;
    };
    const auto submitted = addGerman(AssetStatus::Submitted),
               queued = AddPhoto({.tags = {"sea", "boat"}, .status = AssetStatus::Queued});
    AssetList german;
    while (german.size() < 30)
        german.push_back(addGerman(AssetStatus::New));
    SignIn(agency_);
    Dbs::UndoHandler().PushAndDo(
        std::make_unique<UndoAssetField>(AssetList{german[0]}, FieldDef::Title, QString("Lake")));
    Macros::AfterLogin().SignedIn();
    WaitForMacro(Macros::MatchKeywords());

    for (const auto& asset : german) {
        EXPECT_EQ(asset->TermRefs().IDs, (std::vector{GetTermID("forest"), GetTermID("lake"), GetTermID("beach")}));
        EXPECT_EQ(asset->Keywords().Texts, QStringList("qwzx"));
    }
    EXPECT_EQ(GetTexts(queued->TermRefs()), (QStringList{"sea", "boat"}));
    EXPECT_EQ(queued->Status(), AssetStatus::Queued);
    EXPECT_EQ(submitted->TermRefs().Count(), 0);
    EXPECT_EQ(agency_.CountRequests(LookupPath), 2) << "there must be one request for each language";
    EXPECT_TRUE(Dbs::UndoHandler().UndoIsPossible());
    Macros::AfterLogin().SignedIn();
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(agency_.CountRequests(LookupPath), 2);
}

TEST_F(KeywordLookupTest, NoTermIsChosenBeforeTheVocabularyDistinguishesTheMeanings) {
    SignIn(agency_);
    const auto asset = AddPhoto({.tags = {"crane"}});
    LookUp(asset);
    const auto lifting = Lexicon::LookUp("crane", "en")[0];
    // The portal uses this short name after it has read the keywords in a photo's file. Only the vocabulary has the
    // long name, which tells the machine from the bird.
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(lifting.id, "crane"));

    const Language& english = Refs::Languages().DefaultLanguage();
    auto vocabulary = SampleVocabulary::GetForLanguage(english);
    vocabulary.insert(lifting.id, {lifting.text});
    SampleUploads::WriteFile(Env::DataPathRuntime() + "/tdata0-1.data",
                             SampleVocabulary::MakeTermDataFile(vocabulary, english));
    Singleton<RuntimeItems>::Instance().ScanFolder();
    Dbs::Terms().SetDefaultTermData({});
    Macros::AfterLogin().SignedIn();
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(asset->TermRefs().Count(), 0);
}

TEST_F(KeywordLookupTest, AllPendingKeywordsAreLookedUpAfterASubmission) {
    SignIn(agency_);
    // These keywords are from an earlier run, and the lookup after the sign-in fails because the portal is unavailable.
    const QStringList texts{"river", "beach", "lake"};
    const auto waiting = AddPhoto({.tags = texts}), german = AddPhoto({}), submitted = AddPhoto({.tags = {"beach"}});
    german->SetKeywords(MakePendingGermanKeywords({"wald"}));
    StartOutage();
    Macros::AfterLogin().SignedIn();
    WaitForMacro(Macros::MatchKeywords());

    EndOutage();
    WaitFor(Macro_LookupKeywords::MatchPendingKeywordsAsync({submitted}, {}));
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(waiting->TermRefs()), texts);
    EXPECT_EQ(german->TermRefs().IDs, std::vector{GetTermID("forest")});
}

TEST_F(KeywordLookupTest, ALookupForASubmissionKeepsTheOrderOfTermsInOtherAssets) {
    SignIn(agency_);
    const QStringList failedTexts{"forest", "island", "coast"}, typedTexts{"river", "beach", "lake"},
        submittedTexts{"sunset", "boat", "sea"};
    const auto failed = AddPhoto({.tags = failedTexts}), typed = AddPhoto({.tags = typedTexts}),
               submitted = AddPhoto({.tags = submittedTexts});
    // The first lookup fails.
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json("{}"), 1);
    LookUp(failed);

    agency_.InjectFault(1, ServiceFault::Stall, LookupPath, 2);
    lookup_.Request(typedTexts, {typed}, AreTyped);
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(LookupPath) == 2; }));
    auto submission = Macro_LookupKeywords::MatchPendingKeywordsAsync({submitted}, {});
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(LookupPath) == 3; }));
    for (const char* word : {"island", "beach", "boat", "valley"})
        WaitFor(Macro_LookupKeywords::MatchPendingKeywordsAsync({AddPhoto({.tags = {word}})}, {}));
    agency_.SendHeldAnswers();
    WaitFor(std::move(submission));
    WaitForMacro(lookup_);
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(failed->TermRefs()), failedTexts);
    EXPECT_EQ(GetTexts(typed->TermRefs()), typedTexts);
    EXPECT_EQ(GetTexts(submitted->TermRefs()), submittedTexts);
}

TEST_F(KeywordLookupTest, AKeywordThatThePortalRefusesDoesNotBlockOthers) {
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, [](const AgencyRequest& request) {
        const QStringList texts = request.query.queryItemValue("keywords").split(',');
        if (texts.contains("§"))
            return AgencyAnswer::Json("{}", 400);
        const QString locale = QString::fromLatin1(request.headers.Get(PortalProtocol::Header::Language));
        return AgencyAnswer::Json(
            QJsonDocument(QJsonObject{{"keywords", Lexicon::LookUpAsJson(texts, locale)}}).toJson());
    });
    const auto asset = AddPhoto({.tags = {"beach", "§", "lake", "forest", "boat"}}), german = AddPhoto({});
    german->SetKeywords(MakePendingGermanKeywords({"wald", "see", "§"}));
    Macros::AfterLogin().SignedIn();
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(asset->TermRefs()), (QStringList{"beach", "lake", "forest", "boat"}));
    EXPECT_EQ(german->TermRefs().IDs, (std::vector{GetTermID("forest"), GetTermID("lake")}));
    EXPECT_THROW(WaitFor(Macro_LookupKeywords::MatchPendingKeywordsAsync({german}, {})), Exception)
        << "without an exception, the asset would be submitted";
    lookup_.Request({"§", "sky"});
    WaitForMacro(lookup_);
    EXPECT_TRUE(Dbs::Tags().ContainsKey("sky"));
    EXPECT_EQ(lookup_.ErrorFor("§"), RequestError::Server);
    EXPECT_EQ(lookup_.LastError(), RequestError::None);
}

TEST_F(KeywordLookupTest, ARefusedKeywordCausesOneRequestPerSubmission) {
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json("{}", 400));
    std::vector<std::shared_ptr<Asset>> photos;
    for (int i = 0; i < 10; ++i)
        photos.push_back(AddPhoto({.tags = {"§" + QString::number(i)}}));
    for (const auto& photo : photos) {
        EXPECT_THROW(WaitFor(Macro_LookupKeywords::MatchPendingKeywordsAsync({photo}, {})), Exception);
        WaitForMacro(Macros::MatchKeywords());
    }
    EXPECT_EQ(agency_.CountRequests(LookupPath), 10);
}

TEST_F(KeywordLookupTest, DuringAnOutageOneRequestIsSentAndKnownTermsAreAddedImmediately) {
    SignIn(agency_);
    QStringList texts = {"beach"};
    while (texts.size() < 250)
        texts << "qwzx" + QString::number(texts.size());
    const auto many = AddPhoto({.tags = texts}), german = AddPhoto({});
    german->SetKeywords(MakePendingGermanKeywords({"wald"}));
    StartOutage();
    lookup_.Request(texts, {many});
    WaitForMacro(lookup_);
    EXPECT_EQ(agency_.CountRequests(LookupPath), 1);
    Macros::AfterLogin().SignedIn();
    ASSERT_TRUE(RunUntil([&] { return CountEvents(AppEvent::GetSubmissionKeywordsFailed) == 3; }));
    EndOutage();
    clock_.Advance(10 * Minute);
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(many->TermRefs()), QStringList("beach"));
    EXPECT_EQ(german->TermRefs().IDs, std::vector{GetTermID("forest")});

    german->Change([](AssetFields& f) { f.Keywords.Edit().Add("qwzx", true, "de"); });
    Dbs::Assets().SetDiskDirty(false);
    WaitFor(Macro_LookupKeywords::MatchPendingKeywordsAsync({german}, {}));
    EXPECT_TRUE(Dbs::Assets().DiskDirty())
        << "unless this is saved, each start of the program looks up the keyword again";

    agency_.SetAnswer(LookupPath, AgencyAnswer::Stall());
    const auto known = AddPhoto({.tags = {"beach"}});
    lookup_.Request({"beach"}, {known});
    EXPECT_TRUE(RunUntil([&] { return known->TermRefs().Count() == 1; }));
}

TEST_F(KeywordLookupTest, DuringAnOutageTheLookupIsRepeatedEveryMinute) {
    SignIn(agency_);
    StartOutage();
    const auto asset = AddPhoto({.tags = {"beach"}});
    LookUp(asset);
    for (int minute = 1; minute <= 7; ++minute) {
        EXPECT_EQ(lookup_.LastError(), RequestError::Server);
        EXPECT_EQ(CountEvents(AppEvent::KeywordLookupFailed), minute);
        clock_.Advance(minute == 1 ? 10 * Second : Minute);
        WaitForMacro(lookup_);
    }
    EndOutage();
    lookup_.Request({"forest"});
    WaitForMacro(lookup_);
    EXPECT_EQ(lookup_.ErrorFor("beach"), RequestError::Server)
        << "no request for this keyword is running, so it must show the error";
    clock_.Advance(Minute);
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
}

TEST_F(KeywordLookupTest, TheTermsOfTypedKeywordsCanMakeAnAssetReadyEvenAfterAnOutage) {
    SignIn(agency_);
    QStringList texts = {"beach"};
    while (texts.size() < 250)
        texts << "qwzx" + QString::number(texts.size());
    const auto asset = AddPhoto({.title = "Harbour",
                                 .tags = {"beach"},
                                 .terms = {"forest", "lake", "sunset", "boat"},
                                 .status = AssetStatus::New});
    asset->SetDescription("Boats at the quay.");
    asset->SetShootDate(DateTime(2020, 6, 3));
    asset->SetShootCountry(Refs::UnitedStates());
    StartOutage();
    lookup_.Request(texts, {asset}, AreTyped);
    WaitForMacro(lookup_);
    EndOutage();
    Macros::AfterLogin().SignedIn();
    WaitForMacro(Macros::MatchKeywords());
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()).size(), 5);
    EXPECT_EQ(asset->Status(), AssetStatus::Ready);
}

} // namespace

} // namespace Velmora
