/*
 * Paints the entries of menus and menu bars. A menu row has fixed columns: a mark area for a check
 * mark or icon, then the label, and at the far end the shortcut text or the chevron of a submenu.
 * All positions are calculated for left-to-right layouts and mirrored within the row where needed.
 * The row's state decides on one main colour, which label, check mark and chevron share.
 * DrawMenuPart chooses the function and passes the style along, because the functions ask it
 * whether to underline shortcut letters.
 */
#include "appkit/ThemePainting.h"
#include "appkit/ThemeStyle.h"

namespace Velmora {

using namespace Painting;

namespace {

// The mark area covers 8 to 24, which leaves a gap of 6 pixels before the text. Rows without a
// mark use the same start, so all labels line up.
constexpr int TextStart = 30;
constexpr int EndMargin = 12;

void DrawMenuItem(const QStyleOptionMenuItem& item, QPainter* painter, const QStyle& style, const QWidget* widget) {
    const auto& colors = Theme::Current();
    // A separator has neither text nor state to show, so it must return before the rest is drawn.
    if (item.menuItemType == QStyleOptionMenuItem::Separator) {
        painter->fillRect(QRect(item.rect.left() + 8, item.rect.center().y(), item.rect.width() - 16, 1),
                          colors.Hairline);
        return;
    }
    const bool enabled = HasState(&item, QStyle::State_Enabled);
    // A disabled item never counts as highlighted. It gets no box when it is selected, and its
    // text keeps the disabled colour.
    const bool highlighted = enabled && HasState(&item, QStyle::State_Selected);
    if (highlighted)
        DrawBox(painter, item.rect, colors.Accent, {}, 4);
    const auto color = !enabled ? colors.Disabled : highlighted ? colors.OnAccent : colors.Text;
    const auto toVisualRect = [&](const QRect& rect) { return QStyle::visualRect(item.direction, item.rect, rect); };

    const QRect markArea = toVisualRect({item.rect.left() + 8, item.rect.top(), 16, item.rect.height()});
    // Check mark and icon share one place, and the check mark wins. A checkable item that isn't
    // checked still shows its icon, if it has one.
    if (item.checkType != QStyleOptionMenuItem::NotCheckable && item.checked)
        DrawCheckMark(painter, markArea, color);
    else if (!item.icon.isNull())
        item.icon.paint(painter, markArea, Qt::AlignCenter, enabled ? QIcon::Normal : QIcon::Disabled);

    painter->setFont(item.font);
    painter->setPen(color);
    // Qt puts label and shortcut into one string with a tab between them: "Open\tCtrl+O" gives
    // "Open" and "Ctrl+O". Without a tab, even for an empty text, the list has exactly one entry,
    // so constFirst() is valid.
    const auto texts = item.text.split('\t');
    const QRect text = toVisualRect(item.rect.adjusted(TextStart, 0, -EndMargin, 0));
    const int mnemonicFlag =
        style.styleHint(QStyle::SH_UnderlineShortcut, &item, widget) ? Qt::TextShowMnemonic : Qt::TextHideMnemonic;
    // Mirroring the rectangle doesn't change the alignment within it. visualAlignment swaps left
    // and right in right-to-left menus, so the label stays next to the mark area and the shortcut
    // at the far end.
    const auto getTextFlags = [&](Qt::Alignment alignment) {
        return int(QStyle::visualAlignment(item.direction, alignment) | Qt::AlignVCenter) | Qt::TextSingleLine;
    };
    painter->drawText(text, getTextFlags(Qt::AlignLeft) | mnemonicFlag, texts.constFirst());
    if (texts.size() > 1) {
        // The shortcut is in the secondary colour only in a normal row. In a highlighted or
        // disabled row it takes the same colour as the label.
        painter->setPen(!enabled || highlighted ? color : colors.Secondary);
        painter->drawText(text, getTextFlags(Qt::AlignRight), texts.at(1));
    }
    // Mirroring moves the chevron's area but doesn't turn the chevron, so its direction is chosen
    // separately. In a row from 0 to 199, the area covers 179 to 194.
    if (item.menuItemType == QStyleOptionMenuItem::SubMenu)
        DrawChevron(painter, toVisualRect({item.rect.right() - 20, item.rect.top(), 16, item.rect.height()}),
                    item.direction == Qt::RightToLeft ? Direction::Left : Direction::Right, color, 7);
}

void DrawMenuBarItem(const QStyleOptionMenuItem& item, QPainter* painter, const QStyle& style, const QWidget* widget) {
    const auto& colors = Theme::Current();
    // The box below is rounded and leaves 2 pixels free at the top and bottom, so the bar's colour
    // has to be there first.
    painter->fillRect(item.rect, colors.Chrome);
    // An item is sunken while its menu is open. This takes precedence over the hover colour if
    // both states are set.
    const bool open = HasState(&item, QStyle::State_Sunken);
    if (open || HasState(&item, QStyle::State_Selected))
        DrawBox(painter, QRectF(item.rect).adjusted(0, 2, 0, -2), open ? colors.Pressed : colors.Hover, {}, 5);
    const int mnemonicFlag =
        style.styleHint(QStyle::SH_UnderlineShortcut, &item, widget) ? Qt::TextShowMnemonic : Qt::TextHideMnemonic;
    painter->setPen(HasState(&item, QStyle::State_Enabled) ? colors.Text : colors.Disabled);
    painter->drawText(item.rect, int(Qt::AlignCenter) | Qt::TextSingleLine | mnemonicFlag, item.text);
}

} // namespace

bool ThemeStyle::DrawMenuPart(ControlElement element, const QStyleOption* option, QPainter* painter,
                              const QWidget* widget) const {
    switch (element) {
    case CE_MenuItem:
        DrawMenuItem(*qstyleoption_cast<const QStyleOptionMenuItem*>(option), painter, *this, widget);
        return true;
    case CE_MenuBarItem:
        DrawMenuBarItem(*qstyleoption_cast<const QStyleOptionMenuItem*>(option), painter, *this, widget);
        return true;
    case CE_MenuBarEmptyArea:
        painter->fillRect(option->rect, Theme::Current().Chrome);
        return true;
    // These areas get no painting of their own. They still return true, because false would mean
    // that the element belongs elsewhere.
    case CE_MenuEmptyArea:
    case CE_MenuHMargin:
    case CE_MenuVMargin:
        return true;
    default:
        return false;
    }
}

} // namespace Velmora
