/*
 * Operates the lists of a real main window with simulated mouse clicks, and reads what they show
 * through their models. Open and Click end with ProcessChanges, so a test can check the result
 * right away. ClickRow doesn't, so a test that depends on later updates must call ProcessChanges
 * itself.
 */
#include "desktop/ListsTest.h"

#include "shell/NSVLViewController.h"

#include <QAbstractButton>

namespace Velmora {

ListsTest::ListsTest() {
    window_.Window().resize(1400, 800);
    window_.Window().show();
    window_.Activate();
}

NSVLTableView& ListsTest::Open(UISection section) {
    window_.GoToUISection(section);
    ProcessChanges();
    return Find<NSVLTableView>(Pane(), "grid");
}

QWidget& ListsTest::Pane() {
    return *window_.CurrentPane()->View();
}

void ListsTest::ProcessChanges() {
    clock_.Advance(200);
    ProcessDueEvents();
}

void ListsTest::Click(const char* control, int segment) {
    // The index counts from 0 in the order of the child buttons, and must exist.
    const auto segments = Find<QWidget>(Pane(), control).findChildren<QAbstractButton*>();
    QTest::mouseClick(segments.at(segment), Qt::LeftButton);
    ProcessChanges();
}

int ListsTest::FindColumn(const NSVLTableView& list, const QString& title) {
    for (int column = 0; column < list.model()->columnCount(); ++column)
        if (list.model()->headerData(column, Qt::Horizontal).toString() == title)
            return column;
    return -1;
}

QStringList ListsTest::GetColumnTexts(const NSVLTableView& list, const QString& title) {
    QStringList texts;
    for (int row = 0; row < CountRows(list); ++row)
        texts << list.model()->index(row, FindColumn(list, title)).data().toString();
    return texts;
}

QPoint ListsTest::GetHeaderPosition(NSVLTableView& list, const QString& title) {
    const int column = FindColumn(list, title);
    // The point is 12 pixels inside the column, away from the divider that resizes it. For a
    // column at x = 200 and a header 24 pixels high, it is (212, 12).
    return {list.Header().sectionViewportPosition(column) + 12, list.Header().height() / 2};
}

QPoint ListsTest::GetCellCenter(const NSVLTableView& list, const QString& text) {
    // The search goes row by row, so a match in a higher row wins, whatever its column.
    for (int row = 0; row < CountRows(list); ++row)
        for (int column = 0; column < list.model()->columnCount(); ++column)
            if (const auto cell = list.model()->index(row, column); cell.data().toString() == text)
                return list.visualRect(cell).center();
    throw Exception("No row shows " + text + " but " + GetColumnTexts(list, "Title").join(", "));
}

void ListsTest::ClickRow(NSVLTableView& list, const QString& text, Qt::KeyboardModifiers modifiers) {
    // Cell positions are relative to the viewport, so the viewport must get the click.
    QTest::mouseClick(list.viewport(), Qt::LeftButton, modifiers, GetCellCenter(list, text));
}

} // namespace Velmora
