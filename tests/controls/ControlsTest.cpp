/*
 * Drives Qt widgets with simulated keys, clicks and input-method events, and checks what the
 * adapters around them report and what screen readers get to read. A test builds the widget first
 * and then the adapter, which works on that same widget. ListenTo ties an event to one counter in
 * the fixture, and CountNewEvents reads and clears it, so a check covers only the steps since the
 * last one. The recurring rule is that changes by the program stay silent, while a change by the
 * user raises one event. Letters typed into a drop-down form one search until WaitUntilSearchEnds
 * has let the pause pass.
 */
#include "appkit/NSDateExtensions.h"
#include "appkit/NSSearchField.h"
#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "controls/DateVM.h"
#include "controls/DropDownVM.h"
#include "controls/SegmentsVMs.h"
#include "controls/SliderVM.h"
#include "controls/TextFieldVM.h"
#include "controls/TextViewVM.h"
#include "desktop/Accessibility.h"
#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

#include <QAbstractItemView>
#include <QClipboard>
#include <QTest>
#include <QTextBlock>
#include <QToolTip>

namespace Velmora {

namespace {

// GoogleTest creates a new fixture object for each test, so the event counter starts at 0 every
// time. The keyboard interval, however, belongs to the whole application.
class ControlsTest : public TestWorld {
protected:
    // The interval is in milliseconds. WaitUntilSearchEnds reads it back, so its wait follows this
    // number: 300 gives 310. With a much smaller number, a slow computer could split the letters
    // of one word into several searches.
    ControlsTest() {
        // Wait less than usual for the end of a search in a drop-down.
        QApplication::setKeyboardInputInterval(300);
    }

    /// Counts this event for CountNewEvents while the returned connection exists.
    template <typename Raised>
    Connection ListenTo(Raised& event) {
        // The lambda captures the fixture, so the connection must end first. Tests keep it in a
        // local variable declared after the adapter, so it is also gone before the adapter is
        // destroyed.
        return event.connect([this] { ++eventCount_; });
    }

    /// Returns how many events have been raised since the last call.
    int CountNewEvents() { return std::exchange(eventCount_, 0); }

    /// Letters that the user types into a drop-down without a pause belong to one search. This function waits so long
    /// that the next letter begins a new search.
    static void WaitUntilSearchEnds() { QTest::qWait(QApplication::keyboardInputInterval() + 10); }

    // All connections of a test add to this one counter, so two listeners at the same time
    // couldn't be told apart.
    int eventCount_ = 0;
};

TEST_F(ControlsTest, AFieldWithOneLineReportsTypedTextButNotTextThatTheProgramSets) {
    QLineEdit line;
    TextFieldVM field(line);
    // The listener must exist before the setters run. Otherwise the count of 0 below would prove
    // nothing.
    const auto listener = ListenTo(field.Changed);
    field.SetText("Oak");
    field.SetSilentText("Elm");
    EXPECT_EQ(CountNewEvents(), 0) << "a text that the program sets is reported as an edit of the user";
    // QLineEdit puts the cursor behind a text that the program sets, so the letter lands at the
    // end: "Elm" becomes "Elms".
    QTest::keyClicks(&line, "s");
    EXPECT_EQ(field.Text(), "Elms");
    EXPECT_EQ(CountNewEvents(), 1) << "the typed letter isn't reported";
}

TEST_F(ControlsTest, APastedLineBreakBecomesASpaceInAFieldWithOneLine) {
    QLineEdit line;
    TextFieldVM field(line);
    field.SetText("Elms");
    const auto listener = ListenTo(field.Changed);
    // The line break comes first in the pasted text, so the space in the result can only stem from
    // it: "Elms", the break and "in May" give "Elms in May".
    QApplication::clipboard()->setText("\nin May");
    QTest::keySequence(&line, QKeySequence::Paste);
    EXPECT_EQ(field.Text(), "Elms in May");
    // One Undo must take back the whole paste, not just a letter of it. It changes the text as
    // well, so it raises the second of the two events counted below.
    QTest::keySequence(&line, QKeySequence::Undo);
    EXPECT_EQ(field.Text(), "Elms");
    EXPECT_EQ(CountNewEvents(), 2) << "not both the pasted text and its undoing are reported";
}

TEST_F(ControlsTest, ATextAreaReportsTypedTextButNotTextThatTheProgramSets) {
    QPlainTextEdit area;
    TextViewVM view(area);
    const auto listener = ListenTo(view.Changed);
    view.SetText("Oak");
    EXPECT_EQ(CountNewEvents(), 0) << "a text that the program sets is reported as an edit of the user";
    // Unlike QLineEdit, QPlainTextEdit has its cursor at the start after the program has set a
    // text. That is why the letter lands in front of "Oak".
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(view.Text(), "xOak");
    EXPECT_EQ(CountNewEvents(), 1) << "the typed letter isn't reported";
}

TEST_F(ControlsTest, AnAdapterThrowsAnExceptionForAFunctionThatItDoesNotSupport) {
    // All adapters have the same functions, but some make no sense for a widget. For example, the window defines which
    // segments there are, so the program can't add one.
    QPlainTextEdit area;
    TextViewVM view(area);
    EXPECT_THROW(view.SetColor("error"), NotImplemented);

    NSSegmentedControl control;
    SegmentsSingleVM choice(control);
    EXPECT_THROW(choice.AddItem("more"), NotImplemented);

    NSButton button;
    ButtonVM vm(button);
    EXPECT_THROW(vm.Width(), NotImplemented);
}

TEST_F(ControlsTest, ALockedTextAreaIgnoresTypedLettersButStillMovesItsCursor) {
    // Screen readers read the line with the cursor, so users need the arrow keys in a locked text, too.
    QPlainTextEdit area;
    TextViewVM view(area);
    view.SetText("Oak\nElm");
    // Qt's own read-only mode lets only the mouse select text by default, so with it alone the
    // Down key wouldn't move the cursor from "Oak" to "Elm".
    view.SetEnabled(false);
    QTest::keyClick(&area, Qt::Key_Down);
    EXPECT_EQ(area.textCursor().block().text(), "Elm") << "the cursor hasn't moved to the second line";
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(view.Text(), "Oak\nElm") << "a letter was typed into the locked text";
    view.SetEnabled(true);
    // The letter goes where the cursor was moved during the lock, to the start of the second line.
    // So this also shows that unlocking leaves the cursor in its place.
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(view.Text(), "Oak\nxElm") << "the text is still locked";
}

TEST_F(ControlsTest, ASearchWaitsUntilTheUserHasConfirmedAComposedWord) {
    // An input method composes a Japanese word from several keys. Until the user confirms the word, the search field
    // has no text, and a search for nothing would find everything.
    constexpr int LongerThanSearchDelay = 1000;
    // The test doesn't wait in real time. The delay before a search passes when Advance is called.
    ManualClock clock;
    NSSearchField field;
    field.setText("harbor");
    field.selectAll();
    // The listener is connected before the clock moves for the first time, so a delayed search for
    // "harbor" would be counted, too.
    const auto listener = ListenTo(field.Activated);
    // The word being composed is only displayed and isn't part of text(). Because "harbor" is
    // selected, the beginning of the composition deletes it, which leaves an empty text although
    // the user sees a word.
    QInputMethodEvent composing("みなと", {});
    QApplication::sendEvent(&field, &composing);
    clock.Advance(LongerThanSearchDelay);
    EXPECT_EQ(field.text(), "");
    EXPECT_EQ(CountNewEvents(), 0) << "the search has started before the user confirmed the word";

    // An event without a composed text but with a commit string ends the composition and inserts
    // the final word. Only now is there a text to search for, so exactly one search may follow.
    QInputMethodEvent confirming;
    confirming.setCommitString("港");
    QApplication::sendEvent(&field, &confirming);
    clock.Advance(LongerThanSearchDelay);
    EXPECT_EQ(field.text(), "港");
    EXPECT_EQ(CountNewEvents(), 1) << "the search for the confirmed word hasn't started";
}

TEST_F(ControlsTest, ClicksTurnAMixedCheckBoxOnAndOffButNeverBackToMixed) {
    // A check box is mixed if the selected assets have different values. Only the program may set this state.
    const std::optional<bool> mixed = std::nullopt;
    QCheckBox box;
    CheckBoxVM check(box, /*skipMixedOnClick*/ true);
    const auto listener = ListenTo(check.Changed);
    check.SetSilentCheckedState(mixed);
    // CheckedState distinguishes three states, but Checked only two. A mixed box has to become
    // false there.
    EXPECT_EQ(check.CheckedState(), mixed);
    EXPECT_FALSE(check.Checked()) << "a mixed check box counts as checked";
    EXPECT_EQ(CountNewEvents(), 0) << "a state that the program sets is reported as a click";
    // A QCheckBox with three states goes from mixed to on, then to off, and then back to mixed. So
    // the third click matters most: without the skipping it would give mixed instead of true.
    for (const bool expected : {true, false, true}) {
        box.click();
        EXPECT_EQ(check.CheckedState(), expected);
        EXPECT_EQ(CountNewEvents(), 1) << "the click isn't reported exactly once";
    }
}

TEST_F(ControlsTest, ADropDownContainsExactlyTheItemsThatTheProgramAdds) {
    NSPopUpButton button;
    // This item is in the button before the adapter exists. If it stayed, the count would be 4; if
    // a repeated text were dropped, the count would be 2.
    button.addItem("an example from the window's layout");
    DropDownVM choice(button);
    for (const char* text : {"A", "B", "A"})
        choice.AddItem(text);
    EXPECT_EQ(choice.ItemCount(), 3) << "the example is still there, or the second \"A\" is missing";
    constexpr int None = -1;
    // A plain QComboBox selects the first item that is added to it while it is empty, so index 0
    // would be the result if nothing prevented that.
    EXPECT_EQ(choice.SelectedIndex(), None) << "an item is selected, although nobody has chosen one";
}

TEST_F(ControlsTest, ADropDownReportsTheUsersChoiceButNoChangeByTheProgram) {
    NSPopUpButton button;
    DropDownVM choice(button);
    for (const char* text : {"A", "B", "C"})
        choice.AddItem(text);
    const auto listener = ListenTo(choice.SelectionChanged);
    constexpr int NoSuchItem = 5;
    // The last index is 2. A text for an index beyond it must neither throw an exception nor raise
    // an event.
    choice.SetText(NoSuchItem, "D");
    choice.SetSelectedIndex(1);
    EXPECT_EQ(CountNewEvents(), 0) << "a change by the program is reported as the user's choice";
    // The program has selected item 1 without an event, so the key moves the selection to item 2
    // and is the only change to be counted.
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(choice.SelectedIndex(), 2);
    EXPECT_EQ(CountNewEvents(), 1) << "the user's choice isn't reported";
}

TEST_F(ControlsTest, TypingSelectsTheMatchingItemOfADropDown) {
    NSPopUpButton countries;
    // Several names begin with the name before them, such as "Nigeria" after "Niger". A search
    // that always started behind the selected item would skip the exact match and land on the
    // longer name.
    countries.addItems({"Choose…", "Chad", "Netherlands", "Netherlands Antilles", "New Zealand", "Niger", "Nigeria",
                        "Uganda", "United States", "United States Minor Outlying Islands"});
    countries.show();

    // Each case starts with the selection that the previous one expects, but the loop sets it
    // again, so a failed case doesn't spoil the next. For "nn", the first letter goes from "Niger"
    // to "Nigeria" and the second one past the end of the list to "Netherlands". In "ugq\banda",
    // the Backspace removes the "q", which leaves "uganda". For "usa", the "u" alone has a match,
    // but "us" has none, so the selection returns to "Netherlands".
    const struct {
        const char* what;
        QString selectedBefore;
        QString typed;
        QString expected;
    } cases[] = {
        {.what = "the name in lower case",
         .selectedBefore = "Choose…",
         .typed = "united states",
         .expected = "United States"},
        {.what = "the name of the selected item",
         .selectedBefore = "United States",
         .typed = "United States",
         .expected = "United States"},
        {.what = "the beginning of a name",
         .selectedBefore = "United States",
         .typed = "NEW Z",
         .expected = "New Zealand"},
        {.what = "a wrong letter that is deleted with Backspace",
         .selectedBefore = "New Zealand",
         .typed = "ugq\banda",
         .expected = "Uganda"},
        {.what = "a name with which a longer one begins, too",
         .selectedBefore = "Uganda",
         .typed = "niger",
         .expected = "Niger"},
        {.what = "the selected name, with which the next one begins, too",
         .selectedBefore = "Niger",
         .typed = "niger",
         .expected = "Niger"},
        {.what = "the same letter twice, which goes to the next item but one with this letter",
         .selectedBefore = "Niger",
         .typed = "nn",
         .expected = "Netherlands"},
        {.what = "another selected name with which the next one begins",
         .selectedBefore = "Netherlands",
         .typed = "netherlands",
         .expected = "Netherlands"},
        {.what = "a text with which no name begins, so the selection stays",
         .selectedBefore = "Netherlands",
         .typed = "usa",
         .expected = "Netherlands"},
        {.what = "a text of which only the first letter matches, so the selection stays",
         .selectedBefore = "Netherlands",
         .typed = "nope",
         .expected = "Netherlands"},
        {.what = "letters with which \"Choose…\" begins, too, which is no country",
         .selectedBefore = "Netherlands",
         .typed = "ch",
         .expected = "Chad"},
    };

    // All cases run twice, because the keys reach different widgets: the button while the list is
    // closed, and the list's view while it is open.
    for (const bool isListOpen : {false, true})
        for (const auto& [what, selectedBefore, typed, expected] : cases) {
            SCOPED_TRACE(testing::Message() << "the user types " << what << (isListOpen ? ", in the open list" : ""));
            countries.setCurrentText(selectedBefore);
            if (isListOpen)
                countries.showPopup();
            QTest::keyClicks(isListOpen ? static_cast<QWidget*>(countries.view()) : &countries, typed);
            // In the open list, typing only moves the highlight. Return makes the highlighted item
            // the current one and closes the list, so that the next case can begin from a closed
            // list.
            if (isListOpen)
                QTest::keyClick(countries.view(), Qt::Key_Return);
            EXPECT_EQ(countries.currentText(), expected);
            // Without this pause, the letters of the next case would continue this search, and
            // "united states" followed by "United States" matches no item.
            WaitUntilSearchEnds();
        }
}

TEST_F(ControlsTest, SpaceOpensADropDownListWhenNoSearchIsRunning) {
    // While the user is typing a name such as "New Zealand", Space is a part of the name.
    NSPopUpButton countries;
    countries.addItems({"New Zealand", "Uganda"});
    countries.show();
    QTest::keyClicks(&countries, "uganda");
    // Without this pause, Space would extend the search to "uganda " instead of opening the list.
    WaitUntilSearchEnds();
    QTest::keyClick(&countries, Qt::Key_Space);
    EXPECT_TRUE(countries.view()->isVisible());
}

TEST_F(ControlsTest, TypingAWholeNameSelectsItAndNotALongerOne) {
    NSPopUpButton languages;
    languages.addItems({"English", "English (UK)", "Deutsch"});
    // The first round begins at the top of the list and the last one at "Deutsch", behind both
    // English items. From either place, "English" has to win over "English (UK)".
    for (const char* typed : {"English", "Deutsch", "English"}) {
        QTest::keyClicks(&languages, QString(typed));
        EXPECT_EQ(languages.currentText(), typed);
        // Without a pause, the next word would be added to this one, and no item begins with
        // "EnglishDeutsch".
        WaitUntilSearchEnds();
    }
}

TEST_F(ControlsTest, TypingTheBeginningOfSeveralNamesSelectsTheFirstOne) {
    // In "suiç", the plain "i" stands for "í", while the "ç" is typed as it is. The dotless "ı" is
    // the small form of "I", so "ır" must find "Irak", although "İran" is the selected item.
    const struct {
        QStringList items;
        QString typed;
        QString expected;
    } cases[] = {
        {.items = {"Hombre", "Mujer", "Hombre transgénero"}, .typed = "hom", .expected = "Hombre"},
        {.items = {"Deutsch", "English", "English (UK)"}, .typed = "eng", .expected = "English"},
        // Users may type letters with or without their accents.
        {.items = {"Afgana", "Albanesa", "Árabe"}, .typed = "ara", .expected = "Árabe"},
        {.items = {"Hintli", "Endonezyalı", "İranlı"}, .typed = "iran", .expected = "İranlı"},
        {.items = {"Irak", "İran", "İsrail"}, .typed = "ır", .expected = "Irak"},
        {.items = {"Cibuti", "Fas", "Çin"}, .typed = "çi", .expected = "Çin"},
        {.items = {"Suécia", "Suriname", "Suíça"}, .typed = "suiç", .expected = "Suíça"},
        // An item with an ellipsis means that nothing is chosen. So it is selected only if no other item matches.
        {.items = {"Choose…", "Uganda", "Chad"}, .typed = "c", .expected = "Chad"},
        {.items = {"Choose…", "Uganda", "Chad"}, .typed = "cho", .expected = "Choose…"},
    };

    for (const auto& [items, typed, expected] : cases) {
        // A new button for each case starts without letters from the case before, so no pause is
        // needed here.
        NSPopUpButton button;
        button.addItems(items);
        // The second item is selected, so the first match in the list may stand above the
        // selection. For "hom", the next match below "Mujer" is "Hombre transgénero", but the
        // expected item is "Hombre" at the top.
        button.setCurrentIndex(1);
        // QTest::keyClicks can't type letters such as "ı".
        for (const QChar letter : typed)
            QTest::sendKeyEvent(QTest::Click, &button, Qt::Key_unknown, letter, {});
        EXPECT_EQ(button.currentText(), expected) << "typed: " << qPrintable(typed);
    }
}

TEST_F(ControlsTest, TypingWithoutAMatchRestoresThePreviousSelection) {
    // Letters that the user types without a pause are one text. The list selects an item that begins with this text. If
    // there is none, it returns to the selection from before the typing.
    constexpr int None = -1, News = 0, Sports = 1;
    // The selection to return to may also be "none", so -1 has to be restored just like the index
    // of an item.
    for (const int selectedBefore : {None, News}) {
        SCOPED_TRACE(selectedBefore == None ? "nothing was selected before" : "\"News\" was selected before");
        NSPopUpButton button;
        DropDownVM choice(button);
        for (const char* text : {"News", "Sports"})
            choice.AddItem(text);
        choice.SetSelectedIndex(selectedBefore);
        const auto listener = ListenTo(choice.SelectionChanged);
        QTest::keyClicks(&button, "x");
        EXPECT_EQ(CountNewEvents(), 0) << "a letter without a match has changed the selection";
        // The "x" stays a part of the search although it matched nothing. If it were dropped, "s"
        // alone would select "Sports".
        QTest::keyClicks(&button, "s");
        EXPECT_EQ(choice.SelectedIndex(), selectedBefore) << "the program has searched for \"s\" instead of \"xs\"";

        // The pause discards "xs". After it, "s" begins a new search and selects "Sports", which
        // raises one event.
        WaitUntilSearchEnds();
        QTest::keyClicks(&button, "s");
        EXPECT_EQ(choice.SelectedIndex(), Sports);
        EXPECT_EQ(CountNewEvents(), 1) << "the new selection isn't reported";
        // Now the text is "sx", and the selection goes back to -1 or 0, depending on the round.
        // The typing caused this change, so it needs its own event, or listeners would still
        // assume "Sports".
        QTest::keyClicks(&button, "x");
        EXPECT_EQ(choice.SelectedIndex(), selectedBefore) << "no item begins with \"sx\"";
        EXPECT_EQ(CountNewEvents(), 1) << "no event has reported that the previous selection is back";
    }
}

TEST_F(ControlsTest, TypingWithoutAMatchKeepsAnItemThatTheProgramHasSelectedMeanwhile) {
    constexpr int News = 0, Sports = 1;
    NSPopUpButton button;
    DropDownVM choice(button);
    for (const char* text : {"News", "Sports"})
        choice.AddItem(text);
    // Nobody has chosen an item yet, so "none" is the selection from before the typing.
    QTest::keyClicks(&button, "s");
    ASSERT_EQ(choice.SelectedIndex(), Sports);
    // The program shows another record while the user is still typing.
    choice.SetSelectedIndex(News);
    // There is deliberately no pause before this key, so the text is "sx" and matches nothing.
    // Going back to the state before the "s" would clear the selection, but the program's choice
    // of "News" is newer and must stay.
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(choice.SelectedIndex(), News) << "the selection is that of the previous record";
}

TEST_F(ControlsTest, ScreenReadersReadTheTextThatADropDownShows) {
    NSPopUpButton button;
    button.addItems({"News", "Sports"});
    button.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&button));
    button.setFocus();
    EXPECT_EQ(GetSpokenText(button), "News");
    // The focused child stands for the displayed text. Its ID is kept because looking it up later
    // gives the same object only if that object has survived the change of the text.
    const auto* news = QAccessible::queryAccessibleInterface(&button)->focusChild();
    const QAccessible::Id newsID = QAccessible::uniqueId(const_cast<QAccessibleInterface*>(news));
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(GetSpokenText(button), "Sports");
    // This compares only addresses and doesn't read through the old pointer, so the check also
    // works if the object is gone.
    EXPECT_EQ(QAccessible::accessibleInterface(newsID), news)
        << "the object of the old text is gone, so Orca repeats the names of the window and of the group";
    // "Sports" is still selected here. A plain QComboBox shows its placeholder only without a
    // selection, but this button has to show and read it anyway.
    button.setPlaceholderText("Various");
    EXPECT_EQ(GetSpokenText(button), "Various");
    // Both sources of a text have to go, the placeholder and the items. Otherwise the one that is
    // left would still be read.
    button.setPlaceholderText({});
    button.clear();
    EXPECT_EQ(GetSpokenText(button), "") << "a drop-down without any text has a part";
}

TEST_F(ControlsTest, AWindowCanHaveSegmentsForOnlySomeItemsOfAChoice) {
    // The choice has four items, and the window has segments for two of them.
    constexpr int Charts = 1, Map = 2, Table = 3, NoSuchItem = 99;
    constexpr int None = -1;
    NSSegmentedControl control;
    control.SetSegmentCount(2);
    control.SetLabel(0, "Charts");
    control.SetLabel(1, "Table");
    SegmentsSingleVM choice(control);
    // The two tables must be the inverse of each other. This one has an entry for each segment:
    // segment 0 is item 1, and segment 1 is item 3. The other has an entry for each of the four
    // items, with -1 for items 0 and 2, which have no segment.
    choice.SegmentToItem = {Charts, Table};
    choice.ItemToSegment = {None, 0, None, 1};
    const auto listener = ListenTo(choice.SelectionChanged);
    control.show();

    // The point lies 5 pixels from the right edge and so on segment 1, which the table turns into
    // item 3. The control is shown first, so that its segments have their final places.
    QWidget* lastSegment = control.childAt(control.width() - 5, 5);
    QTest::mouseClick(lastSegment, Qt::LeftButton);
    EXPECT_EQ(choice.SelectedIndex(), Table);
    EXPECT_EQ(CountNewEvents(), 1) << "the click isn't reported";

    for (const int itemWithoutSegment : {Map, NoSuchItem}) {
        // Selecting "Table" first gives each round a selection that has to be cleared. "Map" has
        // the entry -1 in the table, while 99 lies beyond its end.
        choice.SetSelectedIndex(Table);
        choice.SetSelectedIndex(itemWithoutSegment);
        EXPECT_EQ(choice.SelectedIndex(), None) << "the segment of another item is still selected";
    }
    EXPECT_EQ(CountNewEvents(), 0) << "a selection by the program is reported as a click";
}

TEST_F(ControlsTest, IfNoSegmentIsSelectedTheKeysStartAtTheFirstOne) {
    // When this control gets the focus, screen readers read its first segment. So an arrow key must select another one.
    constexpr int None = -1, First = 0, Second = 1, Last = 2;
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    SegmentsSingleVM choice(control);
    // The keys count from segment 0: Space selects it, Right and Down go on to 1, and Left and Up
    // go round to the last one, 2.
    for (const auto& [key, expected] :
         {std::pair(Qt::Key_Space, First), std::pair(Qt::Key_Right, Second), std::pair(Qt::Key_Down, Second),
          std::pair(Qt::Key_Left, Last), std::pair(Qt::Key_Up, Last)}) {
        // Without this reset, a key would continue from the result of the previous one. Down would
        // then go from 1 to 2 instead of from 0 to 1.
        choice.SetSelectedIndex(None);
        QTest::keyClick(&control, key);
        EXPECT_EQ(choice.SelectedIndex(), expected);
    }
}

TEST_F(ControlsTest, ClickingAFilterTurnsItOnAndKeepsTheOthers) {
    constexpr int First = 0, Second = 1, Third = 2;
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    SegmentsMultiVM filters(control);
    const auto listener = ListenTo(filters.SelectionChanged);
    // The third filter is on and the second one off before the click, so the checks below notice
    // both a click that clears the others and one that turns on everything.
    filters.SetState(Third, true);
    EXPECT_EQ(CountNewEvents(), 0) << "a filter that the program turns on is reported as a click";
    control.show();
    QWidget* firstSegment = control.childAt(5, 5);
    QTest::mouseClick(firstSegment, Qt::LeftButton);
    EXPECT_TRUE(filters.GetState(First)) << "the clicked filter is still off";
    EXPECT_FALSE(filters.GetState(Second));
    EXPECT_TRUE(filters.GetState(Third)) << "the click has turned off another filter";
    EXPECT_EQ(CountNewEvents(), 1) << "the click isn't reported";
}

TEST_F(ControlsTest, AHeldSpaceTurnsAFilterOnOnlyOnce) {
    NSSegmentedControl control;
    control.SetSegmentCount(2);
    SegmentsMultiVM filters(control);
    for (const bool isRepeat : {false, true}) {
        // QTest::keyClick can't mark a key as repeated, so the event is built by hand. The first
        // round is the real press, which turns the filter on. The second is a repetition as Qt
        // sends it while the key is held, and treating it as a press would turn the filter off
        // again.
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Space, {}, {}, isRepeat);
        QApplication::sendEvent(&control, &press);
        EXPECT_TRUE(filters.GetState(0));
    }
}

TEST_F(ControlsTest, ScreenReadersReadTheFocusedSegmentAndItsState) {
    constexpr int WithLabel = 0, WithToolTip = 1, WithIconAndLabel = 2;
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    control.SetLabel(WithLabel, "New");
    control.SetToolTip(WithToolTip, "Photo");
    // The icon's name is never read: the expected text has the tooltip, the label and the state,
    // in this order, but no "Tag".
    control.SetImage(WithIconAndLabel, "Tag");
    control.SetLabel(WithIconAndLabel, "2");
    control.SetToolTip(WithIconAndLabel, "Tags");
    SegmentsMultiVM filters(control);
    filters.SetState(WithLabel, true);
    control.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&control));
    control.setFocus();
    EXPECT_EQ(GetSpokenText(control), "New, checked");
    QTest::keyClick(&control, Qt::Key_Space);
    EXPECT_EQ(GetSpokenText(control), "New, not checked");
    // Here an arrow key moves only the focus, so the segment that it reaches stays off. In a
    // control with a single choice, the same key selects the segment.
    QTest::keyClick(&control, Qt::Key_Right);
    EXPECT_EQ(GetSpokenText(control), "Photo, not checked") << "the tooltip of a segment without a label isn't read";
    QTest::keyClick(&control, Qt::Key_Right);
    EXPECT_EQ(GetSpokenText(control), "Tags, 2, not checked") << "not both the tooltip and the label are read";
}

TEST_F(ControlsTest, AToolTipExplainsTheNumberOnASegmentThatTheKeyboardHasReached) {
    NSSegmentedControl control;
    control.SetSegmentCount(2);
    control.SetImage(1, "Tag");
    control.SetLabel(1, "3");
    control.SetToolTip(1, "Waiting: 3");
    control.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&control));
    control.setFocus();
    QTest::keyClick(&control, Qt::Key_Right);
    // The tooltip may appear some time after the key, so the test keeps checking. QToolTip::text()
    // is empty as long as no tooltip is visible.
    EXPECT_TRUE(RunUntil([] { return QToolTip::text() == "Waiting: 3"; }));
}

TEST_F(ControlsTest, ScreenReadersReadTheFirstSegmentIfNoneIsSelected) {
    NSSegmentedControl control;
    control.SetSegmentCount(2);
    control.SetLabel(0, "Yes");
    control.SetLabel(1, "No");
    const SegmentsSingleVM choice(control);
    control.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&control));
    control.setFocus();
    EXPECT_EQ(GetSpokenText(control), "Yes, not checked");
    EXPECT_EQ(choice.SelectedIndex(), -1) << "the focus alone has selected a segment";
}

TEST_F(ControlsTest, ASliderWithALargeRangeKeepsExactValues) {
    // The slider of a video has a step for each millisecond.
    QSlider widget(Qt::Horizontal);
    SliderVM slider(widget);
    slider.SetMinimum(0);
    slider.SetSilentValue(0);
    // The maximum has to be set before the large value. A QSlider starts with the range from 0 to
    // 99 and would cut 46,000 down to 99.
    slider.SetMaximum(92'000);
    slider.SetSilentValue(46'000);
    EXPECT_EQ(slider.Value(), 46'000);
    // The adapter could pass the check above by converting a coarser scale of the widget. This one
    // demands that the widget itself counts in the same steps.
    EXPECT_EQ(widget.value(), 46'000) << "screen readers would read another value";
}

TEST_F(ControlsTest, ASliderReportsTheUsersChangesButNotThoseOfTheProgram) {
    QSlider widget(Qt::Horizontal);
    SliderVM slider(widget);
    // The listener is connected before the limits are set, so a change of the range has to be
    // silent as well.
    const auto listener = ListenTo(slider.Changed);
    slider.SetMinimum(0);
    slider.SetMaximum(92'000);
    slider.SetSilentValue(46'000);
    EXPECT_EQ(CountNewEvents(), 0) << "a value that the program sets is reported as a change by the user";
    QTest::keyClick(&widget, Qt::Key_Right);
    EXPECT_GT(slider.Value(), 46'000) << "the arrow key hasn't moved the slider";
    EXPECT_EQ(CountNewEvents(), 1) << "the user's change isn't reported";
}

TEST_F(ControlsTest, AButtonShowsAnAmpersandInItsText) {
    // Qt shows "&&" as "&". It would hide a single "&" and underline the next letter.
    NSButton button;
    ButtonVM vm(button);
    // Callers pass the text as users shall read it. The "&" is doubled only on the way to the
    // widget.
    vm.SetText("Salt & Pepper");
    EXPECT_EQ(button.text(), "Salt && Pepper");
}

TEST_F(ControlsTest, AToolTipShowsHtmlTagsAsText) {
    NSButton button;
    ButtonVM vm(button);
    vm.SetToolTip("<img src=x>");
    // The paragraph around the text makes Qt treat the tooltip as rich text, in which the escaped
    // characters appear as the angle brackets that the caller passed.
    EXPECT_EQ(button.toolTip(), "<p>&lt;img src=x&gt;</p>") << "Qt would show a picture instead of the text";
}

TEST_F(ControlsTest, ADateFieldCanBeEmpty) {
    QDateEdit picker;
    DateVM date(picker);
    // The field is emptied before the range is set. The day that stands for "empty" depends on the
    // first allowed date, so an empty field has to follow when that date changes.
    date.SetValue(std::nullopt);
    date.SetMinDate(DateTime(1900, 1, 1));
    date.SetMaxDate(DateTime(2030, 1, 1));
    EXPECT_FALSE(date.Value()) << "setting the range of allowed dates has filled the empty field";
}

TEST_F(ControlsTest, TheFirstAllowedDateDoesNotCountAsEmpty) {
    // Qt's date field always has a date. So the adapter uses the day before the first allowed date for "empty".
    const DateTime firstDate(1900, 1, 1);
    QDateEdit picker;
    DateVM date(picker);
    date.SetMinDate(firstDate);
    // Here 31 December 1899 stands for "empty". The day after it is a real date and has to come
    // back unchanged.
    date.SetValue(firstDate);
    EXPECT_EQ(date.Value(), firstDate);
}

TEST_F(ControlsTest, ADateFieldReportsTheUsersChangesButNotThoseOfTheProgram) {
    const DateTime firstDate(1900, 1, 1);
    QDateEdit picker;
    DateVM date(picker);
    const auto listener = ListenTo(date.Changed);
    date.SetValue(std::nullopt);
    date.SetMinDate(firstDate);
    date.SetMaxDate(DateTime(2030, 1, 1));
    date.SetValue(firstDate);
    EXPECT_EQ(CountNewEvents(), 0) << "a date that the program sets is reported as a change by the user";
    // Which part of the date the key raises depends on the format of the field. Another day, month
    // or year is later than 1 January 1900 in any case, so the check asks only for a later date.
    QTest::keyClick(&picker, Qt::Key_Up);
    EXPECT_GT(date.Value(), firstDate) << "the arrow key hasn't changed the date";
    EXPECT_EQ(CountNewEvents(), 1) << "the user's change isn't reported";
}

TEST_F(ControlsTest, ConvertingQtsTimeToOursAndBackKeepsThePointInTime) {
    using namespace NSDateExtensions;
    constexpr int OneHourEast = 3600;
    // The offset is in seconds, so noon here is 11:00 in UTC, the value expected below.
    const QDateTime noon(QDate(2024, 3, 1), QTime(12, 0), Qt::OffsetFromUTC, OneHourEast);
    const auto local = ToDateTime(noon);
    ASSERT_TRUE(local);
    EXPECT_EQ(local->GetKind(), DateTime::Kind::Local);
    EXPECT_EQ(local->ToUtc(), DateTime(2024, 3, 1, 11));

    // QDateTime compares points in time and not offsets, so these checks hold in any time zone of
    // the computer.
    EXPECT_EQ(ToNSDate(*local), noon);
    EXPECT_EQ(ToNSDate(local->ToUtc()), noon);
    // The ticks are only a number and carry no time zone, so the conversion has to choose one.
    // Only local time leads back to the same noon.
    const DateTime withoutTimeZone = DateTime::FromTicks(local->Ticks());
    EXPECT_EQ(ToNSDate(withoutTimeZone), noon) << "a time without a time zone doesn't count as local time";
}

TEST_F(ControlsTest, ADateAfterTheYear9999IsReportedInsteadOfConverted) {
    using namespace NSDateExtensions;
    const QDateTime emptyDate;
    EXPECT_FALSE(ToDateTime(emptyDate));
    // An empty date and one that is too late both give no value, but only the second is a failure.
    // This check has to come before the second conversion, which adds an event.
    EXPECT_TRUE(Events().empty()) << "an empty date is reported as a failure";
    // Adding 7976 years to 2024 gives the year 10000, the first one after the limit.
    const QDateTime inYear10000 = QDate(2024, 3, 1).startOfDay().addYears(10'000 - 2024);
    EXPECT_FALSE(ToDateTime(inYear10000));
    EXPECT_EQ(Events(), std::vector{AppEvent::DateNotConverted});
}

} // namespace

} // namespace Velmora
