#pragma once

#include "base/Event.h"

#include <QColor>
#include <QFont>

namespace Velmora {

/// How the whole program looks: its colours, its type and its measures. Controls take their look from it by themselves
/// (see ThemeStyle); whatever paints for itself asks here, each time it paints, so that it follows a change.
///
/// The greys are neutral, so that they never tint a photo, and there is one accent colour.
class Theme {
public:
    struct Colors {
        /// Menu bar, toolbar and strips.
        QColor Chrome;
        QColor Sidebar;
        /// Lists, pages and fields.
        QColor Content;
        /// Every other row of a list.
        QColor Stripe;
        /// Menus and pop-ups.
        QColor Raised;

        QColor Button;
        QColor ButtonHover;
        QColor ButtonPressed;
        /// Lies over whatever is beneath it.
        QColor Hover;
        QColor Pressed;

        /// Between areas, and around controls.
        QColor Hairline;
        QColor Border;
        /// Around fields, drop-downs and check boxes, which can't be found without it.
        QColor Outline;

        QColor Text;
        /// Also for the text of locked fields, which people still read.
        QColor Secondary;
        /// Buttons and commands that can't be used now. Too pale for a text that is needed.
        QColor Disabled;

        /// A filled control, and the text on it.
        QColor Accent;
        QColor AccentHover;
        QColor AccentPressed;
        QColor OnAccent;
        /// A text, icon or outline in the accent colour.
        QColor AccentText;
        /// Selected records while their list has the keyboard, and while it has not.
        QColor Selection;
        QColor SelectionInactive;

        QColor Error;
        QColor Warning;
        QColor Success;
        /// The ground of a field whose records differ, and of the account that is open.
        QColor Mixed;
        QColor Active;
    };

    /// The steps of the type scale. A label takes one by its property `textStyle`: "Title".
    enum class TextStyle { Caption, Body, Strong, Heading, Title };

    /// Everything stands on a grid of 4.
    static constexpr int GridUnit = 4;
    static constexpr int ControlHeight = 28;
    static constexpr int RowHeight = 28;
    static constexpr int CornerRadius = 6;
    static constexpr int Spacing = 8;
    static constexpr int Margin = 16;
    static constexpr int DialogMargin = 20;
    /// Left and right of each text in a list and in its header. A list has many columns, so this is less than Spacing.
    static constexpr int CellMargin = 6;

    /// Gives the application its style, font and colours.
    static void Install();

    static bool IsDark();
    static void SetDark(bool dark);

    /// Raised after the colours have changed.
    static Event<> Changed;

    static const Colors& Current();
    static const Colors& GetColors(bool isDark);
    static QFont Font(TextStyle style = TextStyle::Body);
};

} // namespace Velmora
