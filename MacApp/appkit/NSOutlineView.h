#pragma once

#include <QTreeView>

namespace Velmora {

/// A tree with one column. The user can select only one row at a time.
class NSOutlineView : public QTreeView {
public:
    explicit NSOutlineView(QWidget* parent = nullptr);

    /// Shows all rows again after their titles or icons have changed.
    void ReloadData();

    /// Returns the selected row, or -1. Rows are counted from the top, as if everything was expanded.
    int SelectedRow() const;
    void SelectRow(int row);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    QList<QModelIndex> GetAllRowsIncludingCollapsed() const;
};

} // namespace Velmora
