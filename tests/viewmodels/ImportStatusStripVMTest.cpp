/*
 * Tests a status strip's view-model and the ChoiceVM template with fake controls that keep what
 * they are given in public members. For the strip, a test changes a Macro's running state,
 * progress or reported action and then reads the fakes. For ChoiceVM, it reads the selected
 * position and the items of a fake list.
 */
#include "viewmodels/ImportStatusStripVM.h"

#include "operations/Macro.h"
#include "viewmodels/ChoiceVM.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

class Strip final : public IControlVM {
public:
    void SetVisible(bool on) override { visible = on; }

    // Starts as true, so a test that first finds the strip hidden proves that the view-model hid
    // it.
    bool visible = true;
};

class Progress final : public IProgressBarVM {
public:
    void SetValue(int percentage) override { value = percentage; }

    void SetIndeterminate(bool) override {}

    int value = 0;
};

class Label final : public ILabelVM {
public:
    void SetText(const QString& shown) override { text = shown; }

    QString text;
};

/// The strip at the bottom of the window, which shows the progress of two imports.
class ImportStatusStripVMTest : public testing::Test {
protected:
    ImportStatusStripVMTest() { vm.Load(); }

    Strip strip;
    Progress progress;
    Label label;
    Macro assetImport, releaseImport;
    // Stays last, because it is built from the members above: they must exist before it and
    // outlive it.
    ImportStatusStripVM vm{strip, progress, label, {&assetImport, &releaseImport}};
};

TEST_F(ImportStatusStripVMTest, TheStripIsVisibleWhileAnyImportRuns) {
    EXPECT_FALSE(strip.visible);
    assetImport.SetRunning(true);
    releaseImport.SetRunning(true);
    EXPECT_TRUE(strip.visible);
    assetImport.SetRunning(false);
    EXPECT_TRUE(strip.visible) << "the strip is hidden although the import of releases is still running";
    releaseImport.SetRunning(false);
    EXPECT_FALSE(strip.visible);
}

TEST_F(ImportStatusStripVMTest, TheStripShowsTheProgressOfTheImport) {
    assetImport.SetRunning(true);
    assetImport.SetProgress(40);
    assetImport.ReportAction("Adding sea.jpg");
    EXPECT_EQ(progress.value, 40);
    EXPECT_EQ(label.text, "Adding sea.jpg");
}

TEST_F(ImportStatusStripVMTest, AfterUnloadTheStripNoLongerReactsToImports) {
    vm.Unload();
    assetImport.SetRunning(true);
    EXPECT_FALSE(strip.visible);
}

class PopUp final : public IChoiceVM {
public:
    int SelectedIndex() const override { return selected; }

    void SetSelectedIndex(int index) override { selected = index; }

    void SetSilentSelectedIndex(int index) override { selected = index; }

    int ItemCount() const override { return int(items.size()); }

    void Clear() override { items.clear(); }

    void AddItem(const QString& text) override { items << text; }

    // -1 stands for no selection. Adding items doesn't change it here.
    int selected = -1;
    QStringList items;
};

TEST(ChoiceVM, ItemsAreSelectedByTheirValue) {
    PopUp control;
    ChoiceVM<int> choice(control);
    choice.AddItem("one", 1);
    choice.AddItem("two", 2);
    choice.AddItem("two again", 2);
    EXPECT_EQ(choice.SelectedValue(), 0) << "nothing is selected yet";

    // The positions 0, 1 and 2 hold the values 1, 2 and 2. Of the two matches for 2, the first
    // wins, so position 1 is selected.
    const int firstItemWithValue2 = 1, noItem = -1;
    choice.SetSelectedValue(2);
    EXPECT_EQ(control.selected, firstItemWithValue2);
    EXPECT_EQ(choice.SelectedValue(), 2);
    const int valueOfNoItem = 7;
    // No item has the value 7, so the selection must go from 1 back to -1 instead of staying where
    // it was.
    choice.SetSelectedValue(valueOfNoItem);
    EXPECT_EQ(control.selected, noItem);
}

TEST(ChoiceVM, ClearRemovesAllItems) {
    PopUp control;
    ChoiceVM<int> choice(control);
    choice.AddItem("one", 1);
    choice.Clear();
    EXPECT_EQ(control.ItemCount(), 0);
}

} // namespace

} // namespace Velmora
