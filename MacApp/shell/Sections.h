#pragma once

#include "runtime/UISection.h"
#include "settings/UIEvent.h"

#include <QString>

#include <memory>
#include <span>

namespace Velmora {

enum class Phrase;

class NSVLViewController;

/// All that the main window knows about a section.
struct Section {
    UISection id;
    /// The sidebar's group that it stands in, and its own title.
    Phrase groupTitleID;
    Phrase titleID;
    const char* icon;
    UIEvent usageEvent;
    /// What the search field says. Panes without a list to search have none.
    Phrase searchPlaceholderID;
    std::unique_ptr<NSVLViewController> (*makePane)();
};

/// In the order of UISection.
std::span<const Section> Sections();

/// Whether the section shows the records of one batch only, since the user has chosen it in the toolbar.
bool IsLimitedToBatch(UISection section);

/// Whether another batch would change what the section shows. The list of keywords stays the same, but its downloads
/// and royalties are those of the batch.
bool DependsOnBatch(UISection section);

} // namespace Velmora
