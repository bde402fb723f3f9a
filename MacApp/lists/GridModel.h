#pragma once

#include "grids/ColumnValues.h"
#include "settings/ColumnDefs.h"

#include <QAbstractTableModel>

namespace Velmora {

/// The rows of a list, as its table reads them. Only the cells on the screen are ever asked for.
class GridRows {
public:
    virtual ~GridRows() = default;

    virtual int RowCount() const = 0;
    virtual CellValue ValueAt(int row, ColumnID column) const = 0;

    /// Whether the cell tells of something that went wrong.
    virtual bool IsFailure(int, ColumnID) const { return false; }

    /// Whether it tells of something that the user should see to.
    virtual bool IsWarning(int, ColumnID) const { return false; }

    /// What is shown when the user points at the cell. Empty for no more than the cell's own text.
    virtual QString ToolTipAt(int, ColumnID) const { return {}; }

    /// How far the work has come that the cell tells of, in percent. 0 shows no bar.
    virtual int ProgressAt(int, ColumnID) const { return 0; }

    /// The state of a row's check box. Lists without check boxes have nothing to say.
    virtual Qt::CheckState CheckStateAt(int) const { return Qt::Unchecked; }

    virtual bool AllowToggle() const { return false; }

    virtual void ToggleCheck(int) {}
};

/// Hands a list's rows to its table.
class GridModel final : public QAbstractTableModel {
public:
    /// The icon's name or the thumbnail's owner, for the delegate.
    static constexpr int PictureRole = Qt::UserRole;
    static constexpr int FailureRole = Qt::UserRole + 1;
    static constexpr int ProgressRole = Qt::UserRole + 2;
    static constexpr int WarningRole = Qt::UserRole + 3;

    explicit GridModel(GridRows& rows) : rows_(rows) {}

    void SetColumns(std::vector<const ColumnBase*> columns);

    const ColumnBase& Column(int column) const { return *columns_[column]; }

    /// Tells the table that all rows may have changed; it forgets its selection.
    void Reset();

    /// Change the rows in between.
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
    /// What a screen reader says for a cell. Pictures and icons get a text, so that rows can be told apart.
    QString GetSpokenText(int row, const ColumnBase& column) const;

    GridRows& rows_;
    std::vector<const ColumnBase*> columns_;
};

/// The text that a cell shows: numbers and dates in the user's own forms.
QString FormatCellValue(ColumnType type, const CellValue& value);

} // namespace Velmora
