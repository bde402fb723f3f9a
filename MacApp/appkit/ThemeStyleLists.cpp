/*
 * Paints headers, tabs and the rows of item views. A header is drawn in stages: CE_Header works
 * out the places of background, label and sort arrow, and sends each part back through drawControl
 * or drawPrimitive. Where Qt's own drawing is good enough, as for header labels and rows, the code
 * changes a copy of the option and hands it to QProxyStyle, so the caller's option stays as it
 * was. The result tells the caller whether the element was dealt with here.
 */
#include "appkit/ThemePainting.h"
#include "appkit/ThemeStyle.h"

namespace Velmora {

using namespace Painting;

namespace {

// Later fills lie on top of earlier ones, so the hairlines must come last to stay visible over the
// hover or pressed colour. A pressed section shows the pressed colour even though the mouse is
// also over it.
void DrawHeaderSection(const QStyleOption* option, QPainter* painter) {
    const auto& colors = Theme::Current();
    painter->fillRect(option->rect, colors.Chrome);
    if (HasState(option, QStyle::State_Sunken))
        painter->fillRect(option->rect, colors.Pressed);
    else if (HasState(option, QStyle::State_MouseOver) && HasState(option, QStyle::State_Enabled))
        painter->fillRect(option->rect, colors.Hover);
    // QRect::bottom() is the last row inside the rectangle, so the line stays within the section:
    // with top 0 and height 24 it fills row 23.
    painter->fillRect(QRect(option->rect.left(), option->rect.bottom(), option->rect.width(), 1), colors.Hairline);
    const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option);
    // The line separates neighbouring columns, so the last or only section has none. It leaves 7
    // pixels free above and below: in a section 24 pixels high it is 10 pixels long.
    if (header->orientation == Qt::Horizontal && header->position != QStyleOptionHeader::End
        && header->position != QStyleOptionHeader::OnlyOneSection)
        painter->fillRect(QRect(option->rect.right(), option->rect.top() + 7, 1, option->rect.height() - 14),
                          colors.Hairline);
}

void DrawTab(const QStyleOption* option, QPainter* painter) {
    const auto& colors = Theme::Current();
    // Unlike QRect, QRectF has its bottom() at the true lower edge. The bar of a selected tab from
    // 0 to 30 therefore covers 28 to 30 and ends flush with the tab.
    const QRectF tab = option->rect;
    const bool selected = HasState(option, QStyle::State_Selected);
    if (!selected && HasState(option, QStyle::State_MouseOver) && HasState(option, QStyle::State_Enabled))
        DrawBox(painter, tab.adjusted(2, 3, -2, -4), colors.Hover, {}, 5);
    if (selected)
        DrawBox(painter, QRectF(tab.left() + 10, tab.bottom() - 2, tab.width() - 20, 2), colors.AccentText, {}, 1);
    // The ring has the same inset and radius as the hover box. Only the selected tab gets one,
    // even if the option reports focus for another tab.
    if (HasKeyboardFocus(option) && selected)
        DrawFocusRing(painter, tab.adjusted(2, 3, -2, -4), 5);
}

void DrawTabLabel(const QStyleOptionTab& tab, QPainter* painter) {
    const auto& colors = Theme::Current();
    const bool enabled = HasState(&tab, QStyle::State_Enabled);
    const bool selected = HasState(&tab, QStyle::State_Selected);
    painter->setPen(!enabled ? colors.Disabled : selected ? colors.Text : colors.Secondary);
    QRect text = tab.rect;
    if (!tab.icon.isNull()) {
        // For a tab that starts at 0, the icon covers 12 to 27, and the text area starts at 31.
        // The text is then centred in the rest of the tab, not in the whole tab.
        const QRect icon(tab.rect.left() + 12, tab.rect.top(), 16, tab.rect.height());
        tab.icon.paint(painter, icon, Qt::AlignCenter, enabled ? QIcon::Normal : QIcon::Disabled);
        text.setLeft(icon.right() + 4);
    }
    // TextHideMnemonic removes the ampersand that marks a shortcut letter, but doesn't underline
    // the letter.
    painter->drawText(text, int(Qt::AlignCenter) | Qt::TextSingleLine | Qt::TextHideMnemonic, tab.text);
}

} // namespace

bool ThemeStyle::DrawListPart(ControlElement element, const QStyleOption* option, QPainter* painter,
                              const QWidget* widget) const {
    switch (element) {
    case CE_Header: {
        // Qt would leave so much space around the sort arrow that many columns couldn't show their titles. So calculate
        // the positions here.
        constexpr int ArrowSize = 8;
        // Only this copy gets new rectangles. The original option keeps the whole section, which
        // is needed for the background and as the frame for mirroring.
        auto part = *qstyleoption_cast<const QStyleOptionHeader*>(option);
        const QRect inner = part.rect.adjusted(Theme::CellMargin, Theme::Spacing, -Theme::CellMargin, -Theme::Spacing);
        const bool isSorted = part.sortIndicator != QStyleOptionHeader::None;
        // The positions are calculated for left-to-right layouts. visualRect mirrors them within
        // the section, so that the arrow is at the left in right-to-left layouts.
        const auto setPartRect = [&](const QRect& rect) { part.rect = visualRect(part.direction, option->rect, rect); };
        // The background must be drawn first, because it fills the whole section and would cover
        // the label and the arrow.
        drawControl(CE_HeaderSection, option, painter, widget);
        // Only a sorted column gives up room for the arrow. If inner is 100 pixels wide, the label
        // keeps 92 less half the spacing; in other columns it keeps all 100.
        setPartRect(inner.adjusted(0, 0, isSorted ? -ArrowSize - Theme::Spacing / 2 : 0, 0));
        drawControl(CE_HeaderLabel, &part, painter, widget);
        // Moving the left edge by the width less ArrowSize leaves a strip of 8 pixels at the end:
        // with a width of 100, the edge moves by 92.
        setPartRect(inner.adjusted(inner.width() - ArrowSize, 0, 0, 0));
        if (isSorted)
            drawPrimitive(PE_IndicatorHeaderArrow, &part, painter, widget);
        return true;
    }
    case CE_HeaderSection:
        DrawHeaderSection(option, painter);
        return true;
    // The space beyond the columns gets the same fill and lower line as a section, so the header
    // looks continuous.
    case CE_HeaderEmptyArea:
        painter->fillRect(option->rect, Theme::Current().Chrome);
        painter->fillRect(QRect(option->rect.left(), option->rect.bottom(), option->rect.width(), 1),
                          Theme::Current().Hairline);
        return true;
    case CE_HeaderLabel: {
        auto header = *qstyleoption_cast<const QStyleOptionHeader*>(option);
        header.palette.setColor(QPalette::ButtonText, Theme::Current().Secondary);
        header.state &= ~State_On; // Otherwise the label of a selected column would be bold.
        // Ignore the vertical margins, which would cut off parts of the letters.
        header.rect.adjust(0, -Theme::Spacing, 0, Theme::Spacing);
        // The rectangle grew equally at the top and bottom, so centring keeps the text in the
        // middle of the section. The horizontal alignment remains what the option asked for.
        header.textAlignment = (header.textAlignment & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter;
        // The width is what CE_Header left for the label, so a long title ends in an ellipsis
        // before the space of the sort arrow.
        header.text = header.fontMetrics.elidedText(header.text, Qt::ElideRight, header.rect.width());
        QProxyStyle::drawControl(element, &header, painter, widget);
        return true;
    }
    case CE_TabBarTabShape:
        DrawTab(option, painter);
        return true;
    case CE_TabBarTabLabel:
        DrawTabLabel(*qstyleoption_cast<const QStyleOptionTab*>(option), painter);
        return true;
    case CE_ItemViewItem: {
        // Selected rows have only a slightly different background, so their texts keep their normal colour.
        auto item = *qstyleoption_cast<const QStyleOptionViewItem*>(option);
        item.palette.setColor(QPalette::HighlightedText, item.palette.color(QPalette::Text));
        QProxyStyle::drawControl(element, &item, painter, widget);
        return true;
    }
    default:
        return false;
    }
}

} // namespace Velmora
