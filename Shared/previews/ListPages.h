#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"
#include "previews/PreviewMode.h"

namespace Velmora {

enum class ViewSectionID;

/// Returns the address of a web page that helps new users with this list. Returns an empty text if there is no such
/// page, or if the user no longer needs it.
QString GetNewcomerHelpURL(ViewSectionID section);

/// Returns the body of the page beside a list. If nothing is selected, it's a placeholder. Otherwise the class for this
/// kind of record, such as BatchPreview, builds the page. If that fails, the backend gets a report, and the page has
/// only the parts before the failure. Main thread only.
template <typename T>
Task<Html> CreateListHTML(SharedList<T> records, ViewSectionID section, PreviewMode mode);

} // namespace Velmora
