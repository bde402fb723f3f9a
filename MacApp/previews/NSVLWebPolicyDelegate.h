#pragma once

#include "base/Event.h"

#include <QString>

namespace Velmora {

/// Handles clicks on the links of a page. The web view itself never follows a link.
class NSVLWebPolicyDelegate {
public:
    /// The user clicked a link that runs a command. The text has the form "command:argument".
    Event<QString> ActionClicked;

    /// Runs the link's command, or opens its web address or file outside the program. `link` is the link's `href`, and
    /// `page` is the HTML of the page. A file is opened only if this HTML links to it.
    void DecidePolicyForNavigation(const QString& link, const QString& page) const;
};

} // namespace Velmora
