#pragma once

#include "appkit/NSOutlineView.h"
#include "base/Event.h"

#include <QAbstractItemModel>
#include <QStyledItemDelegate>

#include <functional>
#include <memory>
#include <vector>

namespace Velmora {

enum class Phrase;

/// A row of the sidebar: a group, or a section within a group. Its title follows the program's language.
class SourceListItem {
public:
    explicit SourceListItem(Phrase titleID, QString icon = {}) : titleID_(titleID), icon_(std::move(icon)) {}

    QString Title() const;

    /// Returns the name of the icon, for NSImage::Named.
    const QString& Icon() const { return icon_; }

    SourceListItem& AddItem(Phrase titleID, const QString& icon, std::function<void()> clicked);

    bool HasChildren() const { return !children_.empty(); }

    const std::vector<std::unique_ptr<SourceListItem>>& Children() const { return children_; }

    const SourceListItem* Parent() const { return parent_; }

    std::function<void()> Clicked = [] {};

private:
    Phrase titleID_;
    QString icon_;
    SourceListItem* parent_ = nullptr;
    std::vector<std::unique_ptr<SourceListItem>> children_;
};

/// The model of the sidebar. Groups can't be selected, and the arrow keys skip them.
class SourceListDataSource final : public QAbstractItemModel {
public:
    using QAbstractItemModel::QAbstractItemModel;

    SourceListItem& AddGroup(Phrase titleID);
    SourceListItem* ItemAt(const QModelIndex& index) const;

    QModelIndex index(int row, int column, const QModelIndex& parent) const override;
    QModelIndex parent(const QModelIndex& child) const override;
    int rowCount(const QModelIndex& parent) const override;

    int columnCount(const QModelIndex&) const override { return 1; }

    QVariant data(const QModelIndex& index, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    const std::vector<std::unique_ptr<SourceListItem>>& GetChildren(const QModelIndex& parent) const;

    std::vector<std::unique_ptr<SourceListItem>> groups_;
};

class SourceListDelegate final : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};

/// The sidebar of the main window. It calls SourceListItem::Clicked whenever a section is selected, even if that wasn't
/// done with the mouse. If the sidebar is narrow, it shows only icons.
class SourceListView final : public NSOutlineView {
public:
    explicit SourceListView(QWidget* parent = nullptr);

    SourceListDataSource& DataSource() { return *dataSource_; }

    /// Shows all groups and sections. Call this after adding them.
    void ReloadAndExpandAll();

    bool IsNarrow() const;

protected:
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;

    void drawBranches(QPainter*, const QRect&, const QModelIndex&) const override {}

    void resizeEvent(QResizeEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    void UpdateBackground();

    SourceListDataSource* dataSource_;
    Connection onTheme_;
};

} // namespace Velmora
