/*
 * Implements the sidebar as a tree of two levels: groups, and the sections in them. Each model
 * index carries a pointer to its SourceListItem, which the model, the delegate and the view read
 * directly. Selecting a section runs its `Clicked`, and the selection is cleared if that throws.
 * Adding items doesn't notify the view, so ReloadAndExpandAll has to follow. Row heights and the
 * narrow layout depend on the size of the viewport, so each resize triggers a new layout.
 */
#include "shell/SourceList.h"

#include "appkit/ControlText.h"
#include "appkit/NSImage.h"
#include "appkit/ThemePainting.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/VL.h"

#include <QHelpEvent>
#include <QToolTip>

namespace Velmora {

using namespace Painting;

namespace {

constexpr int Inset = 8;
constexpr int IconSize = 20;
constexpr int NarrowWidth = 104;
constexpr int MaxRowHeight = 30;
constexpr int MinRowHeight = 24;
constexpr int GroupHeight = 34;
constexpr int GapHeight = 17;

/// False if the group has the same title as its only section, so that a heading would be superfluous.
bool HasHeading(const SourceListItem& group) {
    // The titles are compared as translated texts, so the result can differ between languages.
    return group.Children().size() != 1 || group.Children().front()->Title() != group.Title();
}

} // namespace

QString SourceListItem::Title() const {
    return Env::rsc(titleID_);
}

SourceListItem& SourceListItem::AddItem(Phrase titleID, const QString& icon, std::function<void()> clicked) {
    // The item lives on the heap, so the returned reference and the pointers in model indexes stay
    // valid when the vector grows.
    auto& child = *children_.emplace_back(std::make_unique<SourceListItem>(titleID, icon));
    child.parent_ = this;
    child.Clicked = std::move(clicked);
    return child;
}

SourceListItem& SourceListDataSource::AddGroup(Phrase titleID) {
    return *groups_.emplace_back(std::make_unique<SourceListItem>(titleID));
}

SourceListItem* SourceListDataSource::ItemAt(const QModelIndex& index) const {
    return static_cast<SourceListItem*>(index.internalPointer());
}

const std::vector<std::unique_ptr<SourceListItem>>& SourceListDataSource::GetChildren(const QModelIndex& parent) const {
    // A section has no children, so its row count is 0 and the tree ends there.
    return parent.isValid() ? ItemAt(parent)->Children() : groups_;
}

QModelIndex SourceListDataSource::index(int row, int column, const QModelIndex& parent) const {
    const auto& items = GetChildren(parent);
    return column == 0 && row >= 0 && row < int(items.size()) ? createIndex(row, 0, items[row].get()) : QModelIndex();
}

QModelIndex SourceListDataSource::parent(const QModelIndex& child) const {
    // A group has no parent item, so the loop is skipped and the result is an invalid index, which
    // marks the top level. For a section, search for its group, because an item doesn't know its
    // own row.
    const auto* group = child.isValid() ? ItemAt(child)->Parent() : nullptr;
    for (size_t row = 0; group && row < groups_.size(); ++row)
        if (groups_[row].get() == group)
            return createIndex(int(row), 0, groups_[row].get());
    return {};
}

int SourceListDataSource::rowCount(const QModelIndex& parent) const {
    return int(GetChildren(parent).size());
}

QVariant SourceListDataSource::data(const QModelIndex& index, int role) const {
    // The delegate paints the title straight from the item. These roles serve others that ask the
    // model, such as screen readers.
    const bool isText = role == Qt::DisplayRole || role == Qt::AccessibleTextRole;
    return isText && index.isValid() ? ItemAt(index)->Title() : QVariant();
}

Qt::ItemFlags SourceListDataSource::flags(const QModelIndex& index) const {
    return index.parent().isValid() ? Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemNeverHasChildren
                                    : Qt::NoItemFlags;
}

QSize SourceListDelegate::sizeHint(const QStyleOptionViewItem&, const QModelIndex& index) const {
    const auto& item = *static_cast<const SourceListItem*>(index.internalPointer());
    // This cast is unchecked, so the delegate's parent must be a SourceListView.
    const auto& view = *static_cast<const SourceListView*>(parent());
    const auto getGroupHeight = [&](const SourceListItem& group) {
        return !view.IsNarrow() && HasHeading(group) ? GroupHeight : GapHeight;
    };
    if (item.HasChildren())
        return {0, getGroupHeight(item)};
    // If the window isn't high enough for all sections, reduce their height first. The user has to scroll only if even
    // that isn't enough.
    int availableHeight = view.viewport()->height(), sectionCount = 0;
    for (int row = 0; row < view.model()->rowCount(); ++row) {
        const auto& group = *static_cast<const SourceListItem*>(view.model()->index(row, 0).internalPointer());
        availableHeight -= getGroupHeight(group);
        sectionCount += int(group.Children().size());
    }
    // Example: 13 sections in three groups with headings and one without. The groups take 3 * 34 +
    // 17 = 119 pixels. A viewport of 460 pixels leaves 341, so each section gets 26. From 509
    // pixels on, rows have the full 30, and below 431 they stay at 24 and the list scrolls. The
    // section being measured is itself counted, so the divisor isn't 0 for it.
    return {0, std::clamp(availableHeight / sectionCount, MinRowHeight, MaxRowHeight)};
}

void SourceListDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const auto& colors = Theme::Current();
    const auto& item = *static_cast<const SourceListItem*>(index.internalPointer());
    const bool isNarrow = static_cast<const SourceListView*>(parent())->IsNarrow();
    const auto drawTitle = [&](const QRect& rect, const QFont& font, const QColor& color, Qt::Alignment alignment) {
        const QFontMetrics metrics(font);
        painter->setFont(font);
        painter->setPen(color);
        painter->drawText(rect, int(alignment) | Qt::TextSingleLine,
                          metrics.elidedText(item.Title(), Qt::ElideRight, rect.width()));
    };
    const QRect row = option.rect.adjusted(Inset, 0, -Inset, 0);
    if (item.HasChildren()) {
        if (isNarrow || !HasHeading(item)) {
            // The line separates this group from the one above, so the first group has none.
            if (index.row() > 0)
                painter->fillRect(QRect(row.left(), row.center().y(), row.width(), 1), colors.Hairline);
        } else {
            auto font = Theme::Font(Theme::TextStyle::Caption);
            font.setWeight(QFont::DemiBold);
            drawTitle(row.adjusted(Inset, 0, 0, -6), font, colors.Secondary, Qt::AlignBottom);
        }
        return;
    }
    const bool selected = HasState(&option, QStyle::State_Selected);
    const QRectF box = QRectF(row).adjusted(0, 1, 0, -1);
    if (selected)
        DrawBox(painter, box, colors.Pressed, {});
    else if (HasState(&option, QStyle::State_MouseOver))
        DrawBox(painter, box, colors.Hover, {});
    if (selected && HasKeyboardFocus(&option))
        DrawFocusRing(painter, box);
    // `center` rounds down, hence the added 1. In a row 60 pixels wide that starts at 0, the
    // center is 29, so the icon begins at 20 and leaves 20 pixels on both sides.
    const int iconLeft = isNarrow ? option.rect.center().x() - IconSize / 2 + 1 : row.left() + Inset;
    const QRect icon(iconLeft, row.top() + (row.height() - IconSize) / 2, IconSize, IconSize);
    NSImage::Named(item.Icon(), selected ? NSImage::Color::Accent : NSImage::Color::Secondary).paint(painter, icon);
    if (!isNarrow)
        drawTitle(row.adjusted(Inset + IconSize + 10, 0, -4, 0),
                  Theme::Font(selected ? Theme::TextStyle::Strong : Theme::TextStyle::Body), colors.Text,
                  Qt::AlignVCenter);
}

SourceListView::SourceListView(QWidget* parent) : NSOutlineView(parent), dataSource_(new SourceListDataSource(this)) {
    setModel(dataSource_);
    setItemDelegate(new SourceListDelegate(this));
    setIndentation(0);
    // This stops the user from collapsing groups, but `expandAll` still works.
    setItemsExpandable(false);
    setExpandsOnDoubleClick(false);
    setMouseTracking(true);
    // Paint the background of the whole widget instead of the viewport's, so that it also covers the area behind the
    // scroll bar.
    setAutoFillBackground(true);
    viewport()->setAutoFillBackground(false);
    onTheme_ = Theme::Changed.connect([this] { UpdateBackground(); });
    UpdateBackground();
}

void SourceListView::ReloadAndExpandAll() {
    // Qt ignores a model that is already set, so remove it first to make the view read the new
    // items. This also drops the selection.
    setModel(nullptr);
    setModel(dataSource_);
    expandAll();
}

bool SourceListView::IsNarrow() const {
    return viewport()->width() < NarrowWidth;
}

void SourceListView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
    NSOutlineView::selectionChanged(selected, deselected);
    const auto indexes = selectionModel()->selectedIndexes();
    // Nothing is run for an empty selection. This also ends the nested call that `clearSelection`
    // causes below.
    if (indexes.size() != 1)
        return;
    std::exception_ptr failure;
    // `Clicked` runs inside Qt's handling of the selection, which an exception must not pass
    // through.
    try {
        dataSource_->ItemAt(indexes.constFirst())->Clicked();
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure)
        return;
    VL::ReportAppEvent(AppEvent::SectionSwitchFailed, failure, QStringLiteral("Row %1").arg(SelectedRow()));
    // Deselect the section. Otherwise the next click on it would do nothing.
    clearSelection();
}

void SourceListView::UpdateBackground() {
    QPalette sidebarPalette;
    sidebarPalette.setColor(QPalette::Window, Theme::Current().Sidebar);
    setPalette(sidebarPalette);
    // Give the same background to the parent widget, which also contains the buttons below the list.
    if (QWidget* sidebar = parentWidget()) {
        sidebar->setPalette(sidebarPalette);
        sidebar->setAutoFillBackground(true);
    }
}

void SourceListView::resizeEvent(QResizeEvent* event) {
    NSOutlineView::resizeEvent(event);
    // The view keeps the heights it got from sizeHint, so they must be computed again. Rows may
    // move as a result, so bring the current section back into sight.
    scheduleDelayedItemsLayout();
    if (currentIndex().isValid())
        scrollTo(currentIndex());
}

bool SourceListView::viewportEvent(QEvent* event) {
    // A narrow sidebar shows no titles, so the tooltip supplies them. Over a group, an empty area
    // or a wide sidebar, hide a tooltip that may still be showing for another row.
    if (event->type() == QEvent::ToolTip) {
        const auto* helpEvent = static_cast<QHelpEvent*>(event);
        const auto index = indexAt(helpEvent->pos());
        const bool isSection = index.isValid() && index.parent().isValid();
        if (isSection && IsNarrow())
            QToolTip::showText(helpEvent->globalPos(), EscapeToolTip(dataSource_->ItemAt(index)->Title()), viewport());
        else
            QToolTip::hideText();
        return true;
    }
    return NSOutlineView::viewportEvent(event);
}

} // namespace Velmora
