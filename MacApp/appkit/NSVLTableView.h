#pragma once

#include "base/Event.h"

#include <QHeaderView>
#include <QTableView>

#include <functional>
#include <vector>

namespace Velmora {

/// The header of a list. It remembers where its menu was asked for: a column chosen there is inserted there.
class NSVLTableHeaderView final : public QHeaderView {
public:
    explicit NSVLTableHeaderView(QWidget* parent);

    /// The column under the last context click; the last one for a click beside them, and 0 without any.
    int MenuColumn() const { return menuColumn_; }

    /// Raised with the place on the screen.
    Event<QPoint> MenuRequested;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    int menuColumn_ = 0;
};

/// A list of records. A row is selected as a whole, and a context click acts on the row beneath it.
class NSVLTableView : public QTableView {
    Q_OBJECT

public:
    explicit NSVLTableView(QWidget* parent = nullptr);

    /// The menu's Copy. Lists know it by its key.
    Q_INVOKABLE void copy();

    NSVLTableHeaderView& Header() { return *header_; }

    void SetAllowsMultipleSelection(bool allow);

    int RowHeight() const { return verticalHeader()->defaultSectionSize(); }

    void SetRowHeight(int height);

    /// From the top.
    std::vector<int> SelectedRows() const;
    int SelectedRowCount() const;

    /// Selects exactly these rows, which must rise.
    void SelectRows(const std::vector<int>& rows);

    /// Makes the row the only selected one and shows it.
    void SelectRow(int row);

    /// The row and column under the last context click; -1 for none.
    int MenuRow() const { return menuCell_.row(); }

    int MenuColumn() const { return menuCell_.column(); }

    /// Raised with the place on the screen, when there are selected rows for a menu to act on.
    Event<QPoint> MenuRequested;
    Event<int> DoubleClicked;
    Event<> SelectionDidChange;
    Event<> Resized;

    /// Gets each key first. What it returns true for goes no further.
    std::function<bool(const QKeyEvent&)> KeyDown;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;

    /// Letters are commands here, no search.
    void keyboardSearch(const QString&) override {}

private:
    NSVLTableHeaderView* header_;
    QModelIndex menuCell_;
};

} // namespace Velmora
