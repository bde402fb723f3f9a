#pragma once

#include "grids/ColumnValues.h"
#include "settings/ColumnDefs.h"

#include <QAbstractTableModel>

namespace Velmora {

/// The interface through which a table view reads the rows of a list. It reads only the visible rows, and the first
/// ones to measure the column widths.
class GridRows {
public:
    virtual ~GridRows() = default;

    virtual int RowCount() const = 0;
    virtual CellValue ValueAt(int row, ColumnID column) const = 0;

    /// True if the cell reports a failure, which is painted in the colour of errors.
    virtual bool IsFailure(int, ColumnID) const { return false; }

    /// True if the cell reports something that the user should take care of. It is painted in the colour of warnings.
    virtual bool IsWarning(int, ColumnID) const { return false; }

    /// Returns the cell's tooltip. If this is empty and the cell's text is cut off, the tooltip shows the whole text.
    virtual QString ToolTipAt(int, ColumnID) const { return {}; }

    /// Returns the percentage of the cell's progress bar, or 0 for no bar.
    virtual int ProgressAt(int, ColumnID) const { return 0; }

    /// Returns the state of the row's check box. Lists without check boxes don't override this function.
    virtual Qt::CheckState CheckStateAt(int) const { return Qt::Unchecked; }

    /// True if the user may change the check boxes.
    virtual bool CanUserToggleCheckBoxes() const { return false; }

    virtual void ToggleCheck(int) {}
};

/// The Qt model of a list. It passes the cells of GridRows to the table view, together with their icons, colours and
/// tooltips.
class GridModel final : public QAbstractTableModel {
public:
    /// For the delegate: the name of the cell's icon, or the ID of the record whose thumbnail the cell shows.
    static constexpr int PictureRole = Qt::UserRole;
    static constexpr int FailureRole = Qt::UserRole + 1;
    static constexpr int ProgressRole = Qt::UserRole + 2;
    static constexpr int WarningRole = Qt::UserRole + 3;

    explicit GridModel(GridRows& rows) : rows_(rows) {}

    void SetColumns(std::vector<const ColumnBase*> columns);

    const ColumnBase& Column(int column) const { return *columns_[column]; }

    /// Informs the table view that all rows may have changed. The view then forgets its selection.
    void Reset();

    /// Call these functions before and after a row is inserted or removed.
    void BeginInsert(int row) { beginInsertRows({}, row, row); }

    void EndInsert() { endInsertRows(); }

    void BeginRemove(int row) { beginRemoveRows({}, row, row); }

    void EndRemove() { endRemoveRows(); }

    void NotifyRowChanged(int row);

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : rows_.RowCount(); }

    int columnCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : int(columns_.size());
    }

    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    QVariant GetCellData(const QModelIndex& index, int role) const;
    /// Returns the text that screen readers speak for a cell. Thumbnails and icons have such a text, too, so that users
    /// can tell the rows apart.
    QString GetSpokenText(int row, const ColumnBase& column) const;

    GridRows& rows_;
    std::vector<const ColumnBase*> columns_;
};

/// Returns the text of a cell. Dates are written in the user's own format.
QString FormatCellValue(ColumnType type, const CellValue& value);

} // namespace Velmora
