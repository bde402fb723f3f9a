#include "appkit/NSSegmentedControl.h"
#include "catalogue/Tags.h"
#include "desktop/Accessibility.h"
#include "editing/AssetForm.h"
#include "editing/KeywordPanel.h"
#include "operations/Macro_GetColorSuggestions.h"
#include "operations/Macro_GetTextualSuggestions.h"
#include "operations/Macro_GetVisualSuggestions.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "support/KeywordTest.h"
#include "undo/UndoAsset.h"
#include "undo/UndoEntry.h"
#include "undo/UndoHandler.h"

#include <QAbstractButton>
#include <QLabel>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTest>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

/// Returns the line of a term that the panel of tags offers: a click adds it to the assets.
QString Offer(const QString& term) {
    return '+' + term;
}

/// Returns the line of such a term if all assets have it already.
QString OfferThatAllHave(const QString& term) {
    return '=' + term;
}

/// The asset form, with the keyword pane open. This pane has two panels:
///
/// - `terms` lists the terms of the agency's vocabulary that the selected assets have.
/// - `tags` lists the keywords for which the user must still choose a term, with the terms that each may mean. It can
///   show suggestions or cue cards instead.
class Pane {
public:
    explicit Pane(const AssetList& assets) {
        form.resize(560, 700);
        form.ViewModel().Load();
        form.ViewModel().SetAssets(assets);
        form.show();
        constexpr int KeywordsMode = 1;
        form.SetEditMode(KeywordsMode);
        ProcessDueEvents();
    }

    template <typename Widget>
    Widget& FindWidget(const char* name) {
        return *dynamic_cast<Widget*>(form.findChild<QWidget*>(name));
    }

    /// Returns all rows, even if they aren't visible.
    static std::vector<KeywordPanel::PlacedRow> GetRows(KeywordPanel& panel) {
        return panel.RowsBetween(-100'000, 100'000);
    }

    /// Returns the texts of all rows. "beach 2" is a term that two of the selected assets have. Terms that the panel
    /// offers look like the results of Offer and OfferThatAllHave.
    static QStringList GetLines(KeywordPanel& panel) {
        QStringList lines;
        for (const auto& [index, row, frame] : GetRows(panel)) {
            const QString text = row->text + (row->count ? ' ' + QString::number(row->count->first) : QString());
            lines << (!row->getPresence                           ? text
                      : row->getPresence() == TermPresence::OnAll ? OfferThatAllHave(text)
                                                                  : Offer(text));
        }
        return lines;
    }

    QStringList Terms() { return GetLines(terms); }

    QStringList Tags() { return GetLines(tags); }

    static QRect GetFrame(KeywordPanel& panel, const QString& line) {
        const qsizetype at = GetLines(panel).indexOf(line);
        if (at < 0)
            throw Exception("There is no " + line + " in " + GetLines(panel).join('|'));
        return GetRows(panel)[size_t(at)].frame;
    }

    /// Makes the row with this text visible and returns its position.
    static QRect ScrollTo(KeywordPanel& panel, const QString& line) {
        if (const QRect frame = GetFrame(panel, line); !panel.viewport()->rect().contains(frame))
            panel.verticalScrollBar()->setValue(panel.verticalScrollBar()->value() + frame.top());
        return GetFrame(panel, line);
    }

    static void Click(KeywordPanel& panel, const QString& line, Qt::KeyboardModifiers modifiers = {}) {
        QTest::mouseClick(panel.viewport(), Qt::LeftButton, modifiers, ScrollTo(panel, line).center());
    }

    /// Clicks the close button at the right end of a row.
    static void ClickCloseButton(KeywordPanel& panel, const QString& line) {
        const QRect frame = ScrollTo(panel, line);
        QTest::mouseClick(panel.viewport(), Qt::LeftButton, {}, QPoint(frame.right() - 10, frame.center().y()));
    }

    void EnterKeywords(const QString& text) {
        field.insertPlainText(text);
        QTest::keyClick(&field, Qt::Key_Return);
    }

    /// Clicks the button that shows tags, suggestions or cue cards in the second panel.
    void Choose(KeywordRefineType type) {
        FindWidget<NSSegmentedControl>("keywordRefineType").findChildren<QAbstractButton*>()[int(type)]->click();
    }

    AssetForm form{AssetForm::Arrangement::Tabs};
    KeywordPanel& terms = FindWidget<KeywordPanel>("termPanel");
    KeywordPanel& tags = FindWidget<KeywordPanel>("tagPanel");
    QPlainTextEdit& field = FindWidget<QPlainTextEdit>("keywordField");
};

class KeywordPaneTest : public KeywordTest {
protected:
    /// Waits until all lookups and suggestions are finished and the forms show the result. When a form shows a result,
    /// it may request another lookup, so this function waits three times.
    void WaitForAnswers() {
        for (int round = 0; round < 3; ++round) {
            for (const Macro* macro :
                 std::initializer_list<Macro*>{&Macros::LookupKeywords(), &Macros::GetTextualSuggestions(),
                                               &Macros::GetVisualSuggestions(), &Macros::GetColorSuggestions()})
                WaitForMacro(*macro);
            clock_.Advance(100);
        }
    }

    /// Makes the terms known that this tag may mean, as if the portal had been asked.
    static void AddTagWithMeanings(const QString& tag, const QStringList& meanings) {
        TermRefs terms;
        for (const QString& meaning : meanings)
            terms.Add(GetTermID(meaning));
        Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(tag, terms));
    }

    static void SetKeywordLanguage(const char* locale) {
        const Language& language = Refs::Languages().GetForLocale(locale);
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
        Dbs::Terms().SetLocalTermData(language, SampleVocabulary::GetForLanguage(language));
    }

    /// Enters the keywords "beach", "lake" and "forest" for this asset. The program knows the terms of the first two
    /// already, but must look up "forest". Before it gets the answer, the user removes the term "beach".
    void EnterKeywordsAndRemoveTheTermBeach(Pane& pane) {
        AddTagWithMeanings("beach", {"beach"});
        AddTagWithMeanings("lake", {"lake"});
        pane.EnterKeywords("beach, lake, forest");
        Pane::Click(pane.terms, "beach");
        // The program asks the portal only after the sign-in.
        SignIn(agency_);
        WaitForAnswers();
    }

    /// Pastes the keywords and terms of an asset into another one, and enters another keyword there.
    std::shared_ptr<Asset> PasteAndEnterSea(Pane& pane, const std::shared_ptr<Asset>& source) {
        const auto target = AddPhoto({});
        undo_.PushAndDo(std::make_unique<UndoAsset>(AssetList{target}, *source, PasteFlag::Keywords));
        pane.form.ViewModel().SetAssets({target});
        pane.EnterKeywords("sea");
        WaitForAnswers();
        return target;
    }

    AssetList AddThreeEditableAndASubmittedPhoto() {
        return {AddPhoto({.terms = {"lake", "beach"}}), AddPhoto({.terms = {"lake", "beach", "forest"}}),
                AddPhoto({.terms = {"lake"}}), AddPhoto({.terms = {"beach", "day"}, .status = AssetStatus::Submitted})};
    }

    /// Adds 2100 assets. The first one has the term "lake".
    AssetList AddManyAssetsOfWhichOneHasLake() {
        AssetList assets{AddPhoto({.terms = {"lake"}})};
        while (assets.size() < 2100)
            assets.push_back(Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch_), true));
        return assets;
    }

    /// Returns the number on the button "Tags". Tags are keywords whose meaning the user hasn't chosen yet.
    QString GetTagCount(Pane& pane) {
        WaitForAnswers();
        return GetTagButton(pane).text();
    }

    static QAbstractButton& GetTagButton(Pane& pane) {
        return *pane.FindWidget<NSSegmentedControl>("keywordRefineType").findChild<QAbstractButton*>();
    }

    static QStringList GetTermsOf(const std::shared_ptr<Asset>& asset) { return GetTexts(asset->TermRefs()); }

    UndoHandler& undo_ = Dbs::UndoHandler();
};

TEST_F(KeywordPaneTest, AKeywordThatCannotBeLookedUpExplainsWhyAndOffersThePreferences) {
    // The program asks the portal for the terms that a keyword may mean. Here, nobody is signed in.
    const auto asset = AddPhoto({});
    Pane pane({asset});
    // This keyword looks like HTML, but the pane must treat it like any other.
    pane.EnterKeywords("<b>&x");
    EXPECT_EQ(pane.field.toPlainText(), "") << "the keyword is still in the field";
    WaitForAnswers();
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("<b>&x"));
    EXPECT_THAT(pane.Tags(), ElementsAre("<b>&x", Env::rsc(Phrase::CheckYourSignInDetails), "Preferences", "Retry"));
    Pane::Click(pane.tags, "Preferences");
    EXPECT_EQ(Platform().openedDialogs.size(), 1) << "the click hasn't opened the preferences";
}

TEST_F(KeywordPaneTest, KeywordsTypedBeforeTheSignInAreLookedUpAfterIt) {
    // "Beach" has a single meaning, so the asset gets this term. "Crane" may mean a bird or a machine, so the user has
    // to choose.
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.EnterKeywords("Beach, crane");
    WaitForAnswers();
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("beach", "crane"));
    SignIn(agency_);
    WaitForAnswers();
    EXPECT_THAT(pane.Terms(), Contains("beach"));
    const QStringList tags = pane.Tags();
    const qsizetype crane = tags.indexOf("crane");
    EXPECT_TRUE(tags.value(crane + 1).contains("crane") && tags.value(crane + 2).contains("crane"))
        << "the two meanings of \"crane\" aren't offered below it";
}

TEST_F(KeywordPaneTest, UndoAndRedoOfAKeywordIncludeTheTermFromItsLookup) {
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.EnterKeywords("beach");
    WaitForAnswers();
    SignIn(agency_);
    WaitForAnswers();
    EXPECT_EQ(undo_.UndoCount(), 1) << "the term from the lookup should belong to the user's edit";
    undo_.Undo();
    WaitForAnswers();
    EXPECT_EQ(pane.Terms() + pane.Tags(), QStringList());
    undo_.Redo();
    WaitForAnswers();
    EXPECT_THAT(pane.Terms(), Contains("beach"))
        << "redo did not restore the term, although the keyword was looked up before";
}

TEST_F(KeywordPaneTest, KeywordsWithoutReturnAreAddedWhenAnotherAssetIsSelectedOrTheFormIsClosed) {
    const auto first = AddPhoto({}), second = AddPhoto({});
    Pane pane({first});
    pane.field.setPlainText("beach, sea");
    pane.form.ViewModel().SetAssets({second});
    EXPECT_EQ(pane.field.toPlainText(), "") << "the keywords of the first asset are still in the field";
    EXPECT_THAT(first->Keywords().Texts, ElementsAre("beach", "sea"));
    pane.field.setPlainText("forest");
    pane.form.hide();
    EXPECT_THAT(second->Keywords().Texts, ElementsAre("forest"));
    EXPECT_EQ(undo_.UndoCount(), 2) << "the keywords of the two assets can't be undone separately";
}

TEST_F(KeywordPaneTest, ASubmissionWaitsUntilTheUserHasNotTypedKeywordsForTwoMinutes) {
    const auto asset = AddPhoto({}), other = AddPhoto({});
    // Before each submission, the program asks whether the user is still typing something for the asset. If the user
    // has paused for two minutes, the program first adds the typed keywords to the asset, and then answers no.
    const auto mustWait = [&](const std::shared_ptr<Asset>& submitted) { return undo_.IsBeingEdited(submitted->ID()); };
    Pane pane({asset});
    constexpr qint64 TwentySeconds = 20'000, AlmostTwoMinutes = MaxTypingPauseMs - TwentySeconds;
    for (const char* typed : {"beach", ", sea"}) {
        pane.field.insertPlainText(typed);
        clock_.Advance(AlmostTwoMinutes);
        EXPECT_TRUE(mustWait(asset));
        EXPECT_FALSE(mustWait(other)) << "an asset that isn't being edited has to wait, too";
    }

    clock_.Advance(TwentySeconds);
    EXPECT_EQ(pane.field.toPlainText(), "beach, sea")
        << "the keywords were added although no submission waits for them";
    EXPECT_FALSE(mustWait(asset)) << "the submission still waits after a long pause in typing";
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("beach", "sea")) << "the submission lacks the typed keywords";
}

TEST_F(KeywordPaneTest, KeywordsWithoutReturnAreAddedWhenTheirAssetIsSubmitted) {
    const auto asset = AddPhoto({}), other = AddPhoto({});
    Pane pane({asset});
    pane.field.insertPlainText("forest");
    // A submission calls this just before the asset can no longer be edited.
    undo_.FinalCommitRequested(other->ID());
    EXPECT_EQ(pane.field.toPlainText(), "forest") << "the submission of another asset added the keyword";
    undo_.FinalCommitRequested(asset->ID());
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("forest"));
}

TEST_F(KeywordPaneTest, KeywordsWithoutReturnStayInTheFieldWhenTheUserLeavesIt) {
    // The user may return to the field, and continue the last word.
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.field.insertPlainText("lake");
    undo_.CommitTypedTextAndEndEdit();
    EXPECT_EQ(pane.field.toPlainText(), "lake");
    // But a submission must not wait for that.
    EXPECT_FALSE(undo_.IsBeingEdited(asset->ID()));
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("lake"));
}

TEST_F(KeywordPaneTest, UndoingAKeywordKeepsTheTermOfThePreviousOne) {
    // Both keywords are looked up together. Each has a single meaning, so the asset gets this term instead of the
    // keyword.
    SignIn(agency_);
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.EnterKeywords("beach");
    pane.EnterKeywords("forest");
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(asset), (QStringList{"beach", "forest"}));
    undo_.Undo();
    EXPECT_EQ(GetTermsOf(asset), QStringList("beach"));
    EXPECT_EQ(asset->Keywords().Count(), 0) << "the keyword is back, although its term was chosen already";
}

TEST_F(KeywordPaneTest, ARemovedTermDoesNotReturnWhenAnotherKeywordIsLookedUp) {
    // If a keyword has a single meaning in the agency's vocabulary, the asset gets this term in place of the keyword.
    // Here, the user removes the term "beach" while the program is still looking up "forest". The answer must not bring
    // it back.
    const auto asset = AddPhoto({});
    Pane pane({asset});
    EnterKeywordsAndRemoveTheTermBeach(pane);
    EXPECT_EQ(GetTermsOf(asset), (QStringList{"lake", "forest"}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("beach"))
        << "the keyword of the removed term should remain, so that the user can choose the term again";
}

TEST_F(KeywordPaneTest, ARemovedTermDoesNotAppearInAnAssetIntoWhichTheKeywordsArePasted) {
    const auto asset = AddPhoto({});
    Pane pane({asset});
    EnterKeywordsAndRemoveTheTermBeach(pane);
    // The asset still has the keyword "beach", but not this term. That's how it is pasted. Then another keyword is
    // entered and looked up, which must not add the term "beach" either.
    const auto target = PasteAndEnterSea(pane, asset);
    EXPECT_EQ(GetTermsOf(target), (QStringList{"lake", "forest", "sea"}));
}

TEST_F(KeywordPaneTest, ARemovedTermDoesNotReturnWhenAllEditsAreUndoneAndRedone) {
    const auto asset = AddPhoto({});
    Pane pane({asset});
    EnterKeywordsAndRemoveTheTermBeach(pane);
    const auto target = PasteAndEnterSea(pane, asset);
    while (undo_.UndoIsPossible())
        undo_.Undo();
    while (undo_.RedoIsPossible())
        undo_.Redo();
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(asset), (QStringList{"lake", "forest"}));
    EXPECT_EQ(GetTermsOf(target), (QStringList{"lake", "forest", "sea"}));
}

TEST_F(KeywordPaneTest, AKeywordIsLookedUpInTheLanguageInWhichItWasTyped) {
    // The German word "Pink" means hot pink. The English word "pink" means another colour.
    SignIn(agency_);
    SetKeywordLanguage("de");
    const auto german = AddPhoto({}), english = AddPhoto({});
    Pane pane({german});
    pane.EnterKeywords("Pink");
    WaitForAnswers();
    SetKeywordLanguage("en");
    EXPECT_EQ(GetTermsOf(german), QStringList("hot pink"));

    // The second keyword is entered while the first one is still being looked up.
    pane.form.ViewModel().SetAssets({english});
    pane.EnterKeywords("forest");
    pane.EnterKeywords("pink");
    EXPECT_THAT(GetTermsOf(english), Not(Contains("hot pink"))) << "the English word has the German meaning";
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(english), (QStringList{"forest", "pink"}));
}

TEST_F(KeywordPaneTest, ARedoneKeywordStillHasTheLanguageInWhichItWasTyped) {
    // The user types the English keywords "boot" and "see", and undoes this. Then the user changes the keyword language
    // to German, where these words mean a boat and a lake, and redoes the edit. The keywords must not get the terms of
    // the German words.
    SignIn(agency_);
    SetKeywordLanguage("en");
    const auto asset = AddPhoto({});
    Pane pane({asset});
    // The agency's English vocabulary lacks both words.
    const AgencyAnswer nothingFound = AgencyAnswer::Json("{}");
    agency_.SetAnswer(LookupPath, nothingFound);
    pane.EnterKeywords("boot, see");
    undo_.Undo();

    SetKeywordLanguage("de");
    agency_.ClearAnswersAndFaults();
    // Tags() has the keywords that were looked up in the current language.
    const auto wasLookedUpInGerman = [] { return Dbs::Tags().ContainsKey("boot"); };
    ASSERT_FALSE(wasLookedUpInGerman());
    undo_.Redo();
    // When the asset is selected again, the program looks up its keywords.
    pane.form.ViewModel().SetAssets({asset});
    WaitForAnswers();
    ASSERT_TRUE(wasLookedUpInGerman()) << "the program doesn't know the German meaning, so this checks nothing";
    EXPECT_EQ(GetTermsOf(asset), QStringList()) << "the keywords have got the terms of German words";
    EXPECT_EQ(asset->Keywords().Texts, (QStringList{"boot", "see"}));
}

TEST_F(KeywordPaneTest, AClickAddsATermToAllSelectedAssetsButNoSubmittedOne) {
    // The number behind a term says how many of the three editable assets have it.
    const AssetList assets = AddThreeEditableAndASubmittedPhoto();
    const auto &third = assets[2], &submitted = assets[3];
    Pane pane(assets);
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 3", "beach 2", "forest 1", "day 0"));
    EXPECT_EQ(pane.FindWidget<QLabel>("termInfo").text(), "1–3 keywords");
    Pane::Click(pane.terms, "forest 1");
    WaitForAnswers();
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 3", "beach 2", "forest 3", "day 0"))
        << "the term moved when it was clicked";
    EXPECT_THAT(GetTermsOf(third), ElementsAre("lake", "forest"));
    EXPECT_THAT(GetTermsOf(submitted), ElementsAre("beach", "day")) << "a submitted asset was edited";
}

TEST_F(KeywordPaneTest, AClickOnATermThatAllAssetsHaveRemovesItAndMovesNoOtherTermUnderTheMouse) {
    // The number behind a term says how many of the three editable assets have it.
    const AssetList assets = AddThreeEditableAndASubmittedPhoto();
    Pane pane(assets);
    const QRect first = Pane::GetFrame(pane.terms, "lake 3"), second = Pane::GetFrame(pane.terms, "beach 2");
    Pane::Click(pane.terms, "lake 3");
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(assets[2]), QStringList()) << "the asset still has the term";
    EXPECT_EQ(Pane::GetFrame(pane.terms, "beach 2"), second)
        << "the next term moved under the mouse, so a second click would hit it";
    QEvent mouseLeaves(QEvent::Leave);
    QCoreApplication::sendEvent(pane.terms.viewport(), &mouseLeaves);
    EXPECT_EQ(Pane::GetFrame(pane.terms, "beach 2"), first) << "the removed term still has an empty place";
}

TEST_F(KeywordPaneTest, OneUndoRestoresAllTermsThatAButtonHasRemoved) {
    Pane pane(AddThreeEditableAndASubmittedPhoto());
    const QStringList before = pane.Terms();
    pane.FindWidget<QAbstractButton>("deleteAllTerms").click();
    EXPECT_EQ(undo_.UndoCount(), 1);
    EXPECT_THAT(pane.Terms(), Not(Contains("lake 3")));
    undo_.Undo();
    WaitForAnswers();
    EXPECT_EQ(pane.Terms(), before);
}

TEST_F(KeywordPaneTest, AClickOnATermOfASubmittedAssetDoesNothing) {
    Pane pane({AddPhoto({.terms = {"beach", "day"}, .status = AssetStatus::Submitted})});
    Pane::Click(pane.terms, "beach");
    EXPECT_THAT(pane.Terms(), ElementsAre("beach", "day"));
}

TEST_F(KeywordPaneTest, AClickOnAMeaningOfAKeywordAddsItToTheAssetsWithThisKeywordOrWithShiftToAll) {
    AddTagWithMeanings("water", {"lake", "river"});
    const auto withKeyword = AddPhoto({.tags = {"water"}}), withTerm = AddPhoto({.terms = {"lake"}}),
               withNothing = AddPhoto({});
    Pane pane({withKeyword, withTerm, withNothing});
    Pane::Click(pane.tags, Offer("lake"));
    // The number says how many of the selected assets have the term.
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 2"));
    EXPECT_THAT(GetTermsOf(withKeyword), ElementsAre("lake"));
    Pane::Click(pane.tags, Offer("lake"), Qt::ShiftModifier);
    EXPECT_THAT(GetTermsOf(withNothing), ElementsAre("lake"));
    EXPECT_THAT(pane.Tags(), Contains(OfferThatAllHave("lake")));
}

TEST_F(KeywordPaneTest, AClickWithAltCopiesAMeaningOfAKeyword) {
    AddTagWithMeanings("water", {"lake", "river"});
    const auto asset = AddPhoto({.tags = {"water"}});
    Pane pane({asset});
    Pane::Click(pane.tags, Offer("river"), Qt::AltModifier);
    EXPECT_EQ(Platform().clipboard, "river");
    EXPECT_EQ(GetTermsOf(asset), QStringList()) << "the click has also added the term";
}

TEST_F(KeywordPaneTest, AKeywordIsRemovedWhenTheUserHasChosenAllItsMeanings) {
    // The agency gets only terms of its vocabulary. Below each keyword, the panel offers the terms that it may mean. As
    // soon as the asset has all of them, the keyword itself is no longer needed.
    AddTagWithMeanings("water", {"lake", "river"});
    const auto asset = AddPhoto({.tags = {"water"}});
    Pane pane({asset});
    Pane::Click(pane.tags, Offer("lake"));
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("water")) << "the user may want the other meaning, too";
    Pane::Click(pane.tags, Offer("river"));
    EXPECT_EQ(asset->Keywords().Texts, QStringList());
    EXPECT_THAT(GetTermsOf(asset), ElementsAre("lake", "river"));
}

TEST_F(KeywordPaneTest, WhenTheUserHasChosenAllMeaningsOfAKeywordTheFocusMovesToTheNameOfAnotherKeyword) {
    // The panel lists the meanings of each keyword below its name. A keyword disappears when the user has chosen all
    // its meanings. Screen readers then read the row that gets the focus.
    AddTagWithMeanings("sand", {"beach", "day"});
    AddTagWithMeanings("water", {"lake", "river"});
    AddTagWithMeanings("wood", {"forest", "valley"});
    Pane pane({AddPhoto({.tags = {"sand", "water", "wood"}})});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&pane.form));
    pane.tags.setFocus();
    const auto press = [&](std::initializer_list<Qt::Key> keys) {
        for (const Qt::Key key : keys)
            QTest::keyClick(&pane.tags, key);
    };
    // Choose both meanings of the first keyword, "sand".
    press({Qt::Key_Down, Qt::Key_Space, Qt::Key_Down, Qt::Key_Space});
    EXPECT_EQ(GetSpokenText(pane.tags), "water") << "the focus isn't on the next keyword";
    // Choose both meanings of the last keyword, "wood".
    press({Qt::Key_End, Qt::Key_Space, Qt::Key_Up, Qt::Key_Space});
    EXPECT_EQ(GetSpokenText(pane.tags), "water") << "the focus isn't on the previous keyword";
}

TEST_F(KeywordPaneTest, AClickWithControlOnAMeaningRemovesTheKeywordAtOnce) {
    // Without Ctrl, the keyword would stay, because the user may want its other meaning, too.
    AddTagWithMeanings("wood", {"forest", "valley"});
    const auto asset = AddPhoto({.tags = {"wood"}});
    Pane pane({asset});
    Pane::Click(pane.tags, Offer("forest"), Qt::ControlModifier);
    EXPECT_EQ(asset->Keywords().Texts, QStringList());
    EXPECT_THAT(GetTermsOf(asset), ElementsAre("forest"));
}

TEST_F(KeywordPaneTest, AnAlertSaysIfKeywordsOutsideTheVocabularyAreTurnedOff) {
    // "My dog" isn't in the agency's vocabulary. Usually, a click on such a keyword adds it as a term of the user's
    // own. But this setting forbids that.
    AddTagWithMeanings("my dog", {});
    const auto asset = AddPhoto({.tags = {"my dog"}});
    Pane pane({asset});
    Dbs::Options().Set(Switch::ForbidCandidateTerms, true);
    Pane::Click(pane.tags, "my dog");
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::OwnKeywordsTurnedOff)));
    EXPECT_EQ(GetTermsOf(asset), QStringList());
}

TEST_F(KeywordPaneTest, AKeywordIsAddedToAllSelectedAssetsEvenIfOneHasItAlready) {
    AddTagWithMeanings("my dog", {});
    const auto withKeyword = AddPhoto({.tags = {"my dog"}}), other = AddPhoto({});
    Pane pane({withKeyword, other});
    pane.EnterKeywords("my dog");
    EXPECT_THAT(other->Keywords().Texts, ElementsAre("my dog"));
}

TEST_F(KeywordPaneTest, AClickOnAKeywordOutsideTheVocabularyMakesItATermOfTheUsersOwn) {
    // The agency also accepts terms that its vocabulary lacks, but only if the user asks for that with a click.
    AddTagWithMeanings("my dog", {});
    Pane pane({AddPhoto({.tags = {"my dog"}}), AddPhoto({.tags = {"my dog"}})});
    Pane::Click(pane.tags, "my dog");
    // The number says how many of the selected assets have the term.
    EXPECT_THAT(pane.Terms(), Contains("my dog 2"));
    EXPECT_EQ(pane.Tags(), QStringList()) << "the keyword still needs a choice";
}

TEST_F(KeywordPaneTest, AButtonCountsTheKeywordsThatHaveSeveralMeaningsOrNone) {
    // If a keyword has a single meaning in the agency's vocabulary, the program chooses this term. For all others, the
    // user must decide, so a button counts them. Here, these are "water" with two meanings, and "my dog" with none.
    SignIn(agency_);
    AddTagWithMeanings("water", {"lake", "river"});
    AddTagWithMeanings("my dog", {});
    Pane pane({AddPhoto({.tags = {"water", "my dog"}}), AddPhoto({.tags = {"water"}, .terms = {"river"}})});
    EXPECT_EQ(GetTagCount(pane), "2");
    // "Crane" has two meanings, and "beach" has one.
    pane.EnterKeywords("crane, beach");
    EXPECT_EQ(GetTagCount(pane), "3") << "not only \"crane\" has been added to the count";
    EXPECT_EQ(GetTagButton(pane).toolTip(), "Keywords not submitted without your choice: 3");
    // The second asset already has a meaning of "water". Now the first one gets the other meaning.
    Pane::Click(pane.tags, Offer("lake"));
    EXPECT_EQ(GetTagCount(pane), "2") << "\"water\" is still counted, although the user has decided";
    pane.form.ViewModel().SetAssets({AddPhoto({})});
    EXPECT_EQ(GetTagCount(pane), "") << "the button shows a number for an asset without keywords";
    EXPECT_EQ(GetTagButton(pane).toolTip(), "Keywords");
}

TEST_F(KeywordPaneTest, TheCountOfKeywordsThatNeedAChoiceStaysWhenThePanelShowsSuggestions) {
    SignIn(agency_);
    AddTagWithMeanings("water", {"lake", "river"});
    Pane pane({AddPhoto({.tags = {"water"}})});
    EXPECT_EQ(GetTagCount(pane), "1");
    pane.Choose(KeywordRefineType::Suggestions);
    EXPECT_EQ(GetTagCount(pane), "1");
}

TEST_F(KeywordPaneTest, KeywordsAreAlsoLookedUpAndCountedWhileThePanelShowsSuggestions) {
    // Above the panel, a button counts the keywords that have several meanings, or none in the agency's vocabulary. The
    // program knows this only after it has looked them up. Usually, it does so when the panel lists the keywords. But
    // here, the panel shows suggestions instead.
    SignIn(agency_);
    Pane pane({AddPhoto({})});
    pane.Choose(KeywordRefineType::Suggestions);
    pane.form.ViewModel().SetAssets({AddPhoto({.tags = {"wood", "crane"}})});
    const auto areLookedUp = [] { return Dbs::Tags().ContainsKey("wood") && Dbs::Tags().ContainsKey("crane"); };
    ASSERT_FALSE(areLookedUp());
    EXPECT_EQ(GetTagCount(pane), "2");
    EXPECT_TRUE(areLookedUp());
}

TEST_F(KeywordPaneTest, TheAdviceIsVisibleOnlyWhileThePanelShowsKeywordsThatNeedAChoice) {
    SignIn(agency_);
    AddTagWithMeanings("water", {"lake", "river"});
    Pane pane({AddPhoto({.tags = {"water"}})});
    WaitForAnswers();
    const auto& advice = pane.FindWidget<QLabel>("tagsAdvice");
    EXPECT_TRUE(advice.isVisible());
    pane.Choose(KeywordRefineType::Suggestions);
    WaitForAnswers();
    EXPECT_FALSE(advice.isVisible()) << "the advice is visible below the suggestions";
    pane.Choose(KeywordRefineType::Tags);
    EXPECT_TRUE(advice.isVisible());
    pane.form.ViewModel().SetAssets({AddPhoto({})});
    WaitForAnswers();
    EXPECT_FALSE(advice.isVisible()) << "the advice is visible, although there are no such keywords";
}

TEST_F(KeywordPaneTest, AKeywordOutsideTheVocabularyCanBeSentOnlyInLatinLetters) {
    AddTagWithMeanings("my dog", {});
    AddTagWithMeanings("water", {"lake"});
    AddTagWithMeanings("犬小屋", {});
    Pane pane({AddPhoto({.tags = {"my dog", "water", "犬小屋"}})});
    // Below each keyword is its meaning, or what the user can do with it.
    EXPECT_THAT(pane.Tags(), ElementsAre("my dog", Env::rsc(Phrase::AddAsOwnKeyword), "water", Offer("lake"), "犬小屋",
                                         Env::rsc(Phrase::KeywordUnknownToAgency)));
}

TEST_F(KeywordPaneTest, InGermanAKeywordOutsideTheVocabularySaysThatItCannotBeSent) {
    // Usually, a click on a keyword outside the vocabulary adds it as a term of the user's own. But the agency accepts
    // such terms only in some languages, and not in German.
    SetKeywordLanguage("de");
    WaitFor(Dbs::Terms().UpdateIndexAndNotifyAsync());
    AddTagWithMeanings("my dog", {});
    Pane pane({AddPhoto({.tags = {"my dog"}})});
    WaitForAnswers();
    const QString advice = Env::rsc(Phrase::KeywordUnknownToAgency);
    EXPECT_THAT(pane.Tags(), ElementsAre("my dog", advice));
    Pane::Click(pane.tags, "my dog");
    EXPECT_THAT(pane.Tags(), ElementsAre("my dog", advice)) << "the click has added the keyword nevertheless";
    for (const auto& row : Pane::GetRows(pane.tags))
        EXPECT_EQ(row.row->toolTip, Env::rsc(Phrase::NoOwnKeywordsInLanguage));
    EXPECT_EQ(Platform().alerts, QStringList()) << "an alert repeats what the panel says";
}

TEST_F(KeywordPaneTest, TheFieldNamesTheLanguageOfTheKeywordsIfItIsNotThatOfTheProgram) {
    Pane pane({AddPhoto({})});
    const QString hint = Env::rsc(Phrase::TypeKeywordsHint);
    EXPECT_EQ(pane.field.placeholderText(), hint);
    SetKeywordLanguage("de");
    WaitFor(Dbs::Terms().UpdateIndexAndNotifyAsync());
    WaitForAnswers();
    EXPECT_EQ(pane.field.placeholderText(), hint + " (Deutsch)");
}

TEST_F(KeywordPaneTest, InGermanAToolTipSaysWhyAKeywordWithTermsCannotBeSentItself) {
    // The panel offers the term "See" for this keyword, which is the German word for a lake. The user may prefer the
    // keyword itself and click it, but the agency accepts no terms of the user's own in German.
    SetKeywordLanguage("de");
    WaitFor(Dbs::Terms().UpdateIndexAndNotifyAsync());
    AddTagWithMeanings("water", {"lake"});
    Pane pane({AddPhoto({.tags = {"water"}})});
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), ElementsAre("water", Offer("see")));
    Pane::Click(pane.tags, "water");
    EXPECT_EQ(Pane::GetRows(pane.tags)[0].row->toolTip, Env::rsc(Phrase::NoOwnKeywordsInLanguage));
    EXPECT_THAT(pane.Tags(), ElementsAre("water", Offer("see"))) << "the click has added the keyword nevertheless";
    EXPECT_EQ(Platform().alerts, QStringList()) << "an alert repeats what the tooltip says";
}

TEST_F(KeywordPaneTest, EachFormSuggestsKeywordsForItsOwnAsset) {
    // Suggestions come from the title, from the colour of the picture, and from similar pictures of the agency.
    SignIn(agency_);
    PublishPicture(Qt::red, {"sunset"});
    const auto red = AddPhoto({.title = "Beach"}), blue = AddPhoto({.title = "Mountain", .color = Qt::blue});
    Pane pane({red});
    pane.form.ShowKeywordSuggestions();
    pane.form.ViewModel().SetAssets({blue});
    // A second form requests suggestions at the same time, from the same operations.
    Pane other({red});
    other.form.ShowKeywordSuggestions();
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), testing::IsSupersetOf({Offer("mountain"), Offer("blue")}));
    EXPECT_THAT(pane.Tags(), Not(testing::AnyOf(Contains(Offer("beach")), Contains(Offer("red")))))
        << "the form shows suggestions for the asset that was selected before";
    EXPECT_THAT(other.Tags(), testing::IsSupersetOf({Offer("beach"), Offer("red"), Offer("sunset")}));
}

TEST_F(KeywordPaneTest, UndoingASuggestedTermKeepsTheSuggestions) {
    SignIn(agency_);
    const auto asset = AddPhoto({.title = "Beach", .color = Qt::red});
    Pane pane({asset});
    pane.form.ShowKeywordSuggestions();
    WaitForAnswers();
    const QStringList before = pane.Tags();
    Pane::Click(pane.tags, Offer("red"));
    WaitForAnswers();
    EXPECT_THAT(GetTermsOf(asset), ElementsAre("red"));
    undo_.Undo();
    clock_.Advance(100);
    EXPECT_THAT(pane.Tags(), testing::UnorderedElementsAreArray(before));
}

TEST_F(KeywordPaneTest, SuggestionsOfOneKindCanBeClosed) {
    SignIn(agency_);
    Pane pane({AddPhoto({.title = "Beach", .color = Qt::red})});
    pane.form.ShowKeywordSuggestions();
    WaitForAnswers();
    ASSERT_THAT(pane.Tags(), Contains("COLOR SUGGESTIONS"));
    Pane::ClickCloseButton(pane.tags, "COLOR SUGGESTIONS");
    EXPECT_THAT(pane.Tags(), Not(Contains("COLOR SUGGESTIONS")));
    EXPECT_FALSE(undo_.UndoIsPossible()) << "closing the suggestions counts as an edit of the asset";
}

TEST_F(KeywordPaneTest, SuggestionsForTheTypedTextIncludeAWordThatIsStillBeingComposed) {
    SignIn(agency_);
    Pane pane({AddPhoto({.title = "Beach"})});
    // Without a typed text, the suggestions are for the title.
    pane.form.ShowKeywordSuggestions();
    WaitForAnswers();
    ASSERT_THAT(pane.Tags(), Contains(Offer("beach")));

    // The user has typed "riv", and is composing "er" with an input method.
    pane.field.insertPlainText("riv");
    QInputMethodEvent composing("er", {});
    QApplication::sendEvent(&pane.field, &composing);
    pane.form.ShowKeywordSuggestions();
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), Contains(Offer("river")));
    EXPECT_EQ(pane.field.toPlainText(), "") << "the text is still in the field, although it was searched";
}

TEST_F(KeywordPaneTest, AKeywordThatIsAddedWhenTheFormClosesDoesNotAppearAmongTheSuggestions) {
    // The user types a keyword and closes the form without pressing Return. This adds the keyword to the asset. Usually
    // it then appears in the panel of keywords. But here, this panel shows suggestions for the title "Beach".
    SignIn(agency_);
    const auto asset = AddPhoto({.title = "Beach"});
    Pane pane({asset});
    pane.form.ShowKeywordSuggestions();
    pane.field.setPlainText("my dog");
    pane.form.hide();
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("my dog"));
    EXPECT_THAT(pane.Tags(), Not(Contains("my dog")));
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), Contains(Offer("beach"))) << "the suggestions are gone";
}

TEST_F(KeywordPaneTest, SuggestionsThatNeedASignInAreRequestedAgainAfterIt) {
    Pane pane({AddPhoto({.title = "Beach"})});
    pane.form.ShowKeywordSuggestions();
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), Contains(Env::rsc(Phrase::CheckYourSignInDetails)));
    SignIn(agency_);
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), Contains(Offer("beach")));
}

TEST_F(KeywordPaneTest, TheUserCanRetryFailedSuggestions) {
    // Suggestions for the picture fail, because its file is missing.
    SignIn(agency_);
    const auto asset = AddPhoto({.title = "Beach"});
    ASSERT_TRUE(QFile::remove(asset->GetImagePath(ImgSize::Large)));
    Pane pane({asset});
    pane.form.ShowKeywordSuggestions();
    WaitForAnswers();
    ASSERT_THAT(pane.Tags(), Not(Contains(Offer("valley"))));
    // Meanwhile, the program has got suggestions for this picture in another way, and stored them with the asset.
    asset->SetVisualSuggestions(std::vector{GetTermID("valley")});
    Pane::Click(pane.tags, "Retry");
    EXPECT_THAT(pane.Tags(), Contains(Offer("valley")));
}

TEST_F(KeywordPaneTest, KeysAddAndRemoveTheTermsOfACueCard) {
    // A cue card is a titled list of terms, such as colours, from which the user can choose.
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.Choose(KeywordRefineType::CueCards);
    // The first line is the title of the first card.
    const QString firstTerm = pane.Tags()[1], secondTerm = pane.Tags()[2];
    const auto press = [&](Qt::Key key) { QTest::keyClick(&pane.tags, key); };
    const auto getChosenTerms = [&] {
        QStringList terms;
        for (const QString& term : GetTermsOf(asset))
            terms << Offer(term);
        return terms;
    };
    press(Qt::Key_Down);
    press(Qt::Key_Space);
    EXPECT_EQ(getChosenTerms(), QStringList(firstTerm));
    press(Qt::Key_Down);
    press(Qt::Key_Return);
    EXPECT_EQ(getChosenTerms(), QStringList({firstTerm, secondTerm}));
    press(Qt::Key_Up);
    press(Qt::Key_Space);
    EXPECT_EQ(getChosenTerms(), QStringList(secondTerm));
}

TEST_F(KeywordPaneTest, SpaceRemovesTheFocusedTermOfTheAsset) {
    const auto asset = AddPhoto({.terms = {"lake"}});
    Pane pane({asset});
    QTest::keyClick(&pane.terms, Qt::Key_Space);
    EXPECT_EQ(GetTermsOf(asset), QStringList());
}

TEST_F(KeywordPaneTest, DeleteClosesTheFocusedCueCardAndMoreShowsOthers) {
    // A cue card is a titled list of terms, such as colours, from which the user can choose.
    Pane pane({AddPhoto({})});
    pane.Choose(KeywordRefineType::CueCards);
    const QStringList before = pane.Tags();
    Pane::Click(pane.tags, "More…");
    EXPECT_GT(pane.Tags().size(), before.size() + 20);
    QTest::keyClick(&pane.tags, Qt::Key_Home);
    QTest::keyClick(&pane.tags, Qt::Key_Delete);
    const QString titleOfFirstCard = before[0];
    EXPECT_THAT(pane.Tags(), Not(Contains(titleOfFirstCard)));
}

TEST_F(KeywordPaneTest, AScreenReaderReadsTheFocusedTermAndHowManyAssetsHaveIt) {
    AddTagWithMeanings("water", {"lake", "river"});
    Pane pane({AddPhoto({.tags = {"water"}, .terms = {"beach", "forest"}}), AddPhoto({.terms = {"beach"}})});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&pane.form));
    pane.terms.setFocus();
    EXPECT_EQ(GetSpokenText(pane.terms), "beach, 2, checked");
    QTest::keyClick(&pane.terms, Qt::Key_Down);
    EXPECT_EQ(GetSpokenText(pane.terms), "forest, 1, partially checked");
    QTest::keyClick(&pane.terms, Qt::Key_Space);
    EXPECT_EQ(GetSpokenText(pane.terms), "forest, 2, checked");

    // The other panel offers the meanings of the keyword "water".
    pane.tags.setFocus();
    EXPECT_EQ(GetSpokenText(pane.tags), "water");
    QTest::keyClick(&pane.tags, Qt::Key_Down);
    EXPECT_EQ(GetSpokenText(pane.tags), "lake, not checked");
}

TEST_F(KeywordPaneTest, AScreenReaderCanFindAndPressATerm) {
    const auto asset = AddPhoto({.terms = {"beach", "forest"}});
    Pane pane({asset});
    auto* panel = QAccessible::queryAccessibleInterface(&pane.terms);
    ASSERT_EQ(panel->childCount(), 2);
    const QRect frame = panel->child(1)->rect();
    EXPECT_EQ(panel->indexOfChild(panel->childAt(frame.center().x(), frame.center().y())), 1)
        << "the screen reader finds another term at this position of the screen";
    panel->child(1)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    EXPECT_EQ(panel->childCount(), 1) << "the pressed term wasn't removed";
}

TEST_F(KeywordPaneTest, AScreenReaderSaysThatAnAssetHasNoKeywords) {
    Pane pane({AddPhoto({})});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&pane.form));
    pane.terms.setFocus();
    EXPECT_EQ(GetSpokenText(pane.terms), Env::rsc(Phrase::NoKeywordsYet));
}

TEST_F(KeywordPaneTest, OnlyTheFirstOfManyKeywordsAreShownUntilTheUserClicksMore) {
    QStringList keywords;
    while (keywords.size() < 60) {
        keywords << QStringLiteral("tag %1").arg(100 + keywords.size());
        AddTagWithMeanings(keywords.back(), {"lake"});
    }
    const auto asset = AddPhoto({.tags = keywords});
    Pane pane({asset});
    constexpr int RowsPerKeyword = 2; // the keyword and its only meaning
    const qsizetype firstRowCount = pane.Tags().size();
    EXPECT_EQ(pane.Tags().back(), "More");
    Pane::ClickCloseButton(pane.tags, "tag 100");
    EXPECT_FALSE(asset->Keywords().Exists("tag 100")) << "the close button hasn't removed the keyword";
    EXPECT_GT(pane.Tags().size(), firstRowCount) << "no other keywords have taken the place of the removed one";
    Pane::Click(pane.tags, "More");
    EXPECT_EQ(pane.Tags().size(), RowsPerKeyword * 59);

    // Return in the empty field hides the others again. A new keyword shows all.
    pane.EnterKeywords({});
    EXPECT_EQ(pane.Tags().back(), "More");
    pane.EnterKeywords("tag 100");
    EXPECT_EQ(pane.Tags().size(), RowsPerKeyword * 60);
}

TEST_F(KeywordPaneTest, PastingTheAddressOfAPictureFetchesItsKeywords) {
    SignIn(agency_);
    const QString id = PublishPicture(Qt::red, {"lake", "forest"});
    Pane pane({AddPhoto({})});
    pane.EnterKeywords(Deployment::Current().pages.Quarrin + "photo/" + id);
    ASSERT_TRUE(RunUntil([&] { return !pane.field.isReadOnly(); })) << "the field is still locked";
    EXPECT_EQ(pane.field.toPlainText(), "lake,forest");
    pane.form.ViewModel().SetAssets({AddPhoto({})});
    EXPECT_EQ(pane.field.toPlainText(), "lake,forest")
        << "the fetched keywords disappeared, although the user may want them for this asset";
    EXPECT_FALSE(undo_.UndoIsPossible()) << "the keywords were added before the user has confirmed them";
}

TEST_F(KeywordPaneTest, AMessageSaysThatTheKeywordsOfAPictureCouldNotBeFetched) {
    SignIn(agency_);
    Pane pane({AddPhoto({})});
    const QString unknownID = "42";
    pane.EnterKeywords(Deployment::Current().pages.Quarrin + "photo/" + unknownID);
    // While the program looks for the picture, Return and the button do nothing.
    pane.EnterKeywords({});
    pane.FindWidget<QAbstractButton>("addKeywords").click();
    const auto& message = pane.FindWidget<QLabel>("fetchStatus");
    EXPECT_EQ(message.text(), Env::rsc(Phrase::FetchingKeywordsOf, unknownID));
    ASSERT_TRUE(RunUntil([&] { return !pane.field.isReadOnly(); })) << "the field is still locked";
    EXPECT_EQ(message.text(), Env::rsc(Phrase::KeywordsNotFetched, unknownID));
    EXPECT_EQ(CountEvents(AppEvent::PastedPageKeywordsNotFetched), 1)
        << "the failure wasn't reported to the backend exactly once";
}

TEST_F(KeywordPaneTest, TheTermsOfHundredsOfAssetsAreSortedByTheirNumberOfAssetsAndByName) {
    // If more than 500 assets are selected, the form reads and sorts their terms in time slices.
    AssetList assets{AddPhoto({.terms = {"lake", "forest", "beach"}}),
                     AddPhoto({.terms = {"lake", "mountain", "dog"}})};
    while (assets.size() < 600) {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->Change([](AssetFields& f) { f.TermRefs.IDs = {GetTermID("lake")}; });
        assets.push_back(Dbs::Assets().AddOrUpdate(asset, true));
    }
    Pane pane(assets);
    ASSERT_TRUE(RunUntil([&] { return !pane.Terms().isEmpty(); }));
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 600", "beach 1", "dog 1", "forest 1", "mountain 1"));
}

TEST_F(KeywordPaneTest, TheLatestSelectionIsShownAlthoughAnEarlierOneIsStillLoading) {
    const AssetList manyAssets = AddManyAssetsOfWhichOneHasLake();
    const auto single = AddPhoto({.terms = {"forest"}});
    Pane pane(manyAssets);
    pane.form.ViewModel().SetAssets(manyAssets);
    pane.form.ViewModel().SetAssets({single});
    WaitForPoolWork();
    EXPECT_THAT(pane.Terms(), ElementsAre("forest"));
}

TEST_F(KeywordPaneTest, ATermIsAddedToAllAssetsThatAreSelectedAgainWhileTheEditIsRunning) {
    // The program edits 2100 assets in time slices. If they are selected again meanwhile, the pane reads their terms
    // when only some of them have got the new one. It must not keep this state, nor stop the edit.
    const AssetList assets = AddManyAssetsOfWhichOneHasLake();
    Pane pane(assets);
    // The line says how many assets have the term.
    const auto waitForTerms = [&](const QString& line) {
        return RunUntil([&] {
            clock_.Advance(100);
            return pane.Terms() == QStringList(line) && !undo_.IsBusy()
                   && !pane.form.ViewModel().IsLoadingSelectedAssets();
        });
    };
    ASSERT_TRUE(waitForTerms("lake 1"));
    // This click adds the term to all selected assets.
    Pane::Click(pane.terms, "lake 1");
    pane.form.ViewModel().SetAssets(assets);
    EXPECT_TRUE(waitForTerms("lake 2100"));
    EXPECT_THAT(GetTermsOf(assets.back()), ElementsAre("lake"));
    undo_.Undo();
    EXPECT_TRUE(waitForTerms("lake 1"));
}

} // namespace

} // namespace Velmora
