#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"
#include "previews/PreviewMode.h"

namespace Velmora {

enum class ViewSectionID;

/// The web page that a list offers to one who has not used it yet. Empty where there is none, or no need.
QString GetNewcomerHelpURL(ViewSectionID section);

/// The body of the page for what is selected in a list: a placeholder for nothing, else what the record's own class of
/// pages has for one or for several in this mode. A failure there is reported, and the page ends where it happened.
/// Main thread.
template <typename T>
Task<Html> CreateListHTML(SharedList<T> records, ViewSectionID section, PreviewMode mode);

} // namespace Velmora
