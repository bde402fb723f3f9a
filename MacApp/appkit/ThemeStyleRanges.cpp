/*
 * Paints the controls that consist of several parts: combo boxes, scroll bars, sliders and spin
 * boxes. Each function reads the control's values from the option, asks subControlRect where the
 * parts are, and paints from back to front, so that arrows and knobs end up on top. Hover, press
 * and focus come from the option alone, and nothing is remembered between calls. Combo boxes with
 * an editable text share their frame with spin boxes, while the others look like buttons.
 */
#include "appkit/ThemePainting.h"
#include "appkit/ThemeStyle.h"

#include <QStyleOption>

namespace Velmora {

using namespace Painting;

void ThemeStyle::DrawComboBox(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const {
    const auto& colors = Theme::Current();
    const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option);
    const QRect arrow = subControlRect(CC_ComboBox, option, SC_ComboBoxArrow, widget);
    const bool enabled = HasState(option, State_Enabled);
    if (combo->editable) {
        DrawFieldFrame(option, painter, option->palette.color(QPalette::Base));
    } else {
        // Qt sets State_On while the list of the combo box is open, so the box looks pressed for
        // all that time and not just during the click.
        const bool pressed = HasState(option, State_Sunken) || HasState(option, State_On);
        // If the drop-down has a special background colour, keep it even under the mouse. For example, it shows that
        // the edited records have different values.
        const QColor normalFill = option->palette.color(QPalette::Button);
        // The order matters: pressing changes even a special background, but hovering only the
        // theme's normal button colour. A disabled box uses none of these fills.
        const auto fill = pressed                                                            ? colors.ButtonPressed
                          : HasState(option, State_MouseOver) && normalFill == colors.Button ? colors.ButtonHover
                                                                                             : normalFill;
        DrawBox(painter, option->rect, enabled ? fill : colors.Chrome, enabled ? colors.Outline : colors.Hairline);
        if (HasKeyboardFocus(option))
            DrawFocusRing(painter, option->rect);
    }
    // The option lists the parts to draw, so a combo box can be painted without its arrow.
    if (option->subControls.testFlag(SC_ComboBoxArrow))
        DrawChevron(painter, arrow, Direction::Down, enabled ? colors.Secondary : colors.Disabled);
}

void ThemeStyle::DrawScrollBar(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const {
    const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
    // If everything fits, the range is empty, for example 0 to 0, and no bar appears at all.
    if (slider->maximum <= slider->minimum)
        return;
    const bool isHovered = HasState(option, State_MouseOver) || slider->activeSubControls.testFlag(SC_ScrollBarSlider);
    // The bar gets thicker under the mouse: in an area 12 pixels wide it grows from 5 to 8 pixels.
    // The margin applies across the bar, while the gap at its two ends is always 2.
    const double margin = isHovered ? 2 : 3.5;
    const QRectF rect = subControlRect(CC_ScrollBar, option, SC_ScrollBarSlider, widget);
    const auto bar = slider->orientation == Qt::Horizontal ? rect.adjusted(2, margin, -2, -margin)
                                                           : rect.adjusted(margin, 2, -margin, -2);
    // The bar is a translucent form of the text colour, so it follows the theme and lets the
    // contents show through. It gets stronger from idle to hovered to pressed.
    auto color = Theme::Current().Text;
    color.setAlphaF(HasState(option, State_Sunken) ? 0.55F : isHovered ? 0.42F : 0.28F);
    // Half of the shorter side as radius makes the ends round in both orientations.
    DrawBox(painter, bar, color, {}, std::min(bar.width(), bar.height()) / 2);
}

void ThemeStyle::DrawSlider(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const {
    const auto& colors = Theme::Current();
    const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
    const QRectF handle = subControlRect(CC_Slider, option, SC_SliderHandle, widget);
    const bool isHorizontal = slider->orientation == Qt::Horizontal;
    const bool enabled = HasState(option, State_Enabled);
    const QRectF all = option->rect;
    // The groove is 4 pixels thick and centred on the handle, not on the widget, so the knob
    // always sits on it. In a horizontal slider from 0 to 200, it runs from 4 to 196.
    const QRectF groove = isHorizontal ? QRectF(all.left() + 4, handle.center().y() - 2, all.width() - 8, 4)
                                       : QRectF(handle.center().x() - 2, all.top() + 4, 4, all.height() - 8);
    DrawBox(painter, groove, colors.Pressed, {}, 2);
    // The coloured part ends at the handle's centre, where the knob drawn later hides its edge. It
    // starts at the left, or at the bottom in a vertical slider, because only the top edge moves
    // there. With a groove from 4 to 196 and the handle's centre at 50, it covers 4 to 50.
    auto filledPart = groove;
    if (isHorizontal)
        filledPart.setRight(handle.center().x());
    else
        filledPart.setTop(handle.center().y());
    DrawBox(painter, filledPart, enabled ? colors.Accent : colors.Disabled, {}, 2);
    const double size = 16;
    // The knob takes only its centre from the handle's rectangle. Its size is fixed, whatever size
    // subControlRect returns.
    const QRectF knob(handle.center().x() - size / 2, handle.center().y() - size / 2, size, size);
    const auto fill = HasState(option, State_Sunken) ? colors.ButtonPressed : colors.Button;
    DrawBox(painter, knob, enabled ? fill : colors.Chrome, enabled ? colors.Secondary : colors.Hairline, size / 2);
    if (HasKeyboardFocus(option))
        DrawFocusRing(painter, knob.adjusted(-1, -1, 1, 1), size / 2 + 1);
}

void ThemeStyle::DrawSpinBox(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const {
    const auto& colors = Theme::Current();
    const auto* box = qstyleoption_cast<const QStyleOptionSpinBox*>(option);
    DrawFieldFrame(option, painter, option->palette.color(QPalette::Base));
    const auto drawStepButton = [&](SubControl part, QAbstractSpinBox::StepEnabledFlag stepFlag, Direction direction) {
        const QRect rect = subControlRect(CC_SpinBox, option, part, widget);
        // An arrow is active only if the box is enabled and allows a step in that direction. At a
        // limit where the box doesn't allow the step up, for example, only the upper arrow turns
        // pale.
        const bool canStep = box->stepEnabled.testFlag(stepFlag) && HasState(option, State_Enabled);
        // activeSubControls names the part under the mouse, so just that button gets the hover
        // colour and not its neighbour.
        if (canStep && box->activeSubControls == part && HasState(option, State_MouseOver))
            DrawBox(painter, QRectF(rect).adjusted(1, 1, -2, -1), colors.Hover, {}, 3);
        DrawChevron(painter, rect, direction, canStep ? colors.Secondary : colors.Disabled, 6);
    };
    drawStepButton(SC_SpinBoxUp, QAbstractSpinBox::StepUpEnabled, Direction::Up);
    drawStepButton(SC_SpinBoxDown, QAbstractSpinBox::StepDownEnabled, Direction::Down);
}

} // namespace Velmora
