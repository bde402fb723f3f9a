#pragma once

#include "appkit/NSVLTableView.h"
#include "desktop/DesktopTest.h"
#include "shell/MainWindowController.h"

namespace Velmora {

/// The base class of tests that use the lists of the main window.
class ListsTest : public DesktopTest {
protected:
    ListsTest();

    /// Opens a section and returns its list.
    NSVLTableView& Open(UISection section);

    QWidget& Pane();

    /// Waits until the window shows the latest changes of the catalogue.
    void ProcessChanges();

    /// Clicks a segment of a control with several buttons, such as the list's filters.
    void Click(const char* control, int segment);

    static int CountRows(const NSVLTableView& list) { return list.model()->rowCount(); }

    static int FindColumn(const NSVLTableView& list, const QString& title);
    static QStringList GetColumnTexts(const NSVLTableView& list, const QString& title);

    static QPoint GetHeaderPosition(NSVLTableView& list, const QString& title);
    /// Returns the center of the first cell with this text. Throws an exception if there is none.
    static QPoint GetCellCenter(const NSVLTableView& list, const QString& text);
    static void ClickRow(NSVLTableView& list, const QString& text, Qt::KeyboardModifiers modifiers = {});

    ManualClock clock_;
    MainWindowController window_;
};

} // namespace Velmora
