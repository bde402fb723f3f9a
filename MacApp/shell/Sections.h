#pragma once

#include "runtime/UISection.h"
#include "settings/UIEvent.h"

#include <QString>

#include <memory>
#include <span>

namespace Velmora {

enum class Phrase;

class NSVLViewController;

/// Describes a section of the main window.
struct Section {
    UISection id;
    /// The title of the section's group in the sidebar.
    Phrase groupTitleID;
    Phrase titleID;
    const char* icon;
    UIEvent usageEvent;
    /// The placeholder of the search field. NoText if the section has no list to search.
    Phrase searchPlaceholderID;
    std::unique_ptr<NSVLViewController> (*makePane)();
};

/// Returns all sections, in the order of UISection.
std::span<const Section> Sections();

/// True if the section shows only records of the active batch. False if the user has chosen no batch in the toolbar.
bool IsShowingOnlyActiveBatch(UISection section);

/// The same as IsShowingOnlyActiveBatch, but also true for the list of keywords while a batch is active. The list then
/// shows only the keywords of this batch's assets, and what these assets have earned.
bool IsAffectedByActiveBatch(UISection section);

} // namespace Velmora
