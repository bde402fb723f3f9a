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

/// The form reads a selection of this size in the background.
constexpr size_t LargeSelection = 600;
/// An edit of so many assets takes several time slices.
constexpr size_t VeryLargeSelection = 2100;

/// The asset form, with the keyword pane open.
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

    /// Returns the texts of all rows:
    /// - "beach" or "beach 2": a term that the assets have, and how many of them, if several are selected
    /// - "+beach": a term that a click adds
    /// - "=beach": such a term, but all assets have it already
    static QStringList GetLines(KeywordPanel& panel) {
        QStringList lines;
        for (const auto& [index, row, frame] : GetRows(panel))
            lines << (row->getPresence ? row->getPresence() == TermPresence::OnAll ? "=" : "+" : "") + row->text
                         + (row->count ? ' ' + QString::number(row->count->first) : QString());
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
    /// Waits until all lookups and suggestions are finished and the forms show the result.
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

    static QStringList GetTermsOf(const std::shared_ptr<Asset>& asset) { return GetTexts(asset->TermRefs()); }

    UndoHandler& undo_ = Dbs::UndoHandler();
};

TEST_F(KeywordPaneTest, KeywordsTypedBeforeTheSignInAreLookedUpAfterIt) {
    const auto asset = AddPhoto({});
    Pane pane({asset});
    // The last keyword looks like HTML, but the pane must treat it like any other.
    pane.EnterKeywords("Beach, crane, <b>&x");
    EXPECT_EQ(pane.field.toPlainText(), "");
    WaitForAnswers();
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("beach", "crane", "<b>&x"));
    EXPECT_THAT(pane.Tags().mid(0, 4),
                ElementsAre("<b>&x", Env::rsc(Phrase::CheckYourSignInDetails), "Preferences", "Retry"));
    Pane::Click(pane.tags, "Preferences");
    EXPECT_EQ(Platform().openedDialogs.size(), 1);

    SignIn(agency_);
    WaitForAnswers();
    EXPECT_THAT(pane.Terms(), Contains("beach"));
    const qsizetype crane = pane.Tags().indexOf("crane");
    EXPECT_TRUE(pane.Tags().value(crane + 1).contains("crane") && pane.Tags().value(crane + 2).contains("crane"))
        << "the tag should offer the two meanings of \"crane\"";

    EXPECT_EQ(undo_.UndoCount(), 1) << "the terms from the lookup should belong to the user's edit";
    undo_.Undo();
    WaitForAnswers();
    EXPECT_EQ(pane.Terms() + pane.Tags(), QStringList());
    undo_.Redo();
    WaitForAnswers();
    EXPECT_THAT(pane.Terms(), Contains("beach"))
        << "redo did not restore the term, although the keyword was looked up before";
}

TEST_F(KeywordPaneTest, KeywordsWithoutReturnAreAddedToTheAssetThatWasShown) {
    const auto first = AddPhoto({}), second = AddPhoto({});
    Pane pane({first});
    pane.field.setPlainText("beach, sea");
    pane.form.ViewModel().SetAssets({second});
    EXPECT_EQ(pane.field.toPlainText(), "");
    EXPECT_THAT(first->Keywords().Texts, ElementsAre("beach", "sea"));
    pane.field.setPlainText("forest");
    pane.form.hide();
    EXPECT_THAT(second->Keywords().Texts, ElementsAre("forest"));
    EXPECT_EQ(undo_.UndoCount(), 2);
}

TEST_F(KeywordPaneTest, ASubmissionWaitsWhileKeywordsAreTypedAndIncludesThem) {
    const auto asset = AddPhoto({}), other = AddPhoto({});
    Pane pane({asset});
    constexpr qint64 RestOfPauseMs = 20'000;
    for (const char* typed : {"beach", ", sea"}) {
        pane.field.insertPlainText(typed);
        clock_.Advance(MaxTypingPauseMs - RestOfPauseMs);
        EXPECT_TRUE(undo_.IsBeingEdited(asset->ID()));
        EXPECT_FALSE(undo_.IsBeingEdited(other->ID()));
    }
    clock_.Advance(RestOfPauseMs);
    EXPECT_EQ(pane.field.toPlainText(), "beach, sea")
        << "the keywords were added although no submission waits for them";
    EXPECT_FALSE(undo_.IsBeingEdited(asset->ID())) << "the submission still waits after a long pause in typing";
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("beach", "sea"));

    pane.field.insertPlainText("forest");
    undo_.FinalCommitRequested(other->ID());
    EXPECT_EQ(pane.field.toPlainText(), "forest") << "the submission of another asset added the keyword";
    undo_.FinalCommitRequested(asset->ID());
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("beach", "sea", "forest"));

    pane.field.insertPlainText("lake");
    undo_.FinishField();
    EXPECT_EQ(pane.field.toPlainText(), "lake") << "the field was emptied, although the user may return to it";
    EXPECT_FALSE(undo_.IsBeingEdited(asset->ID()));
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("beach", "sea", "forest", "lake"));
}

TEST_F(KeywordPaneTest, UndoingAKeywordKeepsTheTermOfThePreviousOne) {
    SignIn(agency_);
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.EnterKeywords("beach");
    pane.EnterKeywords("forest");
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(asset), (QStringList{"beach", "forest"}));
    undo_.Undo();
    EXPECT_EQ(GetTermsOf(asset), QStringList("beach"));
    EXPECT_EQ(asset->Keywords().Count(), 0);
}

TEST_F(KeywordPaneTest, ARemovedTermDoesNotReturnWithALaterLookup) {
    AddTagWithMeanings("beach", {"beach"});
    AddTagWithMeanings("lake", {"lake"});
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.EnterKeywords("beach, lake, forest");
    Pane::Click(pane.terms, "beach");
    SignIn(agency_);
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(asset), (QStringList{"lake", "forest"}));
    EXPECT_EQ(asset->Keywords().Texts, QStringList("beach"))
        << "the tag of the removed term should remain, so that the user can choose the term again";

    // The removed term doesn't return either if the keywords are pasted to another asset.
    const auto other = AddPhoto({});
    undo_.PushAndDo(std::make_unique<UndoAsset>(AssetList{other}, *asset, PasteFlag::Keywords));
    pane.form.ViewModel().SetAssets({other});
    pane.EnterKeywords("sea");
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(other), (QStringList{"lake", "forest", "sea"}));

    while (undo_.UndoIsPossible())
        undo_.Undo();
    while (undo_.RedoIsPossible())
        undo_.Redo();
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(asset), (QStringList{"lake", "forest"}));
    EXPECT_EQ(GetTermsOf(other), (QStringList{"lake", "forest", "sea"}));
}

TEST_F(KeywordPaneTest, AKeywordIsLookedUpInTheLanguageInWhichItWasTyped) {
    SignIn(agency_);
    const auto setLanguage = [](const char* locale) {
        const Language& language = Refs::Languages().GetForLocale(locale);
        Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
        Dbs::Terms().SetLocalTermData(language, SampleVocabulary::GetForLanguage(language));
    };
    setLanguage("de");
    const auto german = AddPhoto({}), english = AddPhoto({});
    Pane pane({german});
    pane.EnterKeywords("Pink");
    WaitForAnswers();
    setLanguage("en");
    EXPECT_EQ(GetTermsOf(german), QStringList("hot pink"));

    // The second keyword is entered while the first one is still being looked up.
    pane.form.ViewModel().SetAssets({english});
    pane.EnterKeywords("forest");
    pane.EnterKeywords("pink");
    EXPECT_THAT(GetTermsOf(english), Not(Contains("hot pink")));
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(english), (QStringList{"forest", "pink"}));

    // After an undo and a redo, keywords still have the language in which they were typed. The German words "Boot" and
    // "See" mean a boat and a lake, so they would get these terms if they were German.
    agency_.SetAnswer(LookupPath, AgencyAnswer::Json("{}"));
    pane.EnterKeywords("boot, see");
    undo_.Undo();
    setLanguage("de");
    agency_.ClearAnswersAndFaults();
    undo_.Redo();
    pane.form.ViewModel().SetAssets({english});
    WaitForAnswers();
    EXPECT_EQ(GetTermsOf(english), (QStringList{"wald", "rosa"}));
    EXPECT_EQ(english->Keywords().Texts, (QStringList{"boot", "see"}));
    EXPECT_TRUE(Dbs::Tags().ContainsKey("boot")) << "the keyword was not looked up";
}

TEST_F(KeywordPaneTest, AClickAddsATermToAllAssetsOrRemovesItFromAll) {
    const AssetList assets{AddPhoto({.terms = {"lake", "beach"}}), AddPhoto({.terms = {"lake", "beach", "forest"}}),
                           AddPhoto({.terms = {"lake"}}),
                           AddPhoto({.terms = {"beach", "day"}, .status = AssetStatus::Submitted})};
    Pane pane(assets);
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 3", "beach 2", "forest 1", "day 0"));
    EXPECT_EQ(pane.FindWidget<QLabel>("termInfo").text(), "1–3 keywords");
    Pane::Click(pane.terms, "forest 1");
    WaitForAnswers();
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 3", "beach 2", "forest 3", "day 0"))
        << "the term moved when it was clicked";
    EXPECT_THAT(GetTermsOf(assets[2]), ElementsAre("lake", "forest"));
    EXPECT_THAT(GetTermsOf(assets[3]), ElementsAre("beach", "day"));

    const QRect first = Pane::GetFrame(pane.terms, "lake 3"), second = Pane::GetFrame(pane.terms, "beach 2");
    Pane::Click(pane.terms, "lake 3");
    WaitForAnswers();
    EXPECT_THAT(GetTermsOf(assets[2]), ElementsAre("forest"));
    EXPECT_EQ(Pane::GetFrame(pane.terms, "beach 2"), second)
        << "the next term moved under the mouse, so a second click would hit it";
    // The terms move up when the mouse leaves the panel.
    QEvent leave(QEvent::Leave);
    QCoreApplication::sendEvent(pane.terms.viewport(), &leave);
    EXPECT_EQ(Pane::GetFrame(pane.terms, "beach 2"), first);

    pane.FindWidget<QAbstractButton>("deleteAllTerms").click();
    EXPECT_EQ(undo_.UndoCount(), 3);
    undo_.Undo();
    WaitForAnswers();
    EXPECT_THAT(pane.Terms(), ElementsAre("forest 3", "beach 2", "day 0"));

    pane.form.ViewModel().SetAssets({assets[3]});
    Pane::Click(pane.terms, "beach");
    EXPECT_THAT(pane.Terms(), ElementsAre("beach", "day")) << "a submitted asset was edited";
}

TEST_F(KeywordPaneTest, ATermIsAddedToTheAssetsThatHaveItsTag) {
    AddTagWithMeanings("water", {"lake", "river"});
    AddTagWithMeanings("wood", {"forest", "valley"});
    AddTagWithMeanings("my dog", {});
    const auto tagged = AddPhoto({.tags = {"water", "wood", "my dog"}}), plain = AddPhoto({.terms = {"lake"}});
    const auto third = AddPhoto({});
    Pane pane({tagged, plain, third});
    Pane::Click(pane.tags, "+river", Qt::AltModifier);
    EXPECT_EQ(Platform().clipboard, "river");
    Pane::Click(pane.tags, "+lake");
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 2"));
    Pane::Click(pane.tags, "+lake", Qt::ShiftModifier);
    EXPECT_THAT(pane.Tags(), Contains("=lake"));
    // The last meaning of a tag removes the tag, too. So does any meaning with Ctrl.
    Pane::Click(pane.tags, "+river");
    Pane::Click(pane.tags, "+forest", Qt::ControlModifier);
    EXPECT_THAT(tagged->Keywords().Texts, ElementsAre("my dog"));
    EXPECT_THAT(GetTermsOf(tagged), ElementsAre("lake", "river", "forest"));
    EXPECT_THAT(GetTermsOf(third), ElementsAre("lake"));

    Dbs::Options().Set(Switch::ForbidCandidateTerms, true);
    Pane::Click(pane.tags, "my dog");
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::OwnKeywordsTurnedOff)));
    Dbs::Options().Set(Switch::ForbidCandidateTerms, false);
    pane.EnterKeywords("my dog");
    EXPECT_THAT(third->Keywords().Texts, ElementsAre("my dog"))
        << "the keyword was not added to all assets, because one of them had it already";
    Pane::Click(pane.tags, "my dog");
    EXPECT_THAT(pane.Terms(), Contains("my dog 3"));
    EXPECT_EQ(pane.Tags(), QStringList());
}

TEST_F(KeywordPaneTest, TheTagsButtonCountsTheTagsThatNeedAChoice) {
    SignIn(agency_);
    AddTagWithMeanings("water", {"lake", "river"});
    AddTagWithMeanings("my dog", {});
    Pane pane({AddPhoto({.tags = {"water", "my dog"}}), AddPhoto({.tags = {"water"}, .terms = {"river"}})});
    const auto& segment = *pane.FindWidget<NSSegmentedControl>("keywordRefineType").findChild<QAbstractButton*>();
    const auto& advice = pane.FindWidget<QLabel>("tagsAdvice");
    const auto getTagCount = [&] {
        WaitForAnswers();
        return segment.text();
    };
    EXPECT_EQ(getTagCount(), "2");
    pane.EnterKeywords("crane, beach");
    EXPECT_EQ(getTagCount(), "3") << "only \"crane\" needs a choice, because \"beach\" has a single meaning";
    Pane::Click(pane.tags, "+lake");
    EXPECT_EQ(getTagCount(), "2");
    EXPECT_TRUE(advice.isVisible());

    pane.Choose(KeywordRefineType::Suggestions);
    EXPECT_EQ(getTagCount(), "2");
    EXPECT_FALSE(advice.isVisible()) << "the advice about tags is visible below the suggestions";
    pane.Choose(KeywordRefineType::Tags);
    EXPECT_TRUE(advice.isVisible());
    pane.form.ViewModel().SetAssets({AddPhoto({})});
    EXPECT_EQ(getTagCount(), "");
    EXPECT_FALSE(advice.isVisible());
    pane.Choose(KeywordRefineType::Suggestions);
    pane.form.ViewModel().SetAssets({AddPhoto({.tags = {"wood", "crane"}})});
    EXPECT_EQ(getTagCount(), "2") << "the tags were not looked up while the panel showed suggestions";
}

TEST_F(KeywordPaneTest, ATagThatCannotBecomeAnOwnKeywordSaysWhy) {
    const auto addTags = [] {
        AddTagWithMeanings("my dog", {});
        AddTagWithMeanings("water", {"lake"});
        AddTagWithMeanings("犬小屋", {});
    };
    addTags();
    const auto asset = AddPhoto({.tags = {"my dog", "water", "犬小屋"}});
    Pane pane({asset});
    EXPECT_THAT(pane.Tags(), ElementsAre("my dog", Env::rsc(Phrase::AddAsOwnKeyword), "water", "+lake", "犬小屋",
                                         Env::rsc(Phrase::NoOwnKeywordsInCJK)));

    const Language& german = Refs::Languages().GetForLocale("de");
    Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &german; });
    Dbs::Terms().SetLocalTermData(german, SampleVocabulary::GetForLanguage(german));
    WaitFor(Dbs::Terms().ApplyVocabularyChange());
    addTags();
    WaitForAnswers();
    const QString reason = Env::rsc(Phrase::NoOwnKeywordsInLanguage);
    EXPECT_THAT(pane.Tags(), ElementsAre("my dog", reason, "water", "+see", "犬小屋", reason));
    const QStringList before = pane.Tags();
    for (const char* line : {"my dog", "water"}) {
        Pane::Click(pane.tags, line);
        EXPECT_EQ(Pane::GetRows(pane.tags)[size_t(before.indexOf(line))].row->toolTip, reason);
    }
    EXPECT_EQ(pane.Tags(), before);
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(KeywordPaneTest, EachFormSuggestsKeywordsForItsOwnAsset) {
    SignIn(agency_);
    PublishPicture(Qt::red, {"sunset"});
    const auto red = AddPhoto({.title = "Beach"}), blue = AddPhoto({.title = "Mountain", .color = Qt::blue});
    Pane pane({red});
    pane.form.ShowSuggestions();
    pane.form.ViewModel().SetAssets({blue});
    // A second form requests suggestions at the same time, from the same operations.
    Pane other({red});
    other.form.ShowSuggestions();
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), testing::IsSupersetOf({"+mountain", "+blue"}));
    EXPECT_THAT(pane.Tags(), Not(testing::AnyOf(Contains("+beach"), Contains("+red"))));
    EXPECT_THAT(other.Tags(), testing::IsSupersetOf({"+beach", "+red", "+sunset"}));

    const QStringList before = other.Tags();
    Pane::Click(other.tags, "+red");
    WaitForAnswers();
    EXPECT_THAT(GetTermsOf(red), ElementsAre("red"));
    undo_.Undo();
    clock_.Advance(100);
    EXPECT_THAT(other.Tags(), testing::UnorderedElementsAreArray(before)) << "the undo changed the suggestions";
    Pane::ClickCloseButton(other.tags, "COLOR SUGGESTIONS");
    EXPECT_THAT(other.Tags(), Not(Contains("COLOR SUGGESTIONS")));
    EXPECT_FALSE(undo_.UndoIsPossible());

    // The user is still composing the end of the word with an input method.
    QInputMethodEvent composed("er", {});
    other.field.insertPlainText("riv");
    QApplication::sendEvent(&other.field, &composed);
    other.form.ShowSuggestions();
    WaitForAnswers();
    EXPECT_THAT(other.Tags(), Contains("+river"));
    EXPECT_EQ(other.field.toPlainText(), "");
}

TEST_F(KeywordPaneTest, AKeywordWithoutReturnDoesNotAppearAmongTheSuggestions) {
    SignIn(agency_);
    const auto asset = AddPhoto({.title = "Beach"});
    Pane pane({asset});
    pane.form.ShowSuggestions();
    pane.field.setPlainText("my dog");
    pane.form.hide();
    EXPECT_THAT(asset->Keywords().Texts, ElementsAre("my dog"));
    EXPECT_THAT(pane.Tags(), Not(Contains("my dog")));
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), Contains("+beach"));
}

TEST_F(KeywordPaneTest, FailedSuggestionsAreRequestedAgainAfterSignInOrRetry) {
    const auto asset = AddPhoto({.title = "Beach"});
    // Without its picture, suggestions for the picture always fail.
    ASSERT_TRUE(QFile::remove(asset->GetImagePath(ImgSize::Large)));
    Pane pane({asset});
    pane.form.ShowSuggestions();
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), Contains(Env::rsc(Phrase::CheckYourSignInDetails)));
    SignIn(agency_);
    WaitForAnswers();
    EXPECT_THAT(pane.Tags(), Contains("+beach"));

    // Meanwhile the program has fetched the suggestions in the background.
    asset->SetVisualSuggestions(std::vector{GetTermID("valley")});
    Pane::Click(pane.tags, "Retry");
    EXPECT_THAT(pane.Tags(), Contains("+valley"));
}

TEST_F(KeywordPaneTest, CueCardsCanBeUsedWithTheKeyboard) {
    const auto asset = AddPhoto({});
    Pane pane({asset});
    pane.Choose(KeywordRefineType::CueCards);
    const QStringList lines = pane.Tags();
    // Below the title, add the first and the second term. Then remove the first one again.
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Space, Qt::Key_Down, Qt::Key_Return, Qt::Key_Up, Qt::Key_Space})
        QTest::keyClick(&pane.tags, key);
    EXPECT_THAT(GetTermsOf(asset), ElementsAre(lines[2].mid(1)));
    Pane::Click(pane.tags, "More…");
    EXPECT_GT(pane.Tags().size(), lines.size() + 20);
    QTest::keyClick(&pane.tags, Qt::Key_Home);
    QTest::keyClick(&pane.tags, Qt::Key_Delete);
    EXPECT_THAT(pane.Tags(), Not(Contains(lines[0])));
    QTest::keyClick(&pane.terms, Qt::Key_Space);
    EXPECT_EQ(GetTermsOf(asset), QStringList());
}

TEST_F(KeywordPaneTest, AScreenReaderReadsTheFocusedRowAndItsState) {
    AddTagWithMeanings("water", {"lake", "river"});
    Pane pane({AddPhoto({.tags = {"water"}, .terms = {"beach", "forest"}}), AddPhoto({.terms = {"beach"}})});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&pane.form));
    pane.terms.setFocus();
    EXPECT_EQ(GetSpokenText(pane.terms), "beach, 2, checked");
    QTest::keyClick(&pane.terms, Qt::Key_Down);
    EXPECT_EQ(GetSpokenText(pane.terms), "forest, 1, partially checked");
    QTest::keyClick(&pane.terms, Qt::Key_Space);
    EXPECT_EQ(GetSpokenText(pane.terms), "forest, 2, checked");

    pane.tags.setFocus();
    EXPECT_EQ(GetSpokenText(pane.tags), "water");
    QTest::keyClick(&pane.tags, Qt::Key_Down);
    EXPECT_EQ(GetSpokenText(pane.tags), "lake, not checked");

    auto* panel = QAccessible::queryAccessibleInterface(&pane.terms);
    ASSERT_EQ(panel->childCount(), 2);
    const QRect frame = panel->child(1)->rect();
    EXPECT_EQ(panel->indexOfChild(panel->childAt(frame.center().x(), frame.center().y())), 1);
    panel->child(1)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    EXPECT_EQ(panel->childCount(), 1);
    pane.form.ViewModel().SetAssets({AddPhoto({})});
    pane.terms.setFocus();
    EXPECT_EQ(GetSpokenText(pane.terms), Env::rsc(Phrase::NoKeywordsYet));
}

TEST_F(KeywordPaneTest, ManyTagsAreShownInPages) {
    QStringList tags;
    while (tags.size() < 60) {
        tags << QStringLiteral("tag %1").arg(100 + tags.size());
        AddTagWithMeanings(tags.back(), {"lake"});
    }
    const auto asset = AddPhoto({.tags = tags});
    Pane pane({asset});
    constexpr int RowsPerTag = 2; // the tag and its only meaning
    const qsizetype firstPages = pane.Tags().size();
    EXPECT_EQ(pane.Tags().back(), "More");
    Pane::ClickCloseButton(pane.tags, "tag 100");
    EXPECT_FALSE(asset->Keywords().Exists("tag 100"));
    EXPECT_GT(pane.Tags().size(), firstPages);
    Pane::Click(pane.tags, "More");
    EXPECT_EQ(pane.Tags().size(), RowsPerTag * 59);

    // Return in the empty field shows the first pages again. A new tag shows all.
    pane.EnterKeywords({});
    EXPECT_EQ(pane.Tags().back(), "More");
    pane.EnterKeywords("tag 100");
    EXPECT_EQ(pane.Tags().size(), RowsPerTag * 60);
}

TEST_F(KeywordPaneTest, PastingTheAddressOfAPictureFetchesItsKeywords) {
    SignIn(agency_);
    const QString site = Deployment::Current().pages.Quarrin;
    const auto asset = AddPhoto({});
    Pane pane({asset});
    const auto hasFetchedKeywords = [&] { return !pane.field.isReadOnly(); };
    // There is no such picture. While the program looks for it, Return and the button do nothing.
    pane.EnterKeywords(site + "photo/42");
    pane.EnterKeywords({});
    pane.FindWidget<QAbstractButton>("addKeywords").click();
    EXPECT_EQ(pane.FindWidget<QLabel>("fetchStatus").text(), Env::rsc(Phrase::FetchingKeywordsOf, "42"));
    ASSERT_TRUE(RunUntil(hasFetchedKeywords));
    EXPECT_EQ(pane.FindWidget<QLabel>("fetchStatus").text(), Env::rsc(Phrase::KeywordsNotFetched, "42"));
    EXPECT_EQ(CountEvents(AppEvent::PastedPageKeywordsNotFetched), 1);
    pane.EnterKeywords({});
    pane.EnterKeywords(site + "photo/" + PublishPicture(Qt::red, {"lake", "forest"}));
    ASSERT_TRUE(RunUntil(hasFetchedKeywords));
    EXPECT_EQ(pane.field.toPlainText(), "lake,forest");
    pane.form.ViewModel().SetAssets({AddPhoto({})});
    EXPECT_EQ(pane.field.toPlainText(), "lake,forest")
        << "the fetched keywords disappeared, although the user may want them for this asset";
    EXPECT_FALSE(undo_.UndoIsPossible());
}

TEST_F(KeywordPaneTest, TheTermsOfHundredsOfAssetsAreSorted) {
    AssetList assets{AddPhoto({.terms = {"lake", "forest", "beach"}}),
                     AddPhoto({.terms = {"lake", "mountain", "dog"}})};
    while (assets.size() < LargeSelection) {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->Change([](AssetFields& f) { f.TermRefs.IDs = {GetTermID("lake")}; });
        assets.push_back(Dbs::Assets().AddOrUpdate(asset, true));
    }
    Pane pane(assets);
    ASSERT_TRUE(RunUntil([&] { return !pane.Terms().isEmpty(); }));
    EXPECT_THAT(pane.Terms(), ElementsAre("lake 600", "beach 1", "dog 1", "forest 1", "mountain 1"));
}

TEST_F(KeywordPaneTest, TheLatestSelectionIsShownAlthoughAnEarlierOneIsStillLoading) {
    AssetList assets{AddPhoto({.terms = {"lake"}})};
    while (assets.size() < VeryLargeSelection)
        assets.push_back(Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch_), true));
    const auto one = AddPhoto({.terms = {"forest"}});
    Pane pane(assets);
    pane.form.ViewModel().SetAssets(assets);
    pane.form.ViewModel().SetAssets({one});
    WaitForPoolWork();
    EXPECT_THAT(pane.Terms(), ElementsAre("forest"));

    const auto waitForTerms = [&](const QString& line) {
        return RunUntil([&] {
            clock_.Advance(100);
            return pane.Terms() == QStringList(line) && !undo_.IsBusy()
                   && !pane.form.ViewModel().IsLoadingSelectedAssets();
        });
    };
    pane.form.ViewModel().SetAssets(assets);
    ASSERT_TRUE(waitForTerms("lake 1"));
    Pane::Click(pane.terms, "lake 1");
    // Select the assets again while the edit is still running.
    pane.form.ViewModel().SetAssets(assets);
    EXPECT_TRUE(waitForTerms("lake 2100"));
    EXPECT_THAT(GetTermsOf(assets.back()), ElementsAre("lake"));
    undo_.Undo();
    EXPECT_TRUE(waitForTerms("lake 1"));
}

} // namespace

} // namespace Velmora
