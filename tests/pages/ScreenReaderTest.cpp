#include "catalogue/Assets.h"
#include "dialogs/AssetsWindowController.h"
#include "pages/PagesTest.h"
#include "shell/Sections.h"
#include "support/SampleCatalogue.h"

#include <QAccessible>
#include <QWebEngineView>

namespace Velmora {

namespace {

/// A drop-down's own name is its value, so only a label can name it.
QString GetName(const QAccessibleInterface& control) {
    for (const auto& [label, relation] : control.relations(QAccessible::Label))
        if (const QString name = label->text(QAccessible::Name); !name.isEmpty())
            return name;
    return control.role() == QAccessible::ComboBox ? QString() : control.text(QAccessible::Name);
}

void CollectUnnamedControls(QStringList& unnamed, QAccessibleInterface& control) {
    const auto* widget = qobject_cast<QWidget*>(control.object());
    const auto role = control.role();
    // Pages are documents, and tell of their parts themselves.
    if (control.state().invisible || qobject_cast<const QWebEngineView*>(widget))
        return;
    // The text field in a drop-down leaves the keyboard to it, and a group to its parts.
    const bool canHaveFocus =
        control.state().focusable && role != QAccessible::Grouping && !(widget && widget->focusProxy());
    const bool needsName = canHaveFocus || role == QAccessible::Button || (widget && widget->isWindow());
    if (needsName && (IsOneOf(role, {QAccessible::NoRole, QAccessible::Client}) || GetName(control).isEmpty()))
        unnamed << QStringLiteral("%1 (%2): role %3, name “%4”")
                       .arg(widget ? widget->objectName() : QString(), widget ? widget->metaObject()->className() : "")
                       .arg(int(role))
                       .arg(GetName(control));
    // Lists have a test of their own for what is in them.
    for (int i = 0; i < control.childCount() && !control.tableInterface(); ++i)
        if (auto* child = control.child(i))
            CollectUnnamedControls(unnamed, *child);
}

/// The controls that a screen reader can't name, or has no role for.
std::string FindUnnamedControls(QWidget& window) {
    QStringList unnamed;
    CollectUnnamedControls(unnamed, *QAccessible::queryAccessibleInterface(&window));
    return unnamed.join('\n').toStdString();
}

using ScreenReaderTest = PagesTest;

TEST_F(ScreenReaderTest, EveryControlHasANameAndARole) {
    OpenEachDialog([](QWidget& window) { EXPECT_EQ(FindUnnamedControls(window), ""); });

    SampleCatalogue({.assets = 200, .sales = 200}).Fill();
    for (const Section& section : Sections()) {
        SCOPED_TRACE(int(section.id));
        OpenSection(section.id);
        WaitForPoolWork();
        EXPECT_EQ(FindUnnamedControls(window_.Window()), "");
    }
    OpenSection(UISection::Assets);
    List().selectRow(0);
    ChooseMode(3);
    WaitForPoolWork();
    EXPECT_EQ(FindUnnamedControls(window_.Window()), "");

    AssetDigest::AssetList editable;
    std::ranges::copy_if(Dbs::Assets().AsList(), std::back_inserter(editable), &Asset::AllowEdit);
    editable.at(0)->Change([](AssetFields& f) { f.Title = "Oak"; });
    for (const auto& assets : {AssetDigest::AssetList{editable.at(0)}, editable}) {
        AssetsWindowController editor;
        editor.EditAssets(assets, {});
        WaitForPoolWork();
        EXPECT_EQ(FindUnnamedControls(editor.Window()), "");
    }
}

} // namespace

} // namespace Velmora
