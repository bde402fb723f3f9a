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
    EXPECT_EQ(field.Text(), "Elms in May");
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
    ManualClock clock;
    NSSearchField field;
    field.setText("harbor");
    field.selectAll();
    const auto onField = CountEvents(field.Activated);
    QInputMethodEvent composed("みなと", {}), entered;
    QApplication::sendEvent(&field, &composed);
    clock.Advance(1000);
    EXPECT_EQ(field.text(), "");
    EXPECT_EQ(TakeEventCount(), 0);
    entered.setCommitString("港");
    QApplication::sendEvent(&field, &entered);
    clock.Advance(1000);
    EXPECT_EQ(field.text(), "港");
    EXPECT_EQ(TakeEventCount(), 1);
}

TEST_F(ControlsTest, ClicksNeverSetTheMixedStateOfACheckBox) {
    QCheckBox box;
    CheckBoxVM check(box, true);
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
    choice.SetText(5, "nowhere");
    choice.SetSelectedIndex(1);
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(choice.SelectedIndex(), 2);
    EXPECT_EQ(TakeEventCount(), 1);
}

TEST_F(ControlsTest, TypingSelectsTheMatchingItemOfADropDown) {
    struct Case {
        QString typed, found;
    };

    NSPopUpButton countries;
    countries.addItems({"Choose…", "Chad", "Netherlands", "Netherlands Antilles", "New Zealand", "Niger", "Nigeria",
                        "Uganda", "United States", "United States Minor Outlying Islands"});
    countries.show();
    QApplication::setKeyboardInputInterval(300);
    // What is shown already is typed once more. And what leads to nothing brings back what stood before.
    for (const bool isOpen : {false, true})
        for (const auto& [typed, found] :
             {Case{"united states", "United States"}, Case{"United States", "United States"},
              Case{"NEW Z", "New Zealand"}, Case{"ugq\banda", "Uganda"}, Case{"niger", "Niger"}, Case{"niger", "Niger"},
              Case{"nn", "Netherlands"}, Case{"netherlands", "Netherlands"}, Case{"usa", "Netherlands"},
              Case{"nope", "Netherlands"}, Case{"ch", "Chad"}}) {
            if (isOpen)
                countries.showPopup();
            QTest::keyClicks(isOpen ? static_cast<QWidget*>(countries.view()) : &countries, typed);
            if (isOpen)
                QTest::keyClick(countries.view(), Qt::Key_Return);
            EXPECT_EQ(countries.currentText(), found) << typed.toStdString() << isOpen;
            QTest::qWait(QApplication::keyboardInputInterval() + 10);
        }
    QTest::keyClick(&countries, Qt::Key_Space);
    EXPECT_TRUE(countries.view()->isVisible()) << "otherwise it opens the list";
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
    EXPECT_EQ(choice.SelectedIndex(), -1) << "one word with the letter before";
    QTest::qWait(QApplication::keyboardInputInterval() + 10);
    QTest::keyClicks(&button, "s");
    EXPECT_EQ(choice.SelectedIndex(), 1);
    EXPECT_EQ(TakeEventCount(), 1);
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(choice.SelectedIndex(), -1);
    EXPECT_EQ(TakeEventCount(), 1) << "or the other would be kept";

    // The next record is shown before the search is over.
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
    choice.SegmentToItem = {9, 11};
    choice.ItemToSegment = {-1, -1, -1, -1, -1, -1, -1, -1, -1, 0, -1, 1};
    const auto onChanged = CountEvents(choice.SelectionChanged);
    control.show();
    QTest::mouseClick(control.childAt(control.width() - 5, 5), Qt::LeftButton);
    EXPECT_EQ(choice.SelectedIndex(), 11);
    EXPECT_EQ(TakeEventCount(), 1);
    choice.SetSelectedIndex(10);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    choice.SetSelectedIndex(99);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    EXPECT_EQ(TakeEventCount(), 0);
    EXPECT_THROW(choice.AddItem("more"), NotImplemented);
}

TEST_F(ControlsTest, ArrowKeysSelectTheFirstOrLastSegmentIfNoneIsSelected) {
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    SegmentsSingleVM choice(control);
    for (const auto& [key, chosen] : {std::pair(Qt::Key_Right, 0), std::pair(Qt::Key_Left, 2)}) {
        choice.SetSelectedIndex(-1);
        QTest::keyClick(&control, key);
        EXPECT_EQ(choice.SelectedIndex(), chosen);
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
    QSlider qt(Qt::Horizontal);
    SliderVM slider(qt);
    const auto onChanged = CountEvents(slider.Changed);
    slider.SetMinimum(0);
    slider.SetSilentValue(0);
    slider.SetMaximum(92'000);
    slider.SetSilentValue(46'000);
    EXPECT_EQ(slider.Value(), 46'000);
    EXPECT_EQ(qt.value(), 46'000) << "as a screen reader says it";
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClick(&qt, Qt::Key_Right);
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
    date.SetMinDate(DateTime(1900, 1, 1));
    date.SetMaxDate(DateTime(2030, 1, 1));
    EXPECT_FALSE(date.Value());
    date.SetValue(DateTime(1900, 1, 1));
    EXPECT_EQ(date.Value(), DateTime(1900, 1, 1));
    EXPECT_EQ(TakeEventCount(), 0);
    QTest::keyClick(&picker, Qt::Key_Up);
    EXPECT_GT(date.Value(), DateTime(1900, 1, 1));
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
    EXPECT_FALSE(ToDateTime(noon.addYears(7976)));
    EXPECT_EQ(Events(), std::vector{AppEvent::DateNotConverted});
}

} // namespace

} // namespace Velmora
