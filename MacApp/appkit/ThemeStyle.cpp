/*
 * Gives Qt's controls the look of the theme by answering what Qt asks a style: sizes, hints, the
 * areas of a control's parts, and the drawing itself. These methods handle the elements they know
 * and pass the rest to the Fusion style they wrap. Geometry and drawing belong together, because
 * the drawing helpers count on the sizes that are reported to Qt. The helpers read Theme::Current
 * at each call, so a repaint is enough to show the other theme.
 */
#include "appkit/ThemeStyle.h"

#include "appkit/FileChooserAdjuster.h"
#include "appkit/NSImage.h"
#include "appkit/ThemePainting.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QDateTime>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QSlider>
#include <QSplitterHandle>
#include <QStyleFactory>
#include <QTabBar>
#include <QTextEdit>
#include <QToolButton>

namespace Velmora {

using namespace Painting;

namespace {

// DrawCheckBox, DrawRadioButton and DrawCheckMark use offsets made for this size, so a change here
// needs new offsets there.
constexpr int CheckSize = 16;
constexpr int ScrollBarWidth = 12;
/// If a button with an icon has less space than this for its text, only the icon appears.
constexpr int MinTextWidth = 32;

// Pressing wins over hovering, and a disabled box ignores both. Only Off and NoChange are read, so
// a box with neither flag is drawn as checked.
void DrawCheckBox(const QStyleOption* option, QPainter* painter) {
    const auto& colors = Theme::Current();
    const bool enabled = HasState(option, QStyle::State_Enabled);
    const bool off = HasState(option, QStyle::State_Off);
    const QRect box = option->rect;
    if (off) {
        const auto fill = HasState(option, QStyle::State_Sunken) ? colors.ButtonPressed : colors.Content;
        const auto outline = HasState(option, QStyle::State_MouseOver) ? colors.Secondary : colors.Outline;
        DrawBox(painter, box, enabled ? fill : colors.Chrome, enabled ? outline : colors.Hairline, 4);
    } else {
        const auto fill = HasState(option, QStyle::State_Sunken)      ? colors.AccentPressed
                          : HasState(option, QStyle::State_MouseOver) ? colors.AccentHover
                                                                      : colors.Accent;
        DrawBox(painter, box, enabled ? fill : colors.Disabled, {}, 4);
        const auto markColor = enabled ? colors.OnAccent : colors.Chrome;
        // NoChange is the third, partly checked state. In a box 16 pixels wide at 0, center() is
        // 7, so the bar runs from 4 to 12, and vertically from 7 to 9, which is the exact middle.
        if (HasState(option, QStyle::State_NoChange))
            DrawBox(painter, QRectF(box.center().x() - 3, box.center().y(), 8, 2), markColor, {}, 1);
        else
            DrawCheckMark(painter, box, markColor);
    }
}

void DrawRadioButton(const QStyleOption* option, QPainter* painter) {
    const auto& colors = Theme::Current();
    const bool enabled = HasState(option, QStyle::State_Enabled);
    const bool on = HasState(option, QStyle::State_On);
    const double radius = option->rect.width() / 2.0;
    const auto outline = HasState(option, QStyle::State_MouseOver) ? colors.Secondary : colors.Outline;
    const auto fill = !on ? colors.Content : enabled ? colors.Accent : colors.Disabled;
    DrawBox(painter, option->rect, fill, on ? QColor() : enabled ? outline : colors.Hairline, radius);
    // Five pixels off each side of 16 leave a dot of 6 pixels, and a radius of 3 makes it round.
    if (on)
        DrawBox(painter, QRectF(option->rect).adjusted(5, 5, -5, -5), enabled ? colors.OnAccent : colors.Chrome, {}, 3);
}

bool IsTextArea(const QWidget* widget) {
    return qobject_cast<const QTextEdit*>(widget) || qobject_cast<const QPlainTextEdit*>(widget);
}

// A button has the accent if it is the default button of its dialog or if its widget has the
// dynamic property `accent`. DrawPushButton and the label code in drawControl both ask this, so
// that fill and text colour fit together.
bool IsAccentButton(const QStyleOption* option, const QWidget* widget) {
    const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
    return (button && button->features.testFlag(QStyleOptionButton::DefaultButton))
           || (widget && widget->property("accent").toBool());
}

// Picks one look in a fixed order: flat, accent, `active`, other enabled buttons, disabled. A flat
// button therefore doesn't get the accent fill, and an enabled accent button ignores `active`.
// Flat buttons have no background until they are hovered, pressed or switched on.
void DrawPushButton(const QStyleOption* option, QPainter* painter, const QWidget* widget) {
    const auto& colors = Theme::Current();
    const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
    const bool enabled = HasState(option, QStyle::State_Enabled);
    const bool pressed = HasState(option, QStyle::State_Sunken);
    const bool hovered = HasState(option, QStyle::State_MouseOver);
    const bool on = HasState(option, QStyle::State_On);
    const bool isFlat = button && button->features.testFlag(QStyleOptionButton::Flat);
    const bool isFilled = enabled && !isFlat && IsAccentButton(option, widget);
    if (isFlat) {
        if (enabled && (pressed || hovered || on))
            DrawBox(painter, option->rect, pressed || on ? colors.Pressed : colors.Hover, {});
    } else if (isFilled) {
        DrawBox(painter, option->rect,
                pressed   ? colors.AccentPressed
                : hovered ? colors.AccentHover
                          : colors.Accent,
                {});
    } else if (enabled && widget && widget->property("active").toBool()) {
        DrawBox(painter, option->rect, colors.Active, colors.Success);
    } else if (enabled) {
        DrawBox(painter, option->rect,
                pressed || on ? colors.ButtonPressed
                : hovered     ? colors.ButtonHover
                              : colors.Button,
                colors.Border);
    } else {
        // This colour is translucent, so the outline is visible on each background.
        DrawBox(painter, option->rect, {}, colors.Pressed);
    }
    // On the accent fill, a ring in a similar colour would hardly show, so it is drawn in OnAccent
    // and two pixels further in. The radius shrinks by the same amount to stay parallel to the
    // edge.
    if (HasKeyboardFocus(option) && isFilled)
        DrawFocusRing(painter, QRectF(option->rect).adjusted(2, 2, -2, -2), Theme::CornerRadius - 2, colors.OnAccent);
    else if (HasKeyboardFocus(option))
        DrawFocusRing(painter, option->rect);
}

/// Returns the area of a group box's title, which is inside the box and aligned with its content.
QRect GetGroupTitleRect(const QStyleOption* option) {
    // The title starts 16 pixels from the sides and 12 from the top. subControlRect uses the same
    // rectangle to place the content.
    const QRect inner = option->rect.adjusted(Theme::Margin, 3 * Theme::GridUnit, -Theme::Margin, 0);
    return {inner.topLeft(), QSize(inner.width(), option->fontMetrics.height())};
}

void DrawGroupBox(const QStyleOptionGroupBox* option, QPainter* painter) {
    DrawBox(painter, option->rect, Theme::Current().Hover, {}, 8);
    painter->save();
    painter->setFont(Theme::Font(Theme::TextStyle::Strong));
    painter->setPen(Theme::Current().Text);
    painter->drawText(GetGroupTitleRect(option), Qt::AlignVCenter | Qt::TextHideMnemonic, option->text);
    painter->restore();
}

void DrawToolButton(const QStyleOption* option, QPainter* painter) {
    const auto& colors = Theme::Current();
    // A tool button that is switched on looks like a pressed one, and both win over hovering.
    const bool held = HasState(option, QStyle::State_Sunken) || HasState(option, QStyle::State_On);
    if (HasState(option, QStyle::State_Enabled) && (held || HasState(option, QStyle::State_MouseOver)))
        DrawBox(painter, option->rect, held ? colors.Pressed : colors.Hover, {});
}

} // namespace

// QProxyStyle takes ownership of the Fusion style, which answers for what this class leaves to it.
ThemeStyle::ThemeStyle() : QProxyStyle(QStyleFactory::create(QStringLiteral("Fusion"))) {}

void ThemeStyle::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    // Turning the mouse wheel must not move the keyboard focus.
    if (widget->focusPolicy() == Qt::WheelFocus)
        widget->setFocusPolicy(Qt::StrongFocus);
    // Without WA_Hover, Qt doesn't repaint these controls when the mouse enters or leaves, so the
    // colours for State_MouseOver wouldn't appear in time.
    if (qobject_cast<QAbstractButton*>(widget) || qobject_cast<QComboBox*>(widget) || qobject_cast<QScrollBar*>(widget)
        || qobject_cast<QSlider*>(widget) || qobject_cast<QTabBar*>(widget) || qobject_cast<QHeaderView*>(widget)
        || qobject_cast<QAbstractSpinBox*>(widget) || qobject_cast<QSplitterHandle*>(widget))
        widget->setAttribute(Qt::WA_Hover);
    if (qobject_cast<QFileDialog*>(widget))
        widget->installEventFilter(new FileChooserAdjuster(widget));
}

int ThemeStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
    // qobject_cast accepts null, so a call without a widget gets 2. Lists and other scroll areas
    // get 1, the width of the line that drawPrimitive draws for PE_Frame.
    case PM_DefaultFrameWidth:
        // A text area needs space for its round corners.
        return IsTextArea(widget) ? 3 : qobject_cast<const QAbstractScrollArea*>(widget) ? 1 : 2;
    case PM_ButtonIconSize:
    case PM_SmallIconSize:
    case PM_ListViewIconSize:
    case PM_TabBarIconSize:
        return 16;
    case PM_ToolBarIconSize:
    case PM_LargeIconSize:
        return 20;
    case PM_MessageBoxIconSize:
        return 40;
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
        return CheckSize;
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing:
        return Theme::Spacing;
    // Without a shift, the label of a pressed button stays where it is.
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical:
    case PM_MenuBarPanelWidth:
    case PM_ToolBarFrameWidth:
    case PM_ToolBarItemMargin:
    case PM_MenuBarVMargin:
    case PM_TabBarTabShiftVertical:
    case PM_TabBarBaseOverlap:
    case PM_ScrollView_ScrollBarSpacing:
        return 0;
    case PM_ToolBarItemSpacing:
    case PM_MenuBarItemSpacing:
        return 2;
    case PM_MenuBarHMargin:
    case PM_MenuVMargin:
    case PM_MenuHMargin:
        return Theme::GridUnit;
    case PM_MenuPanelWidth:
    case PM_SplitterWidth:
    case PM_TextCursorWidth:
        return 1;
    case PM_ToolTipLabelFrameWidth:
        return 6;
    case PM_ScrollBarExtent:
        return ScrollBarWidth;
    // subControlRect reads this back as the shortest slider it allows.
    case PM_ScrollBarSliderMin:
        return 32;
    case PM_SliderThickness:
    case PM_SliderControlThickness:
    case PM_SliderLength:
        return 18;
    case PM_LayoutLeftMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutBottomMargin:
        // A dialog gets 20 pixels around its content. A layout inside another widget gets 16, and
        // so does a call without a widget.
        return widget && widget->isWindow() ? Theme::DialogMargin : Theme::Margin;
    case PM_LayoutHorizontalSpacing:
    case PM_LayoutVerticalSpacing:
        return Theme::Spacing;
    case PM_HeaderMargin:
        return Theme::Spacing;
    case PM_HeaderMarkSize:
        return 8;
    case PM_FocusFrameHMargin:
        return Theme::Spacing;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int ThemeStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                          QStyleHintReturn* returned) const {
    switch (hint) {
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_EtchDisabledText:
    case SH_MessageBox_CenterButtons:
    case SH_ComboBox_Popup:
    // The mouse wheel doesn't change drop-downs and tabs. Otherwise scrolling a form would change those that pass under
    // the pointer.
    case SH_ComboBox_AllowWheelScrolling:
    case SH_TabBar_AllowWheelScrolling:
        return 0;
    // Shortcut letters are underlined only while Alt is down. The state of the key is queried
    // afresh, because Qt also asks for this hint outside of key events.
    case SH_UnderlineShortcut:
        return QGuiApplication::queryKeyboardModifiers().testFlag(Qt::AltModifier);
    // Long menus scroll. Otherwise Qt would split a long menu into several columns, which may be wider than a small
    // screen.
    case SH_Menu_Scrollable:
    case SH_ItemView_ShowDecorationSelected:
    case SH_ScrollBar_MiddleClickAbsolutePosition:
    case SH_ScrollBar_LeftClickAbsolutePosition:
    case SH_Slider_SnapToValue:
        return 1;
    // The value is a set of mouse buttons, not a yes or no: a left click moves the slider straight
    // to that place.
    case SH_Slider_AbsoluteSetButtons:
        return Qt::LeftButton;
    case SH_Table_GridLineColor:
        // A hint is an int, so the colour travels as its ARGB bits. An opaque colour gives a
        // negative number, which is the right colour again once it is read as unsigned.
        return int(Theme::Current().Hairline.rgba());
    case SH_ToolTip_WakeUpDelay:
        return 500;
    default:
        return QProxyStyle::styleHint(hint, option, widget, returned);
    }
}

// Push buttons, text fields, drop-downs and spin boxes share the least height ControlHeight, so
// they line up in a row. A larger font still makes them grow, because std::max takes the larger
// value.
QSize ThemeStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                   const QWidget* widget) const {
    switch (type) {
    case CT_PushButton: {
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        // A button without text is 28 pixels wide. With text, 28 pixels are added to the contents,
        // and the result is at least 72: contents of 40 give 72, contents of 60 give 88.
        const bool iconOnly = button && button->text.isEmpty();
        const int width = iconOnly ? Theme::ControlHeight : std::max(contents.width() + 28, 72);
        return {width, std::max(contents.height() + 8, Theme::ControlHeight)};
    }
    case CT_ToolButton: {
        const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
        const bool hasLabel = button && button->toolButtonStyle == Qt::ToolButtonTextBesideIcon;
        // The 6 extra pixels leave room for the space that drawControl puts between icon and text.
        return contents + QSize(hasLabel ? 18 : 12, 8);
    }
    case CT_LineEdit:
    case CT_ComboBox:
    case CT_SpinBox: {
        // For a text field, the 8 extra pixels are the 4 that subElementRect takes from each side
        // of its contents.
        const auto size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        return {size.width() + 8, std::max(size.height(), Theme::ControlHeight)};
    }
    case CT_MenuBarItem:
        return {contents.width() + 18, std::max(contents.height() + 6, 26)};
    case CT_MenuItem: {
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (item && item->menuItemType == QStyleOptionMenuItem::Separator)
            return {contents.width(), 9};
        // Qt joins a command and its shortcut with a tab. Contents of 100 give 148 without a
        // shortcut and 172 with one.
        const bool hasShortcut = item && item->text.contains('\t');
        return {contents.width() + 48 + (hasShortcut ? 24 : 0), std::max(contents.height() + 6, 26)};
    }
    case CT_TabBarTab:
        return {contents.width() + 8, std::max(contents.height(), 32)};
    case CT_HeaderSection:
        return {contents.width(), Theme::RowHeight};
    case CT_ItemViewItem: {
        const auto size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        return {size.width(), std::max(size.height(), Theme::RowHeight)};
    }
    default:
        return QProxyStyle::sizeFromContents(type, option, contents, widget);
    }
}

QRect ThemeStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const {
    switch (element) {
    case SE_LineEditContents:
        return QProxyStyle::subElementRect(element, option, widget).adjusted(4, 0, -4, 0);
    case SE_CheckBoxFocusRect:
    case SE_RadioButtonFocusRect:
        return option->rect;
    default:
        return QProxyStyle::subElementRect(element, option, widget);
    }
}

QRect ThemeStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                 const QWidget* widget) const {
    // The content area starts 6 pixels above the end of the title, because a layout in the box
    // adds its own top margin. With a title 16 pixels high in a box at 0, the title ends at 27 and
    // the area starts at 21, so a margin of 16 puts the first control at 37. Without a title, the
    // content gets the whole box.
    if (const auto* box = qstyleoption_cast<const QStyleOptionGroupBox*>(option); box && part == SC_GroupBoxContents)
        return box->text.isEmpty()
                   ? box->rect
                   : box->rect.adjusted(0, GetGroupTitleRect(box).bottom() - 3 * Theme::GridUnit / 2, 0, 0);
    if (control == CC_ComboBox) {
        const QRect all = option->rect;
        const int arrow = 24;
        // right() is the last pixel inside, hence the + 1: in a box 100 pixels wide at 0, the
        // arrow takes pixels 76 to 99. visualRect mirrors the area for right-to-left languages.
        if (part == SC_ComboBoxArrow)
            return visualRect(option->direction, all, {all.right() - arrow + 1, all.top(), arrow, all.height()});
        if (part == SC_ComboBoxEditField) {
            // In an editable drop-down, the text field has its own margin, so leave less space here.
            const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option);
            return visualRect(option->direction, all, all.adjusted(combo && combo->editable ? 3 : 8, 2, -arrow, -2));
        }
    }
    if (control == CC_ScrollBar) {
        const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
        // Empty areas for the line buttons: the scroll bar has no arrows, and its groove covers
        // the full length.
        if (part == SC_ScrollBarAddLine || part == SC_ScrollBarSubLine)
            return {};
        const bool isHorizontal = slider->orientation == Qt::Horizontal;
        const int length = isHorizontal ? option->rect.width() : option->rect.height();
        const int range = slider->maximum - slider->minimum;
        int size = length;
        // The slider takes the same share of the bar as one page takes of the whole content. With
        // a length of 200, a range of 300 and a page of 100, it gets 100 * 200 / 400 = 50 pixels.
        // The product is computed in 64 bits, because it could overflow an int with long lists.
        // Without a range, the slider fills the bar.
        if (range > 0) {
            size = int(qint64(slider->pageStep) * length / std::max<qint64>(qint64(range) + slider->pageStep, 1));
            // The inner std::min keeps the lower limit from exceeding the upper one, which
            // std::clamp requires. In a bar only 20 pixels long, the slider is 20 long, not 32.
            size = std::clamp(size, std::min(length, pixelMetric(PM_ScrollBarSliderMin, option, widget)), length);
        }
        // The slider can travel over length - size pixels. In the example above, position 150 of
        // 300 gives 75 of 150, so the slider lies from 75 to 125 and the page areas fill the rest.
        const int start = sliderPositionFromValue(slider->minimum, slider->maximum, slider->sliderPosition,
                                                  length - size, slider->upsideDown);
        // Offsets count along the bar in either orientation. Mirroring changes only horizontal
        // bars, because the parts of a vertical one fill its full width.
        const auto makeRect = [&](int from, int extent) {
            const QRect rect =
                isHorizontal ? QRect(option->rect.left() + from, option->rect.top(), extent, option->rect.height())
                             : QRect(option->rect.left(), option->rect.top() + from, option->rect.width(), extent);
            return visualRect(option->direction, option->rect, rect);
        };
        switch (part) {
        case SC_ScrollBarGroove:
            return option->rect;
        case SC_ScrollBarSlider:
            return makeRect(start, size);
        case SC_ScrollBarSubPage:
            return makeRect(0, start);
        case SC_ScrollBarAddPage:
            return makeRect(start + size, length - start - size);
        default:
            return {};
        }
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

QIcon ThemeStyle::standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const {
    switch (icon) {
    case SP_LineEditClearButton:
        return NSImage::Named(QStringLiteral("Clear"));
    case SP_TitleBarCloseButton:
    case SP_DockWidgetCloseButton:
        return NSImage::Named(QStringLiteral("Close"));
    case SP_ToolBarHorizontalExtensionButton:
        return NSImage::Named(QStringLiteral("More"));
    default:
        return QProxyStyle::standardIcon(icon, option, widget);
    }
}

void ThemeStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                               const QWidget* widget) const {
    const auto& colors = Theme::Current();
    switch (element) {
    case PE_PanelButtonCommand:
        DrawPushButton(option, painter, widget);
        return;
    case PE_PanelButtonTool:
        DrawToolButton(option, painter);
        return;
    // Nothing is drawn for these. Without the cases, Fusion would add its own frames and
    // backgrounds.
    case PE_FrameDefaultButton:
    case PE_PanelMenuBar:
    case PE_PanelStatusBar:
    case PE_FrameStatusBarItem:
    case PE_FrameButtonTool:
    case PE_FrameTabBarBase:
    case PE_PanelScrollAreaCorner:
        return;
    case PE_FrameFocusRect:
        // DrawPushButton has already drawn the focus frame of push buttons.
        if (!HasState(option, State_KeyboardFocusChange) || qobject_cast<const QPushButton*>(widget))
            return;
        // Qt passes a smaller rectangle for the focus frame of a tool button, so use the widget's
        // own.
        if (qobject_cast<const QToolButton*>(widget))
            DrawFocusRing(painter, widget->rect());
        else
            DrawFocusRing(painter, option->rect, 4);
        return;
    case PE_PanelLineEdit:
        // A field without a frame, such as the one inside an editable drop-down, draws nothing
        // here. The background comes from the palette, so a widget with its own Base colour keeps
        // it.
        if (const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option); frame && frame->lineWidth > 0)
            DrawFieldFrame(option, painter, option->palette.color(QPalette::Base));
        return;
    // PE_PanelLineEdit has already drawn the frame together with the background.
    case PE_FrameLineEdit:
        return;
    case PE_Frame:
        // Only text areas have the frame of a field. Lists and other scroll areas have a thin line or no frame.
        if (IsTextArea(widget)) {
            // The option is const, so a copy carries the changed flag. A read-only text area is
            // drawn like a disabled one, but its State_HasFocus stays, which DrawFieldFrame needs
            // for the focus frame.
            QStyleOption field = *option;
            field.state.setFlag(State_Enabled,
                                HasState(option, State_Enabled) && !widget->property("readOnly").toBool());
            DrawFieldFrame(&field, painter, option->palette.color(QPalette::Base));
        } else if (const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
                   frame && frame->lineWidth > 0)
            DrawBox(painter, option->rect, {}, colors.Hairline, 0);
        return;
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck:
        DrawCheckBox(option, painter);
        return;
    case PE_IndicatorRadioButton:
        DrawRadioButton(option, painter);
        return;
    case PE_PanelMenu:
    case PE_PanelTipLabel:
        // Background and outline are drawn together here, which is why PE_FrameMenu below draws
        // nothing.
        painter->fillRect(option->rect, colors.Raised);
        DrawBox(painter, option->rect, {}, colors.Border, 0);
        return;
    case PE_FrameMenu:
        return;
    case PE_IndicatorArrowDown:
        DrawChevron(painter, option->rect, Direction::Down, option->palette.color(QPalette::ButtonText));
        return;
    case PE_IndicatorArrowUp:
        DrawChevron(painter, option->rect, Direction::Up, option->palette.color(QPalette::ButtonText));
        return;
    case PE_IndicatorArrowRight:
        DrawChevron(painter, option->rect, Direction::Right, option->palette.color(QPalette::ButtonText));
        return;
    case PE_IndicatorArrowLeft:
        DrawChevron(painter, option->rect, Direction::Left, option->palette.color(QPalette::ButtonText));
        return;
    case PE_IndicatorBranch:
        // Only rows with children get an arrow, and no lines connect the rows.
        if (HasState(option, State_Children))
            DrawChevron(painter, option->rect, HasState(option, State_Open) ? Direction::Down : Direction::Right,
                        colors.Secondary, 7);
        return;
    case PE_IndicatorHeaderArrow:
        if (const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option);
            header && header->sortIndicator != QStyleOptionHeader::None) {
            // Centre the arrow vertically. Qt would draw it higher than the text beside it.
            QRect arrowArea = option->rect;
            if (widget)
                arrowArea.moveCenter({arrowArea.center().x(), widget->height() / 2});
            // In Qt, SortDown stands for ascending order. So the arrow points up for ascending and
            // down for descending order.
            DrawChevron(painter, arrowArea,
                        header->sortIndicator == QStyleOptionHeader::SortUp ? Direction::Down : Direction::Up,
                        colors.Secondary, 7);
        }
        return;
    case PE_PanelItemViewRow:
        if (const auto* row = qstyleoption_cast<const QStyleOptionViewItem*>(option);
            row && row->features.testFlag(QStyleOptionViewItem::Alternate))
            painter->fillRect(option->rect, colors.Stripe);
        return;
    case PE_PanelItemViewItem: {
        const auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option);
        // The layers go from bottom to top: the item's own background, then selection or hover.
        // The selection hides that background, while Hover is translucent and lets it show
        // through.
        if (item && item->backgroundBrush.style() != Qt::NoBrush)
            painter->fillRect(option->rect, item->backgroundBrush);
        // An item view clears State_Active while it lacks the focus, so SelectionInactive marks
        // the selections in the other lists.
        if (HasState(option, State_Selected))
            painter->fillRect(option->rect,
                              HasState(option, State_Active) ? colors.Selection : colors.SelectionInactive);
        else if (HasState(option, State_MouseOver) && HasState(option, State_Enabled))
            painter->fillRect(option->rect, colors.Hover);
        return;
    }
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void ThemeStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                             const QWidget* widget) const {
    // Menus and lists get the first look at each element. Once one of the two returns true, the
    // element counts as drawn and the switch is skipped.
    if (DrawMenuPart(element, option, painter, widget) || DrawListPart(element, option, painter, widget))
        return;
    const auto& colors = Theme::Current();
    switch (element) {
    case CE_PushButtonBevel:
        drawPrimitive(PE_PanelButtonCommand, option, painter, widget);
        return;
    case CE_PushButtonLabel:
        if (const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option)) {
            auto label = *button;
            // This must stay the same test as isFilled in DrawPushButton. Otherwise white text
            // could land on a pale button.
            if (HasState(option, State_Enabled) && IsAccentButton(option, widget)
                && !button->features.testFlag(QStyleOptionButton::Flat))
                label.palette.setColor(QPalette::ButtonText, colors.OnAccent);
            // If the text is too long, cut off its end. Qt would cut off both ends.
            const int maxTextWidth =
                label.rect.width() - (label.icon.isNull() ? 0 : label.iconSize.width() + Theme::Spacing);
            // In a label 60 pixels wide, an icon of 16 and the spacing leave 36 for the text,
            // enough to shorten it. At 50 they leave 26, less than MinTextWidth, so a text that
            // doesn't fit is dropped and the icon stands alone.
            if (label.fontMetrics.size(Qt::TextShowMnemonic, label.text).width() > maxTextWidth)
                label.text =
                    !label.icon.isNull() && maxTextWidth < MinTextWidth
                        ? QString()
                        : label.fontMetrics.elidedText(label.text, Qt::ElideRight, maxTextWidth, Qt::TextShowMnemonic);
            // Add a space between icon and text, because Qt leaves only two pixels.
            if (!label.icon.isNull() && !label.text.isEmpty())
                label.text.prepend(QChar::Nbsp);
            QProxyStyle::drawControl(element, &label, painter, widget);
        }
        return;
    case CE_ComboBoxLabel:
        if (const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option)) {
            auto label = *combo;
            // In a drop-down 100 pixels wide that isn't editable, the field has 100 - 8 - 24 = 68
            // pixels, so the text gets at most 64.
            const int maxTextWidth = subControlRect(CC_ComboBox, combo, SC_ComboBoxEditField, widget).width() - 4;
            // Secondary instead of Disabled, because users still need to read the choice in a
            // locked drop-down.
            if (!HasState(option, State_Enabled))
                label.palette.setColor(QPalette::ButtonText, colors.Secondary);
            label.currentText = combo->fontMetrics.elidedText(combo->currentText, Qt::ElideRight, maxTextWidth);
            QProxyStyle::drawControl(element, &label, painter, widget);
        }
        return;
    case CE_ToolButtonLabel:
        if (const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option)) {
            auto label = *button;
            if (label.toolButtonStyle == Qt::ToolButtonTextBesideIcon)
                label.text.prepend(QChar::Nbsp);
            QProxyStyle::drawControl(element, &label, painter, widget);
        }
        return;
    case CE_ToolBar:
        return;
    case CE_Splitter:
        painter->fillRect(option->rect, colors.Hairline);
        return;
    case CE_ShapedFrame:
        if (const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option)) {
            // Separator lines stay one pixel thick however large their rectangle is. Other shapes
            // go on to PE_Frame, where text areas get the frame of a field.
            if (frame->frameShape == QFrame::HLine)
                painter->fillRect(QRect(option->rect.left(), option->rect.center().y(), option->rect.width(), 1),
                                  colors.Hairline);
            else if (frame->frameShape == QFrame::VLine)
                painter->fillRect(QRect(option->rect.center().x(), option->rect.top(), 1, option->rect.height()),
                                  colors.Hairline);
            else if (frame->frameShape != QFrame::NoFrame)
                drawPrimitive(PE_Frame, option, painter, widget);
        }
        return;
    case CE_ProgressBarGroove:
        // The bar is 5 pixels thick, and a radius of half of that makes its ends round.
        // CE_ProgressBarContents must use the same figures to lie exactly on the groove.
        DrawBox(painter, QRectF(option->rect.left(), option->rect.center().y() - 2, option->rect.width(), 5),
                colors.Pressed, {}, 2.5);
        return;
    case CE_ProgressBarLabel:
        return;
    case CE_ProgressBarContents:
        if (const auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option)) {
            QRectF filledPart(bar->rect.left(), bar->rect.center().y() - 2, bar->rect.width(), 5);
            if (bar->maximum > bar->minimum) {
                // In a bar of 200 pixels with a range of 0 to 100, a progress of 30 gives a width
                // of 60. The product is a double, so small steps aren't rounded away.
                filledPart.setWidth(filledPart.width() * (bar->progress - bar->minimum)
                                    / (bar->maximum - bar->minimum));
            } else {
                // Without a range, the amount of work is unknown, and a piece of the bar moves to
                // and fro. Its place follows from the clock alone, so nothing is stored between
                // repaints. One round takes 1.6 seconds.
                const double phase = double(QDateTime::currentMSecsSinceEpoch() % 1600) / 1600;
                const double width = filledPart.width() * 0.3;
                // The cosine slows the piece down at both ends. In a bar of 200 pixels it is 60
                // wide and starts at 0 after 0 ms, at 70 after 400 ms and at 140, the right end,
                // after 800 ms. Then it returns.
                filledPart =
                    QRectF(filledPart.left() + (filledPart.width() - width) * (0.5 - 0.5 * std::cos(phase * 2 * M_PI)),
                           filledPart.top(), width, filledPart.height());
            }
            // After a reset, QProgressBar reports a progress below the minimum, which gives a
            // negative width. Nothing is drawn then, nor at the very start.
            if (filledPart.width() >= 1)
                DrawBox(painter, filledPart, colors.Accent, {}, 2.5);
        }
        return;
    default:
        QProxyStyle::drawControl(element, option, painter, widget);
    }
}

void ThemeStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                    const QWidget* widget) const {
    switch (control) {
    case CC_ComboBox:
        DrawComboBox(option, painter, widget);
        return;
    case CC_GroupBox:
        // The cast relies on the rule that CC_GroupBox comes with a QStyleOptionGroupBox. Code
        // that calls this method itself must keep to it.
        DrawGroupBox(static_cast<const QStyleOptionGroupBox*>(option), painter);
        return;
    case CC_ScrollBar:
        DrawScrollBar(option, painter, widget);
        return;
    case CC_Slider:
        DrawSlider(option, painter, widget);
        return;
    case CC_SpinBox:
        DrawSpinBox(option, painter, widget);
        return;
    default:
        QProxyStyle::drawComplexControl(control, option, painter, widget);
    }
}

} // namespace Velmora
