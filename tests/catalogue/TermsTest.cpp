#include "catalogue/Terms.h"

#include "catalogue/Keywords.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "portal/KeywordCheck.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "settings/Options.h"
#include "support/TestWorld.h"

#include <QFile>

namespace Velmora {

namespace {

/// The portal accepts at most this many keywords for each asset.
constexpr int MaxKeywords = 50;

/// Terms of the agency's vocabulary, which the tests store under these IDs.
constexpr qint32 BeachTerm = 12, DuneTerm = 13;
/// A candidate is a keyword that the vocabulary lacks. Its ID is negative.
constexpr qint32 FirstCandidate = -1;

class TermsTest : public TestWorld {
protected:
    TermsTest() { Env::Init("Account3"); }

    static void SetKeywordLanguage(const QString& locale) {
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale(locale); });
    }

    /// Stores terms with these IDs and texts, and returns references to them in the same order.
    static TermRefs StoreTerms(std::vector<std::pair<qint32, QString>> terms) {
        TermRefs refs;
        for (const auto& [id, text] : terms)
            refs.Add(Dbs::Terms().AddOrUpdate(std::make_shared<Term>(id, text))->ID());
        return refs;
    }

    static TermRefs MakeTermRefs(std::vector<qint32> ids) {
        TermRefs refs;
        refs.IDs = std::move(ids);
        return refs;
    }

    /// Returns the stored term with this text. Null if there is none.
    static std::shared_ptr<Term> FindTerm(const QString& text) { return Dbs::Terms().FindOrAddTerm(text, false); }

    static qint32 FindOrAddTermID(const QString& text) { return Dbs::Terms().FindOrAddTerm(text)->ID(); }

    /// Returns the keywords that the program sends to the portal for these terms. `answer` says which terms the portal
    /// has found for each text.
    static std::vector<KRT_SubmissionTermUpdate>
    GetKeywordsToSend(const TermRefs& refs, const KRT_SubmissionTerms& answer, int maxKeywords = MaxKeywords) {
        return KeywordCheck(refs, answer, maxKeywords).Keywords;
    }

    /// Returns a term as the portal's answer contains it.
    static KRT_SubmissionTerm PortalTerm(qint32 id, const QString& text) { return {QString::number(id), text, {}}; }

    /// The keyword is sent with the ID of a term in the agency's vocabulary.
    static KRT_SubmissionTermUpdate WithID(qint32 id, const QString& text) { return {QString::number(id), text, true}; }

    /// The keyword is sent only as a text.
    static KRT_SubmissionTermUpdate WithoutID(const QString& text) { return {{}, text, false}; }

    /// Writes a file as an older version of the program did, with the length before each record.
    static void WriteOldFile(const PersistableRootObject& object, qint32 minor, std::vector<BinaryWriter> records) {
        BinaryWriter file;
        file.WriteInt32(PersistID::Make(object.FileFormat().FileID(), 1, minor).value);
        file.WriteInt32(-1);
        file.WriteInt32(qint32(records.size()));
        for (const BinaryWriter& record : records) {
            file.WriteInt32(qint32(record.Bytes().size()));
            file.WriteRawBytes(record.Bytes());
        }
        QFile out(object.CurPath());
        ASSERT_TRUE(out.open(QFile::WriteOnly));
        out.write(DeflateFile(file.Bytes()));
    }

    /// Returns the record of a term as in format 9.
    static BinaryWriter MakeOldTermRecord(const QString& id, const QString& text) {
        BinaryWriter record;
        record.WriteString(id);
        record.WriteString(text);
        return record;
    }

    /// Returns the record of a tag with these terms, as in the formats 0 to 9.
    static BinaryWriter MakeOldTagRecord(qint32 format, const QUuid& id, const QString& text,
                                         const std::vector<QString>& termIDs) {
        BinaryWriter terms;
        terms.WriteInt32(qint32(termIDs.size()));
        for (const QString& termID : termIDs) {
            BinaryWriter term;
            term.WriteString(termID);
            terms.WriteInt32(qint32(term.Bytes().size()));
            terms.WriteRawBytes(term.Bytes());
        }
        BinaryWriter record;
        record.WriteGuid(id);
        // The program no longer needs this number, nor the date at the end.
        record.WriteInt32(3);
        record.WriteString(text);
        record.WriteInt32(qint32(terms.Bytes().size()));
        record.WriteRawBytes(terms.Bytes());
        if (format > 0)
            record.WriteDateTime(DateTime(2015, 1, 1));
        return record;
    }
};

TEST_F(TermsTest, UntilTheVocabularyIsLoadedTheTextOfATermIsAQuestionMark) {
    auto& terms = Dbs::Terms();
    EXPECT_EQ(terms[BeachTerm]->Text(), "?");
    EXPECT_EQ(terms.Count(), 0) << "the term was stored without its text";

    terms.SetDefaultTermData({{BeachTerm, {"Beach", TermCategory::Place, 100}}});
    const auto beach = terms[BeachTerm];
    EXPECT_EQ(beach->Text(), "beach");
    EXPECT_EQ(terms[BeachTerm], beach) << "the term wasn't stored";
    EXPECT_TRUE(terms.DiskDirty()) << "the term won't be saved";
}

TEST_F(TermsTest, ATermIsShownInTheKeywordLanguageOrInEnglishIfTheVocabularyOfThatLanguageLacksIt) {
    auto& terms = Dbs::Terms();
    terms.SetDefaultTermData({{BeachTerm, {"Beach"}}});
    EXPECT_EQ(terms[BeachTerm]->Text(), "beach");
    SetKeywordLanguage("de");
    EXPECT_EQ(terms[DuneTerm]->Text(), "?") << "the German vocabulary isn't loaded yet";
    terms.SetLocalTermData(Refs::Languages().GetForLocale("de"), {{DuneTerm, {"Düne"}}});
    EXPECT_EQ(terms[DuneTerm]->Text(), "düne");
    EXPECT_EQ(terms[BeachTerm]->Text(), "beach") << "the German vocabulary lacks this term";
}

TEST_F(TermsTest, ThePopularityOfATermFrom0To255IsShownAsABarOfUpTo13Signs) {
    // Each sign stands for 20. The first one appears at 8.
    const struct {
        quint8 popularity;
        int signs;
    } cases[] = {
        {.popularity = 0, .signs = 0},   {.popularity = 7, .signs = 0},    {.popularity = 8, .signs = 1},
        {.popularity = 27, .signs = 1},  {.popularity = 28, .signs = 2},   {.popularity = 100, .signs = 5},
        {.popularity = 127, .signs = 6}, {.popularity = 255, .signs = 13},
    };

    for (const auto& [popularity, signs] : cases)
        EXPECT_EQ((Terms::TermData{{}, {}, popularity}.PopStr().size()), signs) << int(popularity);
}

TEST_F(TermsTest, ANewCandidateGetsTheNextLowerID) {
    // A candidate is a keyword that the agency's vocabulary lacks. Candidates get the IDs -1, -2 and so on.
    EXPECT_EQ(FindTerm("Café"), nullptr);
    EXPECT_EQ(FindOrAddTermID("Café"), -1);
    StoreTerms({{-4, "tea"}});
    EXPECT_EQ(FindOrAddTermID("coffee"), -5) << "the candidate \"tea\" has the lowest ID so far";
}

TEST_F(TermsTest, ATermIsFoundByItsTextWhateverItsCaseAndHoweverAccentsAreStored) {
    const auto cafe = Dbs::Terms().FindOrAddTerm("Café");
    // Here, the accent is a character of its own.
    EXPECT_EQ(FindTerm("CAFE\u0301"), cafe);
}

TEST_F(TermsTest, ATermOfTheVocabularyIsFoundInsteadOfACandidateWithTheSameText) {
    // A candidate is a keyword that the agency's vocabulary lacks. It gets a negative ID.
    constexpr qint32 CafeTerm = 5;
    EXPECT_EQ(FindOrAddTermID("Café"), FirstCandidate);
    // The agency adds this word to its vocabulary.
    StoreTerms({{CafeTerm, "CAFÉ"}});
    EXPECT_EQ(FindTerm("café")->ID(), CafeTerm);
}

TEST_F(TermsTest, ARenamedTermIsOnlyFoundByItsNewText) {
    StoreTerms({{5, "Café"}});
    const auto term = FindTerm("café");
    ASSERT_TRUE(term);
    term->Change([](TermFields& f) { f.EnglishText = "Bistro"; });
    EXPECT_EQ(FindTerm("café"), nullptr);
    EXPECT_EQ(FindTerm("bistro"), term);
}

TEST_F(TermsTest, TermsAreFoundByTheRulesOfTheKeywordLanguage) {
    StoreTerms({{6, "ISI"}});
    EXPECT_TRUE(FindTerm("isi"));
    // In Turkish, "ı" without a dot is the small letter of "I".
    SetKeywordLanguage("tr");
    EXPECT_TRUE(FindTerm("ısı"));
}

TEST_F(TermsTest, RemovedTermsAreNotFoundAnyMore) {
    StoreTerms({{5, "Bistro"}});
    ASSERT_TRUE(FindTerm("bistro"));
    Dbs::Terms().Clear();
    EXPECT_EQ(FindTerm("bistro"), nullptr);
    constexpr qint32 IDOfFirstNewKeyword = -1;
    EXPECT_EQ(FindOrAddTermID("bistro"), IDOfFirstNewKeyword);
}

TEST_F(TermsTest, TermsAreSortedByTheirTextWithCandidatesAtTheEnd) {
    // A candidate is a keyword that the agency's vocabulary lacks. Its ID is negative.
    constexpr qint32 AntCandidate = -3, Beta = 8, Alpha = 2, Aermel = 9;
    const TermRefs refs = StoreTerms({{AntCandidate, "ant"}, {Beta, "beta"}, {Alpha, "Alpha"}, {Aermel, "ärmel"}});
    EXPECT_EQ(refs.AsSortedList(), (std::vector{Alpha, Aermel, Beta, AntCandidate}));
}

TEST_F(TermsTest, TheTermsOfAnAssetAreExportedInTheirOwnOrderWithoutIDs) {
    const TermRefs refs = StoreTerms({{-3, "ant"}, {8, "beta"}, {2, "Alpha"}, {9, "ärmel"}});
    EXPECT_EQ(refs.AsCSV(), "ant,beta,alpha,ärmel");
    EXPECT_EQ(refs.AsLogStr(), "[-3=ant,8=beta,2=alpha,9=ärmel]") << "a log must contain the IDs";
}

TEST_F(TermsTest, AListOfTermsHasNoTermAtAPositionBehindItsEnd) {
    const TermRefs refs = StoreTerms({{80, "sea"}, {20, "sand"}});
    constexpr int LastPosition = 1;
    EXPECT_EQ(refs.GetTerm(LastPosition)->Text(), "sand");
    EXPECT_EQ(refs.GetTerm(LastPosition + 1), nullptr);
}

TEST_F(TermsTest, TermsAndCandidatesOfAnAssetAreFoundByTheirTextInAnyCase) {
    // A candidate is a keyword that the agency's vocabulary lacks. Its ID is negative.
    constexpr qint32 AntCandidate = -3, BetaTerm = 8;
    const TermRefs refs = StoreTerms({{AntCandidate, "ant"}, {BetaTerm, "beta"}});
    EXPECT_TRUE(refs.Exists("BETA"));
    EXPECT_TRUE(refs.CandidateExists("Ant"));
    EXPECT_FALSE(refs.CandidateExists("beta")) << "a term of the vocabulary was taken for a candidate";
    EXPECT_EQ(refs.ValidCount(), 1) << "only terms of the vocabulary count";
}

TEST_F(TermsTest, ANewTextFromTheAgencyReplacesThatOfTheStoredTerm) {
    constexpr qint32 SeaTerm = 5;
    TermRefs refs = StoreTerms({{SeaTerm, "sea"}});
    refs.RegisterAndAddTerms({std::make_shared<Term>(SeaTerm, "Sea water")});
    EXPECT_EQ(refs.IDs, std::vector{SeaTerm});
    EXPECT_EQ(refs.AsCSV(), "sea water");
}

TEST_F(TermsTest, ATermFromTheAgencyWithoutATextIsIgnored) {
    TermRefs refs;
    refs.RegisterAndAddTerms({std::make_shared<Term>(9, "")});
    EXPECT_EQ(refs.Count(), 0);
}

TEST_F(TermsTest, ACandidateFromTheAgencyIsReplacedByATermWithTheSameText) {
    // A candidate is a keyword that the agency's vocabulary lacks, so the agency sends it without an ID. But the
    // catalogue may already have a term with this text. Then the asset gets this term.
    constexpr qint32 OceanTerm = 7;
    constexpr qint32 NoID = std::numeric_limits<qint32>::min();
    StoreTerms({{OceanTerm, "Ocean"}});
    TermRefs termsOfAsset;
    termsOfAsset.RegisterAndAddTerms({std::make_shared<Term>(NoID, "OCEAN"), std::make_shared<Term>(NoID, "Shell")});
    EXPECT_EQ(termsOfAsset.IDs, (std::vector{OceanTerm, FirstCandidate})) << "only \"Shell\" must stay a candidate";
    EXPECT_EQ(termsOfAsset.AsCSV(), "ocean,shell");
}

TEST_F(TermsTest, OfTheTermsThatAKeywordMayMeanAnAssetGetsTheOneWithTheSameText) {
    // A tag stores which terms a keyword may mean.
    constexpr qint32 SeaTerm = 7, OceanTerm = 9;
    const Tag sea("sea", StoreTerms({{SeaTerm, "Sea"}, {OceanTerm, "Ocean"}}));
    const Tag withoutTerms("sea", {});
    const TermRefs termsOfAsset;
    EXPECT_EQ(sea.EvaluateAutoTerm(termsOfAsset).AutoTerm->ID(), SeaTerm);
    EXPECT_EQ(withoutTerms.EvaluateAutoTerm(termsOfAsset).AutoTerm, nullptr);
}

TEST_F(TermsTest, AnAssetKeepsAKeywordUntilItHasAllTermsThatTheKeywordMayMean) {
    // The keyword "sea" may mean two terms of the agency's vocabulary. The program itself adds the one with the same
    // text, Sea, to each asset with this keyword. If the asset also gets the other one, Ocean, it no longer needs the
    // keyword.
    constexpr qint32 SeaTerm = 7, OceanTerm = 9;
    const Tag sea("sea", StoreTerms({{SeaTerm, "Sea"}, {OceanTerm, "Ocean"}}));
    const auto canLoseKeyword = [](const Tag& keyword, const TermRefs& termsOfAsset) {
        return keyword.EvaluateAutoTerm(termsOfAsset).AllTermsPresent;
    };
    EXPECT_FALSE(canLoseKeyword(sea, {})) << "the asset lacks the term Ocean";
    EXPECT_TRUE(canLoseKeyword(sea, MakeTermRefs({OceanTerm}))) << "the program adds the term Sea itself";
    EXPECT_FALSE(canLoseKeyword(Tag("sea", {}), {})) << "no term could replace the keyword";
}

TEST_F(TermsTest, ATagWithTheSameTermsInAnotherOrderIsNotSavedAgain) {
    // A tag stores which terms a keyword may mean.
    auto& tags = Dbs::Tags();
    const auto stored = tags.AddOrUpdate(std::make_shared<Tag>("sea", MakeTermRefs({7, 9})));
    tags.SetDiskDirty(false);
    EXPECT_EQ(tags.AddOrUpdate(std::make_shared<Tag>("sea", MakeTermRefs({9, 7}))), stored);
    EXPECT_FALSE(tags.DiskDirty());
}

TEST_F(TermsTest, ATagWithOtherTermsReplacesTheStoredOneAndIsSaved) {
    // A tag stores which terms a keyword may mean.
    auto& tags = Dbs::Tags();
    const auto stored = tags.AddOrUpdate(std::make_shared<Tag>("sea", MakeTermRefs({7, 9})));
    tags.SetDiskDirty(false);
    EXPECT_EQ(tags.AddOrUpdate(std::make_shared<Tag>("sea", TermRefs())), stored);
    EXPECT_EQ(stored->TermRefs().Count(), 0);
    EXPECT_TRUE(tags.DiskDirty());
}

TEST_F(TermsTest, KeywordsAreStoredInLowerCaseAndOnlyOnce) {
    Keywords keywords;
    for (const QString typed : {"Zebra", "ärmel", "ÄRMEL"})
        keywords.Add(typed, false);
    EXPECT_EQ(keywords.Texts, QStringList({"zebra", "ärmel"}));
}

TEST_F(TermsTest, KeywordsAreSortedByTheRulesOfTheirLanguage) {
    Keywords keywords;
    keywords.Add("zebra", false);
    keywords.Add("ärmel", false);
    EXPECT_EQ(keywords.AsSortedList(), QStringList({"ärmel", "zebra"})) << "\"ä\" must be sorted like \"a\"";
}

TEST_F(TermsTest, AKeywordIsLookedUpInTheVocabularyOnlyOnce) {
    constexpr bool MustBeLookedUp = true;
    Keywords keywords;
    keywords.Add("zebra", MustBeLookedUp);
    EXPECT_TRUE(keywords.NeedsAutoMatch("zebra"));
    // After the lookup, the program calls WasAutoMatched. It returns whether the lookup was still necessary.
    EXPECT_TRUE(keywords.WasAutoMatched("zebra"));
    EXPECT_FALSE(keywords.NeedsAutoMatch("zebra"));
    EXPECT_FALSE(keywords.WasAutoMatched("zebra")) << "a second lookup counts as necessary";
}

TEST_F(TermsTest, AddingAKeywordAgainDoesNotStartALookup) {
    constexpr bool MustBeLookedUp = true;
    Keywords keywords;
    keywords.Add("ärmel", !MustBeLookedUp);
    // The asset already has this keyword, so nothing changes.
    keywords.Add("ÄRMEL", MustBeLookedUp);
    EXPECT_FALSE(keywords.NeedsAutoMatch("ärmel"));
}

TEST_F(TermsTest, TermsSurviveARestart) {
    WaitFor(Dbs::Terms().UnpersistFromFile());
    constexpr qint32 KiteCandidate = -2;
    Term kite(KiteCandidate, "Kite");
    kite.Change([](TermFields& f) {
        f.LocalText = "Drachen";
        f.Category = TermCategory::Concept;
        f.Popularity = 200;
    });
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(kite));
    ASSERT_TRUE(WaitFor(Dbs::Terms().PersistToFile()));
    Dbs::Close();

    ASSERT_EQ(WaitFor(Dbs::Terms().UnpersistFromFile()), LoadResult::Loaded);
    // AddOrUpdate has added the current keyword language.
    kite.Change([](TermFields& f) { f.Locale = "en"; });
    EXPECT_EQ(Dbs::Terms()[KiteCandidate]->Data(), kite.Data());
    EXPECT_EQ(FindOrAddTermID("KITE"), KiteCandidate);
    EXPECT_FALSE(Dbs::Terms().DiskDirty());
}

TEST_F(TermsTest, TagsSurviveARestart) {
    // A tag stores which terms a keyword may mean.
    WaitFor(Dbs::Tags().UnpersistFromFile());
    const Tag kite("kite", MakeTermRefs({12, -2}));
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(kite));
    ASSERT_TRUE(WaitFor(Dbs::Tags().PersistToFile()));
    Dbs::Close();

    ASSERT_EQ(WaitFor(Dbs::Tags().UnpersistFromFile()), LoadResult::Loaded);
    const auto loaded = Dbs::Tags()["kite"];
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->Data(), kite.Data());
}

TEST_F(TermsTest, TermsOfTheOldestFormatAreReadAndStoredInTheNewOne) {
    // In this format, the ID of a term is a text.
    constexpr qint32 OldFormat = 9;
    WriteOldFile(Dbs::Terms(), OldFormat,
                 {MakeOldTermRecord("123", "dog"), MakeOldTermRecord(" +42 ", "cow"), MakeOldTermRecord("12a", "cat")});
    ASSERT_EQ(WaitFor(Dbs::Terms().UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(Dbs::Terms()[123]->EnglishText(), "dog");
    EXPECT_EQ(Dbs::Terms()[42]->EnglishText(), "cow");
    EXPECT_EQ(Dbs::Terms().Count(), 2) << "the term with the ID \"12a\", which is no number, was loaded";
    EXPECT_EQ(CountEvents(AppEvent::TermIDUnreadable), 1);
    EXPECT_TRUE(Dbs::Terms().DiskDirty()) << "the terms won't be saved in the new format";
}

TEST_F(TermsTest, TagsOfTheOldestFormatsAreRead) {
    // A tag stores which terms a keyword may mean.
    const QUuid id = QUuid::createUuid();
    constexpr qint32 OldestFormat = 0, FormatWithDate = 5;
    for (const qint32 format : {OldestFormat, FormatWithDate}) {
        SCOPED_TRACE("file format " + std::to_string(format));
        Dbs::Close();
        WriteOldFile(Dbs::Tags(), format, {MakeOldTagRecord(format, id, "Beach", {"12", "40"})});
        ASSERT_EQ(WaitFor(Dbs::Tags().UnpersistFromFile()), LoadResult::Loaded);
        ASSERT_EQ(Dbs::Tags().Count(), 1);
        const auto tag = *Dbs::Tags().begin();
        EXPECT_EQ(tag->Text(), "Beach");
        EXPECT_EQ(tag->TermRefs().IDs, (std::vector{12, 40}));
        EXPECT_TRUE(tag->Data().UnreadTail->isEmpty()) << "a part of the record wasn't read";
        // ContainsKey finds only tags in the current keyword language. Old files don't tell the language of a tag.
        EXPECT_FALSE(Dbs::Tags().ContainsKey("Beach")) << "the program won't look up this keyword again";
        // Assets in old files refer to a tag by its ID. They get its text as a keyword, and all keywords are in lower
        // case.
        EXPECT_EQ(Dbs::Tags().TextForV36ID(id), "beach");
    }
}

TEST_F(TermsTest, ForAKeywordWithAHyphenThePortalIsAlsoAskedForTheFirstPart) {
    // Before the program sends an asset's keywords, it asks the portal which terms it has for these texts.
    const TermRefs refs = StoreTerms({{1, "Beach"}, {3, "sun-set"}, {FirstCandidate, "my dog"}});
    EXPECT_EQ(KeywordCheck::GetTextsToLookUp(refs), QStringList({"beach", "sun-set", "sun", "my dog"}));
}

TEST_F(TermsTest, IfThePortalHasRenamedATermTheTermIsSentWithItsNewText) {
    // Before the program sends an asset's terms, it asks the portal for their texts. In the answer, term 2 has a new
    // text. Term 1 has two texts. The first one counts, and that hasn't changed.
    const TermRefs refs = StoreTerms({{1, "Beach"}, {2, "strand"}});
    const KRT_SubmissionTerms answer = {{"beach", {PortalTerm(1, "Beach"), PortalTerm(1, "Beaches")}},
                                        {"strand", {PortalTerm(2, "Seashore")}}};
    EXPECT_EQ(GetKeywordsToSend(refs, answer), (std::vector{WithID(1, "Beach"), WithID(2, "Seashore")}));
    EXPECT_EQ(CountEvents(AppEvent::KeywordDiffersOnPortal), 1) << "the backend must learn that \"strand\" was renamed";
}

TEST_F(TermsTest, IfThePortalHasAnotherIDForATermTheTermIsSentWithThatID) {
    // Before the program sends an asset's terms, it asks the portal which IDs their texts have. For a text with a
    // hyphen, it also asks for the first part. Here, the portal's answer for this part, "sun", contains the whole text.
    constexpr qint32 StoredID = 3, IDOnPortal = 555;
    const TermRefs refs = StoreTerms({{StoredID, "sun-set"}});
    const KRT_SubmissionTerms answer = {{"sun", {PortalTerm(IDOnPortal, "Sun-set")}}};
    EXPECT_EQ(GetKeywordsToSend(refs, answer), std::vector{WithID(IDOnPortal, "sun-set")});
    EXPECT_EQ(CountEvents(AppEvent::KeywordDiffersOnPortal), 1) << "the backend must learn about the other ID";
}

TEST_F(TermsTest, AKeywordThatThePortalDoesNotKnowIsSentWithoutAnID) {
    // The program has the term "Gull" from the agency's vocabulary. But when it asks the portal, the answer has no
    // valid ID for this text. "My dog" is a candidate: a keyword that the vocabulary lacks anyway.
    constexpr qint32 GullTerm = 4, MyDogCandidate = -1;
    const TermRefs refs = StoreTerms({{GullTerm, "Gull"}, {MyDogCandidate, "my dog"}});
    const KRT_SubmissionTerm gullWithoutID = {.term_id = "none", .term = "gull", .aliases = {}};
    const KeywordCheck check(refs, {{"gull", {gullWithoutID}}}, MaxKeywords);
    EXPECT_EQ(check.Keywords, (std::vector{WithoutID("gull"), WithoutID("my dog")}));
    EXPECT_TRUE(check.IsComplete) << "a keyword counts as missing";
    EXPECT_EQ(CountEvents(AppEvent::KeywordDiffersOnPortal), 1)
        << "the backend must learn that the portal lacks \"gull\", but not about the candidate";
}

TEST_F(TermsTest, AnOptionLeavesOutKeywordsThatAreNotInTheVocabulary) {
    constexpr qint32 GullTerm = 4, KeywordOutsideVocabulary = -1;
    const TermRefs refs = StoreTerms({{GullTerm, "Gull"}, {KeywordOutsideVocabulary, "my dog"}});
    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    // The portal has found nothing, so even the term is sent without an ID.
    const KRT_SubmissionTerms emptyAnswer;
    EXPECT_EQ(GetKeywordsToSend(refs, emptyAnswer), std::vector{WithoutID("gull")});
}

TEST_F(TermsTest, NoMoreKeywordsAreSentThanThePortalAccepts) {
    const TermRefs refs = StoreTerms({{-1, "sea"}, {-2, "sand"}, {-3, "sun"}});
    constexpr int MaxAccepted = 2;
    EXPECT_EQ(GetKeywordsToSend(refs, {}, MaxAccepted), (std::vector{WithoutID("sea"), WithoutID("sand")}));
}

TEST_F(TermsTest, ATermWithoutTextIsOnlySentIfThePortalReturnsItsText) {
    // The asset has three terms, but the program has only the text of the first. Without a text, it can neither send a
    // term nor ask the portal about it.
    constexpr qint32 Beach = 1, Dune = 78, UnknownTerm = 77;
    TermRefs refs = StoreTerms({{Beach, "Beach"}});
    refs.Add(UnknownTerm);
    refs.Add(Dune);
    EXPECT_EQ(KeywordCheck::GetTextsToLookUp(refs), QStringList("beach"));
    // The portal returns all terms that a text may mean. By chance, one of the missing terms is among them.
    const KRT_SubmissionTerms answer = {{"beach", {PortalTerm(Beach, "beach"), PortalTerm(Dune, "Dune")}}};
    const KeywordCheck check(refs, answer, MaxKeywords);
    EXPECT_EQ(check.Keywords, (std::vector{WithID(Beach, "beach"), WithID(Dune, "Dune")}));
    EXPECT_FALSE(check.IsComplete) << "the unknown term is missing";
}

TEST_F(TermsTest, ForATermWithAGermanTextThePortalIsAlsoAskedForItsEnglishText) {
    // Before the program sends an asset's terms, it asks the portal for their texts. The keywords are English now. But
    // an older version of the program has stored these terms with German texts, without their language. In German,
    // "Pink" means hot pink. With this text alone, the portal would only find another colour.
    constexpr qint32 Tree = 1, HotPink = 2, MudFlat = 3;
    const TermRefs refs = StoreTerms({{Tree, "Baum"}, {HotPink, "Pink"}, {MudFlat, "Watt"}});
    // The English vocabulary lacks the third term.
    Dbs::Terms().SetDefaultTermData({{Tree, {"tree"}}, {HotPink, {"hot pink"}}});
    EXPECT_EQ(KeywordCheck::GetTextsToLookUp(refs), QStringList({"tree", "baum", "hot pink", "pink", "watt"}));
}

TEST_F(TermsTest, ATermIsNotSentAsAnotherOneThatHasItsGermanTextAsItsEnglishText) {
    // An older version of the program has stored this term with its German text. In German, "Pink" means hot pink. In
    // English, "pink" is another term.
    constexpr qint32 HotPink = 2, Pink = 4;
    const TermRefs refs = StoreTerms({{HotPink, "Pink"}});
    Dbs::Terms().SetDefaultTermData({{HotPink, {"hot pink"}}, {Pink, {"pink"}}});
    // Before the program sends the term, it asks the portal for both texts. The portal knows only the other term.
    const KRT_SubmissionTerms answer = {{"hot pink", {}}, {"pink", {PortalTerm(Pink, "pink")}}};
    EXPECT_EQ(GetKeywordsToSend(refs, answer), std::vector{WithoutID("hot pink")}) << "the asset gets another colour";
}

TEST_F(TermsTest, ATermIsSentWithItsEnglishTextEvenIfThePortalHasAnotherOneWithItsGermanText) {
    // An older version of the program has stored this term with its German text, "Baum". In English, that is only the
    // name of a person.
    constexpr qint32 Tree = 1, PersonNamedBaum = 8;
    const TermRefs refs = StoreTerms({{Tree, "Baum"}});
    Dbs::Terms().SetDefaultTermData({{Tree, {"tree"}}});
    // Before the program sends the term, it asks the portal for both texts.
    const KRT_SubmissionTerms answer = {{"tree", {PortalTerm(Tree, "tree")}},
                                        {"baum", {PortalTerm(PersonNamedBaum, "Baum")}}};
    EXPECT_EQ(GetKeywordsToSend(refs, answer), std::vector{WithID(Tree, "tree")});
}

TEST_F(TermsTest, ATermThatNeitherTheVocabularyNorThePortalHasIsSentWithItsStoredText) {
    constexpr qint32 Tree = 1, MudFlat = 3;
    Dbs::Terms().SetDefaultTermData({{Tree, {"tree"}}});
    const TermRefs refs = StoreTerms({{MudFlat, "Watt"}});
    const KRT_SubmissionTerms nothingFound = {{"watt", {}}};
    EXPECT_EQ(GetKeywordsToSend(refs, nothingFound), std::vector{WithoutID("watt")});
}

TEST_F(TermsTest, ATermWithAGermanTextIsOnlyFoundByItsEnglishText) {
    // The keywords are English now. But an older version of the program has stored this term with its German text,
    // without the language. In German, "Pink" means hot pink. So the English keyword "pink" must not find this term.
    constexpr qint32 HotPinkTerm = 2;
    const TermRefs refs = StoreTerms({{HotPinkTerm, "Pink"}});
    Dbs::Terms().SetDefaultTermData({{HotPinkTerm, {"hot pink"}}});
    EXPECT_EQ(FindOrAddTermID("hot pink"), HotPinkTerm);
    EXPECT_LT(FindOrAddTermID("pink"), 0) << "only a new keyword, which isn't in the vocabulary, has a negative ID";
}

TEST_F(TermsTest, AKeywordGetsATermWithAGermanTextOnlyIfItHasTheEnglishTextOfTheTerm) {
    // An older version of the program has stored this term with its German text. In German, "Pink" means hot pink.
    constexpr qint32 HotPinkTerm = 2;
    const TermRefs refs = StoreTerms({{HotPinkTerm, "Pink"}});
    Dbs::Terms().SetDefaultTermData({{HotPinkTerm, {"hot pink"}}});
    // A tag stores which terms the portal has found for a keyword. The asset gets the one with the same text.
    EXPECT_EQ(Tag("hot pink", refs).AutoMatchTerm()->ID(), HotPinkTerm);
    EXPECT_EQ(Tag("pink", refs).AutoMatchTerm(), nullptr);
}

TEST_F(TermsTest, WithoutAVocabularyInTheKeywordLanguageThePortalIsAskedForTheEnglishTextsOfTerms) {
    // Before the program sends an asset's terms, it asks the portal for their texts. It must say in which language they
    // are. These terms are stored while the keywords are English. The English vocabulary has newer texts for the first
    // two, and lacks the third one.
    const TermRefs refs = StoreTerms({{1, "Shrub"}, {2, "Pink"}, {3, "Watt"}});
    Dbs::Terms().SetDefaultTermData({{1, {"bush"}}, {2, {"hot pink"}}});
    // Then the user chooses Dutch keywords, but the Dutch vocabulary isn't loaded yet.
    SetKeywordLanguage("nl");
    EXPECT_EQ(KeywordCheck::GetTextsInOtherLanguages(refs),
              (QMap<QString, QStringList>{{"en", {"bush", "hot pink", "Watt"}}}));
}

} // namespace

} // namespace Velmora
