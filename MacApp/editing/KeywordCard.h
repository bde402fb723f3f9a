#pragma once

#include "editing/FlowPanelItemVM.h"

#include <QColor>

#include <functional>

namespace Velmora {

/// One line in a box of the keyword pane.
struct KeywordRow {
    enum Kind {
        /// A term of the assets, with its check box.
        AssignedTerm,
        Heading,
        /// What the suggestions were asked for.
        Query,
        /// A term that is offered.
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
    /// None for a row that takes no click.
    std::function<void(Qt::KeyboardModifiers)> onClick = {};
    /// What its close button does.
    std::function<void()> onRemove = {};
    QString removeToolTip = {};

    /// The term's popularity, and the number of bars for it.
    std::optional<std::pair<int, int>> popularity = {};
    /// Transparent for a colour that isn't known.
    std::optional<QColor> swatch = {};
    /// Of an offer. It may have to look at every asset, so it is asked only for rows in sight.
    std::function<TermPresence()> getPresence = {};

    std::optional<bool> checked = false;
    /// A keyword of the user's own is in italics, since not everybody can tell its colour from that of the others.
    bool isOwnKeyword = false;
    /// So many of so many. None where the check box says it all.
    std::optional<std::pair<int, int>> count = {};
};

/// What a box of the keyword pane shows just now, row by row.
struct KeywordCard {
    /// Lies over the panel's ground, light or dark.
    QColor tint = Qt::transparent;
    std::vector<KeywordRow> rows;

    static KeywordCard FromBox(const std::shared_ptr<FlowPanelItem>& box);
};

} // namespace Velmora
