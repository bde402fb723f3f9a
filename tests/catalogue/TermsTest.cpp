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
};

TEST_F(TermsTest, ATermGetsItsTextOnceTheVocabularyIsLoaded) {
    auto& terms = Dbs::Terms();
    EXPECT_EQ(terms[12]->Text(), "?");
    EXPECT_EQ(terms.Count(), 0);

    terms.SetDefaultTermData({{12, {"Beach", TermCategory::Place, 100}}});
    const auto beach = terms[12];
    EXPECT_EQ(beach->Text(), "beach");
    EXPECT_EQ(terms[12], beach);
    EXPECT_TRUE(terms.DiskDirty());

    SetKeywordLanguage("de");
    EXPECT_EQ(terms[13]->Text(), "?");
    terms.SetLocalTermData(Refs::Languages().GetForLocale("de"), {{13, {"Düne"}}});
    EXPECT_EQ(terms[13]->Text(), "düne");
    EXPECT_EQ(terms[12]->Text(), "beach") << "a term that the local vocabulary lacks has lost its text";
}

TEST_F(TermsTest, PopularityIsShownAsABar) {
    const std::pair<quint8, int> cases[] = {{0, 0}, {7, 0}, {8, 1}, {27, 1}, {28, 2}, {100, 5}, {127, 6}, {255, 13}};
    for (const auto& [popularity, length] : cases)
        EXPECT_EQ((Terms::TermData{{}, {}, popularity}.PopStr().size()), length) << int(popularity);
}

TEST_F(TermsTest, ATermIsFoundByItsTextWhateverItsCaseAndAccents) {
    auto& terms = Dbs::Terms();
    EXPECT_EQ(terms.FindOrAddTerm("Café", false), nullptr);
    const auto candidate = terms.FindOrAddTerm("Café");
    EXPECT_EQ(candidate->ID(), -1);
    EXPECT_EQ(terms.FindOrAddTerm("CAFE\u0301"), candidate);

    StoreTerms({{-4, "tea"}, {5, "CAFÉ"}});
    EXPECT_EQ(terms.FindOrAddTerm("café")->ID(), 5) << "the vocabulary's term comes before the candidate";
    EXPECT_EQ(terms.FindOrAddTerm("coffee")->ID(), -5);

    // The index must notice every kind of change.
    terms[5]->Change([](TermFields& f) { f.EnglishText = "Bistro"; });
    EXPECT_EQ(terms.FindOrAddTerm("café"), candidate);
    EXPECT_EQ(terms.FindOrAddTerm("bistro")->ID(), 5);
    SetKeywordLanguage("tr");
    StoreTerms({{6, "ISI"}});
    EXPECT_EQ(terms.FindOrAddTerm("ısı")->ID(), 6);
    terms.Clear();
    EXPECT_EQ(terms.FindOrAddTerm("bistro")->ID(), -1);
}

TEST_F(TermsTest, CandidatesAreSortedAfterTermsOfTheVocabulary) {
    // The term with a negative ID is a candidate.
    const TermRefs refs = StoreTerms({{-3, "ant"}, {8, "beta"}, {2, "Alpha"}, {9, "ärmel"}});
    EXPECT_EQ(refs.AsSortedList(), (std::vector{2, 9, 8, -3}));
    EXPECT_EQ(refs.AsCSV(), "ant,beta,alpha,ärmel");
    EXPECT_EQ(refs.AsLogStr(), "[-3=ant,8=beta,2=alpha,9=ärmel]");
    EXPECT_EQ(refs.GetTerm(1)->Text(), "beta");
    EXPECT_EQ(refs.GetTerm(4), nullptr);
    EXPECT_TRUE(refs.Exists("BETA"));
    EXPECT_FALSE(refs.CandidateExists("beta"));
    EXPECT_TRUE(refs.CandidateExists("Ant"));
    EXPECT_EQ(refs.ValidCount(), 3);
}

TEST_F(TermsTest, TermsFromTheAgencyAreStored) {
    TermRefs refs = StoreTerms({{5, "sea"}});
    StoreTerms({{7, "Ocean"}});
    constexpr qint32 NoID = std::numeric_limits<qint32>::min();
    refs.RegisterAndAddTerms({
        std::make_shared<Term>(5, "Sea water"), // A new text for a stored term.
        std::make_shared<Term>(9, ""),          // No text: ignored.
        std::make_shared<Term>(NoID, "OCEAN"),  // The text of a stored term.
        std::make_shared<Term>(NoID, "Shell"),  // A new candidate.
    });
    EXPECT_EQ(refs.IDs, (std::vector{5, 7, -1}));
    EXPECT_EQ(refs.AsCSV(), "sea water,ocean,shell");
}

TEST_F(TermsTest, ATagFindsTheTermWithItsTextAndChecksIfTheAssetHasAll) {
    const Tag tag("sea", StoreTerms({{7, "Sea"}, {9, "Ocean"}}));
    TermRefs ocean;
    ocean.IDs = {9};
    EXPECT_EQ(tag.EvaluateAutoTerm(ocean).AutoTerm->ID(), 7);
    EXPECT_TRUE(tag.EvaluateAutoTerm(ocean).AllTermsPresent) << "the asset has Ocean, and Sea will be added";
    EXPECT_EQ(tag.EvaluateAutoTerm({}).AutoTerm->ID(), 7);
    EXPECT_FALSE(tag.EvaluateAutoTerm({}).AllTermsPresent) << "the asset lacks Ocean";
    const Tag withoutTerms("sea", {});
    EXPECT_EQ(withoutTerms.EvaluateAutoTerm({}).AutoTerm, nullptr);
    EXPECT_FALSE(withoutTerms.EvaluateAutoTerm({}).AllTermsPresent);

    auto& tags = Dbs::Tags();
    const auto stored = tags.AddOrUpdate(std::make_shared<Tag>(tag));
    tags.SetDiskDirty(false);
    TermRefs sameTerms;
    sameTerms.IDs = {9, 7};
    EXPECT_EQ(tags.AddOrUpdate(std::make_shared<Tag>("sea", sameTerms)), stored);
    EXPECT_FALSE(tags.DiskDirty()) << "another order of the same terms counts as a change";
    EXPECT_EQ(tags.AddOrUpdate(std::make_shared<Tag>("sea", TermRefs())), stored);
    EXPECT_EQ(stored->TermRefs().Count(), 0);
    EXPECT_TRUE(tags.DiskDirty());
}

TEST_F(TermsTest, KeywordsAreStoredInLowerCaseAndOnlyOnce) {
    Keywords keywords;
    keywords.Add("Zebra", true);
    keywords.Add("ärmel", false);
    keywords.Add("ÄRMEL", true);
    EXPECT_EQ(keywords.Texts, QStringList({"zebra", "ärmel"}));
    EXPECT_EQ(keywords.AsSortedList(), QStringList({"ärmel", "zebra"}));
    EXPECT_FALSE(keywords.NeedsAutoMatch("ärmel"));
    EXPECT_TRUE(keywords.WasAutoMatched("zebra"));
    EXPECT_FALSE(keywords.WasAutoMatched("zebra"));
}

TEST_F(TermsTest, TermsAndTagsSurviveARestart) {
    WaitFor(Dbs::Terms().UnpersistFromFile());
    WaitFor(Dbs::Tags().UnpersistFromFile());
    Term term(-2, "Kite");
    term.Change([](TermFields& f) {
        f.LocalText = "Drachen";
        f.Category = TermCategory::Concept;
        f.Popularity = 200;
    });
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(term));
    TermRefs refs;
    refs.IDs = {12, -2};
    const Tag tag("kite", refs);
    Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(tag));
    ASSERT_TRUE(WaitFor(Dbs::Terms().PersistToFile()));
    ASSERT_TRUE(WaitFor(Dbs::Tags().PersistToFile()));

    Dbs::Close();
    ASSERT_EQ(WaitFor(Dbs::Terms().UnpersistFromFile()), LoadResult::Loaded);
    ASSERT_EQ(WaitFor(Dbs::Tags().UnpersistFromFile()), LoadResult::Loaded);
    // AddOrUpdate has added the keyword language.
    term.Change([](TermFields& f) { f.Locale = "en"; });
    EXPECT_EQ(Dbs::Terms()[-2]->Data(), term.Data());
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("KITE")->ID(), -2);
    EXPECT_EQ(Dbs::Tags()["kite"]->Data(), tag.Data());
    EXPECT_FALSE(Dbs::Terms().DiskDirty());
}

TEST_F(TermsTest, ReadsTermsOfTheOldestFormat) {
    const auto record = [](const QString& id, const QString& text) {
        BinaryWriter to;
        to.WriteString(id);
        to.WriteString(text);
        return to;
    };
    WriteOldFile(Dbs::Terms(), 9, {record("123", "dog"), record("12a", "cat"), record(" +42 ", "cow")});
    ASSERT_EQ(WaitFor(Dbs::Terms().UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(Dbs::Terms().Count(), 2) << "a term whose ID is no number was loaded";
    EXPECT_EQ(Dbs::Terms()[123]->EnglishText(), "dog");
    EXPECT_EQ(Dbs::Terms()[42]->EnglishText(), "cow");
    EXPECT_TRUE(Dbs::Terms().DiskDirty());
    EXPECT_EQ(CountEvents(AppEvent::TermIDUnreadable), 1);
}

TEST_F(TermsTest, ReadsTagsOfTheOldestFormats) {
    const QUuid id = QUuid::createUuid();
    for (const qint32 minor : {0, 5}) {
        Dbs::Close();
        BinaryWriter terms;
        terms.WriteInt32(2);
        for (const QString term : {"12", "40"}) {
            BinaryWriter text;
            text.WriteString(term);
            terms.WriteInt32(qint32(text.Bytes().size()));
            terms.WriteRawBytes(text.Bytes());
        }
        BinaryWriter record;
        record.WriteGuid(id);
        // The program no longer needs this number, nor the date at the end.
        record.WriteInt32(3);
        record.WriteString(u"Beach");
        record.WriteInt32(qint32(terms.Bytes().size()));
        record.WriteRawBytes(terms.Bytes());
        if (minor > 0)
            record.WriteDateTime(DateTime(2015, 1, 1));
        WriteOldFile(Dbs::Tags(), minor, {record});

        ASSERT_EQ(WaitFor(Dbs::Tags().UnpersistFromFile()), LoadResult::Loaded);
        ASSERT_EQ(Dbs::Tags().Count(), 1) << minor;
        const auto tag = *Dbs::Tags().begin();
        EXPECT_EQ(tag->Text(), "Beach");
        EXPECT_EQ(tag->TermRefs().IDs, (std::vector{12, 40}));
        EXPECT_TRUE(tag->Data().UnreadTail->isEmpty());
        EXPECT_FALSE(Dbs::Tags().ContainsKey("Beach")) << "a tag without a language must be looked up again";
        EXPECT_EQ(Dbs::Tags().TextForV36ID(id), "beach");
    }
}

TEST_F(TermsTest, KeywordsAreSentAsThePortalKnowsThem) {
    const TermRefs refs = StoreTerms({{1, "Beach"}, {2, "strand"}, {3, "sun-set"}, {4, "Gull"}, {-1, "my dog"}});
    EXPECT_EQ(KeywordCheck::GetTextsToLookUp(refs),
              QStringList({"beach", "strand", "sun-set", "sun", "gull", "my dog"}));
    // For each text, the terms that the portal knows. The portal has another text for term 2, and another ID for
    // "sun-set".
    const KRT_SubmissionTerms answer = {
        {"beach", {{"1", "Beach", {}}, {"1", "Beaches", {}}, {"none", "gull", {}}}},
        {"strand", {{"2", "Seashore", {}}}},
        {"sun", {{"555", "Sun-set", {}}}},
    };
    // Terms that the portal doesn't know are sent without an ID.
    const std::vector<KRT_SubmissionTermUpdate> all = {
        {"1", "Beach", true}, {"2", "Seashore", true}, {"555", "sun-set", true},
        {{}, "gull", false},  {{}, "my dog", false},
    };
    const KeywordCheck check(refs, answer, MaxKeywords);
    EXPECT_EQ(check.Keywords, all);
    EXPECT_TRUE(check.IsComplete);
    EXPECT_EQ(CountEvents(AppEvent::KeywordDiffersOnPortal), 3);
    EXPECT_EQ(KeywordCheck(refs, answer, 2).Keywords.size(), 2u);

    Dbs::Options().Set(Switch::OnlySendCVTerms, true);
    EXPECT_EQ(KeywordCheck(refs, answer, MaxKeywords).Keywords, (std::vector(all.begin(), all.end() - 1)));
}

TEST_F(TermsTest, ATermWithoutTextIsNotSentAsAPlaceholder) {
    // The catalogue and the vocabulary have no text for 77 and 78. The portal tells the text of 78.
    TermRefs refs = StoreTerms({{1, "Beach"}});
    refs.Add(77);
    refs.Add(78);
    EXPECT_EQ(KeywordCheck::GetTextsToLookUp(refs), QStringList("beach"));
    const KeywordCheck check(refs, {{"beach", {{"1", "beach", {}}, {"78", "Dune", {}}}}}, MaxKeywords);
    EXPECT_EQ(check.Keywords, (std::vector<KRT_SubmissionTermUpdate>{{"1", "beach", true}, {"78", "Dune", true}}));
    EXPECT_FALSE(check.IsComplete);
}

TEST_F(TermsTest, AKeywordKeepsItsMeaningWhenTheLanguageChanges) {
    // These terms were stored while the keyword language was German, in which "Pink" means hot pink.
    const TermRefs refs = StoreTerms({{1, "Baum"}, {2, "Pink"}, {3, "Watt"}});
    Dbs::Terms().SetDefaultTermData({{1, {"tree"}}, {2, {"hot pink"}}, {4, {"pink"}}});
    EXPECT_EQ(KeywordCheck::GetTextsToLookUp(refs), QStringList({"tree", "baum", "hot pink", "pink", "watt"}));
    // On the portal, the German texts "baum" and "pink" are other terms. Those must not be sent.
    const KRT_SubmissionTerms answer = {{"tree", {{"1", "tree", {}}}},
                                        {"baum", {{"8", "Baum", {}}}},
                                        {"hot pink", {}},
                                        {"pink", {{"4", "pink", {}}}},
                                        {"watt", {}}};
    EXPECT_EQ(
        KeywordCheck(refs, answer, MaxKeywords).Keywords,
        (std::vector<KRT_SubmissionTermUpdate>{{"1", "tree", true}, {{}, "hot pink", false}, {{}, "watt", false}}));

    EXPECT_EQ(Tag("pink", refs).AutoMatchTerm(), nullptr);
    EXPECT_EQ(Tag("hot pink", refs).AutoMatchTerm()->ID(), 2);
    EXPECT_LT(Dbs::Terms().FindOrAddTerm("pink")->ID(), 0);
    EXPECT_EQ(Dbs::Terms().FindOrAddTerm("hot pink")->ID(), 2);

    // No Dutch vocabulary is loaded, so the terms must be looked up by their English texts.
    SetKeywordLanguage("nl");
    EXPECT_EQ(KeywordCheck::GetTextsInOtherLanguages(refs),
              (QMap<QString, QStringList>{{"en", {"tree", "hot pink", "Watt"}}}));
}

} // namespace

} // namespace Velmora
