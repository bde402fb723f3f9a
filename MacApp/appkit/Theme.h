#pragma once

#include "base/Event.h"

#include <QColor>
#include <QFont>

namespace Velmora {

/// The colours, fonts and sizes of the whole program. Qt's controls get them from ThemeStyle. Widgets that paint
/// themselves read them here. They do so each time they paint, because the user can switch between the light and the
/// dark theme.
///
/// All greys are neutral, because coloured ones would distort how users see the colours of their photos.
class Theme {
public:
    struct Colors {
        /// The background of dialogs, the menu bar, the toolbar and status strips.
        QColor Chrome;
        QColor Sidebar;
        /// The background of lists, pages and text fields.
        QColor Content;
        /// The background of every second row in a list.
        QColor Stripe;
        /// The background of menus and tooltips.
        QColor Raised;

        QColor Button;
        QColor ButtonHover;
        QColor ButtonPressed;
        /// Two translucent colours. They are drawn over a control while the mouse is over it or presses it.
        QColor Hover;
        QColor Pressed;

        /// Lines between areas, and around disabled controls.
        QColor Hairline;
        /// The outline of buttons and menus.
        QColor Border;
        /// The outline of text fields, drop-downs and check boxes. It stands out more than Border, because users
        /// couldn't find these controls without it.
        QColor Outline;

        QColor Text;
        /// Less important texts, and texts in locked fields, which users still need to read.
        QColor Secondary;
        /// Disabled buttons and commands. This colour is too pale for texts that users need to read.
        QColor Disabled;

        /// Fills the most important button, checked boxes and the finished part of progress bars.
        QColor Accent;
        QColor AccentHover;
        QColor AccentPressed;
        /// Texts and icons on a background with the accent colour.
        QColor OnAccent;
        /// Texts, icons and outlines that have the accent colour themselves.
        QColor AccentText;
        /// The background of selected rows in the list with the keyboard focus.
        QColor Selection;
        /// The background of selected rows in all other lists.
        QColor SelectionInactive;

        QColor Error;
        QColor Warning;
        QColor Success;
        /// The background of a field that edits several records with different values, and of a MessageBar.
        QColor Mixed;
        /// Where the user chooses an account: the background of the selected account's button.
        QColor Active;
    };

    /// The sizes and weights of the font. In Qt Designer forms, the property `textStyle` of an NSLabel selects one by
    /// its name.
    enum class TextStyle { Caption, Body, Strong, Heading, Title };

    /// In pixels, like all sizes below. Most of them are multiples of this one.
    static constexpr int GridUnit = 4;
    static constexpr int ControlHeight = 28;
    static constexpr int RowHeight = 28;
    static constexpr int CornerRadius = 6;
    static constexpr int Spacing = 8;
    static constexpr int Margin = 16;
    static constexpr int DialogMargin = 20;
    /// The space to the left and right of each text in a list and in its header. It is less than Spacing, because lists
    /// have many columns.
    static constexpr int CellMargin = 6;

    /// Sets the application's style, font and colours.
    static void Install();

    static bool IsDark();
    static void SetDark(bool dark);

    /// Raised after the user has switched between the light and the dark theme.
    static Event<> Changed;

    static const Colors& Current();
    static const Colors& GetColors(bool isDark);
    static QFont Font(TextStyle style = TextStyle::Body);
};

} // namespace Velmora
