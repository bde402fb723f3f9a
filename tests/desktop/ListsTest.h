#pragma once

#include "appkit/NSVLTableView.h"
#include "desktop/DesktopTest.h"
#include "shell/MainWindowController.h"

namespace Velmora {

/// A test of lists in the real window, driven as a user does.
class ListsTest : public DesktopTest {
protected:
    ListsTest();

    /// Goes to a section and returns its list.
    NSVLTableView& Open(UISection section);

    QWidget& Pane();

    /// Lets what changed reach the window.
    void ProcessChanges();

    /// A segment of the pane's filters or views.
    void Click(const char* control, int segment);

    static int CountRows(const NSVLTableView& list) { return list.model()->rowCount(); }

    static int FindColumn(const NSVLTableView& list, const QString& title);
    static QStringList GetColumnTexts(const NSVLTableView& list, const QString& title);

    static QPoint GetHeaderPosition(NSVLTableView& list, const QString& title);
    /// The middle of the first cell with this text. Throws when there is none.
    static QPoint GetCellCenter(const NSVLTableView& list, const QString& text);
    static void ClickRow(NSVLTableView& list, const QString& text, Qt::KeyboardModifiers modifiers = {});

    ManualClock clock_;
    MainWindowController window_;
};

} // namespace Velmora
