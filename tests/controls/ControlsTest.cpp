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

namespace Velmora {

namespace {

class ControlsTest : public TestWorld {
protected:
    template <typename Raised>
    Connection CountEvents(Raised& event) {
        return event.connect([this] { ++eventCount_; });
    }

    /// Returns how many events have been raised since the last call.
    int TakeEventCount() { return std::exchange(eventCount_, 0); }

    int eventCount_ = 0;
};

TEST_F(ControlsTest, TextFieldsRaiseEventsForTypedTextButNotForTextThatTheProgramSets) {
    QLineEdit line;
    TextFieldVM field(line);
    const auto onField = CountEvents(field.Changed);
    field.SetText("Oak");
    field.SetSilentText("Elm");
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClicks(&line, "s");
    EXPECT_EQ(field.Text(), "Elms");
    EXPECT_EQ(TakeEventCount(), 1);
    QApplication::clipboard()->setText("\nin May");
    QTest::keySequence(&line, QKeySequence::Paste);
    EXPECT_EQ(field.Text(), "Elms in May") << "the pasted line break isn't a space";
    QTest::keySequence(&line, QKeySequence::Undo);
    EXPECT_EQ(field.Text(), "Elms");
    EXPECT_EQ(TakeEventCount(), 2);

    QPlainTextEdit area;
    TextViewVM view(area);
    const auto onView = CountEvents(view.Changed);
    view.SetText("Oak");
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(TakeEventCount(), 1);
    view.SetEnabled(false);
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(view.Text(), "xOak");
    EXPECT_THROW(view.SetColor("error"), NotImplemented);
}

TEST_F(ControlsTest, TheCursorMovesThroughALockedTextThatCannotBeEdited) {
    QPlainTextEdit area;
    TextViewVM view(area);
    view.SetText("Oak\nElm");
    view.SetEnabled(false);
    QTest::keyClick(&area, Qt::Key_Down);
    EXPECT_EQ(area.textCursor().block().text(), "Elm");
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(view.Text(), "Oak\nElm");
    view.SetEnabled(true);
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(view.Text(), "Oak\nxElm");
}

TEST_F(ControlsTest, ASearchStartsOnlyAfterComposedTextIsEntered) {
    constexpr int LongerThanSearchDelay = 1000;
    ManualClock clock;
    NSSearchField field;
    field.setText("harbor");
    field.selectAll();
    const auto onField = CountEvents(field.Activated);
    QInputMethodEvent composed("みなと", {}), entered;
    QApplication::sendEvent(&field, &composed);
    clock.Advance(LongerThanSearchDelay);
    EXPECT_EQ(field.text(), "");
    EXPECT_EQ(TakeEventCount(), 0) << "the search has started while the user was composing";
    entered.setCommitString("港");
    QApplication::sendEvent(&field, &entered);
    clock.Advance(LongerThanSearchDelay);
    EXPECT_EQ(field.text(), "港");
    EXPECT_EQ(TakeEventCount(), 1);
}

TEST_F(ControlsTest, ClicksNeverSetTheMixedStateOfACheckBox) {
    QCheckBox box;
    CheckBoxVM check(box, /*skipMixedOnClick*/ true);
    const auto onChanged = CountEvents(check.Changed);
    check.SetSilentCheckedState(std::nullopt);
    EXPECT_EQ(check.CheckedState(), std::nullopt);
    EXPECT_FALSE(check.Checked());
    EXPECT_EQ(TakeEventCount(), 0);
    for (const bool expected : {true, false, true}) {
        box.click();
        EXPECT_EQ(check.CheckedState(), expected);
        EXPECT_EQ(TakeEventCount(), 1);
    }
}

TEST_F(ControlsTest, ADropDownKeepsEqualItemsAndSelectsNoneByItself) {
    NSPopUpButton button;
    button.addItem("from the window's layout");
    DropDownVM choice(button);
    const auto onChanged = CountEvents(choice.SelectionChanged);
    for (const char* text : {"A", "B", "A"})
        choice.AddItem(text);
    EXPECT_EQ(choice.ItemCount(), 3);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    choice.SetText(5, "no such item");
    choice.SetSelectedIndex(1);
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(choice.SelectedIndex(), 2);
    EXPECT_EQ(TakeEventCount(), 1);
}

TEST_F(ControlsTest, TypingSelectsTheMatchingItemOfADropDown) {
    NSPopUpButton countries;
    countries.addItems({"Choose…", "Chad", "Netherlands", "Netherlands Antilles", "New Zealand", "Niger", "Nigeria",
                        "Uganda", "United States", "United States Minor Outlying Islands"});
    countries.show();
    QApplication::setKeyboardInputInterval(300);

    // Each case begins with the item that the one before has selected.
    const struct {
        const char* when;
        QString typed;
        QString selected;
    } cases[] = {
        {"the name in lower case", "united states", "United States"},
        {"the name of the selected item", "United States", "United States"},
        {"the beginning of a name", "NEW Z", "New Zealand"},
        {"a wrong letter that is deleted", "ugq\banda", "Uganda"},
        {"a name with which another one begins", "niger", "Niger"},
        {"the same name again", "niger", "Niger"},
        {"the same letter twice, which selects the next item but one", "nn", "Netherlands"},
        {"the selected name, with which another one begins", "netherlands", "Netherlands"},
        {"a text with which no name begins", "usa", "Netherlands"},
        {"such a text that shares its first letter with some names", "nope", "Netherlands"},
        {"letters with which the item \"Choose…\" begins, too, which is no country", "ch", "Chad"},
    };

    for (const bool isOpen : {false, true})
        for (const auto& [when, typed, selected] : cases) {
            SCOPED_TRACE(testing::Message() << when << (isOpen ? ", in the open list" : ""));
            if (isOpen)
                countries.showPopup();
            QTest::keyClicks(isOpen ? static_cast<QWidget*>(countries.view()) : &countries, typed);
            if (isOpen)
                QTest::keyClick(countries.view(), Qt::Key_Return);
            EXPECT_EQ(countries.currentText(), selected);
            QTest::qWait(QApplication::keyboardInputInterval() + 10);
        }
    QTest::keyClick(&countries, Qt::Key_Space);
    EXPECT_TRUE(countries.view()->isVisible()) << "Space has not opened the list, although no search is running";
}

TEST_F(ControlsTest, TypingAWholeNameSelectsItAndNotALongerOne) {
    QApplication::setKeyboardInputInterval(300);
    NSPopUpButton languages;
    languages.addItems({"English", "English (UK)", "Deutsch"});
    for (const char* language : {"English", "Deutsch", "English"}) {
        QTest::keyClicks(&languages, QString(language));
        EXPECT_EQ(languages.currentText(), language);
        QTest::qWait(QApplication::keyboardInputInterval() + 10);
    }
}

TEST_F(ControlsTest, TypingWithoutAMatchRestoresThePreviousSelection) {
    NSPopUpButton button;
    DropDownVM choice(button);
    for (const char* text : {"News", "Sports"})
        choice.AddItem(text);
    const auto onChanged = CountEvents(choice.SelectionChanged);
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClicks(&button, "s");
    EXPECT_EQ(choice.SelectedIndex(), -1) << "this letter has begun a new search instead of continuing with \"xs\"";
    QTest::qWait(QApplication::keyboardInputInterval() + 10);
    QTest::keyClicks(&button, "s");
    EXPECT_EQ(choice.SelectedIndex(), 1);
    EXPECT_EQ(TakeEventCount(), 1);
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(choice.SelectedIndex(), -1);
    EXPECT_EQ(TakeEventCount(), 1) << "no event has reported that the selection is gone";

    // The program shows another record while the search is still running.
    QTest::qWait(QApplication::keyboardInputInterval() + 10);
    QTest::keyClicks(&button, "s");
    choice.SetSelectedIndex(0);
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(choice.SelectedIndex(), 0);
}

TEST_F(ControlsTest, SegmentsSelectTheItemsThatTheMapsAssignToThem) {
    NSSegmentedControl control;
    control.SetSegmentCount(2);
    control.SetLabel(0, "Charts");
    control.SetLabel(1, "Table");
    SegmentsSingleVM choice(control);
    constexpr int ChartsItem = 1, HiddenItem = 2, TableItem = 3, NoSuchItem = 99;
    choice.SegmentToItem = {ChartsItem, TableItem};
    choice.ItemToSegment = {-1, 0, -1, 1};
    const auto onChanged = CountEvents(choice.SelectionChanged);
    control.show();
    QTest::mouseClick(control.childAt(control.width() - 5, 5), Qt::LeftButton);
    EXPECT_EQ(choice.SelectedIndex(), TableItem);
    EXPECT_EQ(TakeEventCount(), 1);
    choice.SetSelectedIndex(HiddenItem);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    choice.SetSelectedIndex(TableItem);
    choice.SetSelectedIndex(NoSuchItem);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    EXPECT_EQ(TakeEventCount(), 0);
    EXPECT_THROW(choice.AddItem("more"), NotImplemented);
}

TEST_F(ControlsTest, ArrowKeysSelectTheFirstOrLastSegmentIfNoneIsSelected) {
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    SegmentsSingleVM choice(control);
    for (const auto& [key, selected] : {std::pair(Qt::Key_Right, 0), std::pair(Qt::Key_Left, 2)}) {
        choice.SetSelectedIndex(-1);
        QTest::keyClick(&control, key);
        EXPECT_EQ(choice.SelectedIndex(), selected);
    }
}

TEST_F(ControlsTest, EachFilterSegmentIsTurnedOnSeparately) {
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    SegmentsMultiVM filter(control);
    const auto onChanged = CountEvents(filter.SelectionChanged);
    filter.SetState(2, true);
    EXPECT_EQ(TakeEventCount(), 0);
    control.show();
    QTest::mouseClick(control.childAt(5, 5), Qt::LeftButton);
    EXPECT_TRUE(filter.GetState(0));
    EXPECT_FALSE(filter.GetState(1));
    EXPECT_TRUE(filter.GetState(2));
    EXPECT_EQ(TakeEventCount(), 1);
}

TEST_F(ControlsTest, ScreenReadersReadTheFocusedSegmentAndItsState) {
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    control.SetLabel(0, "New");
    control.SetToolTip(1, "Photo");
    control.SetImage(2, "Tag");
    control.SetLabel(2, "2");
    control.SetToolTip(2, "Tags");
    SegmentsMultiVM filter(control);
    filter.SetState(0, true);
    control.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&control));
    control.setFocus();
    EXPECT_EQ(GetSpokenText(control), "New, checked");
    QTest::keyClick(&control, Qt::Key_Space);
    EXPECT_EQ(GetSpokenText(control), "New, not checked");
    QTest::keyClick(&control, Qt::Key_Right);
    EXPECT_EQ(GetSpokenText(control), "Photo, not checked");
    QTest::keyClick(&control, Qt::Key_Right);
    EXPECT_EQ(GetSpokenText(control), "Tags, 2, not checked");
}

TEST_F(ControlsTest, ASliderWorksWithALargeRange) {
    QSlider widget(Qt::Horizontal);
    SliderVM slider(widget);
    const auto onChanged = CountEvents(slider.Changed);
    slider.SetMinimum(0);
    slider.SetSilentValue(0);
    slider.SetMaximum(92'000);
    slider.SetSilentValue(46'000);
    EXPECT_EQ(slider.Value(), 46'000);
    EXPECT_EQ(widget.value(), 46'000) << "screen readers would read another value";
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClick(&widget, Qt::Key_Right);
    EXPECT_GT(slider.Value(), 46'000);
    EXPECT_EQ(TakeEventCount(), 1);
}

TEST_F(ControlsTest, TextsOfButtonsAreNeitherHtmlNorMnemonics) {
    NSButton button;
    ButtonVM vm(button);
    vm.SetText("Salt & Pepper");
    EXPECT_EQ(button.text(), "Salt && Pepper");
    vm.SetToolTip("<img src=x>");
    EXPECT_EQ(button.toolTip(), "<p>&lt;img src=x&gt;</p>");
    EXPECT_THROW(vm.Width(), NotImplemented);
}

TEST_F(ControlsTest, ADateFieldCanBeEmptyAndRaisesEventsOnlyForTheUsersChanges) {
    QDateEdit picker;
    DateVM date(picker);
    const auto onChanged = CountEvents(date.Changed);
    date.SetValue({});
    const DateTime firstDate(1900, 1, 1);
    date.SetMinDate(firstDate);
    date.SetMaxDate(DateTime(2030, 1, 1));
    EXPECT_FALSE(date.Value());
    date.SetValue(firstDate);
    EXPECT_EQ(date.Value(), firstDate) << "the first allowed date counts as empty";
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClick(&picker, Qt::Key_Up);
    EXPECT_GT(date.Value(), firstDate);
    EXPECT_EQ(TakeEventCount(), 1);
}

TEST_F(ControlsTest, ConvertingADateForAWidgetAndBackKeepsItsInstant) {
    using namespace NSDateExtensions;
    const QDateTime noon(QDate(2024, 3, 1), QTime(12, 0), Qt::OffsetFromUTC, 3600);
    const auto local = ToDateTime(noon);
    ASSERT_TRUE(local);
    EXPECT_EQ(local->GetKind(), DateTime::Kind::Local);
    EXPECT_EQ(local->ToUtc(), DateTime(2024, 3, 1, 11));
    for (const DateTime& same : {*local, local->ToUtc(), DateTime::FromTicks(local->Ticks())})
        EXPECT_EQ(ToNSDate(same), noon);

    EXPECT_FALSE(ToDateTime({}));
    EXPECT_TRUE(Events().empty());
    const int yearsTo10000 = 10'000 - noon.date().year();
    EXPECT_FALSE(ToDateTime(noon.addYears(yearsTo10000)));
    EXPECT_EQ(Events(), std::vector{AppEvent::DateNotConverted});
}

} // namespace

} // namespace Velmora
