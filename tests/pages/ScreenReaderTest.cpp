#include "catalogue/Assets.h"
#include "dialogs/AssetsWindowController.h"
#include "pages/PagesTest.h"
#include "shell/Sections.h"
#include "support/SampleCatalogue.h"

#include <QAccessible>
#include <QWebEngineView>

namespace Velmora {

namespace {

/// Returns the name that screen readers read for a control. A drop-down list returns its value as its name, so only a
/// label can name it.
QString GetName(const QAccessibleInterface& control) {
    for (const auto& [label, relation] : control.relations(QAccessible::Label))
        if (const QString name = label->text(QAccessible::Name); !name.isEmpty())
            return name;
    return control.role() == QAccessible::ComboBox ? QString() : control.text(QAccessible::Name);
}

void CollectControlsWithoutNameOrRole(QStringList& found, QAccessibleInterface& control) {
    const auto* widget = qobject_cast<QWidget*>(control.object());
    const auto role = control.role();
    // The web engine itself describes the parts of a page to screen readers.
    if (control.state().invisible || qobject_cast<const QWebEngineView*>(widget))
        return;
    // The focus is never on a group, nor on the text field of a drop-down list, which passes it on to the list.
    const bool canHaveFocus =
        control.state().focusable && role != QAccessible::Grouping && !(widget && widget->focusProxy());
    const bool needsName = canHaveFocus || role == QAccessible::Button || (widget && widget->isWindow());
    // Orca says "layered pane" whenever the focus enters a control with this role, which tells the user nothing.
    const bool hasUselessRole =
        role == QAccessible::LayeredPane || (needsName && IsOneOf(role, {QAccessible::NoRole, QAccessible::Client}));
    if (hasUselessRole || (needsName && GetName(control).isEmpty()))
        found << QStringLiteral("%1 (%2): role %3, name “%4”")
                     .arg(widget ? widget->objectName() : QString(), widget ? widget->metaObject()->className() : "")
                     .arg(int(role))
                     .arg(GetName(control));
    // Another test checks the cells of lists.
    for (int i = 0; i < control.childCount() && !control.tableInterface(); ++i)
        if (auto* child = control.child(i))
            CollectControlsWithoutNameOrRole(found, *child);
}

/// Returns the controls that have no name or no useful role for screen readers.
std::string FindControlsWithoutNameOrRole(QWidget& window) {
    QStringList found;
    CollectControlsWithoutNameOrRole(found, *QAccessible::queryAccessibleInterface(&window));
    return found.join('\n').toStdString();
}

class ScreenReaderTest : public PagesTest {
protected:
    /// Fills the catalogue, and returns the assets that the user can edit.
    static AssetDigest::AssetList FillCatalogue() {
        SampleCatalogue({.assets = 200, .sales = 200}).Fill();
        AssetDigest::AssetList editable;
        std::ranges::copy_if(Dbs::Assets().AsList(), std::back_inserter(editable), &Asset::AllowEdit);
        return editable;
    }
};

TEST_F(ScreenReaderTest, EveryControlOfADialogHasANameAndARole) {
    OpenEachDialog([](QWidget& window) {
        EXPECT_EQ(FindControlsWithoutNameOrRole(window), "") << "a screen reader can't say what these controls are";
    });
}

TEST_F(ScreenReaderTest, EveryControlOfTheMainWindowHasANameAndARole) {
    FillCatalogue();
    for (const Section& section : Sections()) {
        OpenSection(section.id);
        WaitForPoolWork();
        EXPECT_EQ(FindControlsWithoutNameOrRole(window_.Window()), "")
            << "a screen reader can't say what these controls of section " << int(section.id) << " are";
    }
}

TEST_F(ScreenReaderTest, EveryControlOfTheAssetFormBesideTheListHasANameAndARole) {
    FillCatalogue();
    OpenSection(UISection::Assets);
    ASSERT_TRUE(RunUntil([&] { return List().model()->rowCount() > 0; }));
    List().selectRow(0);
    ChooseMode(EditSegment);
    WaitForPoolWork();
    EXPECT_EQ(FindControlsWithoutNameOrRole(window_.Window()), "")
        << "a screen reader can't say what these controls are";
}

TEST_F(ScreenReaderTest, EveryControlOfTheWindowForEditingAssetsHasANameAndARole) {
    const AssetDigest::AssetList editable = FillCatalogue();
    editable.at(0)->Change([](AssetFields& f) { f.Title = "Oak"; });
    // The window has other controls for several assets than for one.
    const AssetDigest::AssetList oneAsset = {editable.at(0)};
    for (const auto& assets : {oneAsset, editable}) {
        AssetsWindowController editor;
        editor.EditAssets(assets, {});
        WaitForPoolWork();
        EXPECT_EQ(FindControlsWithoutNameOrRole(editor.Window()), "")
            << "a screen reader can't say what these controls are";
    }
}

} // namespace

} // namespace Velmora
