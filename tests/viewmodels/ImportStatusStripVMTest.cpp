#include "viewmodels/ImportStatusStripVM.h"

#include "operations/Macro.h"
#include "viewmodels/ChoiceVM.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

class Strip final : public IControlVM {
public:
    void SetVisible(bool on) override { visible = on; }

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

TEST(ImportStatusStripVM, TheStripIsVisibleWhileAnyImportRuns) {
    Strip strip;
    Progress progress;
    Label label;
    Macro files;
    Macro releases;
    ImportStatusStripVM vm(strip, progress, label, {&files, &releases});
    vm.Load();
    EXPECT_FALSE(strip.visible);
    files.SetRunning(true);
    releases.SetRunning(true);
    files.SetProgress(40);
    files.ReportAction("Adding sea.jpg");
    EXPECT_EQ(progress.value, 40);
    EXPECT_EQ(label.text, "Adding sea.jpg");
    files.SetRunning(false);
    EXPECT_TRUE(strip.visible) << "releases are still being added";
    releases.SetRunning(false);
    EXPECT_FALSE(strip.visible);
    vm.Unload();
    files.SetRunning(true);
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

    int selected = -1;
    QStringList items;
};

TEST(ChoiceVM, ItemsAreSelectedByTheirValue) {
    PopUp control;
    ChoiceVM<int> choice(control);
    choice.AddItem("one", 1);
    choice.AddItem("two", 2);
    choice.AddItem("two again", 2);
    EXPECT_EQ(choice.SelectedValue(), 0);
    choice.SetSelectedValue(2);
    EXPECT_EQ(control.selected, 1);
    EXPECT_EQ(choice.SelectedValue(), 2);
    choice.SetSelectedValue(7);
    EXPECT_EQ(control.selected, -1);
    choice.Clear();
    EXPECT_EQ(control.ItemCount(), 0);
}

} // namespace

} // namespace Velmora
