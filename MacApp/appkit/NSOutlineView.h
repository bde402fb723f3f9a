#pragma once

#include <QTreeView>

namespace Velmora {

/// Rows of one column in a tree. Rows are selected one at a time.
class NSOutlineView : public QTreeView {
public:
    explicit NSOutlineView(QWidget* parent = nullptr);

    /// Reads all titles and icons again.
    void ReloadData();

    /// The row as it is counted on the screen, from the top, with everything expanded. -1 for none.
    int SelectedRow() const;
    void SelectRow(int row);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    QList<QModelIndex> GetRows() const;
};

} // namespace Velmora
