#pragma once

#include "backend/UIEvent.h"
#include "viewmodels/UISection.h"

#include <QString>

#include <memory>
#include <span>

namespace Velmora {

class NSVLViewController;

/// All that the main window knows about a section.
struct Section {
    UISection id;
    /// The sidebar's group that it stands in, and its own title.
    int groupTitleID;
    int titleID;
    const char* icon;
    UIEvent visited;
    /// What the search field says. Panes without a list to search have none.
    int searchID;
    std::unique_ptr<NSVLViewController> (*makePane)();
};

/// In the order of UISection.
std::span<const Section> Sections();

} // namespace Velmora
