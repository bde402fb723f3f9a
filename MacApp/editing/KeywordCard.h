#pragma once

#include "editing/FlowPanelItemVM.h"

#include <QColor>

#include <functional>

namespace Velmora {

/// One row in a box of the keyword pane. Many rows show a term: an entry of the agency's vocabulary, or a keyword of
/// the user's own.
struct KeywordRow {
    enum Kind {
        /// A term that the selected assets have, with a check box.
        AssignedTerm,
        Heading,
        /// The text for which the program suggests keywords.
        Query,
        /// A term that the user can add with a click.
        OfferedTerm,
        Separator,
        Progress,
        Note,
        Error,
        Button,
    };

    Kind kind;
    QString text = {};
    QString toolTip = {};
    QString icon = {};
    /// Null if a click on the row does nothing.
    std::function<void(Qt::KeyboardModifiers)> onClick = {};
    /// Runs when the user clicks the row's close button. Null if the row has no such button.
    std::function<void()> onRemove = {};
    QString removeToolTip = {};

    /// The term's popularity as a number, and how many bars show it.
    std::optional<std::pair<int, int>> popularity = {};
    /// The colour that this term stands for, or transparent if the colour isn't known.
    std::optional<QColor> swatch = {};
    /// Only for OfferedTerm: returns whether all, some or none of the selected assets have the term already. This may
    /// check every asset, so don't call it for all rows at once.
    std::function<TermPresence()> getPresence = {};

    /// The state of the check box. Empty if only some of the selected assets have the term.
    std::optional<bool> checked = false;
    /// True if the agency's vocabulary doesn't contain this keyword. Its row has another colour and also italics, since
    /// not everybody can see the colour.
    bool isOwnKeyword = false;
    /// How many of the editable assets have the term, and how many editable assets are selected. Empty if the check box
    /// already shows this.
    std::optional<std::pair<int, int>> count = {};
};

/// The current content of a box in the keyword pane.
struct KeywordCard {
    /// The background of the box. This colour is partly transparent, so it fits the light and the dark theme.
    QColor tint = Qt::transparent;
    std::vector<KeywordRow> rows;

    static KeywordCard FromBox(const std::shared_ptr<FlowPanelItem>& box);
};

} // namespace Velmora
