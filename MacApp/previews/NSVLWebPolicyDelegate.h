#pragma once

#include "base/Event.h"

#include <QString>

namespace Velmora {

/// Decides what a click on a link of a page does. The page itself always stays.
class NSVLWebPolicyDelegate {
public:
    /// The command of an action link, with its argument behind a colon.
    Event<QString> ActionClicked;

    /// The link as it stands in the page. Web addresses go to the browser, and files to their programs, but only those
    /// that the page offers.
    void DecidePolicyForNavigation(const QString& link, const QString& page) const;
};

} // namespace Velmora
