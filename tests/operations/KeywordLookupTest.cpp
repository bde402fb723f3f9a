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

    /// Does what an upload does before it submits the asset: looks up its keywords, and throws if that fails.
    static void LookUpForSubmission(const std::shared_ptr<Asset>& asset) {
        WaitFor(Macro_LookupKeywords::MatchPendingKeywordsAsync({asset}, {}));
    }

    /// Simulates the end of a sign-in, and waits until the program has looked up all pending keywords.
    static void RunLookupsAfterSignIn() {
        Macros::AfterLogin().SignedIn();
        WaitForMacro(Macros::MatchKeywords());
    }

    /// Adds an asset that only lacks a fifth term to be ready. Its keyword "beach" has that term.
    std::shared_ptr<Asset> AddPhotoThatLacksOneTerm(AssetStatus status) {
        const auto asset = AddPhoto(
            {.title = "Harbour", .tags = {"beach"}, .terms = {"forest", "lake", "sunset", "boat"}, .status = status});
        asset->SetDescription("Boats at the quay.");
        asset->SetShootDate(DateTime(2020, 6, 3));
        asset->SetShootCountry(Refs::UnitedStates());
        return asset;
    }

    static void ChangeKeywordLanguageToGerman() {
        const Language& german = Refs::Languages().GetForLocale("de");
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &german; });
        Dbs::Terms().SetLocalTermData(german, SampleVocabulary::GetForLanguage(german));
    }

    /// Makes the portal refuse all requests that contain this keyword. It answers others as usual.
    void RefuseKeyword(const QString& refused) {
        agency_.SetAnswer(LookupPath, [refused](const AgencyRequest& request) {
            const QStringList texts = request.query.queryItemValue("keywords").split(',');
            if (texts.contains(refused))
                return AgencyAnswer::Json("{}", 400);
            const QString locale = QString::fromLatin1(request.headers.Get(PortalProtocol::Header::Language));
            return AgencyAnswer::Json(
                QJsonDocument(QJsonObject{{"keywords", Lexicon::LookUpAsJson(texts, locale)}}).toJson());
        });
    }

    /// Returns this keyword and 249 others, which have no terms. A request has up to 100 keywords.
    static QStringList MakeKeywordsForSeveralRequests(const QString& first) {
        QStringList texts = {first};
        while (texts.size() < 250)
            texts << "qwzx" + QString::number(texts.size());
        return texts;
    }

    /// Submits another asset that has one keyword in common with a waiting one. Then submits an asset with a different
    /// keyword: after its lookup, the program already knows the term of the common keyword.
    void LookUpForOtherSubmissions(const QString& commonKeyword) {
        LookUpForSubmission(AddPhoto({.tags = {commonKeyword}}));
        LookUpForSubmission(AddPhoto({.tags = {"valley"}}));
    }

    /// Writes the English vocabulary to the disk with this term, and unloads it.
    static void UnloadEnglishVocabulary(qint32 termID, const QString& nameOfTerm) {
        const Language& english = Refs::Languages().DefaultLanguage();
        auto vocabulary = SampleVocabulary::GetForLanguage(english);
        vocabulary.insert(termID, {nameOfTerm});
        SampleUploads::WriteFile(Env::DataPathRuntime() + "/tdata0-1.data",
                                 SampleVocabulary::MakeTermDataFile(vocabulary, english));
        Singleton<RuntimeItems>::Instance().ScanFolder();
        Dbs::Terms().SetDefaultTermData({});
    }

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

TEST_F(KeywordLookupTest, AnAddedPhotoGetsTheTermsOfItsUnambiguousKeywords) {
    SignIn(agency_);
    // "Beach" has one meaning, so its term replaces it. "Crane" may be a bird or a machine, and "qwzx" is no word.
    WaitFor(Macros::AddAssets().ImportAsync(batch_, {WritePhoto("Beach, crane, qwzx")}));
    WaitForMacro(lookup_);
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    const auto asset = Dbs::Assets().AsList().front();
    EXPECT_THAT(GetTexts(asset->TermRefs()), Contains("beach"));
    EXPECT_THAT(asset->Keywords().Texts, testing::IsSupersetOf({"crane", "qwzx"}))
        << "a keyword with several meanings, or with none, was replaced";
    EXPECT_GT(Dbs::Tags()["crane"]->TermRefs().Count(), 1) << "the meanings of the keyword weren't stored";
    EXPECT_EQ(Dbs::Tags()["qwzx"]->TermRefs().Count(), 0);
    EXPECT_FALSE(Dbs::UndoHandler().UndoIsPossible()) << "the user can undo what the program has done itself";
}

TEST_F(KeywordLookupTest, ForAnAddedPhotoTheTermsOfSimilarPicturesAreSuggested) {
    SignIn(agency_);
    PublishPicture(Qt::red, {"forest"});
    const QString redPhoto = WritePhoto("Beach");
    WaitFor(Macros::AddAssets().ImportAsync(batch_, {redPhoto}));
    WaitForMacro(Macros::PrefetchVisualSuggestions());
    ASSERT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(Dbs::Assets().AsList().front()->VisualSuggestions(), std::vector{GetTermID("forest")});
}

TEST_F(KeywordLookupTest, DuringAnOutageAnAddedPhotoGetsTheTermsThatTheProgramAlreadyKnows) {
    SignIn(agency_);
    lookup_.Request({"beach", "lake", "crane"});
    WaitForMacro(lookup_);
    StartOutage();
    WaitFor(Macros::AddAssets().ImportAsync(batch_, {WritePhoto("Lake, crane, forest, beach")}));
    WaitForMacro(lookup_);
    const auto asset = Dbs::Assets().AsList().front();
    EXPECT_EQ(GetTexts(asset->TermRefs()), (QStringList{"lake", "beach"}));
    EXPECT_EQ(asset->Keywords().Texts, (QStringList{"crane", "forest"}))
        << "only a keyword with several meanings, and one that wasn't looked up yet, should be left";

    // The program asks the portal again after ten seconds.
    EndOutage();
    clock_.Advance(10 * Second);
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()), (QStringList{"lake", "beach", "forest"}));
}

TEST_F(KeywordLookupTest, ATermThatWasKnownOnlyByAForeignNameIsMatchedAfterTheNextLookup) {
    // The lookup of a keyword returns the terms of the agency's vocabulary that it may mean. If one of them has the
    // same name, it replaces the keyword.
    SignIn(agency_);
    lookup_.Request({"beach"});
    WaitForMacro(lookup_);
    // The program now knows which term "beach" means. But it has lost the English name of this term, and knows only the
    // German one. So it can't see that the term and the keyword have the same name.
    const Terms::Vocabulary noEnglishNames;
    Dbs::Terms().SetDefaultTermData(noEnglishNames);
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(GetTermID("beach"), "Strand"));

    // The answer to this lookup contains the English name again.
    const auto asset = AddPhoto({.tags = {"beach"}});
    LookUp(asset);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
}

TEST_F(KeywordLookupTest, AKeywordIsReplacedByTheTermWithItsName) {
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json(R"({"keywords":{"Gull":[{"term_id":"900001","term":"Gull"}]}})"));
    const auto asset = AddPhoto({.tags = {"gull"}});
    LookUp(asset);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("gull"));
    EXPECT_EQ(asset->Keywords().Texts, QStringList());
    EXPECT_TRUE(asset->StockDirty()) << "the new term wouldn't be sent to the portal";
}

TEST_F(KeywordLookupTest, AKeywordStaysIfTheIDOfItsTermIsInvalid) {
    // A lookup replaces each keyword by the agency's term with the same name. Here, one of the two terms has no valid
    // ID.
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json(R"({"keywords":{"gull":[{"term_id":"900001","term":"Gull"}],
        "tern":[{"term_id":"no number","term":"Tern"}]}})"));
    const auto asset = AddPhoto({.tags = {"gull", "tern"}});
    LookUp(asset);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("gull"));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("tern"));
}

TEST_F(KeywordLookupTest, AReadyAssetStaysReadyWhenTheProgramAddsATerm) {
    SignIn(agency_);
    // This asset lacks its title and other fields. An edit by the user would check that, and change the status.
    const auto asset = AddPhoto({.tags = {"beach"}, .status = AssetStatus::Ready});
    LookUp(asset);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
    EXPECT_EQ(asset->Status(), AssetStatus::Ready);
}

TEST_F(KeywordLookupTest, TheTermOfATypedKeywordCanMakeAnAssetReady) {
    // When the user edits an asset, it becomes ready if it now has everything that the agency needs, such as five
    // terms. Typing a keyword is an edit, too, but its term comes only after the lookup. These two assets have four
    // terms, and the lookup of "beach" brings the fifth.
    SignIn(agency_);
    const auto newAsset = AddPhotoThatLacksOneTerm(AssetStatus::New);
    const auto rejected = AddPhotoThatLacksOneTerm(AssetStatus::Revise);
    lookup_.Request({"beach"}, {newAsset, rejected}, AreTyped);
    WaitForMacro(lookup_);
    EXPECT_EQ(newAsset->Status(), AssetStatus::Ready);
    EXPECT_EQ(rejected->Status(), AssetStatus::ReadyResubmit);
}

TEST_F(KeywordLookupTest, OnlyAssetsWithTypedKeywordsBecomeReadyByTheirTerms) {
    // Only an edit by the user makes an asset ready. Typing a keyword is such an edit, but its term comes later, with
    // the answer of the portal. All three assets have the keyword "beach", and its term is the last thing that they
    // need. But the user has typed it for only one of them. The third asset isn't even part of a request: an answer
    // adds the term to all assets with this keyword.
    SignIn(agency_);
    const auto notTyped = AddPhotoThatLacksOneTerm(AssetStatus::New);
    const auto typed = AddPhotoThatLacksOneTerm(AssetStatus::New);
    const auto notRequested = AddPhotoThatLacksOneTerm(AssetStatus::Revise);
    lookup_.Request({"beach"}, {notTyped});
    lookup_.Request({"beach"}, {typed}, AreTyped);
    WaitForMacro(lookup_);
    for (const auto& asset : {notTyped, typed, notRequested})
        EXPECT_FALSE(asset->HasErrors()) << "the asset didn't get the term";
    EXPECT_EQ(typed->Status(), AssetStatus::Ready);
    EXPECT_EQ(notTyped->Status(), AssetStatus::New);
    EXPECT_EQ(notRequested->Status(), AssetStatus::Revise);
}

TEST_F(KeywordLookupTest, AKeywordThatThePortalsAnswerLeavesOutHasNoTerms) {
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json(R"({"keywords":{"gull":[{"term_id":"900001","term":"Gull"}]}})"));
    const auto asset = AddPhoto({.tags = {"gull", "qwzx"}});
    LookUp(asset);
    // Dbs::Tags() contains the results of all lookups.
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
}

TEST_F(KeywordLookupTest, TermsHaveTheOrderOfTheirKeywordsEvenIfSomeAreAlreadyKnown) {
    // The program already knows the terms of two keywords of the first photo.
    SignIn(agency_);
    lookup_.Request({"lake", "beach"});
    WaitForMacro(lookup_);
    // The import starts the lookup of the other two. It is still running when the second photo is added. That photo
    // also has the keyword "boat", and must not get its term before that of "sunset".
    WaitFor(Macros::AddAssets().ImportAsync(batch_, {WritePhoto("Sea, lake, boat, beach")}));
    const auto first = Dbs::Assets().AsList().back(), second = AddPhoto({.tags = {"sunset", "boat", "river"}});
    LookUp(second);
    EXPECT_EQ(GetTexts(first->TermRefs()), (QStringList{"sea", "lake", "boat", "beach"}));
    EXPECT_EQ(GetTexts(second->TermRefs()), (QStringList{"sunset", "boat", "river"}));
}

TEST_F(KeywordLookupTest, AllEditableAssetsThatWaitForAKeywordGetItsTerm) {
    // Only the keywords of the first asset are looked up. "Beach" has a term, and "crane" may mean several.
    SignIn(agency_);
    const auto requested = AddPhoto({.tags = {"beach", "crane"}}), another = AddPhoto({.tags = {"beach", "lake"}}),
               submitted = AddPhoto({.tags = {"beach"}, .status = AssetStatus::Submitted});
    const auto submittedBefore = submitted->SharedData();
    LookUp(requested);
    EXPECT_EQ(GetTexts(requested->TermRefs()), QStringList("beach"));
    EXPECT_EQ(GetTexts(another->TermRefs()), QStringList("beach"));
    EXPECT_EQ(another->Keywords().Texts, QStringList("lake")) << "a keyword was replaced that wasn't looked up";
    EXPECT_EQ(submitted->SharedData(), submittedBefore) << "a submitted asset was changed";
}

TEST_F(KeywordLookupTest, AKeywordWhoseResultTheUserHasAlreadySeenIsNotReplaced) {
    SignIn(agency_);
    lookup_.Request({"beach"});
    WaitForMacro(lookup_);
    const auto asset = AddPhoto({.tags = {"beach"}});
    // AutoMatch has the keywords that still wait for their first lookup. If a keyword isn't there, the user has seen
    // its terms and has kept the keyword all the same.
    asset->Change([](AssetFields& f) { f.Keywords.Edit().AutoMatch.clear(); });
    LookUp(asset);
    EXPECT_EQ(asset->TermRefs().Count(), 0);
}

TEST_F(KeywordLookupTest, AKeywordThatIsKnownInEnglishIsLookedUpAgainInGerman) {
    SignIn(agency_);
    // "Boot" is the German word for a boat. In English it is a shoe.
    LookUp(AddPhoto({.tags = {"boot"}}));
    StartOutage();
    ChangeKeywordLanguageToGerman();
    const auto asset = AddPhoto({.tags = {"boot"}});
    LookUp(asset);
    EXPECT_EQ(asset->TermRefs().Count(), 0) << "the asset got the term of the English word";
    EndOutage();
    LookUp(asset);
    EXPECT_EQ(asset->TermRefs().IDs, std::vector{GetTermID("boat")});
}

TEST_F(KeywordLookupTest, AWaitingKeywordIsLookedUpInTheLanguageInWhichItWasAdded) {
    // A lookup replaces each keyword by the agency's term with the same name. The first lookup of these English
    // keywords fails. Before the next one, the user changes to German keywords.
    SignIn(agency_);
    StartOutage();
    const auto asset = AddPhoto({.tags = {"forest", "lake", "qwzx"}});
    LookUp(asset);
    ChangeKeywordLanguageToGerman();
    EndOutage();
    LookUpForSubmission(asset);
    EXPECT_EQ(asset->TermRefs().IDs, (std::vector{GetTermID("forest"), GetTermID("lake")}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("qwzx")) << "only this keyword, which is no word, has no term";
    EXPECT_TRUE(asset->Keywords().AutoMatch.isEmpty()) << "a keyword would be looked up again";
}

TEST_F(KeywordLookupTest, ARequestHasUpToAHundredKeywordsAndNoneIsRequestedTwice) {
    SignIn(agency_);
    // After each request, this event is raised with the keywords of the request.
    std::vector<qsizetype> requestSizes;
    const Connection onStatus =
        lookup_.KeywordStatusChanged.connect([&](const QStringList& texts) { requestSizes.push_back(texts.size()); });
    QStringList texts;
    for (int i = 0; i < 250; ++i)
        texts << "word" + QString::number(i);
    lookup_.Request(texts + texts);
    WaitForMacro(lookup_);
    EXPECT_THAT(requestSizes, testing::ElementsAre(100, 100, 50));
}

TEST_F(KeywordLookupTest, AKeywordMayContainCharactersThatSeparateValuesInARequest) {
    SignIn(agency_);
    // Dbs::Tags() contains the results of all lookups.
    lookup_.Request({"a, b&c+1", "beach"});
    WaitForMacro(lookup_);
    EXPECT_TRUE(Dbs::Tags().ContainsKey("a, b&c+1"));
    EXPECT_TRUE(Dbs::Tags().ContainsKey("beach"));
}

TEST_F(KeywordLookupTest, ALookupWithoutASignInIsRepeatedOnlyAfterASignIn) {
    const auto asset = AddPhoto({.tags = {"beach"}});
    LookUp(asset);
    EXPECT_EQ(lookup_.LastError(), RequestError::SignIn);
    clock_.Advance(2 * Minute);
    EXPECT_EQ(CountEvents(AppEvent::KeywordLookupFailed), 1) << "the program has tried again without a sign-in";
    SignIn(agency_);
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
}

TEST_F(KeywordLookupTest, AfterASignInPendingKeywordsAreLookedUpInTheirLanguages) {
    // "Wald" is German for a forest, and "See" for a lake. "Beach" was added in English.
    SignIn(agency_);
    const auto asset = AddPhoto({});
    Keywords keywords = MakePendingGermanKeywords({"wald", "qwzx", "see"});
    keywords.Add("beach", true);
    asset->SetKeywords(keywords);
    RunLookupsAfterSignIn();
    EXPECT_EQ(asset->TermRefs().IDs, (std::vector{GetTermID("forest"), GetTermID("lake"), GetTermID("beach")}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("qwzx"));
}

TEST_F(KeywordLookupTest, AfterASignInOneRequestPerLanguageLooksUpTheKeywordsOfAllAssets) {
    SignIn(agency_);
    AssetList assets;
    while (assets.size() < 30) {
        assets.push_back(AddPhoto({}));
        Keywords keywords = MakePendingGermanKeywords({"wald", "qwzx"});
        keywords.Add("beach", true);
        assets.back()->SetKeywords(keywords);
    }
    RunLookupsAfterSignIn();
    for (const auto& asset : assets)
        EXPECT_EQ(asset->TermRefs().IDs, (std::vector{GetTermID("forest"), GetTermID("beach")}));
    constexpr int LanguageCount = 2;
    EXPECT_EQ(agency_.CountRequests(LookupPath), LanguageCount);

    RunLookupsAfterSignIn();
    EXPECT_EQ(agency_.CountRequests(LookupPath), LanguageCount) << "the next sign-in has looked up keywords again";
}

TEST_F(KeywordLookupTest, AfterASignInAQueuedAssetGetsItsTermsAndASubmittedOneDoesNot) {
    SignIn(agency_);
    const auto queued = AddPhoto({.tags = {"sea", "boat"}, .status = AssetStatus::Queued});
    const auto submitted = AddPhoto({.tags = {"beach"}, .status = AssetStatus::Submitted});
    RunLookupsAfterSignIn();
    EXPECT_EQ(GetTexts(queued->TermRefs()), (QStringList{"sea", "boat"}));
    EXPECT_EQ(queued->Status(), AssetStatus::Queued) << "the new terms took the asset out of the upload queue";
    EXPECT_EQ(submitted->TermRefs().Count(), 0);
}

TEST_F(KeywordLookupTest, TheLookupAfterASignInDoesNotForgetWhatTheUserCanUndo) {
    SignIn(agency_);
    const auto asset = AddPhoto({.tags = {"beach"}});
    Dbs::UndoHandler().PushAndDo(
        std::make_unique<UndoAssetField>(AssetList{asset}, FieldDef::Title, QString("A new title")));
    RunLookupsAfterSignIn();
    ASSERT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
    EXPECT_TRUE(Dbs::UndoHandler().UndoIsPossible());
}

TEST_F(KeywordLookupTest, ALookupLoadsTheVocabularyBeforeItComparesTheNamesOfTermsWithAKeyword) {
    // "Crane" may mean a machine or a bird. The vocabulary has longer names for both terms, so neither has the name of
    // the keyword, and the user must choose.
    SignIn(agency_);
    const auto asset = AddPhoto({.tags = {"crane"}});
    LookUp(asset);

    // But the portal sometimes sends the machine with the short name "crane", and the program has stored this name.
    // Without the vocabulary, it would believe that the keyword means the machine.
    const auto machine = Lexicon::LookUp("crane", "en")[0];
    const QString& longName = machine.text;
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(machine.id, "crane"));
    UnloadEnglishVocabulary(machine.id, longName);

    RunLookupsAfterSignIn();
    EXPECT_EQ(asset->TermRefs().Count(), 0) << "the program has chosen the machine, although the bird may be meant";
}

TEST_F(KeywordLookupTest, AllPendingKeywordsAreLookedUpAfterASubmission) {
    // Two assets have keywords that were never looked up: one was described in English, and the other one in German.
    // The lookup after the sign-in fails, too, because the portal is unavailable.
    SignIn(agency_);
    const QStringList texts{"river", "beach", "lake"};
    const auto english = AddPhoto({.tags = texts}), german = AddPhoto({}), submitted = AddPhoto({.tags = {"beach"}});
    german->SetKeywords(MakePendingGermanKeywords({"wald"}));
    StartOutage();
    RunLookupsAfterSignIn();

    // Then a third asset is submitted. The lookup of its keyword succeeds, so the program also looks up all others.
    EndOutage();
    LookUpForSubmission(submitted);
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(english->TermRefs()), texts);
    EXPECT_EQ(german->TermRefs().IDs, std::vector{GetTermID("forest")}) << "\"Wald\" is the German word for a forest";
}

// Photographers put the most important keywords first, so the terms of an asset must have the order of its keywords.

TEST_F(KeywordLookupTest, AfterAFailedLookupTheTermsStillHaveTheOrderOfTheirKeywords) {
    SignIn(agency_);
    const QStringList keywords{"forest", "island", "coast"};
    const auto asset = AddPhoto({.tags = keywords});
    constexpr int Once = 1;
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json("{}"), Once);
    LookUp(asset);
    // Meanwhile, the program learns the term of the second keyword. If the asset got it at once, it would come first.
    LookUpForOtherSubmissions("island");
    WaitForMacro(lookup_);
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(asset->TermRefs()), keywords);
}

TEST_F(KeywordLookupTest, TheTermsOfTypedKeywordsHaveTheirOrderEvenIfAnotherAssetWithOneOfThemIsSubmitted) {
    // The user has just typed these keywords, and the portal is slow to answer.
    SignIn(agency_);
    const QStringList keywords{"river", "beach", "lake"};
    const auto asset = AddPhoto({.tags = keywords});
    constexpr int NextRequest = 1;
    agency_.InjectFault(NextRequest, ServiceFault::Stall, LookupPath);
    lookup_.Request(keywords, {asset}, AreTyped);
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(LookupPath) == 1; }));
    // Meanwhile, the program learns the term of the second keyword. If the asset got it at once, it would come first.
    LookUpForOtherSubmissions("beach");
    agency_.SendHeldAnswers();
    WaitForMacro(lookup_);
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(asset->TermRefs()), keywords);
}

TEST_F(KeywordLookupTest, TermsHaveTheOrderOfTheirKeywordsEvenIfTwoAssetsWithTheSameKeywordAreSubmitted) {
    // The program looks up these keywords for a submission, and the portal is slow to answer.
    SignIn(agency_);
    const QStringList keywords{"sunset", "boat", "sea"};
    const auto asset = AddPhoto({.tags = keywords});
    constexpr int NextRequest = 1;
    agency_.InjectFault(NextRequest, ServiceFault::Stall, LookupPath);
    auto submission = Macro_LookupKeywords::MatchPendingKeywordsAsync({asset}, {});
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests(LookupPath) == 1; }));
    // Meanwhile, the program learns the term of the second keyword. If the asset got it at once, it would come first.
    LookUpForOtherSubmissions("boat");
    agency_.SendHeldAnswers();
    WaitFor(std::move(submission));
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(asset->TermRefs()), keywords);
}

TEST_F(KeywordLookupTest, AfterASignInAKeywordThatThePortalRefusesDoesNotBlockOthers) {
    SignIn(agency_);
    // The portal refuses a whole request because of one keyword, so the program must ask again without it.
    RefuseKeyword("§");
    const auto english = AddPhoto({.tags = {"beach", "§", "lake", "forest", "boat"}}), german = AddPhoto({});
    german->SetKeywords(MakePendingGermanKeywords({"wald", "see", "§"}));
    RunLookupsAfterSignIn();
    EXPECT_EQ(GetTexts(english->TermRefs()), (QStringList{"beach", "lake", "forest", "boat"}));
    EXPECT_EQ(german->TermRefs().IDs, (std::vector{GetTermID("forest"), GetTermID("lake")}));
}

TEST_F(KeywordLookupTest, AnAssetWithAKeywordThatThePortalRefusesCannotBeSubmitted) {
    SignIn(agency_);
    RefuseKeyword("§");
    const auto asset = AddPhoto({});
    asset->SetKeywords(MakePendingGermanKeywords({"wald", "§"}));
    EXPECT_THROW(LookUpForSubmission(asset), Exception) << "without an exception, the asset would be submitted";
}

TEST_F(KeywordLookupTest, OnlyTheKeywordThatThePortalRefusesShowsAnError) {
    SignIn(agency_);
    RefuseKeyword("§");
    lookup_.Request({"§", "sky"});
    WaitForMacro(lookup_);
    EXPECT_TRUE(Dbs::Tags().ContainsKey("sky")) << "the result for the other keyword wasn't stored";
    EXPECT_EQ(lookup_.GetReasonKeywordLookupFailed("§"), RequestError::Server);
    EXPECT_EQ(lookup_.LastError(), RequestError::None);
}

TEST_F(KeywordLookupTest, ARefusedKeywordIsRequestedOnlyForTheSubmissionOfItsOwnAsset) {
    SignIn(agency_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json("{}", 400));
    constexpr int PhotoCount = 10;
    std::vector<std::shared_ptr<Asset>> photos;
    for (int i = 0; i < PhotoCount; ++i)
        photos.push_back(AddPhoto({.tags = {"§" + QString::number(i)}}));
    for (const auto& photo : photos) {
        EXPECT_THROW(LookUpForSubmission(photo), Exception);
        // After a lookup that finds terms, the program also looks up the keywords of all other assets. After this one,
        // it mustn't: they would all be refused again.
        WaitForMacro(Macros::MatchKeywords());
    }
    EXPECT_EQ(agency_.CountRequests(LookupPath), PhotoCount);
}

TEST_F(KeywordLookupTest, DuringAnOutageTheProgramStopsAfterTheFirstOfSeveralRequests) {
    SignIn(agency_);
    StartOutage();
    lookup_.Request(MakeKeywordsForSeveralRequests("beach"));
    WaitForMacro(lookup_);
    EXPECT_EQ(agency_.CountRequests(LookupPath), 1);
    RunLookupsAfterSignIn();
    WaitForMacro(lookup_);
    EXPECT_EQ(agency_.CountRequests(LookupPath), 2) << "after the next sign-in, one more request should be tried";
}

TEST_F(KeywordLookupTest, IfTheLookupsAfterASignInFailTheyAreRepeatedAfterTenMinutes) {
    // After a sign-in, the program looks up all keywords that still have to be looked up. Here, that takes several
    // requests for the many English keywords of one asset, and another one for the German keyword of a second asset.
    SignIn(agency_);
    const auto english = AddPhoto({.tags = MakeKeywordsForSeveralRequests("beach")}), german = AddPhoto({});
    german->SetKeywords(MakePendingGermanKeywords({"wald"}));
    StartOutage();
    RunLookupsAfterSignIn();
    EXPECT_EQ(CountEvents(AppEvent::GetSubmissionKeywordsFailed), 1)
        << "after the first failed request, the program has sent others";

    EndOutage();
    clock_.Advance(10 * Minute);
    WaitForMacro(Macros::MatchKeywords());
    EXPECT_EQ(GetTexts(english->TermRefs()), QStringList("beach")) << "of these keywords, only \"beach\" has a term";
    EXPECT_EQ(german->TermRefs().IDs, std::vector{GetTermID("forest")}) << "\"Wald\" is the German word for a forest";
}

TEST_F(KeywordLookupTest, TheProgramSavesThatAKeywordInAnotherLanguageHasNoTerm) {
    SignIn(agency_);
    const auto asset = AddPhoto({});
    asset->SetKeywords(MakePendingGermanKeywords({"qwzx"}));
    Dbs::Assets().SetDiskDirty(false);
    LookUpForSubmission(asset);
    EXPECT_TRUE(Dbs::Assets().DiskDirty())
        << "unless this is saved, each start of the program looks up the keyword again";
}

TEST_F(KeywordLookupTest, AKnownTermIsAddedBeforeThePortalAnswers) {
    SignIn(agency_);
    lookup_.Request({"beach"});
    WaitForMacro(lookup_);
    agency_.SetAnswer(LookupPath, AgencyAnswer::Stall());
    const auto asset = AddPhoto({.tags = {"beach"}});
    lookup_.Request({"beach"}, {asset});
    EXPECT_TRUE(RunUntil([&] { return asset->TermRefs().Count() == 1; }))
        << "the program has waited for an answer, although it knows the term";
}

TEST_F(KeywordLookupTest, DuringAnOutageTheLookupIsRepeatedAfterTenSecondsAndThenEveryMinute) {
    SignIn(agency_);
    StartOutage();
    const auto asset = AddPhoto({.tags = {"beach"}});
    LookUp(asset);
    EXPECT_EQ(CountEvents(AppEvent::KeywordLookupFailed), 1);
    clock_.Advance(10 * Second);
    WaitForMacro(lookup_);
    for (int failureCount = 2; failureCount <= 7; ++failureCount) {
        EXPECT_EQ(CountEvents(AppEvent::KeywordLookupFailed), failureCount);
        EXPECT_EQ(lookup_.LastError(), RequestError::Server);
        clock_.Advance(Minute);
        WaitForMacro(lookup_);
    }
    EndOutage();
    clock_.Advance(Minute);
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()), QStringList("beach"));
}

TEST_F(KeywordLookupTest, AKeywordShowsItsErrorUntilItsOwnLookupSucceeds) {
    SignIn(agency_);
    StartOutage();
    lookup_.Request({"beach"});
    WaitForMacro(lookup_);
    EndOutage();
    lookup_.Request({"forest"});
    WaitForMacro(lookup_);
    EXPECT_EQ(lookup_.GetReasonKeywordLookupFailed("beach"), RequestError::Server)
        << "the successful lookup of another keyword has hidden the error";
}

TEST_F(KeywordLookupTest, TheTermOfATypedKeywordCanMakeAnAssetReadyEvenAfterAnOutage) {
    // Only an edit by the user makes an asset ready. Typing a keyword is such an edit, but its term comes later, with
    // an answer of the portal. This asset needs one more term to be ready, which the lookup of "beach" brings. The
    // lookup fails at first. After the outage, many keywords are looked up, so the term may come with any of several
    // answers. Until then, the program must remember that the user has typed the keyword.
    SignIn(agency_);
    const auto asset = AddPhotoThatLacksOneTerm(AssetStatus::New);
    StartOutage();
    lookup_.Request(MakeKeywordsForSeveralRequests("beach"), {asset}, AreTyped);
    WaitForMacro(lookup_);
    EndOutage();
    RunLookupsAfterSignIn();
    WaitForMacro(lookup_);
    EXPECT_EQ(GetTexts(asset->TermRefs()).size(), 5) << "the asset didn't get its fifth term";
    EXPECT_EQ(asset->Status(), AssetStatus::Ready) << "the program has forgotten that the user typed the keyword";
}

} // namespace

} // namespace Velmora
