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
    Connection Count(Raised& event) {
        return event.connect([this] { ++events; });
    }

    int TakeEvents() { return std::exchange(events, 0); }

    int events = 0;
};

TEST_F(ControlsTest, TextsTellWhatTheUserTypesAndNotWhatTheProgramWrites) {
    QLineEdit line;
    TextFieldVM field(line);
    const auto onField = Count(field.Changed);
    field.SetText("Oak");
    field.SetSilentText("Elm");
    EXPECT_EQ(TakeEvents(), 0);
    QTest::keyClicks(&line, "s");
    EXPECT_EQ(field.Text(), "Elms");
    EXPECT_EQ(TakeEvents(), 1);
    QApplication::clipboard()->setText("\nin May");
    QTest::keySequence(&line, QKeySequence::Paste);
    EXPECT_EQ(field.Text(), "Elms in May");
    QTest::keySequence(&line, QKeySequence::Undo);
    EXPECT_EQ(field.Text(), "Elms");
    EXPECT_EQ(TakeEvents(), 2);

    QPlainTextEdit area;
    TextViewVM view(area);
    const auto onView = Count(view.Changed);
    view.SetText("Oak");
    EXPECT_EQ(TakeEvents(), 0);
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(TakeEvents(), 1);
    view.SetEnabled(false);
    QTest::keyClicks(&area, "x");
    EXPECT_EQ(view.Text(), "xOak");
    EXPECT_THROW(view.SetColor("error"), NotImplemented);
}

TEST_F(ControlsTest, ALockedTextIsReadLineByLineWithTheKeyboard) {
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

TEST_F(ControlsTest, ASearchWaitsUntilWhatIsBeingComposedIsEntered) {
    ManualClock clock;
    NSSearchField field;
    field.setText("harbor");
    field.selectAll();
    const auto onField = Count(field.Activated);
    QInputMethodEvent composed("みなと", {}), entered;
    QApplication::sendEvent(&field, &composed);
    clock.Advance(1000);
    EXPECT_EQ(field.text(), "");
    EXPECT_EQ(TakeEvents(), 0);
    entered.setCommitString("港");
    QApplication::sendEvent(&field, &entered);
    clock.Advance(1000);
    EXPECT_EQ(field.text(), "港");
    EXPECT_EQ(TakeEvents(), 1);
}

TEST_F(ControlsTest, OnlyTheProgramPutsAFieldsCheckBoxInTheMixedState) {
    QCheckBox box;
    CheckBoxVM check(box, true);
    const auto onChanged = Count(check.Changed);
    check.SetSilentCheckedState(std::nullopt);
    EXPECT_EQ(check.CheckedState(), std::nullopt);
    EXPECT_FALSE(check.Checked());
    EXPECT_EQ(TakeEvents(), 0);
    for (const bool expected : {true, false, true}) {
        box.click();
        EXPECT_EQ(check.CheckedState(), expected);
        EXPECT_EQ(TakeEvents(), 1);
    }
}

TEST_F(ControlsTest, ADropDownKeepsEveryItemAndSelectsNoneByItself) {
    NSPopUpButton button;
    button.addItem("from the window's layout");
    DropDownVM choice(button);
    const auto onChanged = Count(choice.SelectionChanged);
    for (const char* text : {"A", "B", "A"})
        choice.AddItem(text);
    EXPECT_EQ(choice.ItemCount(), 3);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    choice.SetText(5, "nowhere");
    choice.SetSelectedIndex(1);
    EXPECT_EQ(TakeEvents(), 0);
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(choice.SelectedIndex(), 2);
    EXPECT_EQ(TakeEvents(), 1);
}

TEST_F(ControlsTest, TypingFindsAnItemOfADropDown) {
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

TEST_F(ControlsTest, AWholeNameIsFoundBeforeThoseThatGoOnFromIt) {
    QApplication::setKeyboardInputInterval(300);
    NSPopUpButton languages;
    languages.addItems({"English", "English (UK)", "Deutsch"});
    for (const char* language : {"English", "Deutsch", "English"}) {
        QTest::keyClicks(&languages, QString(language));
        EXPECT_EQ(languages.currentText(), language);
        QTest::qWait(QApplication::keyboardInputInterval() + 10);
    }
}

TEST_F(ControlsTest, LettersThatLeadToNothingBringBackNoItemToo) {
    NSPopUpButton button;
    DropDownVM choice(button);
    for (const char* text : {"News", "Sports"})
        choice.AddItem(text);
    const auto onChanged = Count(choice.SelectionChanged);
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(TakeEvents(), 0);
    QTest::keyClicks(&button, "s");
    EXPECT_EQ(choice.SelectedIndex(), -1) << "one word with the letter before";
    QTest::qWait(QApplication::keyboardInputInterval() + 10);
    QTest::keyClicks(&button, "s");
    EXPECT_EQ(choice.SelectedIndex(), 1);
    EXPECT_EQ(TakeEvents(), 1);
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(choice.SelectedIndex(), -1);
    EXPECT_EQ(TakeEvents(), 1) << "or the other would be kept";

    // The next record is shown before the search is over.
    QTest::qWait(QApplication::keyboardInputInterval() + 10);
    QTest::keyClicks(&button, "s");
    choice.SetSelectedIndex(0);
    QTest::keyClicks(&button, "x");
    EXPECT_EQ(choice.SelectedIndex(), 0);
}

TEST_F(ControlsTest, SegmentsStandForTheItemsOfTheirMaps) {
    NSSegmentedControl control;
    control.SetSegmentCount(2);
    control.SetLabel(0, "Charts");
    control.SetLabel(1, "Table");
    SegmentsSingleVM choice(control);
    choice.SegmentToItem = {9, 11};
    choice.ItemToSegment = {-1, -1, -1, -1, -1, -1, -1, -1, -1, 0, -1, 1};
    const auto onChanged = Count(choice.SelectionChanged);
    control.show();
    QTest::mouseClick(control.childAt(control.width() - 5, 5), Qt::LeftButton);
    EXPECT_EQ(choice.SelectedIndex(), 11);
    EXPECT_EQ(TakeEvents(), 1);
    choice.SetSelectedIndex(10);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    choice.SetSelectedIndex(99);
    EXPECT_EQ(choice.SelectedIndex(), -1);
    EXPECT_EQ(TakeEvents(), 0);
    EXPECT_THROW(choice.AddItem("more"), NotImplemented);
}

TEST_F(ControlsTest, WhereNoSegmentIsChosenTheRightArrowChoosesTheFirstAndTheLeftOneTheLast) {
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    SegmentsSingleVM choice(control);
    for (const auto& [key, chosen] : {std::pair(Qt::Key_Right, 0), std::pair(Qt::Key_Left, 2)}) {
        choice.SetSelectedIndex(-1);
        QTest::keyClick(&control, key);
        EXPECT_EQ(choice.SelectedIndex(), chosen);
    }
}

TEST_F(ControlsTest, FilterSegmentsAreOnEachForItself) {
    NSSegmentedControl control;
    control.SetSegmentCount(3);
    SegmentsMultiVM filter(control);
    const auto onChanged = Count(filter.SelectionChanged);
    filter.SetState(2, true);
    EXPECT_EQ(TakeEvents(), 0);
    control.show();
    QTest::mouseClick(control.childAt(5, 5), Qt::LeftButton);
    EXPECT_TRUE(filter.GetState(0));
    EXPECT_FALSE(filter.GetState(1));
    EXPECT_TRUE(filter.GetState(2));
    EXPECT_EQ(TakeEvents(), 1);
}

TEST_F(ControlsTest, AScreenReaderReadsTheSegmentThatHasTheFocusWithItsState) {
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

TEST_F(ControlsTest, ASliderCoversAnyRange) {
    QSlider qt(Qt::Horizontal);
    SliderVM slider(qt);
    const auto onChanged = Count(slider.Changed);
    slider.SetMinimum(0);
    slider.SetSilentValue(0);
    slider.SetMaximum(92'000);
    slider.SetSilentValue(46'000);
    EXPECT_EQ(slider.Value(), 46'000);
    EXPECT_EQ(qt.value(), 46'000) << "as a screen reader says it";
    EXPECT_EQ(TakeEvents(), 0);
    QTest::keyClick(&qt, Qt::Key_Right);
    EXPECT_GT(slider.Value(), 46'000);
    EXPECT_EQ(TakeEvents(), 1);
}

TEST_F(ControlsTest, TextsFromOutsideAreNeverMarkupOrMnemonics) {
    NSButton button;
    ButtonVM vm(button);
    vm.SetText("Salt & Pepper");
    EXPECT_EQ(button.text(), "Salt && Pepper");
    vm.SetToolTip("<img src=x>");
    EXPECT_EQ(button.toolTip(), "<p>&lt;img src=x&gt;</p>");
    EXPECT_THROW(vm.Width(), NotImplemented);
}

TEST_F(ControlsTest, ADatePickerCanBeEmptyAndTellsOnlyWhatTheUserPicks) {
    QDateEdit picker;
    DateVM date(picker);
    const auto onChanged = Count(date.Changed);
    date.SetValue({});
    date.SetMinDate(DateTime(1900, 1, 1));
    date.SetMaxDate(DateTime(2030, 1, 1));
    EXPECT_FALSE(date.Value());
    date.SetValue(DateTime(1900, 1, 1));
    EXPECT_EQ(date.Value(), DateTime(1900, 1, 1));
    EXPECT_EQ(TakeEvents(), 0);
    QTest::keyClick(&picker, Qt::Key_Up);
    EXPECT_GT(date.Value(), DateTime(1900, 1, 1));
    EXPECT_EQ(TakeEvents(), 1);
}

TEST_F(ControlsTest, DatesKeepTheirMomentOnTheWayToAControlAndBack) {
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
