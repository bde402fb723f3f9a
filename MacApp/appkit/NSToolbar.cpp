/*
 * Lays out toolbar buttons that give up their labels when space runs out. Each resize or layout
 * request leads to FitItems, which compares the width that the items need with the width there is
 * and switches single items between icon with text and icon only. The items keep no record of
 * this: their tool button style is the state, and GetWidthWithLabel reads it.
 */
#include "appkit/NSToolbar.h"

#include "appkit/ControlText.h"
#include "appkit/Guard.h"
#include "appkit/NSImage.h"
#include "appkit/ReturnKey.h"
#include "appkit/Theme.h"

#include <QLayout>
#include <QPainter>

namespace Velmora {

NSToolbarItem::NSToolbarItem(QWidget* parent) : QToolButton(parent) {
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    setIconSize({20, 20});
    setFocusPolicy(Qt::TabFocus);
    ConnectCatchingExceptions(this, &QToolButton::clicked, this, [this] { Activated(); });
}

void NSToolbarItem::SetLabel(const QString& label) {
    setText(EscapeAmpersands(label));
    setToolTip(EscapeToolTip(label));
    setAccessibleName(label);
}

void NSToolbarItem::SetImage(const QString& name) {
    setIcon(NSImage::Named(name));
}

void NSToolbarItem::SetLabelVisible(bool visible) {
    setToolButtonStyle(visible && !text().isEmpty() ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonIconOnly);
}

int NSToolbarItem::GetWidthWithLabel() const {
    const int currentWidth = sizeHint().width();
    if (text().isEmpty() || toolButtonStyle() == Qt::ToolButtonTextBesideIcon)
        return currentWidth;
    // The flag measures the text as the button draws it, with "&&" as one ampersand.
    return currentWidth + fontMetrics().size(Qt::TextShowMnemonic, text()).width() + 18;
}

void NSToolbarItem::keyPressEvent(QKeyEvent* event) {
    if (IsReturn(*event))
        click();
    else
        QToolButton::keyPressEvent(event);
}

NSToolbar::NSToolbar(QWidget* parent) : QFrame(parent) {}

void NSToolbar::FitItems() {
    if (!layout())
        return;
    auto items = findChildren<NSToolbarItem*>();
    // After the loop, this is the width that would be missing if all visible items had labels,
    // whichever are hidden now. For example, 360 needed in 300 gives 60. If the longest label
    // takes 50 and the next 40, hiding both leaves -30, and the other labels can stay.
    int excessWidth = layout()->minimumSize().width() - width();
    for (const auto* item : items)
        if (item->isVisibleTo(this))
            excessWidth += item->GetWidthWithLabel() - item->sizeHint().width();
    // Hide the longest labels first, so that most labels stay visible.
    std::ranges::stable_sort(items, std::greater(), [](const NSToolbarItem* item) { return item->text().size(); });
    QSet<QString> groupsWithoutLabels;
    for (auto* item : items) {
        const QString group = item->property("group").toString();
        if (excessWidth > 0 && !group.isEmpty())
            groupsWithoutLabels << group;
        // The excess never grows in this loop, so no item keeps its label before a later one of
        // its group loses it.
        item->SetLabelVisible(excessWidth <= 0 && !groupsWithoutLabels.contains(group));
        if (item->isVisibleTo(this))
            excessWidth -= item->GetWidthWithLabel() - item->sizeHint().width();
    }
}

bool NSToolbar::event(QEvent* event) {
    const bool isDone = QFrame::event(event);
    if (event->type() == QEvent::LayoutRequest)
        FitItems();
    return isDone;
}

void NSToolbar::resizeEvent(QResizeEvent* event) {
    QFrame::resizeEvent(event);
    FitItems();
}

QSize NSToolbar::minimumSizeHint() const {
    // Allow any width. Otherwise the labels would keep the user from making the window narrower.
    return {0, QFrame::minimumSizeHint().height()};
}

void NSToolbar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Theme::Current().Chrome);
    painter.fillRect(QRect(0, height() - 1, width(), 1), Theme::Current().Hairline);
}

} // namespace Velmora
