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
    Settle();
    return Find<NSVLTableView>(Pane(), "grid");
}

QWidget& ListsTest::Pane() {
    return *window_.Pane()->View();
}

void ListsTest::Settle() {
    clock_.Advance(200);
    RunDue();
}

void ListsTest::Click(const char* control, int segment) {
    const auto segments = Find<QWidget>(Pane(), control).findChildren<QAbstractButton*>();
    QTest::mouseClick(segments.at(segment), Qt::LeftButton);
    Settle();
}

int ListsTest::ColumnOf(const NSVLTableView& list, const QString& title) {
    for (int column = 0; column < list.model()->columnCount(); ++column)
        if (list.model()->headerData(column, Qt::Horizontal).toString() == title)
            return column;
    return -1;
}

QStringList ListsTest::Texts(const NSVLTableView& list, const QString& title) {
    QStringList texts;
    for (int row = 0; row < Count(list); ++row)
        texts << list.model()->index(row, ColumnOf(list, title)).data().toString();
    return texts;
}

QPoint ListsTest::HeaderOf(NSVLTableView& list, const QString& title) {
    const int column = ColumnOf(list, title);
    return {list.Header().sectionViewportPosition(column) + 12, list.Header().height() / 2};
}

QPoint ListsTest::PlaceOf(const NSVLTableView& list, const QString& text) {
    for (int row = 0; row < Count(list); ++row)
        for (int column = 0; column < list.model()->columnCount(); ++column)
            if (const auto cell = list.model()->index(row, column); cell.data().toString() == text)
                return list.visualRect(cell).center();
    throw Exception("No row shows " + text + " but " + Texts(list, "Title").join(", "));
}

void ListsTest::ClickRow(NSVLTableView& list, const QString& text, Qt::KeyboardModifiers modifiers) {
    QTest::mouseClick(list.viewport(), Qt::LeftButton, modifiers, PlaceOf(list, text));
}

} // namespace Velmora
